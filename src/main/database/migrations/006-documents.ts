/*
 * Creates the tables for documents with their types, files and history, then gives the workspaces
 * already in the database a starting set of types. The schema runs first because the inserted rows
 * need its document_types table. Which set a workspace gets depends on its kind, and the rows take
 * their times from the workspace instead of the clock.
 */
import { randomUUID } from 'node:crypto';
import type { Database } from '../connection';
import { AUDIT_COLUMNS, type Migration } from './migration';

/**
 * UNIQUE (id, workspace_id) looks redundant beside the primary key, but a composite foreign key
 * needs a unique index on exactly those parent columns. The pair keeps a document from pointing to
 * a type or task of another workspace; a null type_id or task_id switches its check off. The name
 * index covers undeleted rows only, so the name of a deleted type can be used again.
 */
const TABLES = `
CREATE TABLE document_types (
  id TEXT PRIMARY KEY,
  workspace_id TEXT NOT NULL REFERENCES workspaces (id),
  name TEXT NOT NULL,
  name_key TEXT NOT NULL,
  color TEXT NOT NULL,
  sort_order REAL NOT NULL,
  ${AUDIT_COLUMNS},
  UNIQUE (id, workspace_id)
) STRICT;
CREATE UNIQUE INDEX ux_document_types_name ON document_types (workspace_id, name_key) WHERE deleted_at IS NULL;

CREATE TABLE documents (
  id TEXT PRIMARY KEY,
  workspace_id TEXT NOT NULL REFERENCES workspaces (id),
  type_id TEXT,
  task_id TEXT,
  status TEXT NOT NULL,
  title TEXT NOT NULL,
  number TEXT NOT NULL DEFAULT '',
  people TEXT NOT NULL DEFAULT '',
  location TEXT NOT NULL DEFAULT '',
  notes TEXT NOT NULL DEFAULT '',
  document_date TEXT NOT NULL,
  submitted_on TEXT,
  completed_on TEXT,
  expires_on TEXT,
  search_text TEXT NOT NULL,
  ${AUDIT_COLUMNS},
  UNIQUE (id, workspace_id),
  FOREIGN KEY (type_id, workspace_id) REFERENCES document_types (id, workspace_id),
  FOREIGN KEY (task_id, workspace_id) REFERENCES tasks (id, workspace_id)
) STRICT;
CREATE INDEX ix_documents_workspace ON documents (workspace_id, document_date) WHERE deleted_at IS NULL;
CREATE INDEX ix_documents_date ON documents (document_date) WHERE deleted_at IS NULL;
CREATE INDEX ix_documents_type ON documents (type_id) WHERE type_id IS NOT NULL;
CREATE INDEX ix_documents_task ON documents (task_id) WHERE task_id IS NOT NULL;
CREATE INDEX ix_documents_expires ON documents (expires_on) WHERE expires_on IS NOT NULL;

CREATE TABLE document_files (
  id TEXT PRIMARY KEY,
  document_id TEXT NOT NULL REFERENCES documents (id),
  file_name TEXT NOT NULL,
  size_bytes INTEGER NOT NULL CHECK (size_bytes >= 0),
  sha256 TEXT NOT NULL,
  ${AUDIT_COLUMNS}
) STRICT;
CREATE INDEX ix_document_files_document ON document_files (document_id);

CREATE TABLE document_history (
  id TEXT PRIMARY KEY,
  document_id TEXT NOT NULL REFERENCES documents (id),
  workspace_id TEXT NOT NULL REFERENCES workspaces (id),
  action TEXT NOT NULL,
  old_value TEXT,
  new_value TEXT,
  created_at INTEGER NOT NULL
) STRICT;
CREATE INDEX ix_document_history_document ON document_history (document_id, created_at);`;

type DefaultType = readonly [name: string, color: string];

/**
 * The position in the list becomes the sort order, so moving an entry changes what a migrated
 * database shows first.
 */
const PERSONAL_TYPES: readonly DefaultType[] = [
  ['Đơn từ', 'blue'],
  ['Hợp đồng', 'teal'],
  ['Hóa đơn', 'amber'],
  ['Giấy tờ cá nhân', 'violet'],
];

/**
 * 'Hợp đồng' is in both lists, which is no conflict: a workspace gets one list, and names have to
 * differ only within it.
 */
const WORK_TYPES: readonly DefaultType[] = [
  ['Tờ trình', 'blue'],
  ['Đơn xin nghỉ phép', 'green'],
  ['Đơn đề nghị', 'teal'],
  ['Đề xuất mua hàng', 'amber'],
  ['Biên bản', 'orange'],
  ['Báo cáo', 'violet'],
  ['Công văn', 'slate'],
  ['Hợp đồng', 'rose'],
];

function addDefaultTypes(db: Database): void {
  const insertType = db.prepare(`
    INSERT INTO document_types (id, workspace_id, name, name_key, color, sort_order, created_at, updated_at)
    VALUES (:id, :workspaceId, :name, :nameKey, :color, :sortOrder, :time, :time)`);
  // Deleted workspaces are read as well, so one that is restored later has its types.
  const workspaces = db
    .prepare<{ workspaceId: string; kind: string; time: number }>(
      'SELECT id AS workspaceId, kind, updated_at AS time FROM workspaces',
    )
    .all();
  for (const { workspaceId, kind, time } of workspaces) {
    // Any kind other than 'personal' gets the work types.
    for (const [index, [name, color]] of (kind === 'personal' ? PERSONAL_TYPES : WORK_TYPES).entries()) {
      // NFC makes composed and combining spellings of a Vietnamese letter equal, so the unique
      // index sees them as one name: 'Tờ trình' gets the key 'tờ trình'.
      const nameKey = name.normalize('NFC').toLowerCase();
      // Sort orders start at 1: 'Đơn từ' at index 0 gets 1, 'Hợp đồng' gets 2.
      insertType.run({ id: randomUUID(), workspaceId, name, nameKey, color, sortOrder: index + 1, time });
    }
  }
}

export const documents: Migration = {
  version: 6,
  up(db) {
    db.exec(TABLES);
    addDefaultTypes(db);
  },
};
