import { MINUTE_MS } from './dates';

const LOCALE = 'vi-VN';
const KIB = 1024;

/**
 * Days are formatted in UTC, in which every day has its midnight. A formatter keeps the time zone it was made
 * in, and after a journey local midnights would fall on the day before.
 */
const dayFormat = (options: Intl.DateTimeFormatOptions) => {
  const format = new Intl.DateTimeFormat(LOCALE, { ...options, timeZone: 'UTC' });
  // A calendar or a list names the same few days hundreds of times, and formatting is slow.
  const texts = new Map<string, string>();
  return (dateKey: string) => {
    if (!texts.has(dateKey)) texts.set(dateKey, format.format(new Date(`${dateKey}T00:00:00Z`)));
    return texts.get(dateKey)!;
  };
};
const instantFormat = (options: Intl.DateTimeFormatOptions) => {
  const format = new Intl.DateTimeFormat(LOCALE, options);
  return (instant: number | string) => format.format(new Date(instant));
};

const DAY_AND_MONTH = { day: '2-digit', month: '2-digit' } as const;

export const formatDay = dayFormat({ ...DAY_AND_MONTH, year: 'numeric' });
export const formatShortWeekday = dayFormat({ ...DAY_AND_MONTH, weekday: 'short' });
export const formatWeekdayDate = dayFormat({ ...DAY_AND_MONTH, weekday: 'long' });
export const formatFullDate = dayFormat({ dateStyle: 'full' });
const formatMonthOfDay = dayFormat({ month: 'long', year: 'numeric' });

/** Instants are milliseconds or ISO texts. */
export const formatDateTime = instantFormat({ dateStyle: 'short', timeStyle: 'short' });
export const formatTime = instantFormat({ timeStyle: 'short' });

export function formatMonth(monthKey: string): string {
  return formatMonthOfDay(`${monthKey}-01`);
}

/** An empty text for a task without a due date. */
export function dueLabel(task: { dueDate: string | null; dueTime: string | null }): string {
  const { dueDate, dueTime } = task;
  if (!dueDate) return '';
  const isThisYear = dueDate.slice(0, 4) === String(new Date().getFullYear());
  const day = isThisYear ? formatShortWeekday(dueDate) : formatDay(dueDate);
  return dueTime ? `${day} ${dueTime}` : day;
}

/** Minutes and seconds; the minutes go on above 59. */
export function formatCountdown(ms: number): string {
  const seconds = Math.max(0, Math.ceil(ms / 1000));
  return [Math.floor(seconds / 60), seconds % 60].map((part) => String(part).padStart(2, '0')).join(':');
}

export function minutesOf(ms: number): number {
  return Math.round(ms / MINUTE_MS);
}

export function formatFileSize(bytes: number): string {
  if (bytes < KIB) return `${bytes} B`;
  if (bytes < KIB ** 2) return `${(bytes / KIB).toFixed(1)} KB`;
  if (bytes < KIB ** 3) return `${(bytes / KIB ** 2).toFixed(1)} MB`;
  return `${(bytes / KIB ** 3).toFixed(1)} GB`;
}
