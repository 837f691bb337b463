/*
 * Leaves at most one undeleted personal workspace and adds a unique index that keeps it so.
 */
import type { Migration } from './migration';

/**
 * Turns seconds with a fraction into whole milliseconds: 1.5 becomes 1500.
 */
const NOW_MS = `CAST(unixepoch('subsec') * 1000 AS INTEGER)`;

export const singlePersonalWorkspace: Migration = {
  version: 2,
  up(db) {
    // An unarchived workspace is kept before an archived one, then the oldest. The others must
    // become 'custom' before the index is made, or duplicates would make it fail.
    db.exec(`
      UPDATE workspaces SET kind = 'custom', updated_at = ${NOW_MS}, version = version + 1
      WHERE kind = 'personal' AND deleted_at IS NULL AND id <> (
        SELECT id FROM workspaces WHERE kind = 'personal' AND deleted_at IS NULL
        ORDER BY is_archived, created_at, sort_order, id LIMIT 1
      );
      UPDATE workspaces SET is_archived = 0, updated_at = ${NOW_MS}, version = version + 1
      WHERE kind = 'personal' AND deleted_at IS NULL AND is_archived = 1;
      CREATE UNIQUE INDEX ux_workspaces_personal ON workspaces (kind)
      WHERE kind = 'personal' AND deleted_at IS NULL;
      -- The first databases were made without it.
      CREATE INDEX IF NOT EXISTS ix_tasks_order ON tasks (workspace_id, sort_order);`);
  },
};
