import { DAY_SECONDS } from '@qor/core/dates';
import { dateToSerial } from './date-serials';

const ISO = /^(?<year>\d{4})-(?<month>\d{1,2})-(?<day>\d{1,2})$/;
const LOCAL = /^(?<day>\d{1,2})[/.-](?<month>\d{1,2})[/.-](?<year>\d{4})$/;
/** With points between, "1.2.10" is the number of a line. */
const SHORT = /^(?<day>\d{1,2})[/-](?<month>\d{1,2})[/-](?<year>\d{2})$/;
const CLOCK = /^(\d{1,4}):([0-5]?\d)(?::([0-5]?\d))?$/;
const MONTHS = 12;
const CENTURY = 100;
/** The last year that two digits stand for. */
const LAST_SHORT_YEAR = 2049;

/** `month` counts from 0. */
export interface Day {
  year: number;
  month: number;
  day: number;
}

function wholeYear(digits: string): number {
  const year = Number(digits);
  return digits.length > 2 ? year : LAST_SHORT_YEAR - ((LAST_SHORT_YEAR - year) % CENTURY);
}

/** A typed day that exists. Its month comes second, unless only the first number can be one. */
export function readDay(text: string): Day | null {
  const parts = (ISO.exec(text) ?? LOCAL.exec(text) ?? SHORT.exec(text))?.groups;
  if (!parts || parts.year === '0000') return null;
  const [year, month, day] = [wholeYear(parts.year!), Number(parts.month), Number(parts.day)];
  const isSwapped = month > MONTHS && day <= MONTHS;
  const read = isSwapped ? { year, month: day - 1, day: month } : { year, month: month - 1, day };
  return new Date(Date.UTC(year, read.month, read.day)).getUTCDate() === read.day ? read : null;
}

function dayNumber(text: string): number | null {
  const day = readDay(text);
  return day && dateToSerial(new Date(Date.UTC(day.year, day.month, day.day)));
}

function clockNumber(text: string): number | null {
  const [, hours, minutes, seconds = 0] = CLOCK.exec(text) ?? [];
  if (hours === undefined) return null;
  return (Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds)) / DAY_SECONDS;
}

/** The number of a typed day, time or both: "17:30", "5/3/2024", "2024-03-05 08:00". */
export function readMoment(text: string): number | null {
  const [first = '', second, ...more] = text.trim().split(/\s+/);
  const day = dayNumber(first);
  if (second === undefined) return day ?? clockNumber(first);
  const clock = clockNumber(second);
  return day === null || clock === null || more.length > 0 ? null : day + clock;
}
