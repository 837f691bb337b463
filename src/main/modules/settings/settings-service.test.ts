/*
 * Checks that settings are merged, announced and stored, and that a broken record does not keep
 * the service from starting.
 */
import { DEFAULT_SETTINGS } from '@qor/core/settings';
import { expect, it, vi } from 'vitest';
import { AppStateStore } from '../../database/app-state-store';
import { openTestDatabase } from '../../database/test-database';
import { SettingsService } from './settings-service';

it('keeps a changed setting, tells every listener and is the same after a restart', () => {
  const stateStore = new AppStateStore(openTestDatabase());
  const service = new SettingsService({ stateStore });
  expect(service.get()).toEqual(DEFAULT_SETTINGS);
  const listener = vi.fn();
  service.onChange(listener);
  // Added twice on purpose: listeners form a set, so one change must still make one call.
  service.onChange(listener);

  const changed = { ...DEFAULT_SETTINGS, focusMinutes: 50 };
  expect(service.update({ focusMinutes: 50 })).toEqual(changed);
  expect(listener.mock.calls).toEqual([[changed]]);
  // A second service on the same store stands for the restart.
  expect(new SettingsService({ stateStore }).get()).toEqual(changed);
});

it('opens with the good part of a damaged record', () => {
  const stateStore = new AppStateStore(openTestDatabase());
  // The text in place of a number and the unknown key are dropped, while the valid theme stays.
  stateStore.set('settings', { focusMinutes: 'long', theme: 'dark', gone: 1 });
  expect(new SettingsService({ stateStore }).get()).toEqual({ ...DEFAULT_SETTINGS, theme: 'dark' });
});
