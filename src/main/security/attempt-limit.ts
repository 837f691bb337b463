import { DomainError, ErrorCode } from '@qor/core/errors';

const FREE_ATTEMPTS = 5;
const FIRST_DELAY_MS = 1_000;
const MAX_DELAY_MS = 60_000;

/** Makes guessing slow: from the fifth wrong attempt in a row on, each next one has to wait longer. */
export class AttemptLimit {
  readonly #now: () => number;
  #failures = 0;
  #nextAttemptAt = 0;

  constructor(now: () => number) {
    this.#now = now;
  }

  /** A refused attempt does not count as a wrong one. */
  check(): void {
    const retryAfterMs = this.#nextAttemptAt - this.#now();
    // More than the longest delay is left over only when the clock was set back, and could take years to pass.
    if (retryAfterMs > 0 && retryAfterMs <= MAX_DELAY_MS) {
      throw new DomainError(ErrorCode.TOO_MANY_ATTEMPTS, 'Too many attempts', { retryAfterMs });
    }
  }

  countFailure(): void {
    this.#failures += 1;
    if (this.#failures < FREE_ATTEMPTS) return;
    const delay = FIRST_DELAY_MS * 2 ** (this.#failures - FREE_ATTEMPTS);
    this.#nextAttemptAt = this.#now() + Math.min(MAX_DELAY_MS, delay);
  }

  reset(): void {
    this.#failures = 0;
    this.#nextAttemptAt = 0;
  }
}
