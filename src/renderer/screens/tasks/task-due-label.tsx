/*
 * Renders the date of a task as a small label. A due date decides first; without one, the start
 * date is shown with a note that no end is set, or nothing at all.
 */
import { dueLabel, formatDay } from '@qor/core/formats';
import { StatusCategory } from '@qor/core/tasks';
import type { TaskRecord } from '../../../shared/records/tasks';
import './task-due-label.css';
import { isTaskOverdue } from '../../client/task-state';
import { useNow } from '../../client/use-now';
import { uiTexts } from '../../texts/ui-texts';
import { classes } from '../../ui/classes';
import { Icon } from '../../ui/icon';

interface TaskDueLabelProps {
  task: TaskRecord;
  /** Tells from when to when the task runs. */
  showSpan?: boolean;
}

export function TaskDueLabel({ task, showSpan = false }: TaskDueLabelProps) {
  if (task.dueDate) return <DueDate task={task} dueDate={task.dueDate} showSpan={showSpan} />;
  // A start date alone counts once the task is in progress or the caller wants the span, so a task
  // still to do renders nothing by default.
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
 * A component of its own because useNow is a hook: called after the early returns above, it would
 * run in some renders and not in others.
 */
function DueDate({ task, dueDate, showSpan }: { task: TaskRecord; dueDate: string; showSpan: boolean }) {
  const isOverdue = isTaskOverdue(task, useNow());
  // The span needs both dates; without a start date it falls back to the plain due label.
  const text =
    showSpan && task.startDate
      ? uiTexts.task.runningSpan(formatDay(task.startDate), formatDay(dueDate))
      : dueLabel(task);
  return (
    <span className={classes('task-due-label', isOverdue && 'task-due-label--overdue')}>
      <Icon name={isOverdue ? 'warning' : 'calendar'} size={14} />
      {text}
      {isOverdue && <span className="visually-hidden"> {uiTexts.task.overdue}</span>}
      {task.recurrence && <Icon name="repeat" size={14} />}
    </span>
  );
}
