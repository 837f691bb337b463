/*
 * Words durations and fractions for display, rounded to whole minutes and whole percents.
 */
import { minutesOf } from '@qor/core/formats';
import { uiTexts } from '../../texts/ui-texts';

/** "45 phút", "2 giờ" or "1 giờ 30 phút". */
export function formatDuration(ms: number): string {
  // Rounding comes before the split: 59.5 minutes become 60 and read as one hour, not as 60
  // minutes.
  const total = minutesOf(ms);
  const hours = Math.floor(total / 60);
  const minutes = total % 60;
  if (hours === 0) return uiTexts.report.minutes(minutes);
  if (minutes === 0) return uiTexts.report.hours(hours);
  return `${uiTexts.report.hours(hours)} ${uiTexts.report.minutes(minutes)}`;
}

/**
 * Takes a fraction of 1: 0.756 gives "76%".
 */
export function formatPercent(fraction: number): string {
  return `${Math.round(fraction * 100)}%`;
}
