/*
 * Checks the arithmetic on day and month keys, which works in local time, around clock changes,
 * year ends and leap days.
 */
import { afterEach, describe, expect, it } from 'vitest';
import {
  addDays,
  daysBetween,
  dueInstant,
  isValidDateKey,
  monthBounds,
  shiftMonth,
  startOfDay,
} from './dates';

const zone = process.env.TZ;
afterEach(() => {
  process.env.TZ = zone;
});

describe('date keys', () => {
  // An impossible day rolls over when parsed: 2026-02-29 comes back as 2026-03-01, and the
  // mismatch refuses it.
  it.each([
    ['2024-02-29', true],
    ['2026-02-29', false],
    ['2026-13-01', false],
    ['2026-2-03', false],
    ['0999-01-01', false],
  ])('%s is a day: %s', (key, isDay) => {
    expect(isValidDateKey(key)).toBe(isDay);
  });

  it('moves whole days over both nights on which the clocks change', () => {
    process.env.TZ = 'Europe/Berlin';
    // These days last 23 and 25 hours, about 0.96 and 1.04 of a normal one, so the count has to be
    // rounded to give 1.
    for (const [day, next] of [
      ['2026-03-29', '2026-03-30'],
      ['2026-10-25', '2026-10-26'],
    ] as const) {
      expect(addDays(day, 1)).toBe(next);
      expect(daysBetween(day, next)).toBe(1);
      expect(daysBetween(next, day)).toBe(-1);
    }
  });

  it('knows the months around a year end and in a leap year', () => {
    expect(shiftMonth('2026-01', -1)).toBe('2025-12');
    expect(monthBounds('2024-02')).toEqual({ from: '2024-02-01', to: '2024-02-29' });
    // The last day is found without forming a key for the following month, which would need a year
    // of five digits.
    expect(monthBounds('9999-12').to).toBe('9999-12-31');
  });

  it('takes nine in the morning for a due date without a time', () => {
    expect(dueInstant('2026-03-09', null)).toBe(startOfDay('2026-03-09') + 9 * 3_600_000);
    expect(dueInstant(null, '10:00')).toBeNull();
  });
});
