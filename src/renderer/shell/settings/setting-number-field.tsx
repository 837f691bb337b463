import { useSettings } from '../../client/use-settings';
import { CommitInput } from '../../ui/commit-input';
import { Field } from '../../ui/field';
import { type NamedSetting, settingLabel } from './named-setting';

type SettingNumberFieldProps = NamedSetting<number> & { min: number; max: number };

/** One setting that is a whole number. Anything else that is typed stays in the field and goes when it is left. */
export function SettingNumberField({ min, max, ...setting }: SettingNumberFieldProps) {
  const { settings, update } = useSettings();
  const saved = settings[setting.name];

  function commit(text: string) {
    const value = Number(text);
    // Digits alone: "1.000" is a thousand to the user, and one to the browser.
    const isValid = /^\d+$/.test(text) && min <= value && value <= max;
    return isValid && value !== saved ? update({ [setting.name]: value }) : undefined;
  }

  return (
    <Field label={settingLabel(setting)}>
      <CommitInput type="number" min={min} max={max} value={String(saved)} onCommit={commit} />
    </Field>
  );
}
