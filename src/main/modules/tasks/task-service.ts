/*
 * Carries out what the user asks of tasks: it checks the rules, then has the repository and the
 * helper modules write rows, reminders and history. Each changing method runs in one transaction,
 * so a refusal halfway leaves nothing written. An update reads the task first and keeps that old
 * state for comparison while the new values are stored. A change of status comes after the fields,
 * because finishing a repeating task makes the next occurrence from what is stored by then.
 */
import { dayOf } from '@qor/core/dates';
import { DomainError, ErrorCode, notFound } from '@qor/core/errors';
import type { ValidPayload } from '../../../shared/ipc-contract';
import type { HistoryEntry } from '../../../shared/records/history';
import type {
  TaskChange,
  TaskDetails,
  TaskList,
  TaskRemoval,
  TaskWithNotes,
} from '../../../shared/records/tasks';
import { requireRecord, updateRecord } from '../../database/records';
import { changeChoices } from './classify';
import { placeTask } from './manual-order';
import { insertTask, requireTags, searchText } from './new-task';
import { resolveSchedule, type Schedule, storedSchedule } from './schedule';
import { changeStatus, SUBTASK_LIMIT } from './status-change';
import type { TaskContext } from './task-context';
import { refreshReminders } from './task-reminders';

const HISTORY_LIMIT = 100;

type TaskUpdate = ValidPayload<'tasks', 'update'>;

/** The one place where tasks are made and changed on the user's behalf. */
export class TaskService {
  readonly #context: TaskContext;

  /**
   * Takes only these three out of the object, so a caller may pass one that holds more.
   */
  constructor({ db, now, repository }: TaskContext) {
    this.#context = { db, now, repository };
  }

  list(filter: ValidPayload<'tasks', 'list'>): TaskList {
    return this.#context.repository.list(filter);
  }

  get({ id }: { id: string }): TaskDetails {
    const { repository } = this.#context;
    const task = repository.require(id);
    return { ...task, reminders: repository.reminders(id), subtasks: repository.subtasks(id, SUBTASK_LIMIT) };
  }

  history({ id }: { id: string }): HistoryEntry[] {
    return this.#context.repository.history(id, HISTORY_LIMIT);
  }

  /**
   * transaction() gives back a function, which the trailing call runs at once; the same holds for
   * the methods below.
   */
  create(input: ValidPayload<'tasks', 'create'>): { id: string } {
    return this.#context.db.transaction(() => {
      requireRecord(this.#context.db, 'workspaces', input.workspaceId);
      if (input.parentId !== undefined) this.#requireParent(input.parentId, input);
      return { id: insertTask(this.#context, input) };
    })();
  }

  update(input: TaskUpdate): TaskChange {
    return this.#context.db.transaction(() => {
      const { db, repository } = this.#context;
      // The state before the change. Reminders and history below compare with it, so it must not
      // be read again before they are done.
      const task = repository.require(input.id);
      if (task.parentId !== null && input.recurrence) {
        throw new DomainError(ErrorCode.VALIDATION, 'A subtask cannot repeat');
      }
      const now = this.#context.now();
      const schedule = resolveSchedule(task, input, dayOf(now));
      updateRecord(db, 'tasks', task.id, writtenFields(task, input, schedule, now), now);
      // A missing list leaves the tags alone, while an empty one removes them all. The tags are
      // checked before the old links are deleted.
      if (input.tagIds) {
        requireTags(this.#context, task.workspaceId, input.tagIds);
        repository.replaceTags(task, input.tagIds);
      }
      if (input.classify) changeChoices(this.#context, task, input.classify);
      // Gets the due moment from before and after, so that counted reminders are written anew when
      // it moved, even if none were given.
      refreshReminders(repository, task.id, input.reminders, task, schedule, now);
      this.#recordChanges(task, input, schedule);
      if (input.statusId === undefined || input.statusId === task.statusId) return { nextTaskId: null };
      // Read anew because the row was rewritten above: the change of status has to see the new
      // dates, rule and labels.
      return changeStatus(this.#context, repository.require(task.id), input.statusId);
    })();
  }

  /** Drag and drop on the board: the status first, then the place in it. */
  move({ id, statusId, beforeId }: ValidPayload<'tasks', 'move'>): TaskChange {
    return this.#context.db.transaction(() => {
      const { repository } = this.#context;
      const task = repository.require(id);
      const change =
        statusId === task.statusId ? { nextTaskId: null } : changeStatus(this.#context, task, statusId);
      // The task was read before its status changed, so the new status is passed separately.
      placeTask(repository, task, statusId, beforeId);
      return change;
    })();
  }

  remove({ id }: { id: string }): TaskRemoval {
    return this.#context.db.transaction(() => {
      const { repository } = this.#context;
      const task = repository.require(id);
      // Null picks the live rows only. A stage removed earlier keeps its own moment and will not
      // return with this task.
      repository.setDeleted(id, this.#context.now(), null);
      repository.addHistory(task, 'deleted');
      // Read from the task as it was: a rule still on it means that no next occurrence has been
      // made yet.
      return { endsSeries: task.recurrence !== null };
    })();
  }

  restore({ id }: { id: string }): void {
    this.#context.db.transaction(() => {
      const { db, repository } = this.#context;
      const task = repository.findDeleted(id);
      if (!task) throw notFound('task');
      // findDeleted ignores the state of workspace and parent, so both are checked here; a task
      // must not come back into something removed.
      requireRecord(db, 'workspaces', task.workspaceId);
      if (task.parentId !== null) repository.require(task.parentId);
      // The task's own moment of removal selects the stages that went with it.
      repository.setDeleted(id, null, task.deletedAt);
      repository.addHistory(task, 'restored');
    })();
  }

  /**
   * Keeps the tree two levels deep: a parent that has a parent itself is refused. A removed one
   * already fails in require.
   */
  #requireParent(parentId: string, input: ValidPayload<'tasks', 'create'>): void {
    const parent = this.#context.repository.require(parentId);
    if (parent.workspaceId !== input.workspaceId || parent.parentId !== null || input.recurrence) {
      throw new DomainError(
        ErrorCode.VALIDATION,
        'A subtask must belong to a top-level task of the same workspace and cannot repeat',
      );
    }
  }

  /**
   * Expects the task as it was before the update. Fields not given fall back to the old value and
   * so leave no entry.
   */
  #recordChanges(task: TaskWithNotes, { title, priority, notes }: TaskUpdate, schedule: Schedule): void {
    const { repository } = this.#context;
    const record = (action: string, before: string | null, after: string | null) => {
      if (before !== after) repository.addHistory(task, action, before, after);
    };
    record('title', task.title, title ?? task.title);
    record('priority', String(task.priority), String(priority ?? task.priority));
    // Notes are long: only that they changed is kept.
    if (notes !== undefined && notes !== task.notes) repository.addHistory(task, 'notes');
    record('start', task.startDate, schedule.startDate);
    record('due', dueMoment(task), dueMoment(schedule));
  }
}

/**
 * Joins date and time so that a change of both makes one entry: '2026-03-20 08:30' with a time,
 * '2026-03-20' without, null when there is no date.
 */
const dueMoment = ({ dueDate, dueTime }: Schedule) => (dueTime ? `${dueDate} ${dueTime}` : dueDate);

/**
 * Title, code and notes fall back to the stored ones because the search text is built from all
 * three, even when only one changes. A missing isPinned adds no pinnedAt at all, while false
 * writes null and unpins.
 */
function writtenFields(task: TaskWithNotes, input: TaskUpdate, schedule: Schedule, now: number) {
  const { title = task.title, code = task.code, notes = task.notes, priority, isPinned } = input;
  return {
    title,
    code,
    notes,
    priority,
    ...(isPinned !== undefined && { pinnedAt: isPinned ? now : null }),
    ...storedSchedule(schedule),
    searchText: searchText({ title, code, notes }),
  };
}
