/*
 * Shows the notification switches and, while do not disturb is on, the two times that bound it.
 * Turning it off only hides the times; they stay in the settings.
 */
import { useSettings } from '../../client/use-settings';
import { TimeField } from '../../screens/shared/time-field';
import { uiTexts } from '../../texts/ui-texts';
import { Section } from '../../ui/section';
import { SettingCheckbox } from './setting-checkbox';

export function NotificationSettingsSection() {
  const { settings, update } = useSettings();
  // An empty time is falsy and is not passed to update, so clearing a field leaves the last saved
  // time in place.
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
