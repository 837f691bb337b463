const TIME_DIGITS = 15;
const COUNTER_DIGITS = 4;
const MAX_COUNTER = 16 ** COUNTER_DIGITS - 1;
const MAX_DRIFT_MS = 86_400_000;
/** A clock that took a later time could count its way out of the 15 digits. */
const MAX_TIME = 10 ** TIME_DIGITS - MAX_DRIFT_MS;
/** The node of a device is this long; what follows it in a stamp tells of an amendment. */
export const NODE_LENGTH = 12;
const MAX_AMENDMENTS = 35;

const NODE = /^[0-9a-z]{1,16}$/;
const STAMP = /^(\d{15})-([0-9a-f]{4})-([0-9a-z]{1,16})$/;

/** "<time>-<counter>-<node>" with fixed widths, so that stamps compare as plain texts. */
export type ClockStamp = string;

export interface StampParts {
  time: number;
  counter: number;
  node: string;
}

export function formatStamp(time: number, counter: number, node: string): ClockStamp {
  return `${String(time).padStart(TIME_DIGITS, '0')}-${counter.toString(16).padStart(COUNTER_DIGITS, '0')}-${node}`;
}

export function parseStamp(stamp: string | null | undefined): StampParts | null {
  const match = STAMP.exec(stamp ?? '');
  return match && { time: Number(match[1]), counter: Number.parseInt(match[2]!, 16), node: match[3]! };
}

/** Whether a clock can go on after this stamp. */
export function isUsableStamp(stamp: unknown): stamp is ClockStamp {
  const parts = typeof stamp === 'string' ? parseStamp(stamp) : null;
  return parts !== null && parts.time < MAX_TIME;
}

export interface HybridClockOptions {
  node: string;
  now?: () => number;
  /** Up to three characters that end the stamps of this clock's amendments; the start of the node when left out. */
  signature?: string;
  /** The clock goes on after this stamp. */
  last?: ClockStamp | null;
}

/** Stamps that follow the computer's clock but never go back, nor behind a stamp seen from another device. */
export class HybridClock {
  readonly node: string;
  readonly now: () => number;
  readonly #signature: string;
  #time = 0;
  #counter = 0;

  constructor({ node, now = Date.now, signature = node.slice(0, 3), last }: HybridClockOptions) {
    if (!NODE.test(node)) throw new Error('A node of letters and digits');
    this.node = node;
    this.#signature = signature;
    this.now = now;
    const start = parseStamp(last);
    if (start) this.#moveTo(start);
  }

  stamp(): ClockStamp {
    const time = Math.max(this.now(), this.#time);
    this.#counter = time === this.#time ? this.#counter + 1 : 0;
    this.#time = time;
    if (this.#counter > MAX_COUNTER) this.#moveTo({ time: time + 1, counter: 0 });
    return formatStamp(this.#time, this.#counter, this.node);
  }

  observe(stamp: ClockStamp): void {
    const seen = parseStamp(stamp);
    // A wrong clock on another device must not pull this one along, unless it has already done so.
    if (seen && seen.time <= Math.max(this.now(), this.#time) + MAX_DRIFT_MS) this.#catchUp(seen);
  }

  /** Takes the stamp of a row that is kept, however far ahead: the next edit of that row has to come after it. */
  adopt(stamp: ClockStamp): void {
    const seen = parseStamp(stamp);
    if (seen) this.#catchUp(seen);
  }

  /**
   * The stamp for a version that this device corrected by itself. It comes after the version it amends and before
   * every other stamp that does, so a correction never wins against something that the user did. Time, counter and
   * node stay; the number of the amendment and the own signature are appended.
   */
  amend(stamp: ClockStamp | undefined): ClockStamp {
    const base = parseStamp(stamp);
    const count = Number.parseInt(base?.node[NODE_LENGTH] ?? '0', 36) + 1;
    if (!base || count > MAX_AMENDMENTS) return this.stamp();
    const author = base.node.slice(0, NODE_LENGTH).padEnd(NODE_LENGTH, '0');
    return formatStamp(base.time, base.counter, author + count.toString(36) + this.#signature);
  }

  #catchUp(seen: StampParts): void {
    if (seen.time > this.#time || (seen.time === this.#time && seen.counter > this.#counter))
      this.#moveTo(seen);
  }

  #moveTo({ time, counter }: Pick<StampParts, 'time' | 'counter'>): void {
    this.#time = time;
    this.#counter = counter;
  }
}
