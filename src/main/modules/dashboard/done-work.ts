import { addDays, type DateRange, startOfDay } from '@qor/core/dates';
import type { Database, SqlValue } from '../../database/connection';
import { prepared } from '../../database/statements';
import { scopeSql } from '../workspaces/workspace-scope';

/** From one instant up to another, in one workspace or in all. */
export interface Span {
  start: number;
  end: number;
  workspaceId?: string | undefined;
}

export interface Completion {
  workspaceId: string;
  at: number;
  dueDate: string | null;
}

export interface FocusedTime {
  /** Null when the user focused on nothing in particular. */
  workspaceId: string | null;
  at: number;
  focusedMs: number;
  outcome: 'completed' | 'stopped';
}

/** The span from the first midnight of some days to the one after the last. */
export function spanOf({ from, to }: DateRange, workspaceId?: string): Span {
  return { start: startOfDay(from), end: startOfDay(addDays(to, 1)), workspaceId };
}

export function spanParams({ start, end, workspaceId }: Span): Record<string, SqlValue> {
  return workspaceId === undefined ? { start, end } : { start, end, workspaceId };
}

export function readCompletions(db: Database, span: Span): Completion[] {
  return prepared<Completion>(
    db,
    `SELECT t.workspace_id AS workspaceId, t.completed_at AS at, t.due_date AS dueDate
     FROM tasks AS t JOIN workspaces AS w ON w.id = t.workspace_id
     WHERE t.completed_at >= :start AND t.completed_at < :end AND t.parent_id IS NULL AND t.deleted_at IS NULL
       AND ${scopeSql(span.workspaceId)}`,
  ).all(spanParams(span));
}

/** Focus counts whatever became of its workspace. */
export function readFocusedTime(db: Database, span: Span): FocusedTime[] {
  return prepared<FocusedTime>(
    db,
    `SELECT workspace_id AS workspaceId, started_at AS at, focused_ms AS focusedMs, outcome FROM focus_sessions
     WHERE started_at >= :start AND started_at < :end AND deleted_at IS NULL
       ${span.workspaceId === undefined ? '' : 'AND workspace_id = :workspaceId'}`,
  ).all(spanParams(span));
}
