/*
 * Splits the file of a report template into a table of its own, so that a template can have
 * several versions and names one by file_id.
 */
import { AUDIT_COLUMNS, type Migration } from './migration';

export const reportTemplateFiles: Migration = {
  version: 16,
  up(db) {
    // The copy must come before the columns are dropped, or the file data would be lost. Deleted
    // templates are copied with their deleted_at. SQLite adds a NOT NULL column only with a
    // default, which the UPDATE then replaces.
    db.exec(`
      CREATE TABLE report_template_files (
        id TEXT PRIMARY KEY,
        template_id TEXT NOT NULL REFERENCES report_templates (id),
        file_name TEXT NOT NULL,
        size_bytes INTEGER NOT NULL,
        sha256 TEXT NOT NULL,
        config TEXT,
        ${AUDIT_COLUMNS}
      ) STRICT;
      CREATE INDEX ix_report_template_files_template ON report_template_files (template_id);

      -- The stored file was named by the template's id, which goes on as the id of its first version.
      INSERT INTO report_template_files (id, template_id, file_name, size_bytes, sha256,
        created_at, updated_at, deleted_at)
      SELECT id, id, file_name, size_bytes, sha256, created_at, updated_at, deleted_at FROM report_templates;

      ALTER TABLE report_templates ADD COLUMN file_id TEXT NOT NULL DEFAULT '';
      UPDATE report_templates SET file_id = id;
      ALTER TABLE report_templates DROP COLUMN file_name;
      ALTER TABLE report_templates DROP COLUMN size_bytes;
      ALTER TABLE report_templates DROP COLUMN sha256;`);
  },
};
