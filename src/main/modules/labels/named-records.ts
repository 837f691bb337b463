import type { Color } from '@qor/core/colors';
import { DomainError, ErrorCode } from '@qor/core/errors';
import type { Database } from '../../database/connection';
import {
  type AuditedRecord,
  type Fields,
  insertRecord,
  nextSortOrder,
  type RecordTable,
  requireRecord,
  updateRecord,
} from '../../database/records';
import { prepared } from '../../database/statements';

/** Names of one owner are unique under this key. It is stored, so it can never change. */
export function nameKey(name: string): string {
  return name.normalize('NFC').toLowerCase();
}

export interface LabelDependencies {
  db: Database;
  now: () => number;
}

/** The table of a kind of label, and the column and the field that say who owns a row of it. */
interface NamedTable {
  table: RecordTable;
  ownerColumn: string;
  ownerKey: string;
}

export const ofWorkspace = (table: RecordTable): NamedTable => ({
  table,
  ownerColumn: 'workspace_id',
  ownerKey: 'workspaceId',
});

interface NamedChange {
  id: string;
  name?: string | undefined;
  color?: Color | undefined;
}

/** Rows with a name that no other live row of the same owner has, whatever its capitals. */
export class NamedRecords {
  protected readonly db: Database;
  protected readonly now: () => number;
  readonly #description: NamedTable;

  constructor({ db, now }: LabelDependencies, description: NamedTable) {
    this.db = db;
    this.now = now;
    this.#description = description;
  }

  insert(values: Fields & { name: string }): { id: string } {
    const { table, ownerKey } = this.#description;
    this.#requireFreeName(values[ownerKey] as string, values.name);
    const id = insertRecord(this.db, table, { ...values, nameKey: nameKey(values.name) }, this.now());
    return { id };
  }

  nextOrder(ownerId: string): number {
    const { table, ownerColumn } = this.#description;
    return nextSortOrder(this.db, table, `${ownerColumn} = ?`, ownerId);
  }

  update({ id, name, color }: NamedChange): void {
    const { table, ownerKey } = this.#description;
    const row = requireRecord<AuditedRecord & Record<string, unknown>>(this.db, table, id);
    if (name !== undefined) this.#requireFreeName(row[ownerKey] as string, name, id);
    const key = name === undefined ? undefined : nameKey(name);
    updateRecord(this.db, table, id, { name, nameKey: key, color }, this.now());
  }

  #requireFreeName(ownerId: string, name: string, exceptId = ''): void {
    const { table, ownerColumn } = this.#description;
    const taken = prepared(
      this.db,
      `SELECT 1 FROM ${table} WHERE ${ownerColumn} = ? AND name_key = ? AND id <> ? AND deleted_at IS NULL`,
    ).get(ownerId, nameKey(name), exceptId);
    if (taken) throw new DomainError(ErrorCode.CONFLICT, 'This name is already used');
  }
}
