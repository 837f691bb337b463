/*
 * Ties each settings tab to the component that draws it, and derives the type of the keys and the
 * list of labels from that one table. A new tab needs an entry here and a text under the same key.
 */
import { uiTexts } from '../../texts/ui-texts';
import { AboutSettingsTab } from './about/about-settings-tab';
import { BackupSettingsTab } from './backup/backup-settings-tab';
import { DevicesSettingsTab } from './devices/devices-settings-tab';
import { FocusSettingsSection } from './focus-settings-section';
import { GeneralSettingsTab } from './general/general-settings-tab';
import { NotificationSettingsSection } from './notification-settings-section';
import { SecuritySettingsSection } from './security/security-settings-section';
import { StorageSettingsTab } from './storage/storage-settings-tab';

/** In the order in which the page offers them. */
export const SETTINGS_TABS = Object.freeze({
  general: GeneralSettingsTab,
  focus: FocusSettingsSection,
  notifications: NotificationSettingsSection,
  security: SecuritySettingsSection,
  backup: BackupSettingsTab,
  devices: DevicesSettingsTab,
  storage: StorageSettingsTab,
  about: AboutSettingsTab,
});

export type SettingsTab = keyof typeof SETTINGS_TABS;

/**
 * Pairs of key and label in the order of the table, starting with "general". The cast is needed
 * because Object.keys is typed as plain strings.
 */
export const SETTINGS_TAB_LABELS = (Object.keys(SETTINGS_TABS) as SettingsTab[]).map(
  (tab) => [tab, uiTexts.settings.tabs[tab]] as const,
);
