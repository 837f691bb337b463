/*
 * Ranks the open top-level tasks in one SQL query and turns its rows into full records.
 * filteredTasks supplies the conditions and the clock values, such as :today, that the group and
 * late-stage SQL bind too. readTasks then loads the tasks by id, and a second query counts all
 * matches whatever the limit.
 */
import { FOCUS_QUEUE_ORDER } from '@qor/core/tasks';
import type { FocusQueue } from '../../../shared/records/focus';
import type { Database } from '../../database/connection';
import { prepared } from '../../database/statements';
import { filteredTasks } from './task-filter';
import { readTasks } from './task-rows';
import { OPEN_SQL, OVERDUE_SQL } from './work-conditions';

/**
 * The inner t hides the outer one, so the shared conditions test the stage here and not its
 * parent.
 */
const LATE_STAGE_SQL = `t.id IN (
  SELECT t.parent_id FROM tasks AS t JOIN task_statuses AS s ON s.id = t.status_id
  WHERE ${OPEN_SQL} AND t.parent_id IS NOT NULL AND t.deleted_at IS NULL AND ${OVERDUE_SQL})`;

/**
 * The first match wins, and its number is an index into FOCUS_QUEUE_ORDER: a pinned task that is
 * also late gets 0.
 */
const GROUP_SQL = `CASE
  WHEN t.pinned_at IS NOT NULL THEN 0
  WHEN ${OVERDUE_SQL} OR ${LATE_STAGE_SQL} THEN 1
  WHEN t.due_date = :today THEN 2
  WHEN t.start_date <= :today THEN 3
  ELSE 4 END`;

interface QueueRow {
  id: string;
  position: number;
  hasLateStage: number;
}

/** The open work to choose from for a focus session, the most pressing first. */
export function readFocusQueue(
  db: Database,
  { search, limit }: { search?: string | undefined; limit: number },
  now: number,
): FocusQueue {
  const { matching, params } = filteredTasks({ search, parentId: null, openOnly: true }, now);
  const rows = prepared<QueueRow>(
    db,
    `SELECT t.id, ${GROUP_SQL} AS position, ${LATE_STAGE_SQL} AS hasLateStage ${matching}
     ORDER BY position, t.pinned_at DESC, t.priority DESC, t.due_date IS NULL, t.due_date,
       s.category <> 'in_progress', t.created_at, t.id LIMIT :limit`,
  ).all({ ...params, limit });
  const total = prepared<number>(db, `SELECT count(*) ${matching}`).pluck().get(params)!;
  const tasks = readTasks(
    db,
    rows.map(({ id }) => id),
  );
  // Rows and tasks are paired by index, so readTasks has to return one task per id in the order
  // given.
  const items = tasks.map((task, index) => {
    const { position, hasLateStage } = rows[index]!;
    return { ...task, group: FOCUS_QUEUE_ORDER[position]!, hasLateStage: hasLateStage === 1 };
  });
  return { items, total };
}
