/*
 * Tests, on a fake clock, how the selected day follows today, moves by months and loses its bounds
 * with the unit 'all'.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import { usePeriod } from './use-period';

beforeEach(() => {
  // Two minutes before midnight on 31 January; months count from 0.
  vi.useFakeTimers({ now: new Date(2026, 0, 31, 23, 58) });
});

it('follows the new day when the window is open over midnight, unless another day was chosen', async () => {
  const { result, act } = await renderHook(() => usePeriod());
  await act(() => result.current.select('2026-01-31'));
  expect(result.current).toMatchObject({
    day: '2026-01-31',
    bounds: { from: '2026-01-01', to: '2026-01-31' },
  });

  // Leads to 00:01 on 1 February. The day chosen above was today, which is kept as null, so it
  // moves along.
  await act(() => vi.advanceTimersByTime(3 * 60_000));
  expect(result.current).toMatchObject({ day: '2026-02-01', isPast: false, isFuture: false });

  await act(() => result.current.shift(-1));
  expect(result.current).toMatchObject({ day: '2026-01-01', isPast: true });
  await act(() => result.current.shift(1));
  expect(result.current.day).toBe('2026-02-01');
  await act(() => result.current.setUnit('all'));
  expect(result.current).toMatchObject({ bounds: null, isPast: false, isFuture: false });
});
