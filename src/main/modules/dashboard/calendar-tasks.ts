import type { CalendarStatus, CalendarTable, CalendarTableRow } from '../../../shared/calendar-table';
import type { TaskOptionRecord } from '../../../shared/records/tasks';
import type { Database } from '../../database/connection';
import { prepared } from '../../database/statements';
import { filteredTasks } from '../tasks/task-filter';
import { TASK_SORTS } from '../tasks/task-list';
import { SUBTASK_COLUMNS } from '../tasks/task-rows';
import type { WorkScope } from './work-counts';

const PLANNER_TASK_LIMIT = 5000;

/** The columns of a `CalendarTableRow`, with ids where it has positions. */
const ROW_COLUMNS = `t.id, t.title, t.priority, t.start_date, t.due_date, t.due_time, t.created_at, t.completed_at,
  ${SUBTASK_COLUMNS}, t.status_id,
  (SELECT group_concat(option_id, ' ') FROM task_options WHERE task_id = t.id)`;

/**
 * What the filter implies, so that the query starts from the few candidates. Left to itself it walks an index of all
 * tasks and fetches each of them from another page.
 */
const REACH_SQL = `t.rowid IN (
  SELECT rowid FROM tasks WHERE deleted_at IS NULL AND due_date >= :activeFrom
  UNION ALL SELECT rowid FROM tasks NOT INDEXED WHERE parent_id IS NULL AND due_date IS NULL)`;

type StoredRow = [...facts: unknown[], statusId: string, optionIds: string | null];

const STATUSES_SQL = `SELECT s.id, s.name AS statusName, s.category AS statusCategory,
    w.id AS workspaceId, w.name AS workspaceName, w.color AS workspaceColor
  FROM task_statuses AS s JOIN workspaces AS w ON w.id = s.workspace_id`;

const OPTIONS_SQL = `SELECT id, name, color, classification_id AS classificationId
  FROM classification_options WHERE deleted_at IS NULL`;

const positionsOf = (records: readonly { id: string }[]) =>
  new Map(records.map(({ id }, position) => [id, position]));

/** The tasks that lie on any of some days. */
export function readCalendar(db: Database, { workspaceId, from, to }: WorkScope, now: number): CalendarTable {
  const { matching, params } = filteredTasks({ workspaceId, activeFrom: from, activeTo: to }, now);
  const stored = prepared<StoredRow>(
    db,
    `SELECT ${ROW_COLUMNS} ${matching} AND ${REACH_SQL}
     ORDER BY ${TASK_SORTS.due}, t.id LIMIT ${PLANNER_TASK_LIMIT}`,
  )
    .raw()
    .all(params);
  const statuses = prepared<CalendarStatus & { id: string }>(db, STATUSES_SQL).all();
  const options = prepared<TaskOptionRecord>(db, OPTIONS_SQL).all();
  const statusAt = positionsOf(statuses);
  const optionAt = positionsOf(options);

  const rows = stored.map((row) => {
    const [statusId, optionIds] = row.slice(-2) as [string, string | null];
    // An option that another computer removed may still hang on a task for a while.
    const chosen = optionIds?.split(' ').flatMap((id) => optionAt.get(id) ?? []) ?? [];
    return [...row.slice(0, -2), statusAt.get(statusId), ...chosen] as CalendarTableRow;
  });
  const isCut = rows.length === PLANNER_TASK_LIMIT;
  return {
    rows,
    statuses: statuses.map(({ id: _, ...status }) => status),
    options,
    total: isCut ? prepared<number>(db, `SELECT count(*) ${matching}`).pluck().get(params)! : rows.length,
  };
}
