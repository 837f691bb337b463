/*
 * Adds extra_rows to generated documents, with '[]' for rows already there.
 */
import type { Migration } from './migration';

export const documentRows: Migration = {
  version: 11,
  up(db) {
    db.exec(`ALTER TABLE generated_documents ADD COLUMN extra_rows TEXT NOT NULL DEFAULT '[]';`);
  },
};
