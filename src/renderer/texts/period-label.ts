import { monthOf } from '@qor/core/dates';
import { formatDay, formatFullDate, formatMonth } from '@qor/core/formats';
import { type PeriodUnit, periodBounds, type ReportPeriodUnit } from '@qor/core/periods';
import { period } from './period';

/** Names the period of a unit that holds a day; units without bounds of their own are named by its year. */
export function periodLabel(unit: PeriodUnit | ReportPeriodUnit, dateKey: string): string {
  switch (unit) {
    case 'day':
      return formatFullDate(dateKey);
    case 'week': {
      const { from, to } = periodBounds(unit, dateKey)!;
      return `${formatDay(from)} – ${formatDay(to)}`;
    }
    case 'month':
      return formatMonth(monthOf(dateKey));
    default:
      return period.year(dateKey.slice(0, 4));
  }
}
