/*
 * Stacks the general settings and the update settings into one tab, without state.
 */
import { UpdateSettingsSection } from '../../updates/update-settings-section';
import { GeneralSettingsSection } from './general-settings-section';

export function GeneralSettingsTab() {
  return (
    <>
      <GeneralSettingsSection />
      <UpdateSettingsSection />
    </>
  );
}
