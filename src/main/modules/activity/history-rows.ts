import { randomUUID } from 'node:crypto';
import { ActivitySubject } from '@qor/core/activity';
import type { HistoryEntry } from '../../../shared/records/history';
import type { Database } from '../../database/connection';
import { derivedId } from '../../database/records';
import { prepared } from '../../database/statements';

/** Where the history of tasks and documents lies. Its rows are only ever added. */
export const HISTORY_TABLES = Object.freeze({
  [ActivitySubject.TASK]: { history: 'task_history', subjects: 'tasks', key: 'task_id' },
  [ActivitySubject.DOCUMENT]: { history: 'document_history', subjects: 'documents', key: 'document_id' },
});

export interface RecordedChange {
  action: string;
  oldValue?: string | null;
  newValue?: string | null;
}

export function addHistory(
  db: Database,
  subject: ActivitySubject,
  { id, workspaceId }: { id: string; workspaceId: string },
  { action, oldValue = null, newValue = null }: RecordedChange,
  now: number,
): void {
  const { history, key } = HISTORY_TABLES[subject];
  // Everything is made once. Two computers may both make the same next task of a series, and note it twice.
  const entryId = action === 'created' ? derivedId(id, action) : randomUUID();
  prepared(
    db,
    `INSERT INTO ${history} (id, ${key}, workspace_id, action, old_value, new_value, created_at)
     VALUES (?, ?, ?, ?, ?, ?, ?)`,
  ).run(entryId, id, workspaceId, action, oldValue, newValue, now);
}

/** The newest entries of one task or document that meet a condition over `entry`, newest first. */
export function readHistory(
  db: Database,
  subject: ActivitySubject,
  { id, limit, condition = 'true' }: { id: string; limit: number; condition?: string },
): HistoryEntry[] {
  const { history, key } = HISTORY_TABLES[subject];
  return prepared<HistoryEntry>(
    db,
    `SELECT id, action, old_value AS oldValue, new_value AS newValue, created_at AS createdAt
     FROM ${history} AS entry WHERE ${key} = ? AND ${condition}
     ORDER BY created_at DESC, rowid DESC LIMIT ?`,
  ).all(id, limit);
}
