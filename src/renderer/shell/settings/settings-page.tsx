import { useSearchParams } from 'react-router';
import { uiTexts } from '../../texts/ui-texts';
import { SegmentedControl } from '../../ui/segmented-control';
import '../../ui/form-page.css';
import './settings-page.css';
import { SETTINGS_TAB_LABELS, SETTINGS_TABS, type SettingsTab } from './settings-tabs';

const isTab = (name: string | null): name is SettingsTab =>
  name !== null && Object.hasOwn(SETTINGS_TABS, name);

export function SettingsPage() {
  const [search, setSearch] = useSearchParams();
  const asked = search.get('tab');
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
