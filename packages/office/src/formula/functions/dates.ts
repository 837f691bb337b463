import { DAY_SECONDS, SECOND_MS } from '@qor/core/dates';
import { dateToSerial, serialToDate } from '../date-serials';
import { unsupported } from '../formula-error';
import { type Day, readDay } from '../moment-texts';
import { type CellValue, fail, firstOf, NUMBER_ERROR, toNumber, toText } from '../values';
import { optional } from './arguments';

/** 1 March 1900. Before it formulas count one day less, as spreadsheet programs have a 29 February 1900. */
const AFTER_LOST_DAY = 61;

/** The moment of a calculation and the date system of its workbook. */
export interface Context {
  now: Date;
  uses1904: boolean;
}

export type ContextFunction = (context: Context, ...args: CellValue[]) => CellValue;

/** Months and days beyond their bounds carry over. */
function makeDate({ year, month, day }: Day, { uses1904 }: Context): number {
  const serial = dateToSerial(new Date(Date.UTC(year, month, day)), uses1904);
  const isEarly = !uses1904 && serial >= 1 && serial < AFTER_LOST_DAY;
  return isEarly ? serial - 1 : serial;
}

/** A number as it is, a text by the day that it names. */
function toSerial(value: CellValue, context: Context): number {
  const single = firstOf(value);
  const day = typeof single === 'string' ? readDay(single.trim()) : null;
  if (day) return makeDate(day, context);
  const serial = toNumber(single);
  return serial < 0 ? fail(NUMBER_ERROR) : serial;
}

export function toDay(value: CellValue, context: Context): number {
  return Math.floor(toSerial(value, context));
}

function dateAt(serial: number, { uses1904 }: Context): Date {
  const date = serialToDate(serial, uses1904);
  return Number.isNaN(date.getTime()) ? fail(NUMBER_ERROR) : date;
}

/** The day that a number stands for. The first one, which an empty cell has too, is the 0 January 1900. */
function dateOf(value: CellValue, context: Context): Day {
  const serial = toSerial(value, context);
  const isEarly = !context.uses1904 && serial < AFTER_LOST_DAY - 1;
  if (isEarly && serial < 1) return { year: 1900, month: 0, day: 0 };
  const date = dateAt(isEarly ? serial + 1 : serial, context);
  return { year: date.getUTCFullYear(), month: date.getUTCMonth(), day: date.getUTCDate() };
}

/** The time of day to the nearest second: what is left of a division seldom hits one. */
function clockOf(value: CellValue, context: Context): Date {
  const date = dateAt(toSerial(value, context), context);
  return new Date(Math.round(date.getTime() / SECOND_MS) * SECOND_MS);
}

/** The wall clock of this computer, as a sheet knows no time zones. */
function currentSerial({ now, uses1904 }: Context): number {
  const [hours, minutes, seconds] = [now.getHours(), now.getMinutes(), now.getSeconds()];
  const moment = Date.UTC(now.getFullYear(), now.getMonth(), now.getDate(), hours, minutes, seconds);
  return dateToSerial(new Date(moment), uses1904);
}

/** The same day that many months away, or the last day of a month that has no such day. */
function addMonths(context: Context, value: CellValue, months: CellValue): number {
  const { year, month, day } = dateOf(value, context);
  const wanted = month + Math.trunc(toNumber(months));
  const lastDay = new Date(Date.UTC(year, wanted + 1, 0)).getUTCDate();
  return makeDate({ year, month: wanted, day: Math.min(day, lastDay) }, context);
}

function endOfMonth(context: Context, value: CellValue, months: CellValue): number {
  const { year, month } = dateOf(value, context);
  return makeDate({ year, month: month + Math.trunc(toNumber(months)) + 1, day: 0 }, context);
}

function monthsBetween(start: Day, end: Day): number {
  const months = (end.year - start.year) * 12 + end.month - start.month;
  return end.day < start.day ? months - 1 : months;
}

function dateDifference(context: Context, from: CellValue, to: CellValue, unit: CellValue): number {
  const months = monthsBetween(dateOf(from, context), dateOf(to, context));
  if (toSerial(to, context) < toSerial(from, context)) fail(NUMBER_ERROR);
  switch (toText(unit).toUpperCase()) {
    case 'D':
      return toDay(to, context) - toDay(from, context);
    case 'M':
      return months;
    case 'Y':
      return Math.floor(months / 12);
    case 'YM':
      return months % 12;
    default:
      return unsupported(NUMBER_ERROR);
  }
}

function weekday(context: Context, value: CellValue, kind: CellValue): number {
  const day = dateAt(toSerial(value, context), context).getUTCDay();
  switch (toNumber(optional(kind, 1))) {
    case 1:
      return day + 1;
    case 2:
      return day || 7;
    case 3:
      return (day + 6) % 7;
    default:
      return unsupported(NUMBER_ERROR);
  }
}

function dateFrom(context: Context, year: CellValue, month: CellValue, day: CellValue): number {
  const [y = 0, m = 0, d = 0] = [year, month, day].map((part) => Math.trunc(toNumber(part)));
  return makeDate({ year: y, month: m - 1, day: d }, context);
}

/** TIME, which needs no date system: the share of the day, past whole days. */
export function timeOfDay(hours: CellValue, minutes: CellValue, seconds: CellValue): number {
  return ((toNumber(hours) * 3600 + toNumber(minutes) * 60 + toNumber(seconds)) / DAY_SECONDS) % 1;
}

export const DATES: Readonly<Record<string, ContextFunction>> = {
  TODAY: (context) => Math.floor(currentSerial(context)),
  NOW: currentSerial,
  DATE: dateFrom,
  DATEVALUE: (context, value) => toDay(value, context),
  YEAR: (context, value) => dateOf(value, context).year,
  MONTH: (context, value) => dateOf(value, context).month + 1,
  DAY: (context, value) => dateOf(value, context).day,
  HOUR: (context, value) => clockOf(value, context).getUTCHours(),
  MINUTE: (context, value) => clockOf(value, context).getUTCMinutes(),
  SECOND: (context, value) => clockOf(value, context).getUTCSeconds(),
  WEEKDAY: weekday,
  EDATE: addMonths,
  EOMONTH: endOfMonth,
  DAYS: (context, end, start) => toDay(end, context) - toDay(start, context),
  DATEDIF: dateDifference,
};
