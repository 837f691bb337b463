/** The longest that a notification stays on the screen, should the system not tell when it went. */
const MAX_SHOWN_MS = 30_000;

/**
 * The system tells that a notification was clicked, but not which: they are shown one after another. The last one
 * can still be clicked where the system keeps those that were missed.
 */
export class BalloonQueue<Balloon> {
  readonly #show: (balloon: Balloon) => void;
  readonly #waiting: Balloon[] = [];
  #timer: NodeJS.Timeout | null = null;
  last: Balloon | null = null;

  constructor(show: (balloon: Balloon) => void) {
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
    const balloon = this.#waiting.shift();
    if (!balloon) return;
    this.last = balloon;
    this.#timer = setTimeout(() => this.next(), MAX_SHOWN_MS);
    this.#show(balloon);
  }
}
