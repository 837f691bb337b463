import { addDays, startOfDay } from '@qor/core/dates';
import type { TaskFilter } from '@qor/core/payloads';
import type { TaskTerm } from '@qor/core/tasks';
import type { SqlValue } from '../../database/connection';
import { type SqlCondition, searchCondition } from '../../database/search-condition';
import { IN_USE_SQL } from '../workspaces/workspace-scope';
import {
  clockParams,
  OPEN_SQL,
  OVERDUE_SQL,
  PERIOD_REACH_SQL,
  PERIOD_SQL,
  periodParams,
  RUNNING_SQL,
} from './work-conditions';

const MAX_SHORT_DAYS = 31;

/*
 * Which days a calendar shows a task on. Without a start date the task starts on the day it was made. A stage
 * without a due date is shown on none.
 */
const ACTIVE_FROM_SQL = `(CASE
  WHEN t.due_date IS NOT NULL THEN t.due_date >= :activeFrom
  WHEN t.parent_id IS NOT NULL THEN 0
  ELSE coalesce(t.start_date >= :activeFrom, t.created_at >= :activeFromMs)
    OR CASE WHEN t.completed_at IS NULL THEN :today >= :activeFrom ELSE t.completed_at >= :activeFromMs END
END)`;
const ACTIVE_TO_SQL = `(coalesce(t.start_date <= :activeTo, t.created_at < :activeEndMs)
  AND (t.due_date IS NOT NULL OR t.parent_id IS NULL))`;

const DAYS_SQL = '(julianday(t.due_date) - julianday(t.start_date))';

const TERM_SQL: Readonly<Record<TaskTerm, string>> = {
  short: `${DAYS_SQL} <= ${MAX_SHORT_DAYS}`,
  long: `${DAYS_SQL} > ${MAX_SHORT_DAYS}`,
  undated: 't.due_date IS NULL',
};

/** A stage that is left open when its task is finished is no work to do any more. */
const IN_OPEN_TASK_SQL = `(t.parent_id IS NULL OR EXISTS (
  SELECT 1 FROM tasks AS parent JOIN task_statuses AS parent_status ON parent_status.id = parent.status_id
  WHERE parent.id = t.parent_id AND parent_status.category <> 'done'))`;

const HAS_TAG_SQL = 't.id IN (SELECT task_id FROM task_tags WHERE tag_id = :tagId)';
const hasOption = (index: number) =>
  `t.id IN (SELECT task_id FROM task_options WHERE option_id = :option${index})`;

/** The conditions of a filter that compare with one value. */
const VALUE_CONDITIONS = {
  workspaceId: 't.workspace_id = :workspaceId',
  statusId: 't.status_id = :statusId',
  priority: 't.priority = :priority',
  dueFrom: 't.due_date >= :dueFrom',
  dueTo: 't.due_date <= :dueTo',
  activeFrom: ACTIVE_FROM_SQL,
  activeTo: ACTIVE_TO_SQL,
  tagId: HAS_TAG_SQL,
} as const;

const PERIOD_CONDITIONS = {
  counted: [PERIOD_REACH_SQL, PERIOD_SQL],
  running: [OPEN_SQL, RUNNING_SQL],
} as const;

/**
 * The rest of a query from its FROM on: the tasks `t` that a filter lets through, with status `s`. `tasks` is where they
 * are read.
 */
export function filteredTasks(filter: Partial<TaskFilter>, now: number, tasks = 'tasks') {
  const { where, params } = buildFilter(filter, now);
  const tables = `${tasks} AS t
    JOIN task_statuses AS s ON s.id = t.status_id
    JOIN workspaces AS w ON w.id = t.workspace_id`;
  return { matching: `FROM ${tables} WHERE ${where.join(' AND ')}`, params };
}

function buildFilter(filter: Partial<TaskFilter>, now: number): SqlCondition<SqlValue> {
  const { parentId, period, presence, optionIds = [], term, search } = filter;
  const where = ['t.deleted_at IS NULL', 'w.deleted_at IS NULL'];
  const params: Record<string, SqlValue> = { ...clockParams(now), end: now + 1 };

  for (const [key, condition] of Object.entries(VALUE_CONDITIONS)) {
    const value = filter[key as keyof typeof VALUE_CONDITIONS];
    if (value === undefined) continue;
    where.push(condition);
    params[key] = value;
  }
  if (filter.activeFrom !== undefined) params.activeFromMs = startOfDay(filter.activeFrom);
  if (filter.activeTo !== undefined) params.activeEndMs = startOfDay(addDays(filter.activeTo, 1));
  if (filter.workspaceId === undefined) where.push(IN_USE_SQL);

  if (parentId === null) where.push('t.parent_id IS NULL');
  else if (parentId !== undefined) {
    where.push('t.parent_id = :parentId');
    params.parentId = parentId;
  }
  if (period) {
    where.push(...PERIOD_CONDITIONS[presence ?? 'counted']);
    Object.assign(params, periodParams(period));
  }
  for (const [index, optionId] of optionIds.entries()) {
    where.push(hasOption(index));
    params[`option${index}`] = optionId;
  }
  if (term) where.push(TERM_SQL[term]);
  if (filter.openOnly || filter.overdueOnly) where.push(OPEN_SQL, IN_OPEN_TASK_SQL);
  if (filter.overdueOnly) where.push(OVERDUE_SQL);

  const typed = searchCondition('t.search_text', search);
  return { where: [...where, ...typed.where], params: { ...params, ...typed.params } };
}
