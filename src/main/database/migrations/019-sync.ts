/*
 * Sets up the change log for synchronisation: a row of sync_rows holds the time stamp and sequence
 * number of one row elsewhere. Existing rows are entered and numbered first, and then triggers
 * keep the log up to date. TABLES drives both the backfill and the triggers, so a table has to be
 * listed there to take part.
 */
import { backfill, type CaptureTable, changeTriggers, partsOfTasks } from '../sync-triggers';
import type { Migration } from './migration';

/**
 * The unique pair (table_name, row_key) gives a logged row a single entry, which holds its latest
 * state and not a history.
 */
const CHANGE_LOG = `
CREATE TABLE IF NOT EXISTS sync_rows (
  table_name TEXT NOT NULL,
  row_key TEXT NOT NULL,
  workspace_id TEXT,
  hlc TEXT NOT NULL,
  seq INTEGER NOT NULL,
  UNIQUE (table_name, row_key)
) STRICT;
CREATE INDEX IF NOT EXISTS ix_sync_rows_seq ON sync_rows (seq);
CREATE INDEX IF NOT EXISTS ix_sync_rows_workspace ON sync_rows (workspace_id);

CREATE TABLE IF NOT EXISTS sync_peers (
  device_id TEXT PRIMARY KEY,
  epoch TEXT NOT NULL DEFAULT '',
  received_seq INTEGER NOT NULL DEFAULT 0,
  synced_at INTEGER
) STRICT;

CREATE TABLE IF NOT EXISTS sync_aliases (
  table_name TEXT NOT NULL,
  from_id TEXT NOT NULL,
  to_id TEXT NOT NULL,
  PRIMARY KEY (table_name, from_id)
) STRICT;`;

const ownWorkspace = (name: string): CaptureTable => ({ name, workspace: { column: 'workspace_id' } });
/**
 * Checklist items and reminders have no workspace of their own here and find it through their
 * task.
 */
const ofTask = { parent: 'tasks', by: 'task_id' };

/**
 * The order decides the numbers of the backfill, with parents such as workspaces and tasks ahead
 * of their parts. The history tables name created_at as their time since their rows have no
 * updated_at.
 */
const TABLES: readonly CaptureTable[] = [
  { name: 'workspaces', workspace: { column: 'id' } },
  ownWorkspace('task_statuses'),
  ownWorkspace('categories'),
  ownWorkspace('tags'),
  ownWorkspace('classifications'),
  ownWorkspace('classification_options'),
  ownWorkspace('document_types'),
  ownWorkspace('document_statuses'),
  ownWorkspace('choice_lists'),
  ownWorkspace('tasks'),
  { name: 'checklist_items', workspace: ofTask },
  { name: 'reminders', workspace: ofTask },
  { ...ownWorkspace('task_history'), time: 'created_at' },
  ownWorkspace('documents'),
  { name: 'document_reminders', workspace: { parent: 'documents', by: 'document_id' } },
  { ...ownWorkspace('document_history'), time: 'created_at' },
  ownWorkspace('focus_sessions'),
];

/** A workspace that is shared again counts as changed as a whole: other devices may have missed any of it. */
const RENUMBER_SHARED_WORKSPACE = `
CREATE TRIGGER IF NOT EXISTS sync_workspaces_enabled AFTER UPDATE OF sync_enabled ON workspaces
WHEN NEW.sync_enabled = 1 AND OLD.sync_enabled = 0 BEGIN
  UPDATE sync_rows SET seq = rowid + (SELECT max(seq) FROM sync_rows) WHERE workspace_id = NEW.id;
END;`;

export const sync: Migration = {
  version: 19,
  up(db) {
    db.exec(CHANGE_LOG);
    // This runs before the triggers exist, so it does not fire sync_workspaces_enabled.
    db.exec('UPDATE workspaces SET sync_enabled = 1;');
    db.exec(TABLES.map(backfill).join(''));
    // Entries still at 0 take their rowid, which gives distinct numbers in the order of insertion.
    db.exec('UPDATE sync_rows SET seq = rowid WHERE seq = 0;');
    // The trigger for shared workspaces adds the rowid to the highest number so far: with a
    // maximum of 20, the entries at rowid 3 and 4 move to 23 and 24, above everything already
    // sent.
    db.exec(TABLES.map(changeTriggers).join('') + partsOfTasks + RENUMBER_SHARED_WORKSPACE);
  },
};
