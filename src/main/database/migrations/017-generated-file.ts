/*
 * Adds a file_id to generated documents, null for those already there.
 */
import type { Migration } from './migration';

export const generatedFile: Migration = {
  version: 17,
  up(db) {
    db.exec('ALTER TABLE generated_documents ADD COLUMN file_id TEXT;');
  },
};
