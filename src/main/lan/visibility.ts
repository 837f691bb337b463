import { randomInt } from 'node:crypto';
import type { LanState } from '../../shared/records/lan';
import { LanError } from './lan-errors';

export const VISIBLE_MS = 600_000;
/** The first lockout; each further one lasts twice as long. */
const LOCKOUT_MS = 900_000;
const MAX_ATTEMPTS = { code: 3, password: 5 };

interface Secret {
  kind: 'code' | 'password';
  value: string;
}

const drawCode = (): Secret => ({ kind: 'code', value: String(randomInt(1_000_000)).padStart(6, '0') });

/** Whether this device may be paired now, with which code or password, and how many guesses at it are left. */
export class Visibility {
  readonly #now: () => number;
  #until = 0;
  #secret: Secret | null = null;
  #failures = 0;
  #attemptsUnderWay = 0;
  #lockouts = 0;
  #lockedUntil = 0;
  #warning: LanState['warning'] = null;

  constructor(now: () => number) {
    this.#now = now;
  }

  get isVisible(): boolean {
    return this.#until > this.#now();
  }

  state() {
    const { isVisible } = this;
    const secret = isVisible ? this.#secret : null;
    return {
      isVisible,
      visibleUntil: isVisible ? this.#until : null,
      code: secret?.kind === 'code' ? secret.value : null,
      usesPassword: secret?.kind === 'password',
      lockedUntil: this.#lockedUntil > this.#now() ? this.#lockedUntil : null,
      warning: this.#warning,
    };
  }

  show(password: string | undefined): void {
    this.#until = this.#now() + VISIBLE_MS;
    // The other device trims what is typed there.
    this.#startOver(password ? { kind: 'password', value: password.trim().normalize('NFC') } : drawCode());
  }

  hide(): void {
    this.#until = 0;
    this.#secret = null;
    this.#warning = null;
  }

  newCode(): void {
    if (!this.isVisible) throw new LanError('LAN_NOT_PAIRABLE');
    this.#startOver(drawCode());
  }

  /**
   * The secret, if it may be guessed at now. Attempts under way count like failures, or many connections at once
   * would test more guesses than are allowed.
   */
  requireOpen(): Secret {
    const secret = this.#secret;
    if (!this.isVisible || !secret) throw new LanError('LAN_NOT_PAIRABLE');
    const isUsedUp = this.#failures + this.#attemptsUnderWay >= MAX_ATTEMPTS[secret.kind];
    if (isUsedUp || this.#lockedUntil > this.#now()) throw new LanError('LAN_LOCKED_OUT');
    return secret;
  }

  /** Counts an attempt as under way. The function that it gives ends it. */
  beginAttempt(secret: Secret): (isRight: boolean) => void {
    this.#attemptsUnderWay += 1;
    return (isRight) => {
      this.#attemptsUnderWay -= 1;
      if (isRight) this.#succeed(secret);
      else this.#countFailure();
    };
  }

  #startOver(secret: Secret): void {
    this.#secret = secret;
    this.#failures = 0;
    this.#warning = null;
  }

  /** A code serves one pairing; a password stays. */
  #succeed(used: Secret): void {
    this.#failures = 0;
    if (used.kind === 'code' && used === this.#secret) this.#secret = drawCode();
  }

  #countFailure(): void {
    const kind = this.#secret?.kind ?? 'password';
    this.#failures += 1;
    if (this.#failures < MAX_ATTEMPTS[kind]) return;
    if (kind === 'code') this.#secret = drawCode();
    else this.#lockedUntil = this.#now() + LOCKOUT_MS * 2 ** this.#lockouts++;
    this.#failures = 0;
    this.#warning = 'attempts';
  }
}
