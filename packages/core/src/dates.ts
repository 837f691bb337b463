export const SECOND_MS = 1000;
export const MINUTE_MS = 60 * SECOND_MS;
export const HOUR_MS = 60 * MINUTE_MS;
export const DAY_MS = 24 * HOUR_MS;
export const DAY_SECONDS = DAY_MS / SECOND_MS;

const DATE_KEY = /^\d{4}-\d{2}-\d{2}$/;
const DEFAULT_DUE_TIME = '09:00';

export interface DateRange {
  from: string;
  to: string;
}

const twoDigits = (value: number) => String(value).padStart(2, '0');

/** The local day of a moment, "YYYY-MM-DD". The year is never padded, so a year before 1000 gives no valid key. */
export function toDateKey(date: Date): string {
  return `${date.getFullYear()}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`;
}

/** The local day of an instant. */
export function dayOf(instant: number): string {
  return toDateKey(new Date(instant));
}

export function laterDay(one: string, other: string): string {
  return one > other ? one : other;
}

/** The local midnight that begins a day. An impossible day rolls over into the next month: validate first. */
export function parseDateKey(dateKey: string): Date {
  const [year = Number.NaN, month = Number.NaN, day = Number.NaN] = dateKey.split('-').map(Number);
  return new Date(year, month - 1, day);
}

export function isValidDateKey(value: string): boolean {
  return DATE_KEY.test(value) && toDateKey(parseDateKey(value)) === value;
}

export function addDays(dateKey: string, days: number): string {
  const date = parseDateKey(dateKey);
  date.setDate(date.getDate() + days);
  return toDateKey(date);
}

/** Whole calendar days from one day to another; a day of 23 or 25 hours counts as one. */
export function daysBetween(fromKey: string, toKey: string): number {
  const difference = parseDateKey(toKey).getTime() - parseDateKey(fromKey).getTime();
  // Adding 0 turns the -0 of a rounded negative fraction into 0.
  return Math.round(difference / DAY_MS) + 0;
}

function toMonthKey(date: Date): string {
  return monthOf(toDateKey(date));
}

/** The key of the month in which a day lies. */
export function monthOf(dateKey: string): string {
  return dateKey.slice(0, 7);
}

export function shiftMonth(monthKey: string, months: number): string {
  const first = parseDateKey(`${monthKey}-01`);
  return toMonthKey(new Date(first.getFullYear(), first.getMonth() + months, 1));
}

export function monthBounds(monthKey: string): DateRange {
  const from = `${monthKey}-01`;
  const first = parseDateKey(from);
  return { from, to: `${monthKey}-${twoDigits(daysInMonth(first.getFullYear(), first.getMonth()))}` };
}

/** `monthIndex` counts from 0 for January. */
export function daysInMonth(year: number, monthIndex: number): number {
  return new Date(year, monthIndex + 1, 0).getDate();
}

export function startOfDay(dateKey: string): number {
  return parseDateKey(dateKey).getTime();
}

/** A task that is due on a day without a time is due at nine in the morning. */
export function dueInstant(dueDate: string | null, dueTime: string | null): number | null {
  if (!dueDate) return null;
  const [hours = 0, minutes = 0] = (dueTime ?? DEFAULT_DUE_TIME).split(':').map(Number);
  const date = parseDateKey(dueDate);
  date.setHours(hours, minutes, 0, 0);
  return date.getTime();
}

export function toTimeKey(date: Date): string {
  return `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`;
}
