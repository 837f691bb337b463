/*
 * Holds the SQL fragments that read a task with its status, workspace, parent title, labels and
 * counts, and turns such a row into a record. The fragments rely on the aliases t, s, w and parent
 * from TASK_JOINS, so columns and joins must be used together. SQLite hands back JSON as text and
 * truth as a number, which mapTask converts.
 */
import type { RecurrenceRule } from '@qor/core/recurrence';
import type { TaskRecord, TaskWithNotes } from '../../../shared/records/tasks';
import type { Database } from '../../database/connection';
import { prepared } from '../../database/statements';

/**
 * Only the parent is joined loosely: a task at the top has none and would otherwise drop out.
 */
export const TASK_JOINS = `tasks AS t
  JOIN task_statuses AS s ON s.id = t.status_id
  JOIN workspaces AS w ON w.id = t.workspace_id
  LEFT JOIN tasks AS parent ON parent.id = t.parent_id`;

/**
 * Refers to t of the surrounding query and ends in a WHERE, so the count of finished stages can
 * add its own condition.
 */
const STAGES = `tasks AS stage WHERE stage.parent_id = t.id AND stage.deleted_at IS NULL`;
const DONE_STATUSES = `SELECT id FROM task_statuses WHERE category = 'done'`;

/**
 * Three live stages, one of them in a status of category done, give 3 and 1.
 */
export const SUBTASK_COLUMNS = `(SELECT count(*) FROM ${STAGES}) AS subtaskTotal,
  (SELECT count(*) FROM ${STAGES} AND stage.status_id IN (${DONE_STATUSES})) AS subtaskDone`;

/** Labels that another computer removed may still hang on a task for a while, hence the live ones only. */
export const TASK_COLUMNS = `
  t.id, t.workspace_id AS workspaceId, t.parent_id AS parentId, t.status_id AS statusId,
  t.series_id AS seriesId, t.title, t.code, t.priority, t.start_date AS startDate, t.due_date AS dueDate,
  t.due_time AS dueTime, t.recurrence, t.completed_at AS completedAt, t.pinned_at AS pinnedAt,
  t.sort_order AS sortOrder, t.created_at AS createdAt, t.updated_at AS updatedAt, t.notes <> '' AS hasNotes,
  s.name AS statusName, s.category AS statusCategory, s.color AS statusColor,
  w.name AS workspaceName, w.color AS workspaceColor, parent.title AS parentTitle,
  (SELECT json_group_array(json_object('id', tag.id, 'name', tag.name, 'color', tag.color))
    FROM task_tags AS link JOIN tags AS tag ON tag.id = link.tag_id AND tag.deleted_at IS NULL
    WHERE link.task_id = t.id) AS tags,
  (SELECT json_group_array(json_object('id', option.id, 'name', option.name, 'color', option.color,
      'classificationId', option.classification_id))
    FROM task_options AS link
    JOIN classification_options AS option ON option.id = link.option_id AND option.deleted_at IS NULL
    WHERE link.task_id = t.id) AS options,
  ${SUBTASK_COLUMNS},
  (SELECT count(*) FROM attachments AS attachment
    WHERE attachment.task_id = t.id AND attachment.deleted_at IS NULL) AS attachmentCount`;

type Stored<Task extends TaskRecord> = Omit<Task, 'recurrence' | 'hasNotes' | 'tags' | 'options'> & {
  recurrence: string | null;
  hasNotes: number;
  tags: string;
  options: string;
};
export type TaskRow = Stored<TaskRecord>;
export type TaskRowWithNotes = Stored<TaskWithNotes>;

/**
 * The first signature keeps notes in the type when the row was read with them; the spread carries
 * them over.
 */
export function mapTask(row: TaskRowWithNotes): TaskWithNotes;
export function mapTask(row: TaskRow): TaskRecord;
/**
 * Tags and options need no test for null, because json_group_array over no rows yields an empty
 * array.
 */
export function mapTask(row: TaskRow): TaskRecord {
  return {
    ...row,
    recurrence: row.recurrence === null ? null : (JSON.parse(row.recurrence) as RecurrenceRule),
    hasNotes: row.hasNotes === 1,
    tags: JSON.parse(row.tags),
    options: JSON.parse(row.options),
  };
}

/**
 * In SQLite a CROSS JOIN keeps the ids as the outer loop, so each task is looked up by its id. The
 * key is the position in the array and restores the given order.
 */
const READ_SQL = `
SELECT ${TASK_COLUMNS} FROM json_each(?) AS page CROSS JOIN ${TASK_JOINS}
WHERE t.id = page.value ORDER BY page.key`;

/** The tasks of these ids in this order. Lists choose their page of ids first and read only those in full. */
export function readTasks(db: Database, ids: readonly string[]): TaskRecord[] {
  // All ids travel as one JSON parameter, so the statement stays the same for any number of them.
  // Unknown ids are left out silently.
  return prepared<TaskRow>(db, READ_SQL).all(JSON.stringify(ids)).map(mapTask);
}
