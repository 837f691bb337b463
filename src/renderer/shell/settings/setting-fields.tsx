import type { Settings } from '@qor/core/settings';
import { useSentValue } from '../../client/use-sent-value';
import { useSettings } from '../../client/use-settings';
import type { settings as settingTexts } from '../../texts/settings';
import { uiTexts } from '../../texts/ui-texts';
import { Checkbox } from '../../ui/checkbox';
import { CommitInput } from '../../ui/commit-input';
import { Field } from '../../ui/field';

type SettingOf<Value> = {
  [Name in keyof Settings]: Settings[Name] extends Value ? Name : never;
}[keyof Settings];
type OwnText = keyof typeof settingTexts;

/** A setting of one type of value, and what it is called where the settings' texts have nothing under its name. */
type NamedSetting<Value> =
  { name: SettingOf<Value> & OwnText; label?: string } | { name: SettingOf<Value>; label: string };

function settingLabel({ name, label }: NamedSetting<unknown>): string {
  return label ?? (uiTexts.settings[name as OwnText] as string);
}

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
