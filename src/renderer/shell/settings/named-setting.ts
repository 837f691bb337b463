import type { Settings } from '@qor/core/settings';
import type { settings as settingTexts } from '../../texts/settings';
import { uiTexts } from '../../texts/ui-texts';

type SettingOf<Value> = {
  [Name in keyof Settings]: Settings[Name] extends Value ? Name : never;
}[keyof Settings];
type OwnText = keyof typeof settingTexts;

/** A setting of one type of value, and what it is called where the settings' texts have nothing under its name. */
export type NamedSetting<Value> =
  { name: SettingOf<Value> & OwnText; label?: string } | { name: SettingOf<Value>; label: string };

export function settingLabel({ name, label }: NamedSetting<unknown>): string {
  return label ?? (uiTexts.settings[name as OwnText] as string);
}
