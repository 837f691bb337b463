/*
 * Pins the exact texts of the formatters at their edges; the time zone and the clock that single
 * tests change are put back after each test.
 */
import { afterEach, expect, it, vi } from 'vitest';
import {
  dueLabel,
  formatCountdown,
  formatDateTime,
  formatDay,
  formatFileSize,
  formatMonth,
  formatShortWeekday,
} from './formats';

const zone = process.env.TZ;
afterEach(() => {
  process.env.TZ = zone;
  vi.useRealTimers();
});

it('names the same day after the computer moved to another time zone', () => {
  // Midnight of 9 March in Auckland is still 8 March in UTC, so a day read as local time would
  // come out as 08/03/2026.
  for (const place of ['Pacific/Auckland', 'America/Los_Angeles']) {
    process.env.TZ = place;
    expect(formatDay('2026-03-09')).toBe('09/03/2026');
    expect(formatMonth('2026-03')).toContain('3');
  }
});

it('takes an instant as milliseconds or as a text', () => {
  expect(formatDateTime('2026-03-09T09:05:00+07:00')).toBe(formatDateTime(Date.UTC(2026, 2, 9, 2, 5)));
});

it('names the weekday of a due date in this year and the year of any other', () => {
  // On 31 December the next day already gets its year, because years are compared, not distances.
  vi.useFakeTimers({ now: new Date(2026, 11, 31) });
  expect(dueLabel({ dueDate: '2026-03-09', dueTime: '14:30' })).toBe(
    `${formatShortWeekday('2026-03-09')} 14:30`,
  );
  expect(dueLabel({ dueDate: '2027-01-01', dueTime: null })).toBe('01/01/2027');
});

// Part of a second counts as a whole one, so 1 ms still shows 00:01.
it.each([
  [-5, '00:00'],
  [1, '00:01'],
  [61_000, '01:01'],
  [6_000_000, '100:00'],
])('counts %d ms down as %s', (ms, text) => {
  expect(formatCountdown(ms)).toBe(text);
});

it.each([
  [1023, '1023 B'],
  [2048, '2.0 KB'],
  [1_048_576, '1.0 MB'],
  [2 * 1024 ** 3, '2.0 GB'],
])('writes %d bytes as %s', (bytes, text) => {
  expect(formatFileSize(bytes)).toBe(text);
});
