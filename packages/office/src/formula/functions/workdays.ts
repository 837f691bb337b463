import { serialToDate } from '../date-serials';
import { type CellValue, fail, NUMBER_ERROR, toNumber } from '../values';
import { list } from './arguments';
import { type Context, type ContextFunction, toDay } from './dates';

const MAX_WORKDAYS = 100_000;
const WEEK = 7;
const WORKDAYS_OF_WEEK = 5;

function isWeekend(serial: number, { uses1904 }: Context): boolean {
  const day = serialToDate(Math.floor(serial), uses1904).getUTCDay();
  return day === 0 || day === 6;
}

/** A day that can be counted from; beyond the calendar a number may no longer grow by one. */
function calendarDay(value: CellValue, context: Context): number {
  const day = toDay(value, context);
  return Number.isNaN(serialToDate(day, context.uses1904).getTime()) ? fail(NUMBER_ERROR) : day;
}

/** The days off that would be working days otherwise. */
function holidaysOf(value: CellValue, context: Context): Set<number> {
  const days = new Set<number>();
  for (const holiday of value === undefined ? [] : list(value)) {
    if (typeof holiday === 'number' && !isWeekend(holiday, context)) days.add(Math.floor(holiday));
  }
  return days;
}

/** How many of the days lie after `from` up to `to`, or before it down to `to`. */
function countBetween(days: Set<number>, from: number, to: number): number {
  let count = 0;
  for (const day of days) if (from < to ? day > from && day <= to : day < from && day >= to) count += 1;
  return count;
}

function networkDays(context: Context, from: CellValue, to: CellValue, holidays: CellValue): number {
  const start = calendarDay(from, context);
  const end = calendarDay(to, context);
  const daysOff = holidaysOf(holidays, context);
  const span = Math.abs(end - start);
  if (span > MAX_WORKDAYS) fail(NUMBER_ERROR);

  const first = Math.min(start, end);
  const weeks = Math.floor((span + 1) / WEEK);
  let count = weeks * WORKDAYS_OF_WEEK - countBetween(daysOff, first - 1, first + span);
  for (let day = weeks * WEEK; day <= span; day += 1) if (!isWeekend(first + day, context)) count += 1;
  return end < start ? 0 - count : count;
}

/** Goes by whole weeks while more than one is left, then day by day, so that it always ends on a working day. */
function workday(context: Context, from: CellValue, days: CellValue, holidays: CellValue): number {
  const daysOff = holidaysOf(holidays, context);
  let day = calendarDay(from, context);
  let left = Math.trunc(toNumber(days));
  if (Math.abs(left) > MAX_WORKDAYS) fail(NUMBER_ERROR);

  const step = Math.sign(left);
  while (left !== 0) {
    const weeks = Math.trunc((left - step) / WORKDAYS_OF_WEEK);
    const next = day + (weeks * WEEK || step);
    if (weeks !== 0) left += step * countBetween(daysOff, day, next) - weeks * WORKDAYS_OF_WEEK;
    else if (!isWeekend(next, context) && !daysOff.has(next)) left -= step;
    day = next;
  }
  return day;
}

export const WORKDAYS = {
  NETWORKDAYS: networkDays,
  WORKDAY: workday,
} satisfies Readonly<Record<string, ContextFunction>>;
