/*
 * Adds sheet_settings to templates, '{}' for existing ones, and a nullable sheets column to
 * generated documents.
 */
import type { Migration } from './migration';

export const sheetSettings: Migration = {
  version: 12,
  up(db) {
    db.exec(`
      ALTER TABLE document_templates ADD COLUMN sheet_settings TEXT NOT NULL DEFAULT '{}';
      ALTER TABLE generated_documents ADD COLUMN sheets TEXT;`);
  },
};
