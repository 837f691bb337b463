import { HOUR_MS, MINUTE_MS, SECOND_MS } from '@qor/core/dates';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { networkOf } from './addresses';
import { Scanner } from './finding';
import type { LanContext } from './lan-context';
import { LanError } from './lan-errors';
import { Links } from './links';
import { streamPair } from './test-streams';

/** The address of the computer whose turn it is. */
const own = vi.hoisted(() => ({ address: '' }));
vi.mock('./addresses', async (original) => ({
  ...(await original<typeof import('./addresses')>()),
  shownAddresses: () => [own.address],
}));

const PORT = 1;
/** How long a network takes until it carries anything. */
const JOINING_MS = 20 * SECOND_MS;

/** A computer that looks for the one that it is paired with, wherever it wakes up. */
class Traveller {
  /** Where it is awake. */
  address: string | null = null;
  joinedAt = 0;
  /** Where it met the other one last. */
  otherAt = '';
  metAt = 0;
  other!: Traveller;

  constructor(id: string) {
    const connect = async (address: string) => {
      if (!this.#meet(address)) throw new LanError('LAN_UNREACHABLE');
      return { socket: streamPair()[0], peer: { id: 'other', address, port: PORT } };
    };
    const device = () => ({ id: 'other', address: this.otherAt, port: PORT, trustsUs: false });
    const store = {
      id,
      find: device,
      get devices() {
        return [device()];
      },
    };
    const lan = { now: Date.now, emit() {}, seen: async () => {}, store, connections: { connect } };
    const scanner = new Scanner(lan as unknown as LanContext, [PORT], undefined);
    const lookAround = () => {
      own.address = this.address!;
      return scanner.lookAround();
    };
    const options = { ports: [PORT], isLocked: () => this.address === null, lookAround };
    new Links(
      lan as unknown as LanContext,
      options as unknown as ConstructorParameters<typeof Links>[1],
    ).start();
  }

  wakeAt(address: string | null): void {
    if (address !== this.address) this.joinedAt = Date.now() + JOINING_MS;
    this.address = address;
  }

  #meet(address: string): boolean {
    const { other } = this;
    const isNear = this.address !== null && networkOf(this.address) === networkOf(address);
    const hasJoined = Date.now() >= Math.max(this.joinedAt, other.joinedAt);
    if (!isNear || other.address !== address || !hasJoined) return false;
    [this.otherAt, other.otherAt] = [address, this.address!];
    this.metAt = other.metAt = Date.now();
    return true;
  }
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it('two computers that move between networks meet soon after the later one has arrived', async () => {
  const [a, b] = [new Traveller('a'), new Traveller('b')];
  a.other = b;
  b.other = a;

  const day = (ofA: number, ofB: number): [hours: number, a: string | null, b: string | null][] => [
    [0.5, `10.0.0.${ofA}`, null],
    [8, `10.0.0.${ofA}`, `10.0.0.${ofB}`],
    [1, null, `192.168.1.${ofB}`],
    [4, `192.168.1.${ofA}`, `192.168.1.${ofB}`],
    [10, null, null],
  ];
  // The routers give out the same few addresses again and again.
  const week = [day(2, 3), day(2, 3), day(4, 2), day(2, 3), day(3, 2)].flat();
  for (const [hours, atA, atB] of week) {
    a.wakeAt(atA);
    b.wakeAt(atB);
    const start = Date.now();
    await vi.advanceTimersByTimeAsync(2 * MINUTE_MS);
    if (atA && atB) expect(a.metAt).toBeGreaterThan(start);
    await vi.advanceTimersByTimeAsync(hours * HOUR_MS - 2 * MINUTE_MS);
  }
});
