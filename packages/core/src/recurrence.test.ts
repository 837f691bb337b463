/*
 * Checks the stepping of recurring dates and the pinning of a rule to a day of the month. Each
 * listed series is walked in pairs, with one date as the input and the following one as the
 * expected result. Dates are plain ISO day strings, and today is passed in, so no case depends on
 * the clock.
 */
import { describe, expect, it } from 'vitest';
import { anchorRecurrence, nextOccurrence, type RecurrenceRule } from './recurrence';

/**
 * Serves as today; being earlier than the series dates, it never pushes a result forward.
 */
const LONG_AGO = '2000-01-01';
/**
 * Unsorted with a duplicate on purpose: 1 is Monday, 3 is Wednesday and 0 would be Sunday.
 */
const MONDAY_AND_WEDNESDAY: RecurrenceRule = { frequency: 'weekly', interval: 2, weekdays: [3, 1, 1] };

describe('the next occurrence', () => {
  // The anchor day lets a series recover after a short month: 31 January gives 28 February, then
  // 31 March instead of 28 March.
  it.each<[string, RecurrenceRule, string[]]>([
    [
      'returns to the 31st after shorter months',
      { frequency: 'monthly', interval: 1, anchorDay: 31 },
      ['2026-01-31', '2026-02-28', '2026-03-31', '2026-04-30'],
    ],
    [
      'returns to the 29th of February in leap years',
      { frequency: 'yearly', interval: 1, anchorDay: 29 },
      ['2024-02-29', '2025-02-28', '2026-02-28', '2027-02-28', '2028-02-29'],
    ],
    [
      'crosses the year with a monthly series',
      { frequency: 'monthly', interval: 14 },
      ['2025-11-15', '2027-01-15'],
    ],
    [
      'keeps its weekday without chosen days',
      { frequency: 'weekly', interval: 2 },
      ['2026-03-06', '2026-03-20'],
    ],
    ['takes every chosen day of a week', MONDAY_AND_WEDNESDAY, ['2026-03-09', '2026-03-11', '2026-03-23']],
    ['leaves a day that was not chosen', MONDAY_AND_WEDNESDAY, ['2026-03-13', '2026-03-23']],
    [
      'ends a week on Sunday',
      { frequency: 'weekly', interval: 1, weekdays: [0] },
      ['2026-03-15', '2026-03-22'],
    ],
  ])('%s', (_, rule, dates) => {
    // Dropping the first date makes index point at the date before the expected one.
    for (const [index, date] of dates.slice(1).entries()) {
      expect(nextOccurrence(rule, dates[index]!, LONG_AGO)).toBe(date);
    }
  });

  it('is never before today', () => {
    const daily: RecurrenceRule = { frequency: 'daily', interval: 1 };
    expect(nextOccurrence(daily, '2026-03-01', '2026-03-11')).toBe('2026-03-11');
    // Steps of three days from the 1st reach the 4th, 7th, 10th and 13th. The result keeps to that
    // rhythm instead of landing on today, the 11th.
    expect(nextOccurrence({ ...daily, interval: 3 }, '2026-03-01', '2026-03-11')).toBe('2026-03-13');
  });

  it('ends with the series and with the calendar', () => {
    const daily: RecurrenceRule = { frequency: 'daily', interval: 1, endDate: '2026-03-02' };
    // The end date itself still belongs to the series.
    expect(nextOccurrence(daily, '2026-03-01', LONG_AGO)).toBe('2026-03-02');
    expect(nextOccurrence(daily, '2026-03-02', LONG_AGO)).toBeNull();
    expect(nextOccurrence({ frequency: 'daily', interval: 1 }, '9999-12-31', '2026-03-01')).toBeNull();
  });
});

it('pins only monthly and yearly series to their day', () => {
  const rule: RecurrenceRule = { frequency: 'monthly', interval: 1, anchorDay: 3 };
  expect(anchorRecurrence(rule, '2026-03-15')).toEqual({ ...rule, anchorDay: 15 });
  // The weekly rule loses its anchor day; toEqual would also accept the key left as undefined.
  expect(anchorRecurrence({ ...rule, frequency: 'weekly' }, '2026-03-15')).toEqual({
    frequency: 'weekly',
    interval: 1,
  });
});
