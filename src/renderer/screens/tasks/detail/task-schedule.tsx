/*
 * Edits the start, the due date and time, the repetition and the reminders of a task. The due date
 * rules the rest: without one the time is disabled and a hint stands in for repetition and
 * reminders. A day that was sent or is still being typed counts as well as a stored one. A
 * remembered start links one change of the due date to the next, so that a correction can undo
 * what a wrong day did to the start.
 */
import { formatDateTime } from '@qor/core/formats';
import type { Reminder } from '@qor/core/payloads';
import { useRef, useState } from 'react';
import type { TaskDetails, TaskReminderRecord } from '../../../../shared/records/tasks';
import { useQuickChanges } from '../../../client/use-quick-changes';
import { useSentValue } from '../../../client/use-sent-value';
import { uiTexts } from '../../../texts/ui-texts';
import { DateInput } from '../../../ui/date-input';
import { Field } from '../../../ui/field';
import { SavedSelect } from '../../../ui/saved-select';
import { ReminderList } from '../../shared/drawer';
import { TimeField } from '../../shared/time-input';
import { DetailSection } from './detail-section';
import { RecurrenceEditor } from './recurrence-editor';
import type { UpdateTask } from './task-detail';
import '../tasks.css';

/** A stored reminder as it is sent back. */
function reminderPayload({ offsetMinutes, remindAt }: TaskReminderRecord): Reminder {
  // An offset wins over the moment: an offset of 60 is sent as { offsetMinutes: 60 } and its
  // remindAt is dropped. The check is against null, so an offset of 0 still counts as one.
  return offsetMinutes === null ? { remindAt } : { offsetMinutes };
}

/** "Trước 1 ngày (08/03/2026 09:00)", or the moment alone where it was chosen itself. */
function reminderLabel({ offsetMinutes, remindAt }: TaskReminderRecord): string {
  const moment = formatDateTime(remindAt);
  if (offsetMinutes === null) return moment;
  // An offset outside the offered choices has no ready text and gets one built from its minutes.
  const named = uiTexts.reminder.options.find(([minutes]) => minutes === offsetMinutes);
  return `${named?.[1] ?? uiTexts.reminder.minutesBefore(offsetMinutes)} (${moment})`;
}

/**
 * Equal means the same JSON text. A stored record has to pass through reminderPayload first, since
 * its id and other fields would make it differ.
 */
const keyOf = (reminder: Reminder) => JSON.stringify(reminder);

const without = (reminders: readonly Reminder[], removed: Reminder) =>
  reminders.filter((reminder) => keyOf(reminder) !== keyOf(removed));

/** For a task with a due date: reminders are counted back from it. */
function TaskReminders({ task, update }: { task: TaskDetails; update: UpdateTask }) {
  const { reminders, dueTime } = task;
  const change = useQuickChanges(reminders.map(reminderPayload), (next) => update({ reminders: next }));
  // Also holds null where a reminder has a moment of its own, which matches none of the offered
  // numbers.
  const used = new Set(reminders.map(({ offsetMinutes }) => offsetMinutes));

  // The menu is filtered by what is loaded, so an offset that was just sent can be picked once
  // more. Taking it out first keeps it from standing twice.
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

export function TaskSchedule({ task, update }: { task: TaskDetails; update: UpdateTask }) {
  const { startDate, dueTime } = task;
  // A stage gets no repetition, and its hint speaks of reminders alone.
  const isStage = task.parentId !== null;
  const [sentDue, keepDue] = useSentValue(task.dueDate);
  const [typedDue, setTypedDue] = useState<string | null>(null);
  // What needs a due date is there while the first one is still typed: Tab leads on to it.
  const dueDate = sentDue ?? typedDue;

  /** Where the start was before a due date that is earlier has pulled it along. */
  const pulledFrom = useRef<string | null>(null);

  /** The right due date puts back the start that a wrong one has moved, unless that was moved again since. */
  function changeDue(day: string | null): Promise<true | undefined> {
    // The start counts as pulled while it is still the remembered day, because the task is not
    // back yet, or once it equals the stored due date. Say the start is 10 March and the due date
    // becomes 1 March: the 10th is remembered and the start comes back as the 1st. A due date of
    // 15 March then sends the 10th along. A start on some third day was set since and is left
    // alone.
    const isMoved = pulledFrom.current !== null && [pulledFrom.current, task.dueDate].includes(startDate);
    const start = isMoved ? pulledFrom.current : startDate;
    // Days are compared as text, which gives the right order for the form 2026-03-10. A missing
    // start or a cleared due date pulls nothing.
    const isPulled = start !== null && day !== null && day < start;
    pulledFrom.current = isPulled ? start : null;
    // A spread of false adds no key, so startDate is in the patch just when the start goes back.
    // While the new day is still too early, the due date is sent alone and the start stays
    // remembered.
    const answer = update({ dueDate: day, ...(isMoved && !isPulled && { startDate: start }) });
    void keepDue(day, answer);
    return answer;
  }

  return (
    <div className="drawer-frame">
      <div className="task-schedule__row">
        <Field label={uiTexts.task.startDate}>
          <DateInput
            kind="start"
            value={startDate}
            max={dueDate ?? undefined}
            onChange={(day) => update({ startDate: day })}
          />
        </Field>
        <Field label={uiTexts.task.dueDate}>
          <DateInput kind="deadline" value={task.dueDate} onChange={changeDue} onType={setTypedDue} />
        </Field>
        <TimeField
          label={uiTexts.task.dueTime}
          value={dueTime ?? ''}
          disabled={!dueDate}
          onChange={(time) => update({ dueTime: time || null })}
        />
      </div>
      {dueDate ? (
        <>
          {!isStage && <RecurrenceEditor rule={task.recurrence} dueDate={dueDate} update={update} />}
          <TaskReminders task={task} update={update} />
        </>
      ) : (
        <p className="muted small">
          {isStage ? uiTexts.reminder.needDue : `${uiTexts.reminder.needDue} ${uiTexts.recurrence.needDue}`}
        </p>
      )}
    </div>
  );
}
