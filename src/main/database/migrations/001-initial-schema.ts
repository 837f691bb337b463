/*
 * Creates the first schema by joining pieces of SQL and running them at once. Rows are marked as
 * deleted in `deleted_at`, so many indexes cover only rows where it is null. References from tasks
 * to statuses, categories, parents and tags pair the id with `workspace_id`, which keeps them
 * within one workspace. SQLite needs a unique key over exactly the columns referred to, hence
 * UNIQUE (id, workspace_id) beside a primary key that is unique already.
 */
import { AUDIT_COLUMNS, type Migration } from './migration';

/**
 * STRICT makes SQLite refuse values of the wrong type, and the checks hold flags to 0 or 1.
 * `sort_order` is REAL, so a row can go between two others without renumbering them: 1.5 fits
 * between 1 and 2.
 */
const WORKSPACES = `
CREATE TABLE workspaces (
  id TEXT PRIMARY KEY,
  name TEXT NOT NULL,
  kind TEXT NOT NULL CHECK (kind IN ('personal', 'company', 'freelance', 'project', 'custom')),
  color TEXT NOT NULL,
  description TEXT NOT NULL DEFAULT '',
  sync_enabled INTEGER NOT NULL DEFAULT 0 CHECK (sync_enabled IN (0, 1)),
  is_archived INTEGER NOT NULL DEFAULT 0 CHECK (is_archived IN (0, 1)),
  sort_order REAL NOT NULL,
  ${AUDIT_COLUMNS}
) STRICT;

CREATE TABLE task_statuses (
  id TEXT PRIMARY KEY,
  workspace_id TEXT NOT NULL REFERENCES workspaces (id),
  name TEXT NOT NULL,
  category TEXT NOT NULL CHECK (category IN ('todo', 'in_progress', 'done')),
  color TEXT NOT NULL,
  sort_order REAL NOT NULL,
  ${AUDIT_COLUMNS},
  UNIQUE (id, workspace_id)
) STRICT;
CREATE INDEX ix_task_statuses_workspace ON task_statuses (workspace_id, sort_order);`;

/**
 * Tags and categories have the same shape, and a table name cannot be a bound parameter, so it is
 * put into the text. Names are unique by `name_key` within a workspace, and only among rows that
 * are not deleted: a deleted label does not block a new one of the same name.
 */
const labels = (table: string) => `
CREATE TABLE ${table} (
  id TEXT PRIMARY KEY,
  workspace_id TEXT NOT NULL REFERENCES workspaces (id),
  name TEXT NOT NULL,
  name_key TEXT NOT NULL,
  color TEXT NOT NULL,
  ${AUDIT_COLUMNS},
  UNIQUE (id, workspace_id)
) STRICT;
CREATE UNIQUE INDEX ux_${table}_name ON ${table} (workspace_id, name_key) WHERE deleted_at IS NULL;`;

/**
 * A time of day or a recurrence needs a due date, so clearing the date means clearing both in the
 * same update. SQLite skips a foreign key in which a column is null, so a task may have no parent
 * or category although `workspace_id` is set. A partial index such as ix_tasks_board serves only
 * queries that repeat its condition. In task_tags the one `workspace_id` is part of both
 * references, so a task and its tag must share a workspace. Its primary key finds the tags of a
 * task; the extra index finds the tasks of a tag.
 */
const TASKS = `
CREATE TABLE tasks (
  id TEXT PRIMARY KEY,
  workspace_id TEXT NOT NULL REFERENCES workspaces (id),
  parent_id TEXT CHECK (parent_id <> id),
  status_id TEXT NOT NULL,
  category_id TEXT,
  series_id TEXT,
  title TEXT NOT NULL,
  notes TEXT NOT NULL DEFAULT '',
  priority INTEGER NOT NULL DEFAULT 0 CHECK (priority BETWEEN 0 AND 3),
  due_date TEXT,
  due_time TEXT CHECK (due_time IS NULL OR due_date IS NOT NULL),
  recurrence TEXT CHECK (recurrence IS NULL OR due_date IS NOT NULL),
  completed_at INTEGER,
  sort_order REAL NOT NULL,
  search_text TEXT NOT NULL,
  ${AUDIT_COLUMNS},
  UNIQUE (id, workspace_id),
  FOREIGN KEY (parent_id, workspace_id) REFERENCES tasks (id, workspace_id),
  FOREIGN KEY (status_id, workspace_id) REFERENCES task_statuses (id, workspace_id),
  FOREIGN KEY (category_id, workspace_id) REFERENCES categories (id, workspace_id)
) STRICT;
CREATE INDEX ix_tasks_board ON tasks (workspace_id, status_id, sort_order) WHERE deleted_at IS NULL;
CREATE INDEX ix_tasks_order ON tasks (workspace_id, sort_order);
CREATE INDEX ix_tasks_due ON tasks (due_date) WHERE deleted_at IS NULL AND due_date IS NOT NULL;
CREATE INDEX ix_tasks_parent ON tasks (parent_id) WHERE parent_id IS NOT NULL;
CREATE INDEX ix_tasks_status ON tasks (status_id);
CREATE INDEX ix_tasks_category ON tasks (category_id) WHERE category_id IS NOT NULL;
CREATE INDEX ix_tasks_completed ON tasks (completed_at) WHERE completed_at IS NOT NULL;

CREATE TABLE task_tags (
  task_id TEXT NOT NULL,
  tag_id TEXT NOT NULL,
  workspace_id TEXT NOT NULL,
  PRIMARY KEY (task_id, tag_id),
  FOREIGN KEY (task_id, workspace_id) REFERENCES tasks (id, workspace_id),
  FOREIGN KEY (tag_id, workspace_id) REFERENCES tags (id, workspace_id)
) STRICT, WITHOUT ROWID;
CREATE INDEX ix_task_tags_tag ON task_tags (tag_id);`;

/**
 * These rows refer to the task by its id alone. An attachment row holds the name, size and hash of
 * a file, not its content. A reminder may lack an offset but must have `remind_at`, and
 * ix_reminders_pending leaves out those fired or deleted, so it stays small however many have
 * passed. History rows have only a creation time: no version and no mark of deletion.
 */
const PARTS_OF_TASKS = `
CREATE TABLE checklist_items (
  id TEXT PRIMARY KEY,
  task_id TEXT NOT NULL REFERENCES tasks (id),
  title TEXT NOT NULL,
  is_done INTEGER NOT NULL DEFAULT 0 CHECK (is_done IN (0, 1)),
  sort_order REAL NOT NULL,
  ${AUDIT_COLUMNS}
) STRICT;
CREATE INDEX ix_checklist_task ON checklist_items (task_id, sort_order);

CREATE TABLE attachments (
  id TEXT PRIMARY KEY,
  task_id TEXT NOT NULL REFERENCES tasks (id),
  file_name TEXT NOT NULL,
  size_bytes INTEGER NOT NULL CHECK (size_bytes >= 0),
  sha256 TEXT NOT NULL,
  ${AUDIT_COLUMNS}
) STRICT;
CREATE INDEX ix_attachments_task ON attachments (task_id);

CREATE TABLE reminders (
  id TEXT PRIMARY KEY,
  task_id TEXT NOT NULL REFERENCES tasks (id),
  offset_minutes INTEGER,
  remind_at INTEGER NOT NULL,
  fired_at INTEGER,
  ${AUDIT_COLUMNS}
) STRICT;
CREATE INDEX ix_reminders_task ON reminders (task_id);
CREATE INDEX ix_reminders_pending ON reminders (remind_at) WHERE fired_at IS NULL AND deleted_at IS NULL;

CREATE TABLE task_history (
  id TEXT PRIMARY KEY,
  task_id TEXT NOT NULL REFERENCES tasks (id),
  workspace_id TEXT NOT NULL REFERENCES workspaces (id),
  action TEXT NOT NULL,
  old_value TEXT,
  new_value TEXT,
  created_at INTEGER NOT NULL
) STRICT;
CREATE INDEX ix_history_task ON task_history (task_id, created_at);
CREATE INDEX ix_history_workspace ON task_history (workspace_id, created_at);
CREATE INDEX ix_history_created ON task_history (created_at);`;

/**
 * A session may belong to no workspace and no task. Its plan must be longer than 0, but the time
 * focused may be 0, as when it is stopped at once. The primary key of app_state is what the upsert
 * in AppStateStore relies on to replace a value.
 */
const FOCUS_AND_DEVICE = `
CREATE TABLE focus_sessions (
  id TEXT PRIMARY KEY,
  workspace_id TEXT REFERENCES workspaces (id),
  task_id TEXT REFERENCES tasks (id),
  planned_ms INTEGER NOT NULL CHECK (planned_ms > 0),
  focused_ms INTEGER NOT NULL CHECK (focused_ms >= 0),
  started_at INTEGER NOT NULL,
  ended_at INTEGER NOT NULL,
  outcome TEXT NOT NULL CHECK (outcome IN ('completed', 'stopped')),
  ${AUDIT_COLUMNS}
) STRICT;
CREATE INDEX ix_focus_started ON focus_sessions (started_at);
CREATE INDEX ix_focus_workspace ON focus_sessions (workspace_id, started_at);
CREATE INDEX ix_focus_task ON focus_sessions (task_id) WHERE task_id IS NOT NULL;

CREATE TABLE app_state (
  key TEXT PRIMARY KEY,
  value TEXT NOT NULL
) STRICT, WITHOUT ROWID;`;

export const initialSchema: Migration = {
  version: 1,
  up(db) {
    // The pieces are joined with nothing between them, so each must end in a semicolon. Each table
    // comes after those it refers to.
    db.exec(WORKSPACES + labels('tags') + labels('categories') + TASKS + PARTS_OF_TASKS + FOCUS_AND_DEVICE);
  },
};
