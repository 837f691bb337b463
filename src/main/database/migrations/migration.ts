import type { Database } from '../connection';

/**
 * One step of the schema. Databases everywhere went through it: it is written against the schema of its time
 * and what it does never changes.
 */
export interface Migration {
  readonly version: number;
  up(db: Database): void;
}

/** The last columns of every table whose rows have ids of their own. */
export const AUDIT_COLUMNS = `
  created_at INTEGER NOT NULL,
  updated_at INTEGER NOT NULL,
  version INTEGER NOT NULL DEFAULT 1,
  deleted_at INTEGER`;
