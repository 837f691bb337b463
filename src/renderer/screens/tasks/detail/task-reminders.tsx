/*
 * Lists the reminders of a task and lets them be removed or picked from set offsets. Both ways
 * build the next list from the current one and send it whole through update, so quick changes add
 * up before the task is back.
 */
import type { Reminder } from '@qor/core/payloads';
import type { TaskDetails } from '../../../../shared/records/tasks';
import { useQuickChanges } from '../../../client/use-quick-changes';
import { uiTexts } from '../../../texts/ui-texts';
import { SavedSelect } from '../../../ui/saved-select';
import { ReminderList } from '../../shared/drawer';
import { DetailSection } from './detail-section';
import { reminderLabel, reminderPayload } from './reminder-texts';
import type { UpdateTask } from './task-detail';

/**
 * Reminders are compared by their JSON text, so both sides need the same keys in the same order.
 * That is why a listed reminder goes through reminderPayload before it is removed.
 */
const keyOf = (reminder: Reminder) => JSON.stringify(reminder);

const without = (reminders: readonly Reminder[], removed: Reminder) =>
  reminders.filter((reminder) => keyOf(reminder) !== keyOf(removed));

/** For a task with a due date: reminders are counted back from it. */
export function TaskReminders({ task, update }: { task: TaskDetails; update: UpdateTask }) {
  const { reminders, dueTime } = task;
  const change = useQuickChanges(reminders.map(reminderPayload), (next) => update({ reminders: next }));
  const used = new Set(reminders.map(({ offsetMinutes }) => offsetMinutes));

  // Takes the offset out before adding it, so picking it again before the list comes back moves it
  // to the end instead of doubling it.
  const add = (offsetMinutes: number) =>
    change((current) => [...without(current, { offsetMinutes }), { offsetMinutes }]);

  return (
    <DetailSection title={uiTexts.task.reminders} isSmall>
      <ReminderList
        reminders={reminders}
        describe={reminderLabel}
        removeLabel={(text) => `${uiTexts.common.remove}: ${text}`}
        onRemove={(reminder) => change((current) => without(current, reminderPayload(reminder)))}
      />
      <SavedSelect aria-label={uiTexts.reminder.add} value="" onChange={(minutes) => add(Number(minutes))}>
        <option value="" disabled>
          {uiTexts.reminder.add}
        </option>
        {uiTexts.reminder.options
          .filter(([minutes]) => !used.has(minutes))
          .map(([minutes, text]) => (
            <option key={minutes} value={minutes}>
              {text}
            </option>
          ))}
      </SavedSelect>
      {!dueTime && <p className="muted small">{uiTexts.reminder.noTime}</p>}
    </DetailSection>
  );
}
