/*
 * Shows the startup switches along with what the system reports about them, so a wish that is
 * saved but not honoured becomes visible.
 */
import { ipcClient } from '../../../client/ipc-client';
import { useQuery } from '../../../client/use-query';
import { useSettings } from '../../../client/use-settings';
import { uiTexts } from '../../../texts/ui-texts';
import { SettingCheckbox } from '../setting-checkbox';
import './startup-settings.css';

/** The program starts with the system as far as the system lets it. */
export function StartupSettings() {
  const { openAtLogin, startMinimized } = useSettings().settings;
  // Both settings form the query key, so a change to either gives a new key and the status is not
  // kept from before.
  const { data: status } = useQuery(
    () => ipcClient.app.startup(),
    JSON.stringify({ openAtLogin, startMinimized }),
  );
  // Until the status arrives neither message shows.
  return (
    <>
      <SettingCheckbox name="openAtLogin" hint={uiTexts.settings.openAtLoginHint} />
      {openAtLogin && <SettingCheckbox name="startMinimized" hint={uiTexts.settings.startMinimizedHint} />}
      {status && !status.isSupported && <p className="muted small">{uiTexts.settings.startupUnsupported}</p>}
      {openAtLogin && status?.isBlocked && (
        <p className="startup-settings__blocked">{uiTexts.settings.startupBlocked}</p>
      )}
    </>
  );
}
