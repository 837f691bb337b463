import type { DateRange } from '@qor/core/dates';
import { PERSONAL_KIND } from '@qor/core/workspaces';
import type { PeriodReport, ReportDocument } from '../../../shared/records/reports';
import type { Database } from '../../database/connection';
import { prepared } from '../../database/statements';
import { spanOf, spanParams } from '../dashboard/done-work';
import { filteredTasks } from '../tasks/task-filter';
import { OPEN_SQL, PERIOD_SQL, periodParams, RUNNING_SQL } from '../tasks/work-conditions';
import { scopeSql } from '../workspaces/workspace-scope';
import { describeWork, MAX_NOTES, readBookedFocus } from './report-work-rows';

/** Pieces of work, and documents, that a report lists. */
const MAX_WORK = 500;

/** Somebody focused on the task or on one of its stages, even on one that is removed by now. */
const FOCUSED_SQL = `t.id IN (
  SELECT coalesce(booked.parent_id, booked.id)
  FROM focus_sessions AS session JOIN tasks AS booked ON booked.id = session.task_id
  WHERE session.started_at >= :start AND session.started_at < :end AND session.deleted_at IS NULL)`;
const STAGE_DONE_SQL = `t.id IN (
  SELECT parent_id FROM tasks
  WHERE completed_at >= :start AND completed_at < :end AND parent_id IS NOT NULL AND deleted_at IS NULL)`;

const WORK_ORDER = `w.kind <> '${PERSONAL_KIND}', w.sort_order, w.id, s.category = 'done',
  t.due_date IS NULL, t.due_date, t.created_at, t.id`;

/** One row beyond the limit tells that the list was cut. */
function cut<Row>(rows: readonly Row[]): { items: Row[]; isTruncated: boolean } {
  return { items: rows.slice(0, MAX_WORK), isTruncated: rows.length > MAX_WORK };
}

/** The work that a period counts, that runs through it or that somebody worked on in it. */
export function listWork(
  db: Database,
  period: DateRange,
  workspaceId: string | undefined,
  now: number,
): PeriodReport['work'] {
  const span = spanOf(period);
  const { matching, params } = filteredTasks({ workspaceId, parentId: null }, now);
  const ids = prepared<string>(
    db,
    `SELECT t.id ${matching}
       AND (${OPEN_SQL} OR t.completed_at >= :start OR ${FOCUSED_SQL} OR ${STAGE_DONE_SQL})
       AND (${PERIOD_SQL} OR ${RUNNING_SQL} OR ${FOCUSED_SQL} OR ${STAGE_DONE_SQL})
     ORDER BY ${WORK_ORDER} LIMIT ${MAX_WORK + 1}`,
  )
    .pluck()
    .all({ ...params, ...periodParams(period), ...spanParams(span) });
  const { items, isTruncated } = cut(ids);
  return { items: describeWork(db, items, readBookedFocus(db, span), now), isTruncated };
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
       OR d.completed_on BETWEEN :from AND :to OR d.id IN (
         SELECT document_id FROM document_history
         WHERE created_at >= :start AND created_at < :end AND action IN ('created', 'status', 'custom_status')))
     ORDER BY d.document_date, d.created_at, d.id LIMIT ${MAX_WORK + 1}`,
  ).all({ ...spanParams(spanOf(period, workspaceId)), ...period });
  return cut(rows);
}
