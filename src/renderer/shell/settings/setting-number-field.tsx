import type { Settings } from '@qor/core/settings';
import { useSettings } from '../../client/use-settings';
import type { settings as settingTexts } from '../../texts/settings';
import { uiTexts } from '../../texts/ui-texts';
import { CommitInput } from '../../ui/commit-input';
import { Field } from '../../ui/field';

type NumberSetting = {
  [Name in keyof Settings]: Settings[Name] extends number ? Name : never;
}[keyof Settings];
type NamedSetting = NumberSetting & keyof typeof settingTexts;

type SettingNumberFieldProps = { min: number; max: number } & (
  | { name: NamedSetting; label?: string }
  | { name: NumberSetting; label: string }
);

/** One setting that is a whole number. Anything else that is typed stays in the field and goes when it is left. */
export function SettingNumberField({ name, label, min, max }: SettingNumberFieldProps) {
  const { settings, update } = useSettings();

  function commit(text: string): void {
    const value = Number(text);
    if (text.trim() && Number.isInteger(value) && min <= value && value <= max)
      void update({ [name]: value });
  }

  return (
    <Field label={label ?? uiTexts.settings[name as NamedSetting]}>
      <CommitInput type="number" min={min} max={max} value={String(settings[name])} onCommit={commit} />
    </Field>
  );
}
