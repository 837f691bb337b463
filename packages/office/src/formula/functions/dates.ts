import { dateToSerial, serialToDate } from '../date-serials';
import { unsupported } from '../formula-error';
import { fail, firstOf, NUMBER_ERROR, toNumber, toText, type Value } from '../values';
import { optional } from './arguments';

const ISO = /^(?<year>\d{4})-(?<month>\d{1,2})-(?<day>\d{1,2})$/;
const LOCAL = /^(?<day>\d{1,2})[/.-](?<month>\d{1,2})[/.-](?<year>\d{4})$/;
const DAY_SECONDS = 86_400;

/** The moment of a calculation and the date system of its workbook. */
export interface Context {
  now: Date;
  uses1904: boolean;
}

export type ContextFunction = (context: Context, ...args: Value[]) => Value;

/** `month` counts from 0; months and days beyond their bounds carry over. */
function makeDate(year: number, month: number, day: number, { uses1904 }: Context): number {
  return dateToSerial(new Date(Date.UTC(year, month, day)), uses1904);
}

/** A number as it is, a text by the day that it names. */
function toSerial(value: Value, context: Context): number {
  const single = firstOf(value);
  if (typeof single === 'string') {
    const text = single.trim();
    const { year, month, day } = (ISO.exec(text) ?? LOCAL.exec(text))?.groups ?? {};
    if (Number(year) > 0) return makeDate(Number(year), Number(month) - 1, Number(day), context);
  }
  const serial = toNumber(single);
  return serial < 0 ? fail(NUMBER_ERROR) : serial;
}

export function toDay(value: Value, context: Context): number {
  return Math.floor(toSerial(value, context));
}

function dateOf(value: Value, context: Context): Date {
  const date = serialToDate(toSerial(value, context), context.uses1904);
  return Number.isNaN(date.getTime()) ? fail(NUMBER_ERROR) : date;
}

/** The wall clock of this computer, as a sheet knows no time zones. */
function currentSerial({ now, uses1904 }: Context): number {
  const [hours, minutes, seconds] = [now.getHours(), now.getMinutes(), now.getSeconds()];
  const moment = Date.UTC(now.getFullYear(), now.getMonth(), now.getDate(), hours, minutes, seconds);
  return dateToSerial(new Date(moment), uses1904);
}

/** The same day that many months away, or the last day of a month that has no such day. */
function addMonths(date: Date, months: number, context: Context): number {
  const year = date.getUTCFullYear();
  const month = date.getUTCMonth() + Math.trunc(months);
  const lastDay = new Date(Date.UTC(year, month + 1, 0)).getUTCDate();
  return makeDate(year, month, Math.min(date.getUTCDate(), lastDay), context);
}

function endOfMonth(context: Context, value: Value, months: Value): number {
  const date = dateOf(value, context);
  return makeDate(date.getUTCFullYear(), date.getUTCMonth() + Math.trunc(toNumber(months)) + 1, 0, context);
}

function monthsBetween(start: Date, end: Date): number {
  const years = end.getUTCFullYear() - start.getUTCFullYear();
  const months = years * 12 + end.getUTCMonth() - start.getUTCMonth();
  return end.getUTCDate() < start.getUTCDate() ? months - 1 : months;
}

function dateDifference(context: Context, from: Value, to: Value, unit: Value): number {
  const start = dateOf(from, context);
  const end = dateOf(to, context);
  if (end < start) fail(NUMBER_ERROR);
  const months = monthsBetween(start, end);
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

function weekday(context: Context, value: Value, kind: Value): number {
  const day = dateOf(value, context).getUTCDay();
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

function dateFrom(context: Context, year: Value, month: Value, day: Value): number {
  const [y = 0, m = 0, d = 0] = [year, month, day].map((part) => Math.trunc(toNumber(part)));
  return makeDate(y, m - 1, d, context);
}

/** TIME, which needs no date system: the share of the day, past whole days. */
export function timeOfDay(hours: Value, minutes: Value, seconds: Value): number {
  return ((toNumber(hours) * 3600 + toNumber(minutes) * 60 + toNumber(seconds)) / DAY_SECONDS) % 1;
}

export const DATES: Readonly<Record<string, ContextFunction>> = {
  TODAY: (context) => Math.floor(currentSerial(context)),
  NOW: currentSerial,
  DATE: dateFrom,
  DATEVALUE: (context, value) => toDay(value, context),
  YEAR: (context, value) => dateOf(value, context).getUTCFullYear(),
  MONTH: (context, value) => dateOf(value, context).getUTCMonth() + 1,
  DAY: (context, value) => dateOf(value, context).getUTCDate(),
  HOUR: (context, value) => dateOf(value, context).getUTCHours(),
  MINUTE: (context, value) => dateOf(value, context).getUTCMinutes(),
  SECOND: (context, value) => dateOf(value, context).getUTCSeconds(),
  WEEKDAY: weekday,
  EDATE: (context, value, months) => addMonths(dateOf(value, context), toNumber(months), context),
  EOMONTH: endOfMonth,
  DAYS: (context, end, start) => toDay(end, context) - toDay(start, context),
  DATEDIF: dateDifference,
};
