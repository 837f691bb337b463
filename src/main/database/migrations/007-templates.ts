/*
 * Creates the tables for document templates, for the files that belong to them and for the link
 * from a document to the template it was generated from. It builds on documents and document_types
 * of step 6.
 */
import { AUDIT_COLUMNS, type Migration } from './migration';

export const templates: Migration = {
  version: 7,
  up(db) {
    // The pair (type_id, workspace_id) ties a template to a type of its own workspace, and a null
    // type_id is allowed. In generated_documents the document's id is itself the primary key, so a
    // document has at most one such row and needs no id or audit columns. The lists in fields and
    // warnings are text that starts as '[]'.
    db.exec(`
      CREATE TABLE document_templates (
        id TEXT PRIMARY KEY,
        workspace_id TEXT NOT NULL REFERENCES workspaces (id),
        type_id TEXT,
        name TEXT NOT NULL,
        source_kind TEXT NOT NULL CHECK (source_kind IN ('excel', 'word')),
        workbook_file_id TEXT NOT NULL,
        fields TEXT NOT NULL DEFAULT '[]',
        warnings TEXT NOT NULL DEFAULT '[]',
        ${AUDIT_COLUMNS},
        UNIQUE (id, workspace_id),
        FOREIGN KEY (type_id, workspace_id) REFERENCES document_types (id, workspace_id)
      ) STRICT;
      CREATE INDEX ix_document_templates_workspace ON document_templates (workspace_id) WHERE deleted_at IS NULL;
      CREATE INDEX ix_document_templates_type ON document_templates (type_id) WHERE type_id IS NOT NULL;

      CREATE TABLE template_files (
        id TEXT PRIMARY KEY,
        template_id TEXT NOT NULL REFERENCES document_templates (id),
        role TEXT NOT NULL CHECK (role IN ('workbook', 'source')),
        file_name TEXT NOT NULL,
        size_bytes INTEGER NOT NULL CHECK (size_bytes >= 0),
        sha256 TEXT NOT NULL,
        ${AUDIT_COLUMNS}
      ) STRICT;
      CREATE INDEX ix_template_files_template ON template_files (template_id);

      CREATE TABLE generated_documents (
        document_id TEXT PRIMARY KEY REFERENCES documents (id),
        template_id TEXT NOT NULL REFERENCES document_templates (id),
        template_version INTEGER NOT NULL,
        field_values TEXT NOT NULL,
        created_at INTEGER NOT NULL
      ) STRICT, WITHOUT ROWID;
      CREATE INDEX ix_generated_documents_template ON generated_documents (template_id);`);
  },
};
