import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { readTypedDay } from './typed-moments';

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
  ['5/1', '2027-01-05'],
  ['3/8/85', '1985-08-03'],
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
  ['1/12', '2027-03-18', '2027-12-01'],
  ['3/7', '2026-12-27', '2027-07-03'],
  ['1/12/2026', '2027-03-18', '2026-12-01'],
])('reads "%s" where no day before %s is meant as %s', (text, earliest, day) => {
  expect(readTypedDay(text, earliest)).toBe(day);
});
