/*
 * Turns the categories of each workspace into the options of one new classification and gives
 * tasks the matching option. The tables are created first, because the statements that fill them
 * cannot be prepared without them. The categories are only read, so they and the column in tasks
 * that names them stay as they were.
 */
import { randomUUID } from 'node:crypto';
import type { Database } from '../connection';
import { AUDIT_COLUMNS, type Migration } from './migration';

const FIRST_CLASSIFICATION = 'Danh mục';

/**
 * The primary key of task_options allows a task one option per classification. Its reference over
 * three columns makes sure that the option belongs to that classification and to the workspace of
 * the task.
 */
const TABLES = `
CREATE TABLE classifications (
  id TEXT PRIMARY KEY,
  workspace_id TEXT NOT NULL REFERENCES workspaces (id),
  name TEXT NOT NULL,
  name_key TEXT NOT NULL,
  sort_order REAL NOT NULL,
  ${AUDIT_COLUMNS},
  UNIQUE (id, workspace_id)
) STRICT;
CREATE UNIQUE INDEX ux_classifications_name ON classifications (workspace_id, name_key)
  WHERE deleted_at IS NULL;

CREATE TABLE classification_options (
  id TEXT PRIMARY KEY,
  classification_id TEXT NOT NULL,
  workspace_id TEXT NOT NULL,
  name TEXT NOT NULL,
  name_key TEXT NOT NULL,
  color TEXT NOT NULL,
  sort_order REAL NOT NULL,
  ${AUDIT_COLUMNS},
  UNIQUE (id, classification_id, workspace_id),
  FOREIGN KEY (classification_id, workspace_id) REFERENCES classifications (id, workspace_id)
) STRICT;
CREATE UNIQUE INDEX ux_classification_options_name ON classification_options (classification_id, name_key)
  WHERE deleted_at IS NULL;

CREATE TABLE task_options (
  task_id TEXT NOT NULL,
  classification_id TEXT NOT NULL,
  option_id TEXT NOT NULL,
  workspace_id TEXT NOT NULL,
  PRIMARY KEY (task_id, classification_id),
  FOREIGN KEY (task_id, workspace_id) REFERENCES tasks (id, workspace_id),
  FOREIGN KEY (option_id, classification_id, workspace_id)
    REFERENCES classification_options (id, classification_id, workspace_id)
) STRICT, WITHOUT ROWID;
CREATE INDEX ix_task_options_option ON task_options (option_id);`;

/** The categories of each workspace become the options of its first classification, under their ids. */
function convertCategories(db: Database): void {
  const insertClassification = db.prepare(`
    INSERT INTO classifications (id, workspace_id, name, name_key, sort_order, created_at, updated_at)
    VALUES (:id, :workspaceId, :name, :nameKey, 1, :time, :time)`);
  // Options keep the ids of their categories, so a task's `category_id` is also the id of its
  // option. Deleted categories are copied too and stay deleted. Positions follow the name key: 'a'
  // and 'b' get 1 and 2.
  const copyCategories = db.prepare(`
    INSERT INTO classification_options (id, classification_id, workspace_id, name, name_key, color, sort_order,
      created_at, updated_at, version, deleted_at)
    SELECT id, ?, workspace_id, name, name_key, color, row_number() OVER (ORDER BY name_key, id),
      created_at, updated_at, version, deleted_at
    FROM categories WHERE workspace_id = ?`);
  // A task whose category is deleted gets no option, while a task that is itself deleted still
  // gets one.
  const chooseOptions = db.prepare(`
    INSERT INTO task_options (task_id, classification_id, option_id, workspace_id)
    SELECT tasks.id, ?, categories.id, tasks.workspace_id
    FROM tasks JOIN categories ON categories.id = tasks.category_id AND categories.deleted_at IS NULL
    WHERE tasks.workspace_id = ?`);

  // Only workspaces that have categories, even deleted ones, get a classification. It is dated by
  // their latest change, not by the time of the migration.
  const workspaces = db
    .prepare<{ workspaceId: string; time: number }>(
      'SELECT workspace_id AS workspaceId, max(updated_at) AS time FROM categories GROUP BY workspace_id',
    )
    .all();
  // NFC gives accented letters one fixed form, so that equal names also have equal keys.
  const name = FIRST_CLASSIFICATION.normalize('NFC');
  for (const { workspaceId, time } of workspaces) {
    const id = randomUUID();
    // The order follows the references: options need their classification, and the choices of
    // tasks need the options.
    insertClassification.run({ id, workspaceId, name, nameKey: name.toLowerCase(), time });
    copyCategories.run(id, workspaceId);
    chooseOptions.run(id, workspaceId);
  }
}

export const classifications: Migration = {
  version: 5,
  up(db) {
    db.exec(TABLES);
    convertCategories(db);
  },
};
