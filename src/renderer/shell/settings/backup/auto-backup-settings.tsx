/*
 * Edits the settings for automatic backups: whether, how often, how many to keep and how much
 * space they may take. The selects save through `update`, while the checkbox and the number field
 * are given just the name of their setting. The size list adapts to the saved value, so that the
 * select can always show it.
 */
import { formatFileSize } from '@qor/core/formats';
import { useSettings } from '../../../client/use-settings';
import { uiTexts } from '../../../texts/ui-texts';
import { Field } from '../../../ui/field';
import { SavedSelect } from '../../../ui/saved-select';
import { Section } from '../../../ui/section';
import { SettingCheckbox } from '../setting-checkbox';
import { SettingNumberField } from '../setting-number-field';
import './auto-backup-settings.css';

/**
 * The longest, 168 hours, is a week.
 */
const BACKUP_INTERVAL_HOURS = Object.freeze([6, 12, 24, 72, 168]);

/**
 * Turns the saved megabytes into the bytes that `formatFileSize` expects: 1024 becomes
 * 1,073,741,824.
 */
const MEGABYTE = 1024 * 1024;
/** 0: no limit. */
const BACKUP_SIZES_MB: readonly number[] = Object.freeze([512, 1024, 2048, 5120, 10_240, 0]);

/** A size that was set elsewhere stays on offer. */
function backupSizeOptions(current: number): readonly number[] {
  // 3000 is put in front of the fixed sizes; 5120 is already among them and isn't offered twice.
  return BACKUP_SIZES_MB.includes(current) ? BACKUP_SIZES_MB : [current, ...BACKUP_SIZES_MB];
}

export function AutoBackupSettings() {
  // Option values are strings, hence `Number` before saving. Turning automatic backups off
  // disables the interval alone. A size of 0 is saved as it is and only its label differs.
  const { settings, update } = useSettings();
  const { autoBackupEnabled, autoBackupIntervalHours, autoBackupMaxMb } = settings;
  return (
    <Section className="form-card">
      <div className="form-card__row auto-backup">
        <div className="auto-backup__switch">
          <SettingCheckbox name="autoBackupEnabled" label={uiTexts.backup.auto} />
        </div>
        <Field label={uiTexts.backup.interval}>
          <SavedSelect
            disabled={!autoBackupEnabled}
            value={String(autoBackupIntervalHours)}
            onChange={(hours) => update({ autoBackupIntervalHours: Number(hours) })}
          >
            {BACKUP_INTERVAL_HOURS.map((hours) => (
              <option key={hours} value={hours}>
                {uiTexts.backup.hours(hours)}
              </option>
            ))}
          </SavedSelect>
        </Field>
        <SettingNumberField name="autoBackupKeep" label={uiTexts.backup.keep} min={1} max={100} />
        <Field label={uiTexts.backup.maxSize}>
          <SavedSelect
            value={String(autoBackupMaxMb)}
            onChange={(size) => update({ autoBackupMaxMb: Number(size) })}
          >
            {backupSizeOptions(autoBackupMaxMb).map((size) => (
              <option key={size} value={size}>
                {size === 0 ? uiTexts.backup.unlimited : formatFileSize(size * MEGABYTE)}
              </option>
            ))}
          </SavedSelect>
        </Field>
      </div>
      <p className="muted small">{uiTexts.backup.limitNote}</p>
    </Section>
  );
}
