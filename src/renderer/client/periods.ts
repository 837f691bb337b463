import { addDays, type DateRange, daysBetween, monthBounds, monthOf, shiftMonth } from '@qor/core/dates';
import { type PeriodUnit, periodBounds, type RelativeRange, type ReportPeriodUnit } from '@qor/core/periods';

/** Today counts as one of the days. */
const RELATIVE_RANGE_DAYS = Object.freeze({ last7: 7, last30: 30, last90: 90 });

const MONTHS_PER_QUARTER = 3;
const MONTHS_PER_YEAR = 12;
const DAYS_PER_MONTH = 30.44;

function quarterOf(monthKey: string): DateRange {
  const monthIndex = Number(monthKey.slice(5)) - 1;
  const firstMonth = shiftMonth(monthKey, -(monthIndex % MONTHS_PER_QUARTER));
  return { from: `${firstMonth}-01`, to: monthBounds(shiftMonth(firstMonth, MONTHS_PER_QUARTER - 1)).to };
}

export function relativeRange(preset: RelativeRange, today: string): DateRange {
  const month = monthOf(today);
  if (preset === 'quarter') return quarterOf(month);
  if (preset === 'lastQuarter') return quarterOf(shiftMonth(month, -MONTHS_PER_QUARTER));
  return { from: addDays(today, 1 - RELATIVE_RANGE_DAYS[preset]), to: today };
}

/** The period that a report compares itself with, right before its own: as many whole months, or else as many days. */
export function previousPeriod(unit: ReportPeriodUnit, { from, to }: DateRange): DateRange {
  const dayBefore = addDays(from, -1);
  const days = daysBetween(from, to) + 1;
  const hasWholeMonths = [from, addDays(to, 1)].every((day) => day.endsWith('-01'));
  const months = hasWholeMonths ? Math.round(days / DAYS_PER_MONTH) : 0;
  const start = months > 0 ? `${shiftMonth(monthOf(from), -months)}-01` : addDays(from, -days);
  return periodBounds(unit, dayBefore) ?? { from: start, to: dayBefore };
}

/** The day that a period picker selects when it moves by `count` periods: today, where the new period holds it. */
export function stepPeriod(
  unit: PeriodUnit | ReportPeriodUnit,
  day: string,
  count: number,
  today: string,
): string {
  if (unit === 'day') return addDays(day, count);
  const months = unit === 'year' ? MONTHS_PER_YEAR * count : count;
  const target = unit === 'week' ? addDays(day, 7 * count) : `${shiftMonth(monthOf(day), months)}-01`;
  const bounds = periodBounds(unit, target);
  if (!bounds) return day;
  return bounds.from <= today && today <= bounds.to ? today : bounds.from;
}
