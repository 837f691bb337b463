/*
 * Checks the three pacing helpers, giving way and coalescing on real turns of the event loop,
 * throttling on fake timers.
 */
import { setImmediate as nextTurn } from 'node:timers/promises';
import { afterEach, expect, it, vi } from 'vitest';
import { coalesced, giveWay, throttled } from './pacing';

afterEach(() => vi.useRealTimers());

it('giving way lets a whole queue of calls through that are taken one per turn', async () => {
  // Its own limit of time is not what is tested.
  vi.spyOn(performance, 'now').mockReturnValue(0);
  // Twenty calls, each taking a turn and then blocking the thread for a millisecond, keep the loop
  // from idling until the count is 0.
  let waiting = 20;
  const answering = (async () => {
    for (; waiting > 0; waiting--) {
      await nextTurn();
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 1);
    }
  })();
  await giveWay();
  expect(waiting).toBe(0);
  await answering;
  vi.restoreAllMocks();
});

it('a throttled action runs at once, and once more for all that came meanwhile', () => {
  vi.useFakeTimers();
  const action = vi.fn();
  const ask = throttled(action, 100);
  // The first ask runs the action; the other two only mark it as due, and one run after the gap
  // answers both.
  for (let count = 0; count < 3; count++) ask();
  expect(action).toHaveBeenCalledTimes(1);
  vi.runAllTimers();
  expect(action).toHaveBeenCalledTimes(2);
});

it('all who ask while a coalesced task runs share the next run', async () => {
  let runs = 0;
  const ask = coalesced(() => nextTurn(++runs));
  const first = ask();
  // Lets run 1 start, so the next two asks share run 2.
  await Promise.resolve();
  expect(await Promise.all([first, ask(), ask()])).toEqual([1, 2, 2]);
});
