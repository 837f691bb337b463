import { type DateRange, daysBetween } from '@qor/core/dates';
import { toldAt } from '@qor/core/periods';
import { PERSONAL_KIND } from '@qor/core/workspaces';
import type { PeriodReport, ReportDocument } from '../../../shared/records/reports';
import type { Database } from '../../database/connection';
import { prepared } from '../../database/statements';
import { spanOf, spanParams } from '../dashboard/done-work';
import type { WorkspaceWork } from '../dashboard/work-counts';
import { tasksOf } from '../tasks/tasks-then';
import { clockParams, OPEN_SQL, PERIOD_SQL, periodParams, RUNNING_SQL } from '../tasks/work-conditions';
import { scopeSql } from '../workspaces/workspace-scope';
import { describeWork, MAX_NOTES, readBookedFocus } from './report-work-rows';

/** Pieces of work, and documents, that a report lists. */
const MAX_WORK = 500;
/** A longer period holds so many tasks that going through the table is faster than fetching each by an index. */
const MAX_INDEXED_DAYS = 180;

/** The unary plus keeps SQLite from fetching nearly every row through the index of the workspace. */
const IN_REACH_SQL = '+t.workspace_id IN (SELECT value FROM json_each(:workspaceIds))';

/** The tasks that had a stage finished, or focus on them or on a stage, even on one that is removed by now. */
const workedOnSql = (tasks: string) => `
  SELECT coalesce(booked.parent_id, booked.id)
  FROM focus_sessions AS session JOIN tasks AS booked ON booked.id = session.task_id
  WHERE session.started_at >= :start AND session.started_at < :end AND session.deleted_at IS NULL
  UNION ALL
  SELECT t.parent_id FROM ${tasks}
  WHERE t.parent_id IS NOT NULL AND ${IN_REACH_SQL} AND t.completed_at >= :start AND t.completed_at < :end
    AND t.deleted_at IS NULL`;

const WORK_ORDER = `w.kind <> '${PERSONAL_KIND}', w.sort_order, w.id, s.category = 'done',
  t.due_date IS NULL, t.due_date, t.created_at, t.id`;

/** One row beyond the limit tells that the list was cut. */
function cut<Row>(rows: readonly Row[]): { items: Row[]; isTruncated: boolean } {
  return { items: rows.slice(0, MAX_WORK), isTruncated: rows.length > MAX_WORK };
}

/** The list goes by workspace and holds all counted work, so those that come after a full list needn't be read. */
function workspacesInReach(workspaces: readonly WorkspaceWork[]): string[] {
  const ids: string[] = [];
  let counted = 0;
  for (const { id, total } of workspaces) {
    ids.push(id);
    counted += total;
    if (counted > MAX_WORK) break;
  }
  return ids;
}

/**
 * The work that a period counts, that runs through it or that somebody worked on in it. The workspaces come in the
 * order of the list, with their counts for this period.
 */
export function listWork(
  db: Database,
  period: DateRange,
  workspaces: readonly WorkspaceWork[],
  now: number,
): PeriodReport['work'] {
  const span = spanOf(period);
  const workspaceIds = JSON.stringify(workspacesInReach(workspaces));
  const source = tasksOf(period, now);
  const isLong = source === 'tasks' && daysBetween(period.from, period.to) > MAX_INDEXED_DAYS;
  const tasks = `${source} AS t${isLong ? ' NOT INDEXED' : ''}`;
  const params = { ...clockParams(toldAt(period, now)), ...periodParams(period) };
  const ids = prepared<string>(
    db,
    `WITH worked_on AS MATERIALIZED (${workedOnSql(tasks)})
     SELECT t.id FROM ${tasks}
     CROSS JOIN task_statuses AS s ON s.id = t.status_id
     CROSS JOIN workspaces AS w ON w.id = t.workspace_id
     WHERE t.parent_id IS NULL AND ${IN_REACH_SQL}
       AND (t.completed_at >= :start OR ${OPEN_SQL} OR t.id IN worked_on) AND t.deleted_at IS NULL
       AND (${PERIOD_SQL} OR ${RUNNING_SQL} OR t.id IN worked_on)
     ORDER BY ${WORK_ORDER} LIMIT ${MAX_WORK + 1}`,
  )
    .pluck()
    .all({ workspaceIds, ...params, ...spanParams(span) });
  const { items, isTruncated } = cut(ids);
  return { items: describeWork(db, items, readBookedFocus(db, span), params, source), isTruncated };
}

/** The documents that have one of their dates in a period or moved on in it. */
export function listDocuments(
  db: Database,
  period: DateRange,
  workspaceId: string | undefined,
): PeriodReport['documents'] {
  const rows = prepared<ReportDocument>(
    db,
    `SELECT d.id, d.title, d.number, d.status, named.name AS customStatusName, type.name AS typeName,
       d.document_date AS documentDate, d.submitted_on AS submittedOn, d.completed_on AS completedOn,
       d.expires_on AS expiresOn, d.people, substr(d.notes, 1, ${MAX_NOTES}) AS notes, w.name AS workspaceName
     FROM documents AS d
     JOIN workspaces AS w ON w.id = d.workspace_id
     LEFT JOIN document_statuses AS named ON named.id = d.custom_status_id
     LEFT JOIN document_types AS type ON type.id = d.type_id
     WHERE d.deleted_at IS NULL AND ${scopeSql(workspaceId)} AND (
       d.document_date BETWEEN :from AND :to OR d.submitted_on BETWEEN :from AND :to
       OR d.completed_on BETWEEN :from AND :to OR EXISTS (
         SELECT 1 FROM document_history
         WHERE document_id = d.id AND created_at >= :start AND created_at < :end
           AND action IN ('created', 'status', 'custom_status')))
     ORDER BY d.document_date, d.created_at, d.id LIMIT ${MAX_WORK + 1}`,
  ).all({ ...spanParams(spanOf(period, workspaceId)), ...period });
  return cut(rows);
}
