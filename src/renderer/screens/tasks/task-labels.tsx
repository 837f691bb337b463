/*
 * Holds the small labels that describe a task in a list: priority, dates, options, and what it
 * contains. Each works from the record it is given and leaves out what the task does not have, so
 * a caller can place them side by side without checking first. The current time comes in for a due
 * date alone, to tell whether it has passed.
 */
import { dueLabel, formatDay } from '@qor/core/formats';
import { StatusCategory } from '@qor/core/tasks';
import type { TaskRecord } from '../../../shared/records/tasks';
import { isTaskOverdue, subtaskPercent } from '../../client/task-state';
import { useNow } from '../../client/use-now';
import { uiTexts } from '../../texts/ui-texts';
import { classes } from '../../ui/classes';
import { ColorDot } from '../../ui/color-dot';
import { Icon } from '../../ui/icon';
import { ProgressBar } from '../shared/progress-bar';
import './tasks.css';

/** Shows nothing for a task without priority. */
export function PriorityLabel({ priority }: { priority: number }) {
  if (priority === 0) return null;
  // The number is used three times: priority 2 gives the class `priority-label--2`, the marks `!!`
  // and the text at index 2. It must not be negative, as `repeat` throws then.
  return (
    <span className={`priority-label priority-label--${priority}`}>
      {`${'!'.repeat(priority)} ${uiTexts.task.priorities[priority]}`}
    </span>
  );
}

interface TaskDueLabelProps {
  task: TaskRecord;
  /** Tells from when to when the task runs. */
  showSpan?: boolean;
}

export function TaskDueLabel({ task, showSpan = false }: TaskDueLabelProps) {
  // A due date wins over the start date, which DueDate shows as well when the span is wanted.
  if (task.dueDate) return <DueDate task={task} dueDate={task.dueDate} showSpan={showSpan} />;
  const isRunning = showSpan || task.statusCategory === StatusCategory.IN_PROGRESS;
  if (!task.startDate || !isRunning) return null;
  return (
    <span className="task-due-label">
      <Icon name="calendar" size={14} />
      {`${uiTexts.task.since(formatDay(task.startDate))}, ${uiTexts.task.noEnd}`}
    </span>
  );
}

/**
 * Kept apart from TaskDueLabel so that useNow is called in every render of this component, not
 * behind an early return.
 */
function DueDate({ task, dueDate, showSpan }: { task: TaskRecord; dueDate: string; showSpan: boolean }) {
  const isOverdue = isTaskOverdue(task, useNow());
  const text =
    showSpan && task.startDate
      ? uiTexts.task.runningSpan(formatDay(task.startDate), formatDay(dueDate))
      : dueLabel(task);
  // The overdue state is also written as hidden text, since colour and icon alone tell a screen
  // reader nothing.
  return (
    <span className={classes('task-due-label', isOverdue && 'task-due-label--overdue')}>
      <Icon name={isOverdue ? 'warning' : 'calendar'} size={14} />
      {text}
      {isOverdue && <span className="visually-hidden"> {uiTexts.task.overdue}</span>}
      {task.recurrence && <Icon name="repeat" size={14} />}
    </span>
  );
}

/** What the task is classified as. */
export function TaskOptions({ task }: { task: Pick<TaskRecord, 'options'> }) {
  // An empty list gives an empty array, which React renders as nothing.
  return task.options.map(({ id, name, color }) => (
    <span key={id} className="task-option">
      <ColorDot color={color} />
      <span className="one-line">{name}</span>
    </span>
  ));
}

/** What a task holds: its stages and their progress, notes and files. */
export function TaskMeta({ task }: { task: TaskRecord }) {
  const percent = subtaskPercent(task);
  // The counts are compared with 0 because React would print a bare 0. The percentage is compared
  // with null, so a task at 0 percent still gets its bar.
  return (
    <span className="task-meta">
      {task.subtaskTotal > 0 && (
        <span className="task-meta__item" title={uiTexts.task.subtasks}>
          <Icon name="subtask" size={14} />
          {`${task.subtaskDone}/${task.subtaskTotal}`}
        </span>
      )}
      {percent !== null && <ProgressBar percent={percent} className="task-meta__progress" />}
      {task.hasNotes && (
        <span className="task-meta__item" title={uiTexts.task.notes}>
          <Icon name="note" size={14} />
        </span>
      )}
      {task.attachmentCount > 0 && (
        <span className="task-meta__item" title={uiTexts.task.attachments}>
          <Icon name="clip" size={14} />
          {task.attachmentCount}
        </span>
      )}
    </span>
  );
}
