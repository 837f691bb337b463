/*
 * Holds the general, focus and notification parts of the settings. Reads come from useSettings and
 * changes go out at once through update or through the fields bound by name, so there is no save
 * button and no draft state here. The startup part also asks the main program for its status,
 * since the saved wish and what the system does can differ.
 */
import { type Settings, THEMES } from '@qor/core/settings';
import { ipcClient } from '../../client/ipc-client';
import { useQuery } from '../../client/use-query';
import { useSettings } from '../../client/use-settings';
import { TimeField } from '../../screens/shared/time-input';
import { uiTexts } from '../../texts/ui-texts';
import { Field } from '../../ui/field';
import { SavedSelect } from '../../ui/saved-select';
import { Section } from '../../ui/section';
import { UpdateSettingsSection } from '../updates/update-settings-section';
import { SettingCheckbox, SettingNumberField } from './setting-fields';
import './settings.css';

/** The program starts with the system as far as the system lets it. */
function StartupSettings() {
  const { openAtLogin, startMinimized } = useSettings().settings;
  // The key is built from both settings, for example {"openAtLogin":true,"startMinimized":false},
  // so that flipping either one asks for a fresh status.
  const { data: status } = useQuery(
    () => ipcClient.app.startup(),
    JSON.stringify({ openAtLogin, startMinimized }),
  );
  // Starting minimized has a meaning only together with starting at login, so it depends on that
  // switch. The blocked message needs it too, while the unsupported one shows either way.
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

function GeneralSettingsSection() {
  const { settings, update } = useSettings();
  // THEMES supplies the options, which is why the string from the select can be cast to the theme
  // type. A new theme also needs an entry under uiTexts.settings.themes.
  return (
    <Section className="form-card">
      <Field label={uiTexts.settings.theme} className="form-card__choice">
        <SavedSelect
          value={settings.theme}
          onChange={(theme) => update({ theme: theme as Settings['theme'] })}
        >
          {THEMES.map((theme) => (
            <option key={theme} value={theme}>
              {uiTexts.settings.themes[theme]}
            </option>
          ))}
        </SavedSelect>
      </Field>
      <SettingCheckbox name="closeToTray" hint={uiTexts.settings.closeToTrayHint} />
      <StartupSettings />
    </Section>
  );
}

export function GeneralSettingsTab() {
  return (
    <>
      <GeneralSettingsSection />
      <UpdateSettingsSection />
    </>
  );
}

/**
 * The bounds are given per field here. A goal of 0 is accepted, whereas the lengths and the cycle
 * count start at 1.
 */
export function FocusSettingsSection() {
  return (
    <Section className="form-card">
      <div className="form-card__grid">
        <SettingNumberField name="focusMinutes" min={1} max={180} />
        <SettingNumberField name="shortBreakMinutes" min={1} max={60} />
        <SettingNumberField name="longBreakMinutes" min={1} max={120} />
        <SettingNumberField name="cyclesBeforeLongBreak" min={1} max={12} />
        <SettingNumberField name="dailyFocusGoalMinutes" min={0} max={1440} />
      </div>
      <SettingCheckbox name="autoContinueStages" hint={uiTexts.settings.autoContinueStagesHint} />
    </Section>
  );
}

export function NotificationSettingsSection() {
  const { settings, update } = useSettings();
  // Each time is saved by itself. The guard before update drops an empty value, so a half-cleared
  // field cannot overwrite a stored time.
  return (
    <Section className="form-card">
      <SettingCheckbox name="notificationsEnabled" />
      <SettingCheckbox name="hideNotificationContent" />
      <SettingCheckbox name="dndEnabled" />
      {settings.dndEnabled && (
        <div className="form-card__row">
          <TimeField
            label={uiTexts.settings.dndFrom}
            value={settings.dndStart}
            onChange={(dndStart) => dndStart && update({ dndStart })}
          />
          <TimeField
            label={uiTexts.settings.dndTo}
            value={settings.dndEnd}
            onChange={(dndEnd) => dndEnd && update({ dndEnd })}
          />
        </div>
      )}
      <p className="muted small">{uiTexts.settings.notificationLimit}</p>
    </Section>
  );
}
