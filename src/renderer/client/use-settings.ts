/*
 * Gives a screen the loaded settings and a stable `update` function, which passes a patch to the
 * store's `updateSettings` from inside the shared action runner rather than calling it directly.
 */
import type { Settings, SettingsPatch } from '@qor/core/settings';
import { useCallback } from 'react';
import { useAppState } from './app-state';
import { useAction } from './use-action';

/** For screens behind the gate, where the settings are always loaded. */
export function useSettings() {
  const settings = useAppState((state) => state.settings) as Settings;
  const updateSettings = useAppState((state) => state.updateSettings);
  const run = useAction();
  const update = useCallback(
    (patch: SettingsPatch) => run(() => updateSettings(patch)),
    [run, updateSettings],
  );
  return { settings, update };
}
