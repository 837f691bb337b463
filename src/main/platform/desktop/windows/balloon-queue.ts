/** The longest that a notification stays on the screen, should the system not tell when it went. */
const MAX_SHOWN_MS = 30_000;
const RETRY_MS = 2_000;

/**
 * The system tells that a notification was clicked, but not which: they are shown one after another. The last one
 * can still be clicked where the system keeps those that were missed.
 */
export class BalloonQueue<Balloon> {
  readonly #show: (balloon: Balloon) => boolean;
  readonly #waiting: Balloon[] = [];
  #timer: NodeJS.Timeout | null = null;
  last: Balloon | null = null;

  /** `show` answers false as long as the system takes none. */
  constructor(show: (balloon: Balloon) => boolean) {
    this.#show = show;
  }

  add(balloon: Balloon): void {
    this.#waiting.push(balloon);
    if (!this.#timer) this.next();
  }

  /** The one on the screen is gone. */
  next(): void {
    if (this.#timer) clearTimeout(this.#timer);
    this.#timer = null;
    const [balloon] = this.#waiting;
    if (!balloon) return;
    const isShown = this.#show(balloon);
    if (isShown) {
      this.#waiting.shift();
      this.last = balloon;
    }
    this.#timer = setTimeout(() => this.next(), isShown ? MAX_SHOWN_MS : RETRY_MS);
  }
}
