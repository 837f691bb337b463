/*
 * Draws the settings page with one tab open. The open tab lives in the "tab" query parameter
 * alone: choosing another rewrites the URL, and the render that follows looks up the matching
 * component. One table gives the order, the labels and the check of what the URL asks for.
 */
import { useSearchParams } from 'react-router';
import { uiTexts } from '../../texts/ui-texts';
import { SegmentedControl } from '../../ui/segmented-control';
import { AboutSettingsTab } from './about-settings-tab';
import { BackupSettingsTab } from './backup-settings-tab';
import { DevicesSettingsTab } from './devices/devices-settings-tab';
import { FocusSettingsSection, GeneralSettingsTab, NotificationSettingsSection } from './preference-tabs';
import { SecuritySettingsSection } from './security-settings-section';
import { StorageSettingsTab } from './storage/storage-settings-tab';
import '../../ui/form-page.css';
import './settings.css';

/** In the order in which the page offers them. */
const SETTINGS_TABS = Object.freeze({
  general: GeneralSettingsTab,
  focus: FocusSettingsSection,
  notifications: NotificationSettingsSection,
  security: SecuritySettingsSection,
  backup: BackupSettingsTab,
  devices: DevicesSettingsTab,
  storage: StorageSettingsTab,
  about: AboutSettingsTab,
});

type SettingsTab = keyof typeof SETTINGS_TABS;

/**
 * Object.keys keeps the order in which the table is written, so the control shows the tabs in that
 * order.
 */
const SETTINGS_TAB_LABELS = (Object.keys(SETTINGS_TABS) as SettingsTab[]).map(
  (tab) => [tab, uiTexts.settings.tabs[tab]] as const,
);

/**
 * Own keys only: with "in", a name such as "toString" would pass and an inherited function would
 * be rendered as a tab.
 */
const isTab = (name: string | null): name is SettingsTab =>
  name !== null && Object.hasOwn(SETTINGS_TABS, name);

export function SettingsPage() {
  const [search, setSearch] = useSearchParams();
  const asked = search.get('tab');
  // A missing or unknown name shows the general tab; the URL itself is left as it is.
  const tab = isTab(asked) ? asked : 'general';
  const Content = SETTINGS_TABS[tab];
  return (
    <div className="form-page">
      <h1>{uiTexts.settings.title}</h1>
      <SegmentedControl
        label={uiTexts.settings.title}
        items={SETTINGS_TAB_LABELS}
        value={tab}
        // The way back leads out of the settings, not through every tab.
        onChange={(next) => setSearch({ tab: next }, { replace: true })}
        className="settings-page__tabs"
      />
      <Content />
    </div>
  );
}
