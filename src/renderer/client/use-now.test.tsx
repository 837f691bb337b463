/*
 * Drives the shared clock with fake timers over one midnight, from its first listener to its last.
 */
import { expect, it, vi } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import { useNow, useToday } from './use-now';

it('tells the time at every full minute, and the day at midnight', async () => {
  const lastEvening = new Date(2026, 2, 9, 23, 58, 30).getTime();
  vi.useFakeTimers({ now: lastEvening, toFake: ['Date', 'setTimeout', 'clearTimeout'] });
  const { result, act, unmount } = await renderHook(() => [useNow(), useToday()]);
  expect(result.current).toEqual([lastEvening, '2026-03-09']);
  // Stops 1 ms short of 23:59, so no tick has come yet.
  await act(async () => void vi.advanceTimersByTime(29_999));
  expect(result.current![0]).toBe(lastEvening);
  // Passes 23:59 and lands exactly on midnight, 90,000 ms after the start.
  await act(async () => void vi.advanceTimersByTime(60_001));
  expect(result.current).toEqual([lastEvening + 90_000, '2026-03-10']);
  await unmount();
  expect(vi.getTimerCount()).toBe(0);
});
