/*
 * Checks with fake timers that `BalloonQueue` shows one balloon at a time and keeps refused ones.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { BalloonQueue } from './balloon-queue';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

it('shows one notification after another, also when the system never says that one is gone', () => {
  const shown: string[] = [];
  // `push` answers the new length, so each balloon counts as shown.
  const queue = new BalloonQueue<string>((balloon) => shown.push(balloon) > 0);
  for (const balloon of ['a', 'b', 'c']) queue.add(balloon);
  expect(shown).toEqual(['a']);
  queue.next();
  expect([shown, queue.last]).toEqual([['a', 'b'], 'b']);
  // After 30 seconds `c` follows; the next turn finds nothing waiting and sets no timer, so `d`
  // shows at once.
  vi.runAllTimers();
  expect([shown, queue.last]).toEqual([['a', 'b', 'c'], 'c']);
  queue.add('d');
  expect(shown).toHaveLength(4);
});

it('keeps what the system does not take yet, as after a slow logon', () => {
  const shown: string[] = [];
  let isReady = false;
  const queue = new BalloonQueue<string>((balloon) => isReady && shown.push(balloon) > 0);
  queue.add('a');
  queue.add('b');
  // Thirty retries, two seconds apart, are all refused.
  vi.advanceTimersByTime(60_000);
  expect(queue.last).toBeNull();
  isReady = true;
  vi.runAllTimers();
  expect(shown).toEqual(['a', 'b']);
});
