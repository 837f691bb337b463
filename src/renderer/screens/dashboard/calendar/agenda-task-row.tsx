/*
 * Shows one task in a day's list: a toggle for done, a button that opens the task, and a button
 * that hides it. The facts line joins the status, the due text and, if asked for, the workspace.
 * Opening goes through the UI store, while hiding is left to the caller's onHide.
 */
import { progressColorVar } from '@qor/core/colors';
import { dueLabel } from '@qor/core/formats';
import { memo } from 'react';
import type { CalendarRecord } from '../../../../shared/calendar-table';
import './agenda-task-row.css';
import { subtaskPercent } from '../../../client/task-state';
import { useUiStore } from '../../../client/ui-state';
import { uiTexts } from '../../../texts/ui-texts';
import { classes } from '../../../ui/classes';
import { IconButton } from '../../../ui/icon-button';
import { ProgressBar } from '../../shared/progress-bar';
import { TaskDoneToggle } from '../../tasks/task-done-toggle';
import type { CalendarTask } from './calendar-tasks';

/**
 * Under the due day itself the date would be redundant, so only a fixed text and the time, if
 * there is one, are given; under other days the full due label is needed.
 */
function dueText(task: CalendarRecord, isDueDay: boolean): string {
  if (!task.dueDate) return uiTexts.calendar.noDue;
  if (!isDueDay) return uiTexts.calendar.due(dueLabel(task));
  return task.dueTime ? `${uiTexts.calendar.dueHere} ${task.dueTime}` : uiTexts.calendar.dueHere;
}

interface AgendaTaskRowProps {
  item: CalendarTask;
  /** The row stands under the day on which its task is due. */
  isDueDay: boolean;
  showWorkspace: boolean;
  onHide(taskId: string): void;
}

/**
 * Memoised: a row skips rendering only while item and onHide keep their identity, so callers
 * should pass stable ones.
 */
export const AgendaTaskRow = memo(function AgendaTaskRow({
  item: { task, state },
  isDueDay,
  showWorkspace,
  onHide,
}: AgendaTaskRowProps) {
  const openTask = useUiStore((store) => store.openTask);
  // Null means there is nothing to measure and no bar is drawn; 0 still draws an empty bar.
  const percent = subtaskPercent(task);
  const isOverdue = state === 'overdue';
  // Overdue replaces the status name instead of joining it. A false workspace entry is dropped by
  // filter(Boolean) below, so no stray separator appears.
  const facts = [
    isOverdue ? uiTexts.task.overdue : task.statusName,
    dueText(task, isDueDay),
    showWorkspace && task.workspaceName,
  ];
  return (
    <li className="agenda-row">
      <TaskDoneToggle task={task} />
      <button type="button" className="agenda-row__open" onClick={() => openTask(task.id)}>
        <span
          className={classes('agenda-row__title one-line', state === 'done' && 'agenda-row__title--done')}
        >
          {task.title}
        </span>
        <span className={classes('agenda-row__facts', isOverdue && 'agenda-row__facts--overdue')}>
          <span className="agenda-row__dot" style={{ background: progressColorVar(state) }} />
          {facts.filter(Boolean).join(' · ')}
        </span>
        {percent !== null && <ProgressBar percent={percent} className="agenda-row__progress" />}
      </button>
      <IconButton
        icon="eye-off"
        label={uiTexts.calendar.hideTask(task.title)}
        onClick={() => onHide(task.id)}
      />
    </li>
  );
});
