import { formatDateTime } from '@qor/core/formats';
import type { Reminder } from '@qor/core/payloads';
import type { TaskReminderRecord } from '../../../../shared/records/tasks';
import { uiTexts } from '../../../texts/ui-texts';

/** A stored reminder as it is sent back. */
export function reminderPayload({ offsetMinutes, remindAt }: TaskReminderRecord): Reminder {
  return offsetMinutes === null ? { remindAt } : { offsetMinutes };
}

/** "Trước 1 ngày (08/03/2026 09:00)", or the moment alone where it was chosen itself. */
export function reminderLabel({ offsetMinutes, remindAt }: TaskReminderRecord): string {
  const moment = formatDateTime(remindAt);
  if (offsetMinutes === null) return moment;
  const named = uiTexts.reminder.options.find(([minutes]) => minutes === offsetMinutes);
  return `${named?.[1] ?? uiTexts.reminder.minutesBefore(offsetMinutes)} (${moment})`;
}
