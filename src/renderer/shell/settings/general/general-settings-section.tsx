/*
 * Offers the theme, the choice of closing to the tray, and the startup settings. The theme is
 * saved through update as soon as the select reports a change; the other controls work by setting
 * name.
 */
import { type Settings, THEMES } from '@qor/core/settings';
import { useSettings } from '../../../client/use-settings';
import { uiTexts } from '../../../texts/ui-texts';
import { Field } from '../../../ui/field';
import { SavedSelect } from '../../../ui/saved-select';
import { Section } from '../../../ui/section';
import { SettingCheckbox } from '../setting-checkbox';
import { StartupSettings } from './startup-settings';

export function GeneralSettingsSection() {
  const { settings, update } = useSettings();
  // The select hands back a plain string; the cast holds because the options are built from
  // THEMES.
  return (
    <Section className="form-card">
      <Field label={uiTexts.settings.theme} className="form-card__choice">
        <SavedSelect
          value={settings.theme}
          onChange={(theme) => update({ theme: theme as Settings['theme'] })}
        >
          {THEMES.map((theme) => (
            <option key={theme} value={theme}>
              {uiTexts.settings.themes[theme]}
            </option>
          ))}
        </SavedSelect>
      </Field>
      <SettingCheckbox name="closeToTray" hint={uiTexts.settings.closeToTrayHint} />
      <StartupSettings />
    </Section>
  );
}
