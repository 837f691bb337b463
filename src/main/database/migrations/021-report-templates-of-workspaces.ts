/*
 * Puts report templates into workspaces and corrects the change log to match. The old triggers go
 * first, then the column is added and filled, the log entries follow, and triggers that know the
 * new workspace rule come last.
 */
import type { Database } from '../connection';
import { type CaptureTable, changeTriggers } from '../sync-triggers';
import type { Migration } from './migration';

const TABLES: readonly CaptureTable[] = [
  { name: 'report_templates', workspace: { column: 'workspace_id' } },
  { name: 'report_template_files', workspace: { parent: 'report_templates', by: 'template_id' } },
];

const hasWorkspace = (db: Database) =>
  db.prepare(`SELECT 1 FROM pragma_table_info('report_templates') WHERE name = 'workspace_id'`).get() !==
  undefined;

export const reportTemplatesOfWorkspaces: Migration = {
  version: 21,
  up(db) {
    // Without this the updates below would fire the old triggers, and the new ones could not take
    // over.
    for (const { name } of TABLES) {
      db.exec(`DROP TRIGGER IF EXISTS sync_${name}_insert; DROP TRIGGER IF EXISTS sync_${name}_update;`);
    }
    // SQLite has no ADD COLUMN IF NOT EXISTS, so the check keeps a second run from failing.
    if (!hasWorkspace(db)) {
      db.exec('ALTER TABLE report_templates ADD COLUMN workspace_id TEXT REFERENCES workspaces (id);');
    }
    // Templates come before the log, whose entries read their workspace from them; a file takes
    // that of its template. Without an undeleted personal workspace the value stays null.
    db.exec(`
      UPDATE report_templates SET workspace_id =
        (SELECT id FROM workspaces WHERE kind = 'personal' AND deleted_at IS NULL)
      WHERE workspace_id IS NULL;
      CREATE INDEX IF NOT EXISTS ix_report_templates_workspace ON report_templates (workspace_id);

      UPDATE sync_rows SET workspace_id =
        (SELECT workspace_id FROM report_templates WHERE id = sync_rows.row_key)
      WHERE table_name = 'report_templates';
      UPDATE sync_rows SET workspace_id = (
        SELECT template.workspace_id
        FROM report_template_files AS file JOIN report_templates AS template ON template.id = file.template_id
        WHERE file.id = sync_rows.row_key
      ) WHERE table_name = 'report_template_files';`);
    db.exec(TABLES.map(changeTriggers).join(''));
  },
};
