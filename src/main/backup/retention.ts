import { HOUR_MS } from '@qor/core/dates';
import type { Settings } from '@qor/core/settings';

/** These are kept even where they take more room than the settings allow. */
const MIN_AUTOMATIC = 2;
const MEGABYTE = 1_048_576;

interface Backup {
  createdAt: number;
  sizeBytes: number;
}

/** Newest first. One dated after now is from before the clock was set back, and counts as the oldest. */
function byAge<T extends Backup>(backups: readonly T[], now: number): T[] {
  const isPast = ({ createdAt }: T) => Number(createdAt <= now);
  return backups.toSorted((a, b) => isPast(b) - isPast(a) || b.createdAt - a.createdAt);
}

export function isBackupDue(
  automatic: readonly Backup[],
  now: number,
  { autoBackupIntervalHours }: Pick<Settings, 'autoBackupIntervalHours'>,
): boolean {
  const [newest] = byAge(automatic, now);
  const age = now - (newest?.createdAt ?? 0);
  return age < 0 || age >= autoBackupIntervalHours * HOUR_MS;
}

/** Sooner, the next attempt may mend it: a drive that is not there today, or a disk that is full for a day. */
const LATE_INTERVALS = 3;

export function isBackupLate(
  madeAt: number | null,
  now: number,
  { autoBackupIntervalHours }: Pick<Settings, 'autoBackupIntervalHours'>,
): boolean {
  return now - (madeAt ?? 0) >= LATE_INTERVALS * autoBackupIntervalHours * HOUR_MS;
}

/** The automatic backups that no longer have a place. */
export function outdatedBackups<T extends Backup>(
  automatic: readonly T[],
  now: number,
  { autoBackupKeep, autoBackupMaxMb }: Pick<Settings, 'autoBackupKeep' | 'autoBackupMaxMb'>,
): T[] {
  const budget = autoBackupMaxMb === 0 ? Number.POSITIVE_INFINITY : autoBackupMaxMb * MEGABYTE;
  let total = 0;
  return byAge(automatic, now).filter(({ sizeBytes }, index) => {
    total += sizeBytes;
    const isKept = index < autoBackupKeep && (index < MIN_AUTOMATIC || total <= budget);
    return !isKept;
  });
}
