/*
 * Reads the stored settings once at the start and answers from memory after that. A change is
 * merged, checked, stored and then told to the listeners.
 */
import { readSettings, type Settings, type SettingsPatch } from '@qor/core/settings';
import type { AppStateStore } from '../../database/app-state-store';

const STATE_KEY = 'settings';

/** The settings of this computer, held in memory for everyone who needs one. */
export class SettingsService {
  readonly #stateStore: AppStateStore;
  readonly #listeners = new Set<(settings: Settings) => void>();
  #settings: Settings;

  constructor({ stateStore }: { stateStore: AppStateStore }) {
    this.#stateStore = stateStore;
    this.#settings = readSettings(stateStore.get(STATE_KEY));
  }

  get(): Settings {
    return this.#settings;
  }

  update(patch: SettingsPatch): Settings {
    const settings = readSettings({ ...this.#settings, ...patch });
    // Stored before anything else changes: if this throws, memory keeps the old settings and no
    // listener hears of new ones.
    this.#stateStore.set(STATE_KEY, settings);
    this.#settings = settings;
    for (const listener of this.#listeners) listener(settings);
    return settings;
  }

  onChange(listener: (settings: Settings) => void): void {
    this.#listeners.add(listener);
  }
}
