import { addDays, type DateRange, dayOf, daysBetween } from '@qor/core/dates';
import { periodBounds } from '@qor/core/periods';
import type { SeriesPoint, SeriesStep } from '../../../shared/records/reports';
import type { PeriodFacts } from './period-facts';

/** The longest periods that get a point per day and a point per week. */
const MAX_DAYS = 45;
const MAX_DAYS_BY_WEEK = 210;

/** The course of a period: one point for each day, week or month that it touches. */
export function buildSeries(
  period: DateRange,
  facts: PeriodFacts,
): { step: SeriesStep; points: SeriesPoint[] } {
  const days = daysBetween(period.from, period.to) + 1;
  const step = stepOf(days);
  const points: SeriesPoint[] = [];
  const pointOfDay = new Map<string, SeriesPoint>();
  for (let index = 0; index < days; index++) {
    const day = addDays(period.from, index);
    if (index === 0 || periodBounds(step, day)!.from === day) {
      points.push({ key: day, completed: 0, created: 0, documents: 0, focusMs: 0 });
    }
    pointOfDay.set(day, points.at(-1)!);
  }
  const pointAt = (at: number) => pointOfDay.get(dayOf(at))!;
  for (const { at } of facts.completions) pointAt(at).completed += 1;
  for (const at of facts.creations) pointAt(at).created += 1;
  for (const { at, focusedMs } of facts.focused) pointAt(at).focusMs += focusedMs;
  for (const { documentDate } of facts.documents) {
    // Others are there for another of their dates.
    const point = pointOfDay.get(documentDate);
    if (point) point.documents += 1;
  }
  return { step, points };
}

function stepOf(days: number): SeriesStep {
  if (days <= MAX_DAYS) return 'day';
  return days <= MAX_DAYS_BY_WEEK ? 'week' : 'month';
}
