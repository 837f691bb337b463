/*
 * Moves checklist items into the task tree. Items of a top-level task become its subtasks through
 * subtaskMaker, while items of a subtask are gathered per task and written into its notes by
 * addToNotes. The old rows stay in checklist_items, and items already deleted are left out.
 */
import { normalizeSearchText } from '@qor/core/text';
import type { Database } from '../connection';
import type { Migration } from './migration';

interface ChecklistItem {
  id: string;
  taskId: string;
  title: string;
  note: string;
  isDone: number;
  createdAt: number;
  updatedAt: number;
  workspaceId: string;
  parentId: string | null;
  taskStatusId: string;
  taskStartDate: string | null;
  taskNotes: string;
  taskTitle: string;
  taskDeletedAt: number | null;
}

/**
 * Items of deleted tasks are included, and taskDeletedAt goes along so that their subtasks are
 * deleted too. The order matters: it decides the sort order of new subtasks and the order of note
 * lines.
 */
const ITEMS = `
SELECT item.id, item.task_id AS taskId, item.title, item.note, item.is_done AS isDone,
  item.created_at AS createdAt, item.updated_at AS updatedAt, task.workspace_id AS workspaceId,
  task.parent_id AS parentId, task.status_id AS taskStatusId, task.start_date AS taskStartDate,
  task.notes AS taskNotes, task.title AS taskTitle, task.deleted_at AS taskDeletedAt
FROM checklist_items AS item JOIN tasks AS task ON task.id = item.task_id
WHERE item.deleted_at IS NULL
ORDER BY item.task_id, item.sort_order, item.id`;

/**
 * Prepares both statements once and returns a function that inserts one item, which keeps its id
 * as a task.
 */
function subtaskMaker(db: Database): (item: ChecklistItem) => void {
  const firstStatus = db
    .prepare<string>(
      `SELECT id FROM task_statuses WHERE workspace_id = ? AND category = ? AND deleted_at IS NULL
       ORDER BY sort_order, id LIMIT 1`,
    )
    .pluck();
  // The subquery runs anew for each insert, so subtasks line up behind the workspace's tasks: with
  // a highest sort order of 4, two items get 5 and 6.
  const insertSubtask = db.prepare(`
    INSERT INTO tasks (id, workspace_id, parent_id, status_id, title, notes, start_date, completed_at,
      sort_order, search_text, created_at, updated_at, deleted_at)
    VALUES (:id, :workspaceId, :taskId, :statusId, :title, :note, :taskStartDate, :completedAt,
      (SELECT coalesce(max(sort_order), 0) + 1 FROM tasks WHERE workspace_id = :workspaceId),
      :searchText, :createdAt, :updatedAt, :taskDeletedAt)`);
  return (item) => {
    const { id, workspaceId, taskId, title, note, taskStartDate, createdAt, updatedAt, taskDeletedAt } = item;
    // A workspace may have no undeleted status of the category; the subtask then takes the status
    // of its parent task.
    const statusId = firstStatus.get(workspaceId, item.isDone ? 'done' : 'todo') ?? item.taskStatusId;
    // The last change of a done item stands in for the time it was completed.
    const completedAt = item.isDone ? updatedAt : null;
    const searchText = normalizeSearchText(`${title} ${note}`);
    insertSubtask.run({
      id,
      workspaceId,
      taskId,
      statusId,
      title,
      note,
      taskStartDate,
      completedAt,
      searchText,
      createdAt,
      updatedAt,
      taskDeletedAt,
    });
  };
}

/**
 * A done item 'In' gives '☑ In'; an open 'Scan' with the note 'Màu' gives '☐ Scan: Màu'.
 */
const noteLine = ({ isDone, title, note }: ChecklistItem) =>
  `${isDone ? '☑' : '☐'} ${title}${note ? `: ${note}` : ''}`;

/** Subtasks have no subtasks of their own, so their items become lines of their notes. */
function addToNotes(db: Database, itemsOfSubtasks: Map<string, ChecklistItem[]>): void {
  // These tasks existed before, so their version goes up, while new subtasks start with the
  // column's default.
  const updateNotes = db.prepare(
    'UPDATE tasks SET notes = ?, search_text = ?, version = version + 1 WHERE id = ?',
  );
  for (const [taskId, items] of itemsOfSubtasks) {
    // A map entry is made with its first item, so the list is never empty, and its items repeat
    // the same task columns.
    const { taskNotes, taskTitle } = items[0]!;
    // Empty notes are left out of the join, or the text would begin with a blank line.
    const notes = [...(taskNotes ? [taskNotes] : []), ...items.map(noteLine)].join('\n');
    updateNotes.run(notes, normalizeSearchText(`${taskTitle} ${notes}`), taskId);
  }
}

export const checklistsToSubtasks: Migration = {
  version: 10,
  up(db) {
    const makeSubtask = subtaskMaker(db);
    const itemsOfSubtasks = new Map<string, ChecklistItem[]>();
    // all() finishes the read before the first insert changes tasks, which the query joins.
    for (const item of db.prepare<ChecklistItem>(ITEMS).all()) {
      if (item.parentId === null) makeSubtask(item);
      else itemsOfSubtasks.set(item.taskId, [...(itemsOfSubtasks.get(item.taskId) ?? []), item]);
    }
    addToNotes(db, itemsOfSubtasks);
  },
};
