import type { DateRange } from '@qor/core/dates';
import { MAX_LOG } from '@qor/core/limits';
import type { ValidPayload } from '../../../shared/ipc-contract';
import type { WorkLog, WorkLogEntry } from '../../../shared/records/reports';
import type { Database } from '../../database/connection';
import { prepared } from '../../database/statements';
import { spanOf, spanParams } from '../dashboard/done-work';
import { SAID_ONCE_SQL } from '../documents/document-history';
import { scopeSql } from '../workspaces/workspace-scope';

/** One page of what happened in a period, newest first. The log is built again for each page. */
export function readWorkLog(
  db: Database,
  { from, to, workspaceId, limit, offset }: ValidPayload<'reports', 'log'>,
): WorkLog {
  const end = Math.min(offset + limit, MAX_LOG);
  const entries = readEntries(db, { from, to }, workspaceId, end + 1);
  return {
    items: entries.slice(offset, end),
    hasMore: entries.length > end && end < MAX_LOG,
    isTruncated: entries.length > MAX_LOG,
  };
}

/** No kind can give more than the whole log takes, and none needs to go back further than another that fills it. */
function readEntries(
  db: Database,
  period: DateRange,
  workspaceId: string | undefined,
  limit: number,
): WorkLogEntry[] {
  const span = spanOf(period, workspaceId);
  const scope = scopeSql(workspaceId);
  const entries: WorkLogEntry[] = [];
  for (const sql of [
    documentsSql(scope),
    tasksSql('done', scope),
    focusSql(workspaceId),
    tasksSql('created', scope),
  ]) {
    const newest = prepared<WorkLogEntry>(db, `${sql} LIMIT :limit`).all({ ...spanParams(span), limit });
    entries.push(...newest);
    if (newest.length === limit) span.start = Math.max(span.start, newest.at(-1)!.at);
  }
  return entries.sort((a, b) => b.at - a.at).slice(0, limit);
}

const LEAVES_NAME_SQL = `(entry.action = 'custom_status' AND entry.new_value IS NULL)`;
const changesOfStatus = (condition: string) =>
  `SELECT change.old_value FROM document_history AS change
   WHERE change.document_id = entry.document_id AND change.action = 'status' AND ${condition}`;

/** Without the workspace's name for it, a document has the fixed status again that it leaves with its next change. */
const FIXED_STATUS_SQL = `coalesce((${changesOfStatus('change.created_at > entry.created_at')}
  ORDER BY change.created_at, change.rowid LIMIT 1), d.status)`;

const documentsSql = (scope: string) => `
  SELECT 'document' AS kind, entry.created_at AS at, iif(${LEAVES_NAME_SQL}, 'status', entry.action) AS action,
    CASE WHEN ${LEAVES_NAME_SQL} THEN ${FIXED_STATUS_SQL} WHEN entry.action <> 'created' THEN entry.new_value END
      AS newValue, d.title, w.name AS workspaceName
  FROM document_history AS entry
  CROSS JOIN documents AS d ON d.id = entry.document_id
  CROSS JOIN workspaces AS w ON w.id = entry.workspace_id
  WHERE entry.created_at >= :start AND entry.created_at < :end
    AND entry.action IN ('created', 'status', 'custom_status') AND ${SAID_ONCE_SQL}
    AND NOT (${LEAVES_NAME_SQL} AND EXISTS (${changesOfStatus('change.created_at = entry.created_at')}))
    AND d.deleted_at IS NULL AND ${scope}
  ORDER BY entry.created_at DESC, entry.rowid DESC`;

const moments = (column: string) => `
  SELECT rowid AS place, workspace_id, ${column} AS at FROM tasks
  WHERE ${column} >= :start AND ${column} < :end AND deleted_at IS NULL`;

const TASK_MOMENTS = {
  done: moments('completed_at'),
  // No index knows when a task was made. The way back through the table meets the newest first, which leaves little
  // to sort; without the limit the order would be dropped.
  created: `${moments('created_at')} ORDER BY rowid DESC LIMIT -1`,
} as const;

/** Chooses the newest moments first: reading every title of a long period would take most of the time. */
const tasksSql = (kind: keyof typeof TASK_MOMENTS, scope: string) => `
  SELECT '${kind}' AS kind, newest.at, t.title, parent.title AS parentTitle, newest.workspaceName
  FROM (
    SELECT found.place, found.at, w.name AS workspaceName
    FROM (${TASK_MOMENTS[kind]}) AS found JOIN workspaces AS w ON w.id = found.workspace_id
    WHERE ${scope} ORDER BY found.at DESC, found.place DESC LIMIT :limit
  ) AS newest
  CROSS JOIN tasks AS t ON t.rowid = newest.place
  LEFT JOIN tasks AS parent ON parent.id = t.parent_id
  ORDER BY newest.at DESC, newest.place DESC`;

const focusSql = (workspaceId: string | undefined) => `
  SELECT 'focus' AS kind, session.started_at AS at, session.ended_at AS until, session.focused_ms AS focusedMs,
    t.title, parent.title AS parentTitle, w.name AS workspaceName
  FROM focus_sessions AS session
  LEFT JOIN tasks AS t ON t.id = session.task_id
  LEFT JOIN tasks AS parent ON parent.id = t.parent_id
  LEFT JOIN workspaces AS w ON w.id = session.workspace_id
  WHERE session.started_at >= :start AND session.started_at < :end AND session.deleted_at IS NULL
    ${workspaceId === undefined ? '' : 'AND session.workspace_id = :workspaceId'}
  ORDER BY session.started_at DESC, session.rowid DESC`;
