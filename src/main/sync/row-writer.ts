import { StatusCategory } from '@qor/core/tasks';
import type { ClockStamp, HybridClock } from '../base/hlc';
import type { Database, SqlValue } from '../database/connection';
import { prepared, quote } from '../database/statements';
import { joinItems } from '../modules/labels/choice-list-service';
import { type ChangeLog, type Row, type TaskParts, yielding } from './change-log';
import { keyColumn, type Reference, SYNC_TABLE, SYNC_TABLES, type SyncTableSpec } from './sync-tables';

/** Aliases lead to ever smaller ids, so only a damaged table can make a longer chain. */
const MAX_ALIAS_STEPS = 64;

const JSON_REFERENCES = SYNC_TABLES.flatMap(({ references = [] }) =>
  references.filter(({ isJson }) => isJson),
);
const OWNERS = new Set(SYNC_TABLES.map(({ owner }) => owner?.table));
const UUIDS = /[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}/g;

/** One version of a row, in the ids of this device. */
export interface RowVersion {
  key: string;
  workspaceId: string | null;
  hlc: ClockStamp;
  row: Row;
  parts: TaskParts | undefined;
}

export const isLive = (row: Row) => (row.deleted_at ?? null) === null;

/**
 * Writes the rows of one batch, and keeps the database whole while it does: twins merge into the one with the
 * smaller id, and what pointed at a merged row or a removed status is given a live one.
 *
 * One stamp always stands for one content. Which twins a device meets depends on when it hears of them, so two
 * devices may correct a row differently, or only one of them at all. Each correction is therefore logged under an
 * amended stamp and travels like any change, and all devices end with the same row.
 */
export class RowWriter {
  readonly #log: ChangeLog;
  readonly #db: Database;
  readonly #clock: HybridClock;
  readonly #now: number;
  /** From the id of a merged row to that of the row it was merged into. */
  readonly #aliases: Map<string, string>;
  /** Tasks whose tags or options may be out of date. */
  readonly #tasksToCheck = new Set<string>();
  /** Tasks that came, or of which a step did: one may be removed while its steps are not. */
  readonly #tasksWithSteps = new Set<SqlValue>();
  /** Stored files whose rows came back. */
  readonly #revivedFiles: string[] = [];

  constructor(log: ChangeLog, clock: HybridClock, now: number) {
    this.#log = log;
    this.#db = log.db;
    this.#clock = clock;
    this.#now = now;
    const aliases = prepared<[string, string]>(log.db, 'SELECT from_id, to_id FROM sync_aliases');
    this.#aliases = new Map(aliases.raw().all());
  }

  writeAll(table: SyncTableSpec, versions: RowVersion[]): void {
    if (table.naturalKey) {
      // A row that is about to be replaced is nobody's twin, and must not hold its old name in the unique index.
      const vacate = prepared(
        this.#db,
        `UPDATE ${quote(table.name)} SET deleted_at = 0 WHERE id = ? AND deleted_at IS NULL`,
      );
      for (const { key, row } of versions) if ('deleted_at' in row) vacate.run(key);
      versions.sort((a, b) => Number(isLive(b.row)) - Number(isLive(a.row)));
    }
    for (const version of versions) this.#write(table, version);
  }

  /** Mends what the rows of the batch did to others that were here already. Answers the stored files among them. */
  finish(): string[] {
    for (const taskId of this.#tasksToCheck) {
      const stored = this.#log.parts(taskId);
      const parts = this.#resolveParts(stored);
      if (isSame(parts, stored)) continue;
      this.#storeParts(taskId, parts);
      this.#amend('tasks', taskId);
    }
    this.#emptyRemovedStatuses();
    for (const taskId of this.#tasksWithSteps) this.#removeLeftSteps(taskId);
    this.#reviveCurrentFiles();
    return this.#revivedFiles;
  }

  #write(table: SyncTableSpec, { key, workspaceId, hlc, row: given, parts: givenParts }: RowVersion): void {
    const row = this.#resolveRow(table, given);
    if (table.naturalKey) this.#settleTwins(table, key, row);
    if (isLive(row)) this.#reviveOwned(table, key);
    this.#storeRow(table, key, row);
    if (isLive(row)) this.#reviveOwner(table, row, hlc);
    if (table.name === 'tasks') this.#tasksWithSteps.add(row.parent_id ?? key);
    const parts = givenParts && this.#resolveParts(givenParts);
    if (parts) this.#storeParts(key, parts);
    if (table.name === 'classification_options')
      this.#checkTasks({ table: 'task_options', column: 'option_id' }, key);
    const isAsGiven =
      Object.keys(row).every((column) => row[column] === given[column]) && isSame(parts, givenParts);
    const stamp = isAsGiven || table.appendOnly ? hlc : this.#clock.amend(hlc);
    this.#log.record({ table: table.name, key, workspaceId, hlc: stamp });
  }

  #storeRow(table: SyncTableSpec, key: string, row: Row): void {
    const name = quote(table.name);
    const columns = Object.keys(row);
    const changed = columns.filter((column) => column !== keyColumn(table));
    const assignments = changed.map((column) => `${quote(column)} = ?`).join(', ');
    const update = `UPDATE ${name} SET ${assignments} WHERE ${quote(keyColumn(table))} = ?`;
    const values = changed.map((column) => row[column] as SqlValue);
    if (prepared(this.#db, update).run(...values, key).changes > 0) return;
    prepared(
      this.#db,
      `INSERT ${table.appendOnly ? 'OR IGNORE ' : ''}INTO ${name} (${columns.map(quote).join(', ')})
       VALUES (${columns.map(() => '?').join(', ')})`,
    ).run(...Object.values(row));
  }

  /** A second option of one classification is left out. */
  #storeParts(taskId: string, { tags, options }: TaskParts): void {
    const db = this.#db;
    prepared(db, 'DELETE FROM task_tags WHERE task_id = ?').run(taskId);
    prepared(db, 'DELETE FROM task_options WHERE task_id = ?').run(taskId);
    for (const tag of tags) {
      prepared(
        db,
        `INSERT OR IGNORE INTO task_tags (task_id, workspace_id, tag_id)
         SELECT id, workspace_id, ? FROM tasks WHERE id = ?`,
      ).run(tag, taskId);
    }
    for (const option of options) {
      prepared(
        db,
        `INSERT OR IGNORE INTO task_options (task_id, workspace_id, classification_id, option_id)
         SELECT id, workspace_id, ?, ? FROM tasks WHERE id = ?`,
      ).run(option.classification_id, option.option_id, taskId);
    }
  }

  #resolve(id: string): string {
    let current = id;
    for (let step = 0; step < MAX_ALIAS_STEPS && this.#aliases.has(current); step++) {
      current = this.#aliases.get(current)!;
    }
    return current;
  }

  #resolveRow(table: SyncTableSpec, given: Row): Row {
    const row = { ...given };
    for (const column in row) {
      const value = row[column];
      if (typeof value === 'string' && column !== keyColumn(table)) row[column] = this.#resolve(value);
    }
    for (const { table: holder, column } of JSON_REFERENCES) {
      const json = holder === table.name && row[column];
      if (typeof json === 'string') row[column] = json.replace(UUIDS, (id) => this.#resolve(id));
    }
    return row;
  }

  /** An option is chosen under the classification that it belongs to here, which a merge may have changed. */
  #resolveParts({ tags, options }: TaskParts): TaskParts {
    const owner = prepared<string>(
      this.#db,
      'SELECT classification_id FROM classification_options WHERE id = ?',
    );
    return {
      tags: tags.map((tag) => this.#resolve(tag)),
      options: options.map((option) => {
        const optionId = this.#resolve(option.option_id);
        return {
          classification_id: owner.pluck().get(optionId) ?? option.classification_id,
          option_id: optionId,
        };
      }),
    };
  }

  /** May mark `row` deleted. One that comes deleted can be the loser of a merge elsewhere, so it is looked at too. */
  #settleTwins(table: SyncTableSpec, id: string, row: Row): void {
    const naturalKey = table.naturalKey!;
    const twin = prepared<string>(
      this.#db,
      `SELECT id FROM ${quote(table.name)} WHERE deleted_at IS NULL AND id <> ?
       AND ${naturalKey.map((column) => `${quote(column)} IS ?`).join(' AND ')} ORDER BY id LIMIT 1`,
    )
      .pluck()
      .get(id, ...naturalKey.map((column) => row[column] ?? null));
    if (twin !== undefined && isLive(row) && table.name === 'choice_lists')
      this.#joinLists(table, id, row, twin);
    if (twin !== undefined && twin < id) {
      row.deleted_at ??= this.#now;
      this.#merge(table, id, twin);
    } else if (isLive(row)) {
      this.#dropAlias(table, id);
      if (twin === undefined) return;
      const retire = `UPDATE ${quote(table.name)} SET deleted_at = ?, version = version + 1 WHERE id = ?`;
      prepared(this.#db, retire).run(this.#now, twin);
      this.#amend(table.name, twin);
      this.#merge(table, twin, id);
    }
  }

  /** The list that survives takes the other one's items, as a classification takes its options. */
  #joinLists(table: SyncTableSpec, id: string, row: Row, twin: string): void {
    const [theirs, ours] = [String(row.items), String(this.#log.row(table, twin)!.items)];
    if (id < twin) {
      row.items = joinItems(theirs, ours);
      return;
    }
    prepared(this.#db, 'UPDATE choice_lists SET items = ? WHERE id = ?').run(joinItems(ours, theirs), twin);
    this.#amend(table.name, twin);
  }

  /** A merged row lives again when it was renamed elsewhere in the meantime. */
  #dropAlias(table: SyncTableSpec, id: string): void {
    if (!this.#aliases.delete(id)) return;
    prepared(this.#db, 'DELETE FROM sync_aliases WHERE table_name = ? AND from_id = ?').run(table.name, id);
  }

  #merge(table: SyncTableSpec, from: string, to: string): void {
    this.#aliases.set(from, to);
    prepared(
      this.#db,
      'INSERT OR REPLACE INTO sync_aliases (table_name, from_id, to_id) VALUES (?, ?, ?)',
    ).run(table.name, from, to);
    for (const reference of table.references ?? []) {
      const holder = SYNC_TABLE.get(reference.table);
      if (!holder) this.#checkTasks(reference, from);
      else if (holder.naturalKey) this.#writeAgain(holder, reference.column, from);
      else this.#repoint(reference, from, to);
    }
  }

  #checkTasks({ table, column }: Reference, id: string): void {
    const tasks = prepared<string>(
      this.#db,
      `SELECT task_id FROM ${quote(table)} WHERE ${quote(column)} = ?`,
    );
    for (const taskId of tasks.pluck().all(id)) this.#tasksToCheck.add(taskId);
  }

  /** The options of a merged classification may meet twins of their own under the other one. */
  #writeAgain(table: SyncTableSpec, column: string, from: string): void {
    const keys = prepared<string>(this.#db, `SELECT id FROM ${quote(table.name)} WHERE ${quote(column)} = ?`);
    for (const key of keys.pluck().all(from)) {
      const { workspaceId = null, hlc = this.#clock.stamp() } = this.#log.entry(table.name, key) ?? {};
      this.#write(table, { key, workspaceId, hlc, row: this.#log.row(table, key)!, parts: undefined });
    }
  }

  #repoint({ table, column, isJson }: Reference, from: string, to: string): void {
    const name = quote(column);
    const update = `UPDATE ${quote(table)} SET ${name} = replace(${name}, :from, :to)
      WHERE ${isJson ? `instr(${name}, :from)` : `${name} = :from`} RETURNING id`;
    for (const id of prepared<string>(this.#db, update).pluck().all({ from, to })) this.#amend(table, id);
  }

  /** A task that was put into a status while another device removed it would be on no board. */
  #emptyRemovedStatuses(): void {
    const removed = prepared<{ id: string; workspaceId: string; category: string }>(
      this.#db,
      `SELECT id, workspace_id AS workspaceId, category FROM task_statuses AS status
       WHERE deleted_at IS NOT NULL AND EXISTS (SELECT 1 FROM tasks WHERE status_id = status.id)`,
    ).all();
    for (const { id, workspaceId, category } of removed) {
      const target = prepared<{ id: string; category: string }>(
        this.#db,
        `SELECT id, category FROM task_statuses WHERE workspace_id = ? AND deleted_at IS NULL
         ORDER BY category = ? DESC, category = ? DESC, sort_order, id LIMIT 1`,
      ).get(workspaceId, category, StatusCategory.TODO);
      if (!target) continue;
      const completedAt =
        target.category === StatusCategory.DONE ? 'coalesce(completed_at, updated_at)' : 'NULL';
      const move = `UPDATE tasks SET status_id = ?, completed_at = ${completedAt} WHERE status_id = ? RETURNING id`;
      for (const taskId of prepared<string>(this.#db, move).pluck().all(target.id, id))
        this.#amend('tasks', taskId);
    }
  }

  /** One device may have renamed a template while another replaced its file and cleaned the old one up. */
  #reviveCurrentFiles(): void {
    for (const { name, currentFile: file } of SYNC_TABLES) {
      if (!file) continue;
      const isCurrent = `id IN (SELECT ${quote(file.column)} FROM ${quote(name)} WHERE deleted_at IS NULL)`;
      this.#revive(SYNC_TABLE.get(file.table)!, `deleted_at IS NOT NULL AND ${isCurrent}`);
    }
  }

  /**
   * One device may have edited a row after another removed it. It lives on, and so does what was removed with it or,
   * like the content of its files, since then.
   */
  #reviveOwned({ name }: SyncTableSpec, key: string, removedAt = this.#removedAt(name, key)): void {
    if (!removedAt) return;
    for (const table of SYNC_TABLES) {
      if (table.owner?.table !== name) continue;
      const wentAlong = `${quote(table.owner.column)} = ? AND deleted_at >= ?`;
      for (const id of this.#revive(table, wentAlong, key, removedAt))
        this.#reviveOwned(table, id, removedAt);
    }
  }

  /**
   * A step or a file that was added after another device removed its task or document would be out of sight. The
   * owner of an option may have been merged away, and stays so.
   */
  #reviveOwner({ name, owner }: SyncTableSpec, row: Row, hlc: ClockStamp): void {
    const table = owner && SYNC_TABLE.get(owner.table)!;
    const key = owner && row[owner.column];
    if (!table || table.naturalKey || typeof key !== 'string') return;
    // Both without their century: a removal that yields was no earlier for that.
    if (yielding(hlc) < yielding(this.#log.entry(table.name, key)?.hlc ?? hlc)) return;
    const removedAt = this.#removedAt(table.name, key);
    if (this.#revive(table, 'id = ? AND deleted_at IS NOT NULL', key).length > 0)
      this.#reviveOwned(table, key, removedAt);
    // The step of a new file may be live though its task was removed, where nobody knew of it. Steps have none themselves.
    else if (table.name === name) return;
    const found = this.#log.row(table, key);
    if (found) this.#reviveOwner(table, found, hlc);
  }

  /** A step that was added before another device removed its task goes with it; a later one brings the task back. */
  #removeLeftSteps(taskId: SqlValue): void {
    const tasks = SYNC_TABLE.get('tasks')!;
    const left = `deleted_at IS NULL
      AND parent_id = (SELECT id FROM tasks WHERE id = ? AND deleted_at IS NOT NULL)`;
    for (const id of prepared<string>(this.#db, `SELECT id FROM tasks WHERE ${left}`).pluck().all(taskId))
      this.#reviveOwner(tasks, this.#log.row(tasks, id)!, this.#log.entry(tasks.name, id)!.hlc);
    const remove = `UPDATE tasks SET deleted_at = (SELECT deleted_at FROM tasks WHERE id = ?) WHERE ${left} RETURNING id`;
    for (const id of prepared<string>(this.#db, remove).pluck().all(taskId, taskId))
      this.#amend(tasks.name, id);
  }

  /** 0 where only the name was vacated. */
  #removedAt(table: string, key: string): number | null | undefined {
    if (!OWNERS.has(table)) return null;
    return prepared<number | null>(this.#db, `SELECT deleted_at FROM ${quote(table)} WHERE id = ?`)
      .pluck()
      .get(key);
  }

  /** One whose name was taken meanwhile stays removed. */
  #revive({ name, file }: SyncTableSpec, condition: string, ...values: SqlValue[]): string[] {
    const sql = `UPDATE OR IGNORE ${quote(name)} SET deleted_at = NULL WHERE ${condition} RETURNING id`;
    const revive = prepared<string>(this.#db, sql).pluck();
    const ids = revive.all(...values);
    for (const id of ids) this.#amend(name, id);
    if (file) this.#revivedFiles.push(...ids);
    return ids;
  }

  #amend(table: string, key: string): void {
    const entry = this.#log.entry(table, key);
    this.#log.record({
      table,
      key,
      workspaceId: entry?.workspaceId ?? null,
      hlc: this.#clock.amend(entry?.hlc),
    });
  }
}

const isSame = (a: TaskParts | undefined, b: TaskParts | undefined) =>
  JSON.stringify(a) === JSON.stringify(b);
