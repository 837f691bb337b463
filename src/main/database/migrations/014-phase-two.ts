/*
 * Adds a fields column to template files, statuses that a workspace defines for its documents, and
 * reminders for documents.
 */
import { AUDIT_COLUMNS, type Migration } from './migration';

export const phaseTwo: Migration = {
  version: 14,
  up(db) {
    // document_statuses has to exist before documents can refer to it. With foreign keys on,
    // SQLite adds a REFERENCES column only if its default is null, so existing documents start
    // without a custom status. The pending index holds just the reminders neither fired nor
    // deleted, which keeps a search by remind_at small.
    db.exec(`
      ALTER TABLE template_files ADD COLUMN fields TEXT;

      CREATE TABLE document_statuses (
        id TEXT PRIMARY KEY,
        workspace_id TEXT NOT NULL REFERENCES workspaces (id),
        name TEXT NOT NULL,
        name_key TEXT NOT NULL,
        color TEXT NOT NULL,
        base_status TEXT NOT NULL,
        sort_order REAL NOT NULL,
        ${AUDIT_COLUMNS},
        UNIQUE (id, workspace_id)
      ) STRICT;
      CREATE UNIQUE INDEX ux_document_statuses_name ON document_statuses (workspace_id, name_key)
        WHERE deleted_at IS NULL;
      ALTER TABLE documents ADD COLUMN custom_status_id TEXT REFERENCES document_statuses (id);

      CREATE TABLE document_reminders (
        id TEXT PRIMARY KEY,
        document_id TEXT NOT NULL REFERENCES documents (id),
        remind_at INTEGER NOT NULL,
        fired_at INTEGER,
        ${AUDIT_COLUMNS}
      ) STRICT;
      CREATE INDEX ix_document_reminders_document ON document_reminders (document_id);
      CREATE INDEX ix_document_reminders_pending ON document_reminders (remind_at)
        WHERE fired_at IS NULL AND deleted_at IS NULL;`);
  },
};
