import { monthOf } from '@qor/core/dates';
import { formatDay, formatMonth, formatShortWeekday } from '@qor/core/formats';
import type { SeriesStep } from '../../../shared/records/reports';
import { uiTexts } from '../../texts/ui-texts';

/** Names one point of a trend; its key is the first day of the day, week or month. */
export function trendPointLabel(step: SeriesStep, key: string): string {
  if (step === 'month') return formatMonth(monthOf(key));
  return step === 'week' ? uiTexts.report.weekOf(formatDay(key)) : formatShortWeekday(key);
}

/** The short label under a chart's axis: "03/2025" or "07/03". */
export function trendAxisLabel(step: SeriesStep, key: string): string {
  const [year, month, day] = key.split('-');
  return step === 'month' ? `${month}/${year}` : `${day}/${month}`;
}
