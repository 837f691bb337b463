import { randomUUID } from 'node:crypto';
import { DomainError, ErrorCode } from '@qor/core/errors';
import { cutText } from '@qor/core/text';
import { CUSTOM_KIND, PERSONAL_KIND } from '@qor/core/workspaces';
import { type Database, type SqlValue, withoutCapture } from '../database/connection';
import { nextSortOrder } from '../database/records';
import { quote } from '../database/statements';

/** They belong to the device or to all workspaces, and never travel with one. */
const DEVICE_TABLES: ReadonlySet<string> = new Set(['app_state', 'sync_rows', 'sync_peers', 'sync_aliases']);
/** Columns that name a group of rows without a row of its own. */
const GROUP_COLUMNS: readonly string[] = ['series_id'];
const ID_LENGTH = 36;
const IDS = /[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}/g;
const RESTORED_SUFFIX = ' (khôi phục)';
const MAX_KEPT_NAME = 68;

type Row = Record<string, SqlValue>;

interface TableRows {
  table: string;
  rows: Row[];
}

export interface WorkspaceRows {
  data: TableRows[];
  workspace: Row;
}

export interface WorkspacePlan {
  /** New ids by the old ones. */
  ids: Map<string, string>;
  tables: TableRows[];
  workspaceId: string;
}

interface Reference {
  parent: string;
  from: string[];
  to: string[];
}

export function tablesOf(db: Database): string[] {
  return db
    .prepare<string>(
      `SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT GLOB 'sqlite_*' ORDER BY name`,
    )
    .pluck()
    .all();
}

function referencesOf(db: Database, table: string): Reference[] {
  const columns = db
    .prepare<{ id: number; parent: string; from: string; to: string | null }>(
      `SELECT id, "table" AS parent, "from", "to" FROM pragma_foreign_key_list(?) ORDER BY id, seq`,
    )
    .all(table);
  const references = new Map<number, Reference>();
  for (const { id, parent, from, to } of columns) {
    const reference = references.get(id) ?? { parent, from: [], to: [] };
    reference.from.push(from);
    reference.to.push(to ?? 'id');
    references.set(id, reference);
  }
  return [...references.values()];
}

/** Removes everything but one workspace from a copy of the database. Never run it on the vault's own. */
export function keepWorkspace(db: Database, workspaceId: string): void {
  db.pragma('foreign_keys = OFF');
  withoutCapture(
    db,
    db.transaction(() => {
      db.prepare('DELETE FROM workspaces WHERE id <> ?').run(workspaceId);
      const tables = tablesOf(db);
      for (const table of tables) removeForeignRows(db, table, workspaceId);
      removeOrphans(db, tables);
    }),
  );
  db.pragma('foreign_keys = ON');
  if ((db.pragma('foreign_key_check') as unknown[]).length > 0) {
    throw new DomainError(ErrorCode.INTERNAL, 'The workspace could not be separated');
  }
}

function removeForeignRows(db: Database, table: string, workspaceId: string): void {
  if (DEVICE_TABLES.has(table)) {
    db.exec(`DELETE FROM ${quote(table)}`);
    return;
  }
  const hasWorkspace = db
    .prepare(`SELECT 1 FROM pragma_table_info(?) WHERE name = 'workspace_id'`)
    .get(table);
  if (hasWorkspace) db.prepare(`DELETE FROM ${quote(table)} WHERE workspace_id IS NOT ?`).run(workspaceId);
}

/** Each pass takes the rows whose parents went in the one before, until nothing is left to take. */
function removeOrphans(db: Database, tables: readonly string[]): void {
  const deletions = tables.flatMap((table) =>
    referencesOf(db, table).map(({ parent, from, to }) => {
      const child = from.map((column) => `${quote(table)}.${quote(column)}`);
      const refers = child.map((column) => `${column} IS NOT NULL`).join(' AND ');
      const matches = child.map((column, index) => `parent.${quote(to[index]!)} = ${column}`).join(' AND ');
      return db.prepare(
        `DELETE FROM ${quote(table)} WHERE ${refers}
         AND NOT EXISTS (SELECT 1 FROM ${quote(parent)} AS parent WHERE ${matches})`,
      );
    }),
  );
  let removed: number;
  do {
    removed = 0;
    for (const deletion of deletions) removed += deletion.run().changes;
  } while (removed > 0);
}

/** Everything that a database cut down to one workspace holds, deleted rows included. */
export function readWorkspace(db: Database): WorkspaceRows {
  const data = tablesOf(db)
    .filter((table) => !DEVICE_TABLES.has(table))
    .map((table) => ({ table, rows: db.prepare<Row>(`SELECT * FROM ${quote(table)}`).all() }));
  const workspaces = data.find(({ table }) => table === 'workspaces')?.rows ?? [];
  if (workspaces.length !== 1) {
    throw new DomainError(ErrorCode.BACKUP_INVALID, 'The backup is not of one workspace');
  }
  return { data, workspace: workspaces[0]! };
}

function newIds(data: readonly TableRows[]): Map<string, string> {
  const ids = new Map<string, string>();
  for (const { rows } of data) {
    for (const row of rows) {
      for (const column of ['id', ...GROUP_COLUMNS]) {
        const value = row[column];
        if (typeof value === 'string' && !ids.has(value)) ids.set(value, randomUUID());
      }
    }
  }
  return ids;
}

/** The same rows under new ids, also where an id stands inside a text, so that they fit beside the old ones. */
export function planWorkspace({ data, workspace }: WorkspaceRows): WorkspacePlan {
  const ids = newIds(data);
  const renewed = (value: SqlValue): SqlValue => {
    if (typeof value !== 'string' || value.length < ID_LENGTH) return value;
    return value.replace(IDS, (id) => ids.get(id) ?? id);
  };
  const tables = data.map(({ table, rows }) => ({
    table,
    rows: rows.map((row) => {
      const copy: Row = {};
      for (const column in row) copy[column] = renewed(row[column]!);
      // A vault has one personal workspace, which is its own.
      if (table === 'workspaces' && row.kind === PERSONAL_KIND) copy.kind = CUSTOM_KIND;
      return copy;
    }),
  }));
  return { ids, tables, workspaceId: ids.get(workspace.id as string)! };
}

/** Adds a planned workspace after all others, as changes of this device. */
export function insertWorkspace(db: Database, plan: WorkspacePlan, now: number): void {
  const rowsOf = new Map(plan.tables.map(({ table, rows }) => [table, rows]));
  db.transaction(() => {
    // Rows that refer to their own table, like subtasks, come in any order.
    db.pragma('defer_foreign_keys = ON');
    const sortOrder = nextSortOrder(db, 'workspaces', 'true');
    for (const table of parentsFirst(db, [...rowsOf.keys()])) {
      const rows = rowsOf.get(table)!;
      insertRows(db, table, table === 'focus_sessions' ? takeSessionsAlong(db, rows, now) : rows);
    }
    const oldName = rowsOf.get('workspaces')![0]!.name as string;
    const name = cutText(oldName, MAX_KEPT_NAME) + RESTORED_SUFFIX;
    db.prepare(
      'UPDATE workspaces SET name = ?, sort_order = ?, updated_at = ?, is_archived = 0 WHERE id = ?',
    ).run(name, sortOrder, now, plan.workspaceId);
  })();
}

/**
 * Focus counts whatever became of its workspace, and nobody focuses twice at once. So a session that is still here is
 * not added again: it comes along from a removed workspace, and stays in any other. Answers those that are new.
 */
function takeSessionsAlong(db: Database, rows: readonly Row[], now: number): Row[] {
  const find = db.prepare<{ id: string; isInUse: number }>(
    `SELECT id, EXISTS (SELECT 1 FROM workspaces AS w WHERE w.id = workspace_id AND w.deleted_at IS NULL) AS isInUse
     FROM focus_sessions WHERE started_at = ? AND ended_at = ? AND deleted_at IS NULL`,
  );
  const move = db.prepare(
    'UPDATE focus_sessions SET workspace_id = ?, task_id = ?, updated_at = ?, version = version + 1 WHERE id = ?',
  );
  return rows.filter((row) => {
    const known = find.get(row.started_at!, row.ended_at!);
    if (known && !known.isInUse) move.run(row.workspace_id!, row.task_id!, now, known.id);
    return !known;
  });
}

/** The change log finds the workspace of a row through its parent, which must be there by then. */
function parentsFirst(db: Database, tables: readonly string[]): string[] {
  const ordered = new Set<string>();
  const visited = new Set<string>();
  const visit = (table: string) => {
    if (visited.has(table)) return;
    visited.add(table);
    for (const { parent } of referencesOf(db, table)) visit(parent);
    ordered.add(table);
  };
  tables.forEach(visit);
  return [...ordered].filter((table) => tables.includes(table));
}

function insertRows(db: Database, table: string, rows: readonly Row[]): void {
  const [first] = rows;
  if (!first) return;
  const columns = Object.keys(first);
  const insert = db.prepare(
    `INSERT INTO ${quote(table)} (${columns.map(quote).join(', ')}) VALUES (${columns.map(() => '?').join(', ')})`,
  );
  for (const row of rows) insert.run(...columns.map((column) => row[column]!));
}
