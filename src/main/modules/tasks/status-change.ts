import { addDays, dayOf, daysBetween } from '@qor/core/dates';
import { nextOccurrence, type RecurrenceRule } from '@qor/core/recurrence';
import { StatusCategory } from '@qor/core/tasks';
import type { TaskChange, TaskWithNotes } from '../../../shared/records/tasks';
import { updateRecord } from '../../database/records';
import { requireOwned } from '../workspaces/owned-records';
import { insertTask } from './new-task';
import type { TaskContext } from './task-context';
import type { StatusRow } from './task-repository';

/** Subtasks read or copied at once. */
export const SUBTASK_LIMIT = 200;

/**
 * Gives a task another status. A repeating task hands its rule on to the next occurrence when it is done for
 * the first time, so finishing it again later makes no second one.
 */
export function changeStatus(context: TaskContext, task: TaskWithNotes, statusId: string): TaskChange {
  const { db, repository } = context;
  const status = requireOwned<StatusRow>(db, 'task_statuses', statusId, task.workspaceId);
  const isDone = status.category === StatusCategory.DONE;
  const rule = isDone && task.statusCategory !== StatusCategory.DONE ? task.recurrence : null;
  const now = context.now();
  const completedAt = isDone ? (task.completedAt ?? now) : null;
  const handedOn = rule ? { recurrence: null } : {};
  updateRecord(db, 'tasks', task.id, { statusId, completedAt, ...handedOn }, now);
  repository.addHistory(task, 'status', task.statusName, status.name);
  return { nextTaskId: rule && insertNextOccurrence(context, task, rule) };
}

function insertNextOccurrence(
  context: TaskContext,
  finished: TaskWithNotes,
  rule: RecurrenceRule,
): string | null {
  const { repository } = context;
  // The schema lets only tasks with a due date repeat.
  const lastDueDate = finished.dueDate!;
  const dueDate = nextOccurrence(rule, lastDueDate, dayOf(context.now()));
  if (dueDate === null) return null;

  const { id, workspaceId, title, code, notes, priority, dueTime, startDate } = finished;
  const nextId = insertTask(context, {
    workspaceId,
    seriesId: finished.seriesId ?? id,
    title,
    code,
    notes,
    priority,
    startDate: startDate === null ? undefined : addDays(dueDate, daysBetween(lastDueDate, startDate)),
    dueDate,
    dueTime,
    recurrence: rule,
    tagIds: finished.tags.map((tag) => tag.id),
    classify: finished.options.map((option) => ({
      classificationId: option.classificationId,
      optionId: option.id,
    })),
    reminders: repository
      .reminders(id)
      .flatMap(({ offsetMinutes }) => (offsetMinutes === null ? [] : [{ offsetMinutes }])),
  });
  for (const { title: stageTitle } of repository.subtasks(id, SUBTASK_LIMIT)) {
    insertTask(context, { workspaceId, parentId: nextId, title: stageTitle });
  }
  return nextId;
}
