import type { TaskFilter } from '@qor/core/payloads';
import type { TaskTerm } from '@qor/core/tasks';
import type { SqlValue } from '../../database/connection';
import { type SqlCondition, searchCondition } from '../../database/search-condition';
import { clockParams, OPEN_SQL, OVERDUE_SQL, PERIOD_SQL, periodParams, RUNNING_SQL } from './work-conditions';

const MAX_SHORT_DAYS = 31;

const localDay = (column: string) => `date(${column} / 1000, 'unixepoch', 'localtime')`;
const START_SQL = `coalesce(t.start_date, ${localDay('t.created_at')})`;

/** The last day on which a calendar shows the task. A stage without a due date is shown on none. */
const LAST_DAY_SQL = `(CASE
  WHEN t.due_date IS NOT NULL THEN t.due_date
  WHEN t.parent_id IS NOT NULL THEN NULL
  ELSE max(${START_SQL}, CASE WHEN t.completed_at IS NULL THEN :today ELSE ${localDay('t.completed_at')} END)
END)`;

const DAYS_SQL = '(julianday(t.due_date) - julianday(t.start_date))';

const TERM_SQL: Readonly<Record<TaskTerm, string>> = {
  short: `${DAYS_SQL} <= ${MAX_SHORT_DAYS}`,
  long: `${DAYS_SQL} > ${MAX_SHORT_DAYS}`,
  undated: 't.due_date IS NULL',
};

const HAS_TAG_SQL = 'EXISTS (SELECT 1 FROM task_tags WHERE task_id = t.id AND tag_id = :tagId)';
const hasOption = (index: number) =>
  `EXISTS (SELECT 1 FROM task_options WHERE task_id = t.id AND option_id = :option${index})`;

/** The conditions of a filter that compare with one value. */
const VALUE_CONDITIONS = {
  workspaceId: 't.workspace_id = :workspaceId',
  statusId: 't.status_id = :statusId',
  priority: 't.priority = :priority',
  dueFrom: 't.due_date >= :dueFrom',
  dueTo: 't.due_date <= :dueTo',
  activeFrom: `${LAST_DAY_SQL} >= :activeFrom`,
  activeTo: `${START_SQL} <= :activeTo AND (t.due_date IS NOT NULL OR t.parent_id IS NULL)`,
  tagId: HAS_TAG_SQL,
} as const;

const FILTERED_TABLES = `tasks AS t
  JOIN task_statuses AS s ON s.id = t.status_id
  JOIN workspaces AS w ON w.id = t.workspace_id`;

/** The rest of a query from its FROM on: the tasks `t` that a filter lets through, with status `s`. */
export function filteredTasks(filter: Partial<TaskFilter>, now: number) {
  const { where, params } = buildFilter(filter, now);
  return { matching: `FROM ${FILTERED_TABLES} WHERE ${where.join(' AND ')}`, params };
}

function buildFilter(filter: Partial<TaskFilter>, now: number): SqlCondition<SqlValue> {
  const { parentId, period, presence, optionIds = [], term, search } = filter;
  const where = ['t.deleted_at IS NULL', 'w.deleted_at IS NULL'];
  const params: Record<string, SqlValue> = clockParams(now);

  for (const [key, condition] of Object.entries(VALUE_CONDITIONS)) {
    const value = filter[key as keyof typeof VALUE_CONDITIONS];
    if (value === undefined) continue;
    where.push(condition);
    params[key] = value;
  }
  if (filter.workspaceId === undefined) where.push('w.is_archived = 0');

  if (parentId === null) where.push('t.parent_id IS NULL');
  else if (parentId !== undefined) {
    where.push('t.parent_id = :parentId');
    params.parentId = parentId;
  }
  if (period) {
    where.push(presence === 'running' ? RUNNING_SQL : PERIOD_SQL);
    Object.assign(params, periodParams(period));
  }
  for (const [index, optionId] of optionIds.entries()) {
    where.push(hasOption(index));
    params[`option${index}`] = optionId;
  }
  if (term) where.push(TERM_SQL[term]);
  if (filter.openOnly) where.push(OPEN_SQL);
  if (filter.overdueOnly) where.push(OVERDUE_SQL);

  const typed = searchCondition('t.search_text', search);
  return { where: [...where, ...typed.where], params: { ...params, ...typed.params } };
}
