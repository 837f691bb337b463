/*
 * Creates named choice lists per workspace, with their items as text in one column, and gives
 * tasks a code. A name must be unique among the undeleted lists of its workspace.
 */
import { AUDIT_COLUMNS, type Migration } from './migration';

export const choiceLists: Migration = {
  version: 18,
  up(db) {
    db.exec(`
      CREATE TABLE choice_lists (
        id TEXT PRIMARY KEY,
        workspace_id TEXT NOT NULL REFERENCES workspaces (id),
        name TEXT NOT NULL,
        name_key TEXT NOT NULL,
        items TEXT NOT NULL DEFAULT '[]',
        sort_order REAL NOT NULL,
        ${AUDIT_COLUMNS},
        UNIQUE (id, workspace_id)
      ) STRICT;
      CREATE UNIQUE INDEX ux_choice_lists_name ON choice_lists (workspace_id, name_key)
        WHERE deleted_at IS NULL;
      ALTER TABLE tasks ADD COLUMN code TEXT NOT NULL DEFAULT '';`);
  },
};
