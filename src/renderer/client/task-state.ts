import type { CalendarState } from '@qor/core/calendar';
import { DeadlineState, deadlineState } from '@qor/core/deadlines';
import { isTaskDone } from '@qor/core/tasks';
import type { TaskRecord } from '../../shared/records/tasks';

type Deadlined = Pick<TaskRecord, 'dueDate' | 'dueTime' | 'completedAt' | 'statusCategory'>;

/** A task that is due on a day without a time is late from the next day on. */
export function isTaskOverdue(task: Deadlined, now: number): boolean {
  // Most tasks of a calendar are finished, and their days need no counting.
  return !isTaskDone(task) && deadlineState(task, now).state === DeadlineState.LATE;
}

/** What rows and the calendar colour by. */
export function taskDisplayState(task: Deadlined, now: number): CalendarState {
  return isTaskOverdue(task, now) ? 'overdue' : task.statusCategory;
}

/** Null for a task without subtasks. A finished task counts as done whatever its subtasks say. */
export function subtaskPercent(
  task: Pick<TaskRecord, 'statusCategory' | 'subtaskDone' | 'subtaskTotal'>,
): number | null {
  if (task.subtaskTotal === 0) return null;
  if (isTaskDone(task)) return 100;
  return Math.floor((task.subtaskDone / task.subtaskTotal) * 100);
}
