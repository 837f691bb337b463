/*
 * The triggers that record changes, as the migrations install them. Migrations that have shipped call this too, so a
 * mend here reaches new vaults only: one for all vaults needs a migration that makes the triggers anew.
 */

/** How a row of a captured table finds its workspace: in a column of its own, through a parent row, or not. */
type WorkspaceRule = { column: string } | { parent: string; by: string } | null;

export interface CaptureTable {
  name: string;
  workspace: WorkspaceRule;
  key?: string;
  /** The column that dates the rows which were there before the change log. */
  time?: string;
}

const keyOf = (table: CaptureTable) => table.key ?? 'id';

/** The next change number. */
export const SEQ = '(SELECT 1 + coalesce(max(seq), 0) FROM sync_rows)';

/**
 * The body of every capture trigger. An entry is changed in place because the numbering below needs its rowid.
 * Statements on captured tables must not say INSERT OR REPLACE: SQLite would apply that here too.
 */
function recordChange(table: string, key: string, workspace: string): string {
  return `
    INSERT INTO sync_rows (table_name, row_key, workspace_id, hlc, seq)
    VALUES ('${table}', ${key}, ${workspace}, qor_sync_stamp(), ${SEQ})
    ON CONFLICT (table_name, row_key) DO UPDATE
    SET workspace_id = excluded.workspace_id, hlc = excluded.hlc, seq = excluded.seq;`;
}

/** `row` is NEW, OLD or the table's own name. */
function workspaceOf({ workspace }: CaptureTable, row: string): string {
  if (!workspace) return 'NULL';
  if ('column' in workspace) return `${row}.${workspace.column}`;
  return `(SELECT workspace_id FROM ${workspace.parent} WHERE id = ${row}.${workspace.by})`;
}

function captureTrigger(table: string, event: 'insert' | 'update' | 'delete', change: string): string {
  return `
  CREATE TRIGGER IF NOT EXISTS sync_${table}_${event} AFTER ${event.toUpperCase()} ON ${table}
  WHEN qor_sync_capturing() = 1 BEGIN ${change}
  END;`;
}

export function changeTriggers(table: CaptureTable): string {
  const change = recordChange(table.name, `NEW.${keyOf(table)}`, workspaceOf(table, 'NEW'));
  return captureTrigger(table.name, 'insert', change) + captureTrigger(table.name, 'update', change);
}

/** Tags and options travel with their task, so a changed link is a changed task. */
export const partsOfTasks = ['task_tags', 'task_options']
  .map(
    (table) =>
      captureTrigger(table, 'insert', recordChange('tasks', 'NEW.task_id', 'NEW.workspace_id')) +
      captureTrigger(table, 'delete', recordChange('tasks', 'OLD.task_id', 'OLD.workspace_id')),
  )
  .join('');

/** Enters the rows that a table already holds, stamped with their last change and without a number. */
export function backfill(table: CaptureTable): string {
  const { name, time = 'updated_at' } = table;
  return `
  INSERT INTO sync_rows (table_name, row_key, workspace_id, hlc, seq)
  SELECT '${name}', ${keyOf(table)}, ${workspaceOf(table, name)}, printf('%015d-0000-0', ${time}), 0
  FROM ${name} WHERE true
  ON CONFLICT (table_name, row_key) DO NOTHING;`;
}

/** Numbers backfilled entries after all others. */
export const numberBackfill = `
  UPDATE sync_rows SET seq = rowid + (SELECT max(seq) FROM sync_rows) WHERE seq = 0;`;
