/*
 * Creates the table for report templates, where one row holds both the configuration and the name,
 * size and hash of a single file.
 */
import { AUDIT_COLUMNS, type Migration } from './migration';

export const reportTemplates: Migration = {
  version: 15,
  up(db) {
    db.exec(`
      CREATE TABLE report_templates (
        id TEXT PRIMARY KEY,
        name TEXT NOT NULL,
        file_name TEXT NOT NULL,
        size_bytes INTEGER NOT NULL,
        sha256 TEXT NOT NULL,
        config TEXT NOT NULL,
        ${AUDIT_COLUMNS}
      ) STRICT;`);
  },
};
