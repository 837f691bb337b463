import type { Settings, SettingsPatch } from '@qor/core/settings';
import { useAppState } from './app-state';
import { useAction } from './use-action';

/** For screens behind the gate, where the settings are always loaded. */
export function useSettings() {
  const settings = useAppState((state) => state.settings) as Settings;
  const updateSettings = useAppState((state) => state.updateSettings);
  const run = useAction();
  return { settings, update: (patch: SettingsPatch) => run(() => updateSettings(patch)) };
}
