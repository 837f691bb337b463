import type { Settings } from '@qor/core/settings';
import { useSettings } from '../../client/use-settings';
import type { settings as settingTexts } from '../../texts/settings';
import { uiTexts } from '../../texts/ui-texts';
import { Checkbox } from '../../ui/checkbox';

type Switch = {
  [Name in keyof Settings]: Settings[Name] extends boolean ? Name : never;
}[keyof Settings] &
  keyof typeof settingTexts;

/** One setting that is on or off. */
export function SettingCheckbox({ name, hint }: { name: Switch; hint?: string }) {
  const { settings, update } = useSettings();
  return (
    <Checkbox
      label={uiTexts.settings[name]}
      hint={hint}
      checked={settings[name]}
      onChange={({ target }) => update({ [name]: target.checked })}
    />
  );
}
