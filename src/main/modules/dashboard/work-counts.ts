/*
 * Counts the top-level tasks of a period, split by workspace or by classification option.
 * `countedWork` turns a scope into one subquery with its parameters, and both exported counters
 * embed it in SQL of their own, so they agree on what counts as work. Each counter then runs a
 * second query for the names to show and joins the two results in memory. The parameters of the
 * subquery are passed to that second query too. `sumCounts` works apart from the database and adds
 * up counts already read.
 */
import type { DateRange } from '@qor/core/dates';
import { toldAt } from '@qor/core/periods';
import { PERSONAL_KIND } from '@qor/core/workspaces';
import type { ClassificationProgress, WorkCounts, WorkProgress } from '../../../shared/records/dashboard';
import type { Database } from '../../database/connection';
import { prepared } from '../../database/statements';
import { filteredTasks } from '../tasks/task-filter';
import { tasksOf } from '../tasks/tasks-then';
import { OVERDUE_SQL } from '../tasks/work-conditions';
import { HERE_SQL, IN_USE_SQL, scopeSql } from '../workspaces/workspace-scope';

export interface WorkScope extends DateRange {
  workspaceId?: string | undefined;
  openOnly?: boolean;
}

export interface WorkspaceWork extends WorkCounts, WorkProgress {
  isArchived: boolean;
}

/**
 * Doubles as the list of fields that `sumCounts` adds up, so a count left out here would be
 * missing from the sums.
 */
const NO_WORK: Readonly<WorkCounts> = { total: 0, done: 0, overdue: 0, todo: 0, inProgress: 0 };

/** Overdue work counts as overdue only, so the other figures add up with it. */
const COUNTS = `count(*) AS total,
  count(*) FILTER (WHERE category = 'done') AS done,
  count(*) FILTER (WHERE isOverdue) AS overdue,
  count(*) FILTER (WHERE category = 'todo' AND NOT isOverdue) AS todo,
  count(*) FILTER (WHERE category = 'in_progress' AND NOT isOverdue) AS inProgress`;

/** The pieces of work that a period counts. */
function countedWork({ from, to, ...scope }: WorkScope, now: number) {
  // The dates travel as one `period`, since they also decide the moment told by `toldAt` and the
  // source of tasks; what is left of the scope goes to the filter unchanged.
  const period = { from, to };
  const filter = { ...scope, parentId: null, period };
  const { matching, params } = filteredTasks(filter, toldAt(period, now), tasksOf(period, now));
  // `COUNTS` reads `category` and `isOverdue` from this subquery, while `id` and `workspace_id`
  // serve the join and the grouping of the callers. The aliases `t` and `s` have to come from
  // `matching`.
  const work = `(SELECT t.id, t.workspace_id, s.category, ${OVERDUE_SQL} AS isOverdue ${matching}) AS work`;
  return { work, params };
}

/** The work of a period in the named workspace, or in every one that is in use, the personal one first. */
export function countWorkspaces(db: Database, scope: WorkScope, now: number): WorkspaceWork[] {
  const { work, params } = countedWork(scope, now);
  const groups = prepared<WorkCounts & { id: string }>(
    db,
    `SELECT workspace_id AS id, ${COUNTS} FROM ${work} GROUP BY workspace_id`,
  ).all(params);
  // Grouping gives no row for a workspace without matching tasks, so the lookup below falls back
  // to `NO_WORK`.
  const countsOf = new Map(groups.map(({ id, ...counts }) => [id, counts]));
  // The comparison with the personal kind gives 0 for that workspace and 1 for others, which puts
  // it first. `isArchived` arrives as 0 or 1 too and becomes a boolean below.
  return prepared<Pick<WorkProgress, 'id' | 'name' | 'color'> & { isArchived: number }>(
    db,
    `SELECT w.id, w.name, w.color, NOT ${IN_USE_SQL} AS isArchived FROM workspaces AS w
     WHERE ${scopeSql(scope.workspaceId)} AND ${HERE_SQL} ORDER BY w.kind <> '${PERSONAL_KIND}', w.sort_order, w.id`,
  )
    .all(params)
    .map(({ isArchived, ...workspace }) => ({
      ...workspace,
      isArchived: isArchived === 1,
      ...(countsOf.get(workspace.id) ?? NO_WORK),
    }));
}

export function sumCounts(workspaces: readonly WorkCounts[]): WorkCounts {
  // A copy, because the loop writes to it; an empty list gives zeros.
  const sum = { ...NO_WORK };
  for (const counts of workspaces) {
    for (const key of Object.keys(sum) as (keyof WorkCounts)[]) sum[key] += counts[key];
  }
  return sum;
}

/** The work of a period by the options of each classification of one workspace. */
export function countClassifications(
  db: Database,
  scope: WorkScope & { workspaceId: string },
  now: number,
): ClassificationProgress[] {
  const { work, params } = countedWork(scope, now);
  // A task linked to two options counts under both, so the totals of the options can add up to
  // more than the number of tasks. The left join keeps an option without work, with zeros.
  const options = prepared<WorkProgress & { classificationId: string }>(
    db,
    `SELECT option.id, option.name, option.color, option.classification_id AS classificationId,
       coalesce(counts.total, 0) AS total, coalesce(counts.done, 0) AS done,
       coalesce(counts.overdue, 0) AS overdue
     FROM classification_options AS option
     LEFT JOIN (
       SELECT link.option_id, ${COUNTS} FROM ${work} JOIN task_options AS link ON link.task_id = work.id
       GROUP BY link.option_id
     ) AS counts ON counts.option_id = option.id
     WHERE option.workspace_id = :workspaceId AND option.deleted_at IS NULL
     ORDER BY option.sort_order, option.id`,
  ).all(params);
  // Filtering keeps the options in the order of their query. An option whose classification is
  // deleted finds no place here and drops out.
  return prepared<{ id: string; name: string }>(
    db,
    `SELECT id, name FROM classifications WHERE workspace_id = :workspaceId AND deleted_at IS NULL
     ORDER BY sort_order, id`,
  )
    .all(params)
    .map((classification) => ({
      ...classification,
      options: options
        .filter(({ classificationId }) => classificationId === classification.id)
        .map(({ classificationId: _, ...option }) => option),
    }));
}
