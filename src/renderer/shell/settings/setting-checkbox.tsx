/*
 * Draws one boolean setting as a checkbox: the stored value passes through useSentValue, and a
 * click hands that hook both the new value and the result of the update that stores it.
 */
import { useSentValue } from '../../client/use-sent-value';
import { useSettings } from '../../client/use-settings';
import { Checkbox } from '../../ui/checkbox';
import { type NamedSetting, settingLabel } from './named-setting';

/** One setting that is on or off. */
export function SettingCheckbox({ hint, ...setting }: NamedSetting<boolean> & { hint?: string }) {
  const { settings, update } = useSettings();
  const [isOn, keep] = useSentValue(settings[setting.name]);
  return (
    <Checkbox
      label={settingLabel(setting)}
      hint={hint}
      checked={isOn}
      onChange={({ target: { checked } }) => keep(checked, update({ [setting.name]: checked }))}
    />
  );
}
