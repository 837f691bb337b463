import { toTimeKey } from './dates';
import type { Settings } from './settings';

/** The first minute belongs to the quiet hours, the last doesn't; a start later than the end crosses midnight. */
export function isWithinDoNotDisturb(
  { dndEnabled, dndStart, dndEnd }: Pick<Settings, 'dndEnabled' | 'dndStart' | 'dndEnd'>,
  now: Date,
): boolean {
  if (!dndEnabled || dndStart === dndEnd) return false;
  const time = toTimeKey(now);
  return dndStart < dndEnd ? time >= dndStart && time < dndEnd : time >= dndStart || time < dndEnd;
}
