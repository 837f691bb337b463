import { addDays, dayOf, daysBetween } from '@qor/core/dates';
import { nextOccurrence, type RecurrenceRule } from '@qor/core/recurrence';
import { StatusCategory } from '@qor/core/tasks';
import type { TaskChange, TaskWithNotes } from '../../../shared/records/tasks';
import { formatStamp } from '../../base/hlc';
import { amending } from '../../database/connection';
import { derivedId, updateRecord } from '../../database/records';
import { prepared } from '../../database/statements';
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
  // Whatever somebody does to the next task, on any computer, is later than the day on which this one was made.
  const stamp = formatStamp(task.createdAt, 0, '0');
  return { nextTaskId: rule && amending(db, stamp, () => insertNextOccurrence(context, task, rule)) };
}

/**
 * Somebody may finish a task on two computers before they meet. Both then make the same next one, so its id follows
 * from the finished task. Null when that one is there: the task was finished here and came back with a change that
 * was made elsewhere. Who lets a reopened task repeat anew gets a further one.
 */
function nextTaskId(
  { db }: TaskContext,
  { id, dueDate }: TaskWithNotes,
  rule: RecurrenceRule,
): string | null {
  const earlier = prepared<number>(
    db,
    'SELECT deleted_at IS NULL AND recurrence = ? AND due_date > ? FROM tasks WHERE id = ?',
  ).pluck();
  for (let count = 1; ; count++) {
    const nextId = derivedId(id, 'next', count);
    const isSame = earlier.get(JSON.stringify(rule), dueDate, nextId);
    if (isSame === undefined) return nextId;
    if (isSame) return null;
  }
}

function insertNextOccurrence(
  context: TaskContext,
  finished: TaskWithNotes,
  rule: RecurrenceRule,
): string | null {
  const { repository } = context;
  const nextId = nextTaskId(context, finished, rule);
  if (nextId === null) return null;
  // The schema lets only tasks with a due date repeat.
  const lastDueDate = finished.dueDate!;
  const dueDate = nextOccurrence(rule, lastDueDate, dayOf(context.now()));
  if (dueDate === null) return null;

  const { id, workspaceId, title, code, notes, priority, dueTime, startDate } = finished;
  insertTask(context, {
    id: nextId,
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
  // It may be made long before its work begins, that of its stages too.
  const { startDate: begin } = repository.require(nextId);
  for (const stage of repository.subtasks(id, SUBTASK_LIMIT)) {
    const stageId = derivedId(nextId, stage.id);
    insertTask(context, { id: stageId, workspaceId, parentId: nextId, title: stage.title, startDate: begin });
  }
  return nextId;
}
