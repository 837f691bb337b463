/*
 * Adds a format to document templates; existing rows become 'xlsx', and only 'docx' is allowed
 * besides.
 */
import type { Migration } from './migration';

export const wordTemplates: Migration = {
  version: 8,
  up(db) {
    db.exec(`
      ALTER TABLE document_templates ADD COLUMN format TEXT NOT NULL DEFAULT 'xlsx'
        CHECK (format IN ('xlsx', 'docx'));`);
  },
};
