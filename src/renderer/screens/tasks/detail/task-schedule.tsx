import type { TaskDetails } from '../../../../shared/records/tasks';
import './task-schedule.css';
import { uiTexts } from '../../../texts/ui-texts';
import { DateInput } from '../../../ui/date-input';
import { Field } from '../../../ui/field';
import { TimeField } from '../../shared/time-field';
import { RecurrenceEditor } from './recurrence-editor';
import type { UpdateTask } from './task-detail';
import { TaskReminders } from './task-reminders';
import { useDueDate } from './use-due-date';

export function TaskSchedule({ task, update }: { task: TaskDetails; update: UpdateTask }) {
  const { startDate, dueDate, dueTime } = task;
  const isStage = task.parentId !== null;
  const dueInput = useDueDate(task, update);
  return (
    <div className="drawer-frame">
      <div className="task-schedule__row">
        <Field label={uiTexts.task.startDate}>
          <DateInput
            value={startDate}
            max={dueDate ?? undefined}
            onChange={(day) => update({ startDate: day })}
          />
        </Field>
        <Field label={uiTexts.task.dueDate}>
          <DateInput value={dueDate} {...dueInput} />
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
