/*
 * Adds an is_active flag of 0 or 1 to templates and sets existing ones to 1.
 */
import type { Migration } from './migration';

export const templateState: Migration = {
  version: 13,
  up(db) {
    db.exec(`
      ALTER TABLE document_templates ADD COLUMN is_active INTEGER NOT NULL DEFAULT 1
        CHECK (is_active IN (0, 1));`);
  },
};
