/*
 * Indexes document history by workspace and time, and by time alone for reads across workspaces.
 */
import type { Migration } from './migration';

export const activityIndexes: Migration = {
  version: 9,
  up(db) {
    db.exec(`
      CREATE INDEX ix_document_history_workspace ON document_history (workspace_id, created_at);
      CREATE INDEX ix_document_history_created ON document_history (created_at);`);
  },
};
