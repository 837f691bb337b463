import { addDays, type DateRange, monthBounds, monthOf, parseDateKey, startOfDay } from './dates';

export const PERIOD_UNITS = Object.freeze(['day', 'month', 'year', 'all'] as const);
export type PeriodUnit = (typeof PERIOD_UNITS)[number];

export const REPORT_PERIOD_UNITS = Object.freeze(['day', 'week', 'month', 'year', 'custom'] as const);
export type ReportPeriodUnit = (typeof REPORT_PERIOD_UNITS)[number];

export const RELATIVE_RANGES = Object.freeze([
  'last7',
  'last30',
  'last90',
  'quarter',
  'lastQuarter',
] as const);
export type RelativeRange = (typeof RELATIVE_RANGES)[number];

/** Weeks start on Monday: 0 is Monday, 6 Sunday. */
const weekdayOf = (dateKey: string) => (parseDateKey(dateKey).getDay() + 6) % 7;

/** The period of a unit that holds a day, or null for a unit without bounds. */
export function periodBounds(unit: PeriodUnit | ReportPeriodUnit, dateKey: string): DateRange | null {
  switch (unit) {
    case 'day':
      return { from: dateKey, to: dateKey };
    case 'week': {
      const monday = addDays(dateKey, -weekdayOf(dateKey));
      return { from: monday, to: addDays(monday, 6) };
    }
    case 'month':
      return monthBounds(monthOf(dateKey));
    case 'year':
      return { from: `${dateKey.slice(0, 4)}-01-01`, to: `${dateKey.slice(0, 4)}-12-31` };
    default:
      return null;
  }
}

/** The moment as of which a period is told: now, or its last one when it is over. */
export const toldAt = ({ to }: DateRange, now: number) => Math.min(now, startOfDay(addDays(to, 1)) - 1);
