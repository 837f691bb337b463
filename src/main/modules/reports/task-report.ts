/*
 * Gathers one task with its live stages, and the focus sessions, changes and documents that belong
 * to any of them. The task is looked up first, since the ids of its stages feed the three list
 * queries. Those share one set of parameters and fetch one row more than is shown, which tells
 * whether something was left out.
 */
import { notFound } from '@qor/core/errors';
import { MAX_LOG } from '@qor/core/limits';
import type { TaskReport } from '../../../shared/records/reports';
import type { Database } from '../../database/connection';
import { prepared } from '../../database/statements';
import { clockParams } from '../tasks/work-conditions';
import { describeWork, readBookedFocus } from './report-work-rows';

/** The task itself and its live stages. What belongs to a stage says so. */
const STEPS = `json_each(:ids) AS step CROSS JOIN tasks AS t ON t.id = step.value`;
/**
 * `json_each` counts from 0 and the task's own id goes first, so its rows get null here and those
 * of a stage get the title of the stage.
 */
const STEP_TITLE = 'CASE WHEN step.key > 0 THEN t.title END AS stepTitle';

/**
 * Newest first, so that the limit drops the oldest sessions; the result is turned round afterwards
 * to read forward in time. The rowid settles the order of equal moments.
 */
const SESSIONS_SQL = `
SELECT session.started_at AS at, session.ended_at AS until, session.focused_ms AS focusedMs, ${STEP_TITLE}
FROM ${STEPS} JOIN focus_sessions AS session ON session.task_id = t.id
WHERE session.deleted_at IS NULL ORDER BY session.started_at DESC, session.rowid DESC LIMIT :limit`;

const CHANGES_SQL = `
SELECT entry.created_at AS at, entry.action, entry.old_value AS oldValue, entry.new_value AS newValue,
  ${STEP_TITLE}
FROM ${STEPS} JOIN task_history AS entry ON entry.task_id = t.id
ORDER BY entry.created_at DESC, entry.rowid DESC LIMIT :limit`;

/**
 * Runs from the earliest date on, so here the limit cuts the latest documents and nothing is
 * turned round.
 */
const DOCUMENTS_SQL = `
SELECT d.title, d.number, d.status, named.name AS customStatusName, d.document_date AS documentDate,
  d.completed_on AS completedOn, ${STEP_TITLE}
FROM ${STEPS} JOIN documents AS d ON d.task_id = t.id
LEFT JOIN document_statuses AS named ON named.id = d.custom_status_id
WHERE d.deleted_at IS NULL ORDER BY d.document_date, d.created_at LIMIT :limit`;

/** Everything known of one task or stage. */
export function readTaskReport(db: Database, id: string, now: number): TaskReport {
  // A task without a parent still gives a row, with a null title. No row means that the task or
  // its workspace is missing or deleted.
  const found = prepared<{ parentTitle: string | null }>(
    db,
    `SELECT parent.title AS parentTitle FROM tasks AS t
     JOIN workspaces AS w ON w.id = t.workspace_id
     LEFT JOIN tasks AS parent ON parent.id = t.parent_id
     WHERE t.id = ? AND t.deleted_at IS NULL AND w.deleted_at IS NULL`,
  ).get(id);
  if (!found) throw notFound('task');
  // Without bounds the focus of all time is read, unlike in a report of a period.
  const [described] = describeWork(db, [id], readBookedFocus(db), clockParams(now));
  const { workspaceId: _, workspaceColor: __, ...work } = described!;
  const task = { ...work, ...found };

  // One row beyond the limit tells that a list was cut.
  const params = { ids: JSON.stringify([id, ...task.subtasks.map((stage) => stage.id)]), limit: MAX_LOG + 1 };
  const sessions = prepared<TaskReport['sessions'][number]>(db, SESSIONS_SQL).all(params);
  const changes = prepared<TaskReport['changes'][number]>(db, CHANGES_SQL).all(params);
  const documents = prepared<TaskReport['documents'][number]>(db, DOCUMENTS_SQL).all(params);
  return {
    createdAt: now,
    task,
    sessions: sessions.slice(0, MAX_LOG).reverse(),
    changes: changes.slice(0, MAX_LOG).reverse(),
    documents: documents.slice(0, MAX_LOG),
    isTruncated: [sessions, changes, documents].some(({ length }) => length > MAX_LOG),
  };
}
