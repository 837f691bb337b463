/*
 * Lets the user choose after how many idle minutes the vault locks, and saves the choice at once
 * through update.
 */
import { useSettings } from '../../../client/use-settings';
import { uiTexts } from '../../../texts/ui-texts';
import { Field } from '../../../ui/field';
import { SavedSelect } from '../../../ui/saved-select';

/** Minutes without input; 0: never. */
const AUTO_LOCK_CHOICES = Object.freeze([0, 1, 5, 10, 15, 30, 60]);

export function AutoLockField() {
  const { settings, update } = useSettings();
  // The select works with strings and the setting is a number: 15 goes in as '15', and '0' comes
  // back as 0, which is labelled as never.
  return (
    <Field label={uiTexts.settings.autoLock} hint={uiTexts.settings.lockNote}>
      <SavedSelect
        value={String(settings.autoLockMinutes)}
        onChange={(minutes) => update({ autoLockMinutes: Number(minutes) })}
        className="form-card__choice"
      >
        {AUTO_LOCK_CHOICES.map((minutes) => (
          <option key={minutes} value={minutes}>
            {minutes === 0 ? uiTexts.settings.never : uiTexts.settings.minutes(minutes)}
          </option>
        ))}
      </SavedSelect>
    </Field>
  );
}
