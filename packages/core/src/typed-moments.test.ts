import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { parseDateKey } from './dates';
import { lacksYear, readTypedDay } from './typed-moments';

beforeEach(() => void vi.useFakeTimers({ now: new Date(2026, 11, 27) }));
afterEach(() => void vi.useRealTimers());

it.each([
  ['1/12/2026', '2026-12-01'],
  ['05/01/27', '2027-01-05'],
  ['5.1.27', '2027-01-05'],
  [' 05-01-2027 ', '2027-01-05'],
  ['2027-01-05', '2027-01-05'],
  ['05012027', '2027-01-05'],
  ['050127', '2027-01-05'],
  ['29/12', '2026-12-29'],
  ['3/8/85', '1985-08-03'],
  ['1/5/45', '1945-05-01'],
  ['29/2', null],
  ['31/2/2027', null],
  ['5/13/2027', null],
  ['5/1/0027', null],
  ['5/1/202', null],
  ['5/1/2027 8:00', null],
  ['5/1/2027 (gia hạn)', null],
  ['5', null],
  ['', null],
])('reads "%s" in a field for days as %s', (text, day) => {
  expect(readTypedDay(text)).toBe(day);
});

it.each([
  ['2027-01-10', '1/2', '2027-02-01', '2027-02-01'],
  ['2027-01-10', '2/1', '2027-01-02', null],
  ['2027-01-10', '31/12', null, null],
  ['2027-01-10', '1/12', null, '2027-12-01'],
  ['2027-05-10', '31/12', null, '2027-12-31'],
  ['2027-05-10', '20/4', '2027-04-20', null],
  ['2027-05-10', '20/3', '2027-03-20', '2028-03-20'],
  ['2027-12-20', '2/1', null, '2028-01-02'],
  ['2027-12-20', '20/12', '2027-12-20', '2027-12-20'],
  ['2027-12-20', '29/2', null, '2028-02-29'],
])('reads on %s the day "%s" as %s, and as %s where it lies ahead', (today, text, day, dayAhead) => {
  vi.setSystemTime(parseDateKey(today));
  expect([readTypedDay(text), readTypedDay(text, '')]).toEqual([day, dayAhead]);
  expect(lacksYear(text)).toBe(true);
});

it.each([
  ['1/12', '2027-12-01'],
  ['1/3', null],
  ['1/12/2026', '2026-12-01'],
  ['1/5/45', '2045-05-01'],
])('reads "%s" where only days from 18/03/2027 on may stand as %s', (text, day) => {
  expect(readTypedDay(text, '2027-03-18')).toBe(day);
});
