import { PERSONAL_KIND } from '@qor/core/workspaces';
import type { ClockStamp } from '../base/hlc';
import type { Database, SqlValue } from '../database/connection';
import { prepared, quote } from '../database/statements';
import { SEQ } from '../database/sync-triggers';
import {
  keyColumn,
  type Reference,
  SYNC_TABLE,
  SYNC_TABLES,
  type SyncTableSpec,
  WORKSPACE_COLUMNS,
} from './sync-tables';

export type Row = Record<string, SqlValue>;

export interface TaskParts {
  tags: string[];
  options: { classification_id: string; option_id: string }[];
}

/** One changed row as it travels. A deletion is a row whose `deleted_at` is set. */
export interface SyncChange {
  table: string;
  key: string;
  hlc: ClockStamp;
  row: Row;
  parts?: TaskParts;
}

/** How far the log of another device was received. A new epoch says that its numbers began again. */
export interface SyncCursor {
  epoch: string;
  since: number;
}

export interface SyncBatch {
  epoch: string;
  rows: SyncChange[];
  /** The number of the last entry that was looked at. */
  upTo: number;
  more: boolean;
}

export interface LogEntry {
  table: string;
  key: string;
  workspaceId: string | null;
  hlc: ClockStamp;
  seq: number;
}

const ENTRIES =
  'SELECT table_name AS "table", row_key AS key, workspace_id AS workspaceId, hlc, seq FROM sync_rows';

/**
 * Whoever removes a workspace deletes its work too, which must not happen on a device that keeps the workspace. So
 * what is deleted in a removed workspace travels with a stamp of the last century: earlier than every real one, and
 * in order among its like.
 */
export const yielding = (stamp: ClockStamp): ClockStamp => `000${stamp.slice(3)}`;

/** The table `sync_rows`, where every synchronised row has one entry for its latest change, and those rows. */
export class ChangeLog {
  readonly db: Database;
  readonly #columns = new Map<string, ReadonlySet<string>>();
  readonly #pointers = new Map<string, readonly Reference[]>();

  constructor(db: Database) {
    this.db = db;
  }

  maxSeq(): number {
    return prepared<number | null>(this.db, 'SELECT max(seq) FROM sync_rows').pluck().get() ?? 0;
  }

  /** The latest stamp among the entries after `seq`; the empty text when there are none. */
  lastStampAfter(seq: number): ClockStamp {
    return (
      this.db.prepare<ClockStamp | null>('SELECT max(hlc) FROM sync_rows WHERE seq > ?').pluck().get(seq) ??
      ''
    );
  }

  entry(table: string, key: string): LogEntry | undefined {
    return prepared<LogEntry>(this.db, `${ENTRIES} WHERE table_name = ? AND row_key = ?`).get(table, key);
  }

  entriesAfter(seq: number, limit: number): LogEntry[] {
    return prepared<LogEntry>(this.db, `${ENTRIES} WHERE seq > ? ORDER BY seq LIMIT ?`).all(seq, limit);
  }

  /** The entries after `seq` of one small table in one workspace. The plus signs keep SQLite to that table's. */
  siblingsAfter(seq: number, { table, workspaceId }: LogEntry): LogEntry[] {
    return prepared<LogEntry>(
      this.db,
      `${ENTRIES} WHERE table_name = ? AND +workspace_id IS ? AND +seq > ? ORDER BY +seq`,
    ).all(table, workspaceId, seq);
  }

  /** Gives the row's entry the next number, so that every other device asks for it. */
  record({ table, key, workspaceId, hlc }: Omit<LogEntry, 'seq'>): void {
    prepared(
      this.db,
      `INSERT INTO sync_rows (table_name, row_key, workspace_id, hlc, seq) VALUES (?, ?, ?, ?, ${SEQ})
       ON CONFLICT (table_name, row_key) DO UPDATE
       SET workspace_id = excluded.workspace_id, hlc = excluded.hlc, seq = excluded.seq`,
    ).run(table, key, workspaceId, hlc);
  }

  /** For a removed workspace that comes back: everything that is deleted in it keeps its yielding stamp. */
  yieldDeleted(workspaceId: string): void {
    for (const table of SYNC_TABLES) {
      if (!this.columns(table.name).has('deleted_at')) continue;
      const sql = `UPDATE sync_rows SET hlc = '000' || substr(hlc, 4) WHERE workspace_id = ? AND table_name = '${table.name}'
        AND row_key IN (SELECT ${keyColumn(table)} FROM ${table.name} WHERE deleted_at IS NOT NULL)`;
      prepared(this.db, sql).run(workspaceId);
    }
  }

  /** Every other version of the row wins against the one that is here. */
  yieldRow(table: string, key: string): void {
    const entry = this.entry(table, key);
    if (entry) this.record({ ...entry, hlc: yielding(entry.hlc) });
  }

  row(table: SyncTableSpec, key: string): Row | undefined {
    const sql = `SELECT * FROM ${quote(table.name)} WHERE ${quote(keyColumn(table))} = ?`;
    return prepared<Row>(this.db, sql).get(key);
  }

  parts(taskId: string): TaskParts {
    return {
      tags: prepared<{ tag: string }>(this.db, 'SELECT tag_id AS tag FROM task_tags WHERE task_id = ?')
        .all(taskId)
        .map(({ tag }) => tag),
      options: prepared<TaskParts['options'][number]>(
        this.db,
        'SELECT classification_id, option_id FROM task_options WHERE task_id = ?',
      ).all(taskId),
    };
  }

  personalId(): string | null {
    const sql = 'SELECT id FROM workspaces WHERE kind = ? AND deleted_at IS NULL';
    return prepared<string>(this.db, sql).pluck().get(PERSONAL_KIND) ?? null;
  }

  /** The workspaces, deleted ones too, whose rows stay on this device. */
  unshared(): Set<string> {
    return new Set(
      prepared<string>(this.db, 'SELECT id FROM workspaces WHERE sync_enabled = 0').pluck().all(),
    );
  }

  removed(): Set<string> {
    const sql = 'SELECT id FROM workspaces WHERE deleted_at IS NOT NULL';
    return new Set(prepared<string>(this.db, sql).pluck().all());
  }

  columns(table: string): ReadonlySet<string> {
    let columns = this.#columns.get(table);
    if (!columns) {
      columns = new Set(this.db.prepare<string>('SELECT name FROM pragma_table_info(?)').pluck().all(table));
      this.#columns.set(table, columns);
    }
    return columns;
  }

  /** The table's columns that point at synchronised rows, each with the table it points at; not its workspace. */
  pointers(table: string): readonly Reference[] {
    let pointers = this.#pointers.get(table);
    if (!pointers) {
      const foreignKeys = this.db
        .prepare<Reference>('SELECT "table", "from" AS "column" FROM pragma_foreign_key_list(?)')
        .all(table)
        .filter((key) => SYNC_TABLE.has(key.table) && !WORKSPACE_COLUMNS.has(key.column));
      pointers = foreignKeys.concat(SYNC_TABLE.get(table)?.currentFile ?? []);
      this.#pointers.set(table, pointers);
    }
    return pointers;
  }
}
