/*
 * Lays out the number fields of the focus timer and the switch for continuing by itself, each
 * bound to its setting by name.
 */
import { uiTexts } from '../../texts/ui-texts';
import { Section } from '../../ui/section';
import { SettingCheckbox } from './setting-checkbox';
import { SettingNumberField } from './setting-number-field';

/**
 * The daily goal alone may be 0; its upper bound of 1440 is the number of minutes in a day.
 */
export function FocusSettingsSection() {
  return (
    <Section className="form-card">
      <div className="form-card__grid">
        <SettingNumberField name="focusMinutes" min={1} max={180} />
        <SettingNumberField name="shortBreakMinutes" min={1} max={60} />
        <SettingNumberField name="longBreakMinutes" min={1} max={120} />
        <SettingNumberField name="cyclesBeforeLongBreak" min={1} max={12} />
        <SettingNumberField name="dailyFocusGoalMinutes" min={0} max={1440} />
      </div>
      <SettingCheckbox name="autoContinueStages" hint={uiTexts.settings.autoContinueStagesHint} />
    </Section>
  );
}
