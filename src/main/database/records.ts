import { randomUUID } from 'node:crypto';
import { notFound } from '@qor/core/errors';
import { sha256 } from '../security/sealed-box';
import type { Database, SqlValue } from './connection';
import { prepared } from './statements';

/** The columns that every table with ids of its own shares. */
export interface AuditedRecord {
  id: string;
  createdAt: number;
  updatedAt: number;
  version: number;
  deletedAt: number | null;
}

/** The tables that these functions write. Names from anywhere else never get into a statement. */
export type RecordTable =
  | 'workspaces'
  | 'task_statuses'
  | 'tags'
  | 'classifications'
  | 'classification_options'
  | 'tasks'
  | 'attachments'
  | 'reminders'
  | 'focus_sessions'
  | 'document_types'
  | 'document_statuses'
  | 'documents'
  | 'document_files'
  | 'document_reminders'
  | 'document_templates'
  | 'template_files'
  | 'report_templates'
  | 'report_template_files'
  | 'choice_lists';

type FieldValue = SqlValue | boolean;
/** Values by field name, in camel case and fixed by the calling code. An absent value leaves its column alone. */
export type Fields = Readonly<Record<string, FieldValue | undefined>>;

/** Lists and imports turn thousands of rows with the same few names. */
function remembering(convert: (name: string) => string): (name: string) => string {
  const converted = new Map<string, string>();
  return (name) => {
    const known = converted.get(name) ?? convert(name);
    converted.set(name, known);
    return known;
  };
}

export const toCamel = remembering((column) =>
  column.replace(/_([a-z])/g, (_, letter: string) => letter.toUpperCase()),
);

export const toSnake = remembering((field) =>
  field.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`),
);

function bindable(value: FieldValue): SqlValue {
  return typeof value === 'boolean' ? Number(value) : value;
}

export function definedOnly<T extends object>(values: T): { [K in keyof T]: Exclude<T[K], undefined> } {
  const present = Object.entries(values).filter(([, value]) => value !== undefined);
  return Object.fromEntries(present) as { [K in keyof T]: Exclude<T[K], undefined> };
}

/** A stored row with its columns under their field names. */
export function camelRow<T>(row: object): T;
export function camelRow<T>(row: object | null | undefined): T | null;
export function camelRow<T>(row: object | null | undefined): T | null {
  if (!row) return null;
  const record: Record<string, unknown> = {};
  for (const [column, value] of Object.entries(row)) record[toCamel(column)] = value;
  return record as T;
}

/** The columns that a write sets, and what it sets them to. */
function assigned(fields: Fields): { columns: string[]; values: SqlValue[] } {
  const columns: string[] = [];
  const values: SqlValue[] = [];
  for (const field in fields) {
    const value = fields[field];
    if (value === undefined) continue;
    columns.push(toSnake(field));
    values.push(bindable(value));
  }
  return { columns, values };
}

/** The same UUID for the same parts on every computer: what two of them make of one thing is one row. */
export function derivedId(...parts: (string | number)[]): string {
  const hash = sha256(parts.join(':')).toString('hex');
  // A UUID keeps its version in one digit and its variant in another.
  return [
    hash.slice(0, 8),
    hash.slice(8, 12),
    `4${hash.slice(13, 16)}`,
    `a${hash.slice(17, 20)}`,
    hash.slice(20, 32),
  ].join('-');
}

/** Adds a row and answers its id, which is a new one unless `fields` bring it. */
export function insertRecord(db: Database, table: RecordTable, fields: Fields, now: number): string {
  const id = (fields.id as string | undefined) ?? randomUUID();
  const { columns, values } = assigned({ ...fields, id, createdAt: now, updatedAt: now });
  prepared(
    db,
    `INSERT INTO ${table} (${columns.join(', ')}) VALUES (${columns.map(() => '?').join(', ')})`,
  ).run(...values);
  return id;
}

/** Changes a live row. Without any change present nothing is written, not even a new version. */
export function updateRecord(
  db: Database,
  table: RecordTable,
  id: string,
  changes: Fields,
  now: number,
): void {
  const { columns, values } = assigned(changes);
  if (columns.length === 0) return;
  const assignments = columns.map((column) => `${column} = ?`).join(', ');
  const { changes: changedRows } = prepared(
    db,
    `UPDATE ${table} SET ${assignments}, updated_at = ?, version = version + 1
     WHERE id = ? AND deleted_at IS NULL`,
  ).run(...values, now, id);
  if (changedRows === 0) throw notFound(table);
}

export function softDelete(db: Database, table: RecordTable, id: string, now: number): void {
  updateRecord(db, table, id, { deletedAt: now }, now);
}

export function requireRecord<T = AuditedRecord>(db: Database, table: RecordTable, id: string): T {
  const row = prepared<object>(db, `SELECT * FROM ${table} WHERE id = ? AND deleted_at IS NULL`).get(id);
  if (!row) throw notFound(table);
  return camelRow<T>(row);
}

/** The place after all rows that meet a fixed SQL condition. */
export function nextSortOrder(
  db: Database,
  table: RecordTable,
  whereSql: string,
  ...parameters: SqlValue[]
): number {
  const last = prepared<number | null>(db, `SELECT max(sort_order) FROM ${table} WHERE ${whereSql}`)
    .pluck()
    .get(...parameters);
  return (last ?? 0) + 1;
}
