import { addDays, daysInMonth, isValidDateKey, parseDateKey, toDateKey } from './dates';

export const RecurrenceFrequency = Object.freeze({
  DAILY: 'daily',
  WEEKLY: 'weekly',
  MONTHLY: 'monthly',
  YEARLY: 'yearly',
} as const);
export type RecurrenceFrequency = (typeof RecurrenceFrequency)[keyof typeof RecurrenceFrequency];

export interface RecurrenceRule {
  frequency: RecurrenceFrequency;
  /** Every how many days, weeks, months or years. */
  interval: number;
  /** The days of a weekly rule: 0 is Sunday, 6 Saturday. */
  weekdays?: number[] | undefined;
  /** No occurrence falls after this day. */
  endDate?: string | undefined;
  /** The day of the month of a monthly or yearly series; shorter months take their last day. */
  anchorDay?: number | undefined;
}

const dayOfMonth = (dateKey: string) => parseDateKey(dateKey).getDate();
const mondayFirst = (weekday: number) => (weekday + 6) % 7;

function addMonths(dateKey: string, months: number, anchorDay: number): string {
  const start = parseDateKey(dateKey);
  const month = new Date(start.getFullYear(), start.getMonth() + months, 1);
  month.setDate(Math.min(anchorDay, daysInMonth(month.getFullYear(), month.getMonth())));
  return toDateKey(month);
}

function nextWeekly({ weekdays = [], interval }: RecurrenceRule, dateKey: string): string {
  if (weekdays.length === 0) return addDays(dateKey, 7 * interval);
  const chosen = weekdays.map(mondayFirst);
  const current = mondayFirst(parseDateKey(dateKey).getDay());
  const laterThisWeek = chosen.filter((weekday) => weekday > current);
  const days = laterThisWeek.length > 0 ? Math.min(...laterThisWeek) : 7 * interval + Math.min(...chosen);
  return addDays(dateKey, days - current);
}

/** Each step of a monthly series starts again from the anchor, so after a short month it returns to its day. */
function step(rule: RecurrenceRule, dateKey: string, anchorDay: number): string {
  switch (rule.frequency) {
    case RecurrenceFrequency.DAILY:
      return addDays(dateKey, rule.interval);
    case RecurrenceFrequency.WEEKLY:
      return nextWeekly(rule, dateKey);
    case RecurrenceFrequency.MONTHLY:
      return addMonths(dateKey, rule.interval, anchorDay);
    case RecurrenceFrequency.YEARLY:
      return addMonths(dateKey, 12 * rule.interval, anchorDay);
    default:
      throw new RangeError(`Unknown recurrence frequency: ${rule.frequency}`);
  }
}

/** The next due date of a series, never before today, or null when the series (or the calendar) has ended. */
export function nextOccurrence(rule: RecurrenceRule, dueDate: string, todayKey: string): string | null {
  const anchorDay = rule.anchorDay ?? dayOfMonth(dueDate);
  let next = step(rule, dueDate, anchorDay);
  while (isValidDateKey(next) && next < todayKey) next = step(rule, next, anchorDay);
  const isOver = !isValidDateKey(next) || (rule.endDate !== undefined && next > rule.endDate);
  return isOver ? null : next;
}

/** Pins a monthly or yearly series to the day of the month of its due date. */
export function anchorRecurrence({ anchorDay: _, ...rule }: RecurrenceRule, dueDate: string): RecurrenceRule {
  const isAnchored =
    rule.frequency === RecurrenceFrequency.MONTHLY || rule.frequency === RecurrenceFrequency.YEARLY;
  return isAnchored ? { ...rule, anchorDay: dayOfMonth(dueDate) } : rule;
}
