import { DAY_MS } from '@qor/core/dates';
import { elapsedAt, FocusPhase, TimerStatus } from '@qor/core/focus-timer';
import type { FocusSessionEntry } from '../../../shared/records/focus';
import type { Database } from '../../database/connection';
import { insertRecord } from '../../database/records';
import { prepared } from '../../database/statements';
import type { SessionTimer } from './session-timer';

/** A shorter session is a slip of the hand, unless it reached the length that was planned. */
const MIN_RECORDED_MS = 60_000;
const HISTORY_LIMIT = 200;

export function isFocusing({ phase, status }: SessionTimer): boolean {
  return phase === FocusPhase.FOCUS && status !== TimerStatus.IDLE;
}

/** The id if its row exists, deleted or not: what a session refers to may come later, or never, from elsewhere. */
function existing(db: Database, table: 'workspaces' | 'tasks', id: string | null): string | null {
  return prepared<string>(db, `SELECT id FROM ${table} WHERE id = ?`).pluck().get(id) ?? null;
}

/** Records the focus session under way, if there is one worth recording, and answers whether it did. */
export function recordSession(
  db: Database,
  timer: SessionTimer,
  outcome: FocusSessionEntry['outcome'],
  taskId: string | null,
  now: number,
): boolean {
  if (!isFocusing(timer)) return false;
  const { sessionId, plannedMs, sessionStartedAt: startedAt } = timer;
  const focusedMs = Math.round(elapsedAt(timer, now));
  if (focusedMs < MIN_RECORDED_MS && focusedMs < plannedMs) return false;
  if (sessionId && prepared(db, 'SELECT 1 FROM focus_sessions WHERE id = ?').get(sessionId)) return false;
  const session = {
    id: sessionId ?? undefined,
    workspaceId: existing(db, 'workspaces', timer.workspaceId),
    taskId: existing(db, 'tasks', taskId),
    plannedMs,
    focusedMs,
    startedAt,
    endedAt: now,
    outcome,
  };
  insertRecord(db, 'focus_sessions', session, now);
  return true;
}

/** The sessions that began in the last days, newest first. What was deleted since still gives its name. */
export function readSessions(db: Database, days: number, now: number): FocusSessionEntry[] {
  return prepared<FocusSessionEntry>(
    db,
    `SELECT session.id, session.started_at AS startedAt, session.ended_at AS endedAt,
       session.focused_ms AS focusedMs, session.planned_ms AS plannedMs, session.outcome,
       task.title AS taskTitle, parent.title AS parentTitle, workspace.name AS workspaceName
     FROM focus_sessions AS session
     LEFT JOIN tasks AS task ON task.id = session.task_id
     LEFT JOIN tasks AS parent ON parent.id = task.parent_id
     LEFT JOIN workspaces AS workspace ON workspace.id = session.workspace_id
     WHERE session.deleted_at IS NULL AND session.started_at >= ?
     ORDER BY session.started_at DESC, session.id LIMIT ${HISTORY_LIMIT}`,
  ).all(now - days * DAY_MS);
}
