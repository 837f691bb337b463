/*
 * Reads and writes the rows of tasks and of what hangs on them: reminders, tags, options and
 * history. Single tasks and stages are selected with the shared columns and joins, then shaped by
 * mapTask; lists and the focus queue are handed to their own modules. Tasks and reminders are
 * removed by setting deleted_at, so the reads of live rows must test for NULL. No method opens a
 * transaction, so a caller that combines steps has to wrap them in one. The clock is a function,
 * asked again at each write that stamps a row.
 */
import { ActivitySubject } from '@qor/core/activity';
import { notFound } from '@qor/core/errors';
import type { TaskFilter } from '@qor/core/payloads';
import type { StatusCategory } from '@qor/core/tasks';
import type { FocusQueue } from '../../../shared/records/focus';
import type { HistoryEntry } from '../../../shared/records/history';
import type {
  SubtaskRecord,
  TaskList,
  TaskReminderRecord,
  TaskWithNotes,
} from '../../../shared/records/tasks';
import type { Database } from '../../database/connection';
import { type AuditedRecord, camelRow, insertRecord } from '../../database/records';
import { prepared } from '../../database/statements';
import { addHistory, readHistory } from '../activity/history-rows';
import { readFocusQueue } from './focus-queue';
import { listTasks } from './task-list';
import { mapTask, TASK_COLUMNS, TASK_JOINS, type TaskRowWithNotes } from './task-rows';

/** What the rows that belong to a task are written with. */
export interface TaskKey {
  id: string;
  workspaceId: string;
}

export interface StatusRow extends AuditedRecord {
  workspaceId: string;
  name: string;
  category: StatusCategory;
  color: string;
  sortOrder: number;
}

/**
 * A row read by findDeleted, which selects removed tasks only; that is why deletedAt is a number
 * here and not nullable.
 */
export interface StoredTask extends AuditedRecord {
  workspaceId: string;
  parentId: string | null;
  deletedAt: number;
}

interface OrderedTask {
  id: string;
  sortOrder: number;
}

interface NewReminder {
  id: string | undefined;
  taskId: string;
  /**
   * Null for a reminder set to a fixed moment. remindAt is filled in either case, so readers need
   * not work it out from the due date.
   */
  offsetMinutes: number | null;
  remindAt: number;
  firedAt: number | null;
}

/**
 * The test on the workspace hides a task whose workspace was removed, even where the task's own
 * row is not marked.
 */
const FIND_SQL = `SELECT ${TASK_COLUMNS}, t.notes FROM ${TASK_JOINS}
  WHERE t.id = ? AND t.deleted_at IS NULL AND w.deleted_at IS NULL`;
const SUBTASKS_SQL = `SELECT ${TASK_COLUMNS}, t.notes FROM ${TASK_JOINS}
  WHERE t.parent_id = ? AND t.deleted_at IS NULL ORDER BY t.sort_order, t.id LIMIT ?`;

/**
 * Stands after FROM and ends inside a WHERE, so a query can add further conditions with AND.
 * Whoever uses it must bind all three names.
 */
const COLUMN_SQL = `tasks
  WHERE workspace_id = :workspaceId AND status_id = :statusId AND deleted_at IS NULL AND id <> :exceptId`;

/** Every query of tasks and the small writes that the task service puts together. */
export class TaskRepository {
  readonly #db: Database;
  readonly #now: () => number;

  constructor({ db, now }: { db: Database; now: () => number }) {
    this.#db = db;
    this.#now = now;
  }

  list(filter: Partial<TaskFilter>): TaskList {
    return listTasks(this.#db, filter, this.#now());
  }

  focusQueue(options: { search?: string | undefined; limit: number }): FocusQueue {
    return readFocusQueue(this.#db, options, this.#now());
  }

  /**
   * For callers that cannot go on without the task: a removed one, or one in a removed workspace,
   * is refused like an unknown id.
   */
  require(id: string): TaskWithNotes {
    const task = this.find(id);
    if (!task) throw notFound('task');
    return task;
  }

  find(id: string): TaskWithNotes | null {
    const row = prepared<TaskRowWithNotes>(this.#db, FIND_SQL).get(id);
    return row ? mapTask(row) : null;
  }

  /**
   * The query matched on parentId, so it is set again as a plain string where the mapped task
   * allows null.
   */
  subtasks(parentId: string, limit: number): SubtaskRecord[] {
    return prepared<TaskRowWithNotes>(this.#db, SUBTASKS_SQL)
      .all(parentId, limit)
      .map((row) => ({ ...mapTask(row), parentId }));
  }

  /**
   * Includes those already shown, since replaceReminders needs their firedAt. The earliest comes
   * first, whatever order they were given in.
   */
  reminders(taskId: string): TaskReminderRecord[] {
    return prepared<TaskReminderRecord>(
      this.#db,
      `SELECT id, offset_minutes AS offsetMinutes, remind_at AS remindAt, fired_at AS firedAt
       FROM reminders WHERE task_id = ? AND deleted_at IS NULL ORDER BY remind_at, id`,
    ).all(taskId);
  }

  firstStatus(workspaceId: string, category: StatusCategory): StatusRow | null {
    return camelRow<StatusRow>(
      prepared<object>(
        this.#db,
        `SELECT * FROM task_statuses WHERE workspace_id = ? AND category = ? AND deleted_at IS NULL
         ORDER BY sort_order, id LIMIT 1`,
      ).get(workspaceId, category),
    );
  }

  /**
   * The new list replaces the old one whole, and an empty list leaves no tags. The Set drops
   * repeats: [a, b, a] writes two rows.
   */
  replaceTags({ id, workspaceId }: TaskKey, tagIds: readonly string[]): void {
    prepared(this.#db, 'DELETE FROM task_tags WHERE task_id = ?').run(id);
    const insert = prepared(
      this.#db,
      'INSERT INTO task_tags (task_id, tag_id, workspace_id) VALUES (?, ?, ?)',
    );
    for (const tagId of new Set(tagIds)) insert.run(id, tagId, workspaceId);
  }

  /**
   * Deleting first keeps one option at most for each classification. With null the method stops
   * there, which clears the choice.
   */
  setOption({ id, workspaceId }: TaskKey, classificationId: string, optionId: string | null): void {
    prepared(this.#db, 'DELETE FROM task_options WHERE task_id = ? AND classification_id = ?').run(
      id,
      classificationId,
    );
    if (optionId === null) return;
    prepared(
      this.#db,
      'INSERT INTO task_options (task_id, classification_id, option_id, workspace_id) VALUES (?, ?, ?, ?)',
    ).run(id, classificationId, optionId, workspaceId);
  }

  /**
   * Only marks the live rows, so those removed earlier keep their moment and version. Read the old
   * reminders before this call: reminders() no longer returns them afterwards.
   */
  deleteReminders(taskId: string): void {
    prepared(
      this.#db,
      `UPDATE reminders SET deleted_at = :now, updated_at = :now, version = version + 1
       WHERE task_id = :taskId AND deleted_at IS NULL`,
    ).run({ now: this.#now(), taskId });
  }

  insertReminder({ id, taskId, offsetMinutes, remindAt, firedAt }: NewReminder): void {
    insertRecord(this.#db, 'reminders', { id, taskId, offsetMinutes, remindAt, firedAt }, this.#now());
  }

  /** Removes or revives a task with those of its subtasks that were removed at the same moment. */
  setDeleted(id: string, deletedAt: number | null, previous: number | null): number {
    // IS also matches NULL, which = does not. With previous null the live rows are removed; with a
    // moment, only rows removed at exactly that moment come back. A stage removed at 1000 stays
    // removed when its parent, removed at 2000, is revived.
    return prepared(
      this.#db,
      `UPDATE tasks SET deleted_at = :deletedAt, updated_at = :now, version = version + 1
       WHERE (id = :id OR parent_id = :id) AND deleted_at IS :previous`,
    ).run({ id, deletedAt, previous, now: this.#now() }).changes;
  }

  /**
   * Does not look at the workspace or the parent; whoever revives the task has to check both.
   */
  findDeleted(id: string): StoredTask | null {
    return camelRow<StoredTask>(
      prepared<object>(this.#db, 'SELECT * FROM tasks WHERE id = ? AND deleted_at IS NOT NULL').get(id),
    );
  }

  /** The tasks of a status in their manual order, but one. */
  orderedIds(workspaceId: string, statusId: string, exceptId: string): OrderedTask[] {
    // Equal sort orders are settled by id, the same rule that neighbours() follows.
    return prepared<OrderedTask>(
      this.#db,
      `SELECT id, sort_order AS sortOrder FROM ${COLUMN_SQL} ORDER BY sort_order, id`,
    ).all({ workspaceId, statusId, exceptId });
  }

  /** The sort orders around the place before a task of that status, or else around the last place. */
  neighbours(
    { id: exceptId, workspaceId }: TaskKey,
    statusId: string,
    beforeId: string | null,
  ): { previous: number | null; next: number | null } {
    // The task being moved is left out, or it could be found as its own neighbour.
    const column = { workspaceId, statusId, exceptId };
    // Finds nothing when beforeId is null or names a task outside this status; both then mean the
    // last place.
    const next = prepared<number>(this.#db, `SELECT sort_order FROM ${COLUMN_SQL} AND id = :beforeId`)
      .pluck()
      .get({ ...column, beforeId });
    // Comparing the pair keeps ties in order. With a at 1, b at 2 and c at 3, moving c before b
    // gives previous 1 and next 2; moving a to the end gives previous 3 and next null.
    const isBefore = next === undefined ? 'true' : '(sort_order, id) < (:next, :beforeId)';
    const previous = prepared<number>(
      this.#db,
      `SELECT sort_order FROM ${COLUMN_SQL} AND ${isBefore} ORDER BY sort_order DESC, id DESC LIMIT 1`,
    )
      .pluck()
      .get({ ...column, beforeId, next: next ?? null });
    return { previous: previous ?? null, next: next ?? null };
  }

  /** Writes the place alone: a task that was only moved in its list keeps its version. */
  setSortOrder(id: string, sortOrder: number): void {
    prepared(this.#db, 'UPDATE tasks SET sort_order = ? WHERE id = ?').run(sortOrder, id);
  }

  addHistory(
    task: TaskKey,
    action: string,
    oldValue: string | null = null,
    newValue: string | null = null,
  ): void {
    // Calls the imported function of the same name, not this method.
    addHistory(this.#db, ActivitySubject.TASK, task, { action, oldValue, newValue }, this.#now());
  }

  history(taskId: string, limit: number): HistoryEntry[] {
    return readHistory(this.#db, ActivitySubject.TASK, { id: taskId, limit });
  }
}
