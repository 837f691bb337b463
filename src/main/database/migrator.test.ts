/*
 * Tests the migration runner and what single steps do to existing rows, on SQLite databases in
 * memory. A data test brings the empty database to the version before a step, inserts rows that
 * fit the schema of that time, migrates on and compares whole tables. The helpers fill required
 * columns with defaults, and a test states only the values it is about.
 */
import { ErrorCode } from '@qor/core/errors';
import { fieldsSchema } from '@qor/core/template-fields';
import BetterSqlite3 from 'better-sqlite3-multiple-ciphers';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import * as z from 'zod';
import { sha256 } from '../security/sealed-box';
import { type Database, registerSyncFunctions, type SqlValue, schemaVersion } from './connection';
import { CURRENT_SCHEMA_VERSION, migrate } from './migrator';
import { migrateTo, openTestDatabase } from './test-database';

/**
 * Half past midnight, local time, on 10 March 2026. In a zone well ahead of UTC the UTC date is
 * still 9 March, so a step that took the day from UTC would give a wrong start date there.
 */
const MORNING = new Date(2026, 2, 10, 0, 30).getTime();

/**
 * Reassigned by tests that need a second database; the helpers read it at each call and so follow
 * the change.
 */
let db: Database;
beforeEach(() => {
  db = new BetterSqlite3(':memory:');
  // SQL functions belong to a connection, so a newly opened database needs them registered before
  // it is migrated.
  registerSyncFunctions(db);
});

/**
 * Builds the INSERT from the keys of the row, so columns left out take the defaults of the schema
 * at that version. Values are bound by name; table and column names go into the SQL as they are.
 */
function add(table: string, row: Record<string, SqlValue>): void {
  const columns = Object.keys(row);
  db.prepare(
    `INSERT INTO ${table} (${columns.join(', ')}) VALUES (${columns.map((column) => `:${column}`).join(', ')})`,
  ).run(row);
}

/**
 * version and deleted_at are left to their defaults, 1 and null.
 */
const audit = { created_at: MORNING, updated_at: MORNING };

/**
 * The kind 'company' is deliberately not 'personal', as several steps treat that kind differently.
 */
const addWorkspace = (id: string, more: Record<string, SqlValue> = {}) =>
  add('workspaces', { id, name: id, kind: 'company', color: 'blue', sort_order: 1, ...audit, ...more });

/**
 * Belongs to workspace 'w', which must be added first because foreign keys are enforced.
 */
const addStatus = (id: string, category: string, more: Record<string, SqlValue> = {}) =>
  add('task_statuses', {
    id,
    workspace_id: 'w',
    name: id,
    category,
    color: 'blue',
    sort_order: 1,
    ...audit,
    ...more,
  });

const addTask = (id: string, more: Record<string, SqlValue> = {}) =>
  add('tasks', {
    id,
    workspace_id: 'w',
    status_id: 'todo',
    title: id,
    sort_order: 1,
    search_text: id,
    ...audit,
    ...more,
  });

const all = (sql: string) => db.prepare(sql).all();

describe('migrating', () => {
  it('copies an old database once before the first step, and neither a new nor a current one', () => {
    const beforeMigrate = vi.fn();
    migrate(db, { beforeMigrate });
    // The first call met a new database and this one meets a current one; neither has old data
    // worth copying.
    migrate(db, { beforeMigrate });
    expect(schemaVersion(db)).toBe(CURRENT_SCHEMA_VERSION);
    expect(beforeMigrate).not.toHaveBeenCalled();

    db = new BetterSqlite3(':memory:');
    registerSyncFunctions(db);
    // Version 18 is old but not empty, the one case in which a copy is due.
    migrateTo(db, 18);
    migrate(db, { beforeMigrate });
    // One call with one argument, the version the database had before the first step, although
    // several steps followed.
    expect(beforeMigrate.mock.calls).toEqual([[18]]);
  });

  it('leaves the data of a newer program alone', () => {
    db = openTestDatabase();
    // Pretends that a later program has already migrated this database by one more step.
    db.pragma(`user_version = ${CURRENT_SCHEMA_VERSION + 1}`);
    const beforeMigrate = vi.fn();
    expect(() => migrate(db, { beforeMigrate })).toThrow(
      expect.objectContaining({
        code: ErrorCode.INVALID_STATE,
        message: 'This data needs a newer version of QOR',
      }),
    );
    // The refusal comes before the copy, so not even a backup is written.
    expect(beforeMigrate).not.toHaveBeenCalled();
  });

  it('takes a failed step back as a whole and keeps those before it', () => {
    // From here the runner has step 13 to complete before it meets the obstacle in step 14.
    migrateTo(db, 12);
    // Step 14 adds a column before it comes to this table.
    db.exec('CREATE TABLE document_statuses (id TEXT)');
    expect(() => migrate(db)).toThrow('document_statuses already exists');
    // Step 13 was committed on its own and stays.
    expect(schemaVersion(db)).toBe(13);
    // Step 14 had already added this column when it failed, so its absence shows that the whole
    // step was rolled back.
    expect(all(`SELECT name FROM pragma_table_info('template_files') WHERE name = 'fields'`)).toEqual([]);
    db.exec('DROP TABLE document_statuses');
    // With the obstacle gone the runner goes on from 13 and needs no repair.
    migrate(db);
    expect(schemaVersion(db)).toBe(CURRENT_SCHEMA_VERSION);
  });

  it('accepts no step that leaves a reference without its parent', () => {
    migrateTo(db, 12);
    // With enforcement on, the insert below would fail, since no workspace 'w' exists.
    db.pragma('foreign_keys = OFF');
    addStatus('todo', 'todo');
    // Step 13 does not touch task statuses; the orphan is found because the check covers the whole
    // database and not just the changed tables.
    expect(() => migrate(db)).toThrow('Migration 13 violates foreign keys');
    expect(schemaVersion(db)).toBe(12);
  });

  it('changes nothing when the copy cannot be written', () => {
    migrateTo(db, 12);
    // The callback runs before the first step, so its error leaves the version at 12.
    const beforeMigrate = () => {
      throw new Error('disk full');
    };
    expect(() => migrate(db, { beforeMigrate })).toThrow('disk full');
    expect(schemaVersion(db)).toBe(12);
  });
});

// Ties the shape of the template fields to the schema version. The zod schema is turned into JSON
// Schema, hashed and shortened to the first 4 bytes, which make 8 hex characters. Any change to
// the shape alters the hash and fails the test, with the message telling what to do.
it('a migration comes with every change of what the fields of templates may say', () => {
  // Without 'any', zod throws on types that JSON Schema cannot express; with it they become an
  // unrestricted schema, so a change inside such a type may not alter the hash.
  const fields = JSON.stringify(z.toJSONSchema(fieldsSchema, { unrepresentable: 'any' }));
  const message = 'Add a migration, even an empty one (see CURRENT_SCHEMA_VERSION), before you change this';
  // Version and hash are compared as a pair, so whoever updates one sees the other beside it.
  expect([CURRENT_SCHEMA_VERSION, sha256(fields).toString('hex', 0, 4)], message).toEqual([23, '2bc9a2ad']);
});

describe('the data of older versions', () => {
  it('keeps one personal workspace (2)', () => {
    migrateTo(db, 1);
    // The earliest of the three, but deleted: it must neither count as the one to keep nor be
    // changed, so its version stays 1.
    addWorkspace('deleted', { kind: 'personal', created_at: 1, deleted_at: 1 });
    addWorkspace('older', { kind: 'personal', created_at: 2, is_archived: 1 });
    addWorkspace('newer', { kind: 'personal', created_at: 3, is_archived: 1 });
    migrateTo(db, 2);
    // The older undeleted workspace stays personal and comes out of the archive. The newer one
    // becomes 'custom' and stays archived. Both were changed, hence version 2.
    expect(all('SELECT id, kind, is_archived, version FROM workspaces ORDER BY created_at')).toEqual([
      { id: 'deleted', kind: 'personal', is_archived: 0, version: 1 },
      { id: 'older', kind: 'personal', is_archived: 0, version: 2 },
      { id: 'newer', kind: 'custom', is_archived: 1, version: 2 },
    ]);
    // The step stamps changed rows with the current time, which a test cannot know exactly, so a
    // minute of tolerance is allowed.
    expect(
      Date.now() - (all('SELECT max(updated_at) AS at FROM workspaces') as { at: number }[])[0]!.at,
    ).toBeLessThan(60_000);
  });

  it('starts a task on the local day it was made, or on its due day when that is earlier (3)', () => {
    migrateTo(db, 2);
    addWorkspace('w');
    addStatus('todo', 'todo');
    addTask('plain');
    addTask('due later', { due_date: '2026-03-11' });
    // Deleted as well as overdue, which shows that deleted tasks get a start date too.
    addTask('overdue', { due_date: '2026-03-09', deleted_at: 1 });
    migrateTo(db, 3);
    // The local day is 10 March: a due day of the 11th does not move the start, while one of the
    // 9th pulls it back to the 9th.
    expect(all('SELECT id, start_date FROM tasks ORDER BY rowid')).toEqual([
      { id: 'plain', start_date: '2026-03-10' },
      { id: 'due later', start_date: '2026-03-10' },
      { id: 'overdue', start_date: '2026-03-09' },
    ]);
  });

  it('turns categories into the first classification (5)', () => {
    migrateTo(db, 4);
    addWorkspace('w');
    // Has nothing to convert, so the single classification expected below belongs to 'w'.
    addWorkspace('without categories');
    addStatus('todo', 'todo');
    const addCategory = (id: string, name: string, more = {}) =>
      add('categories', {
        id,
        workspace_id: 'w',
        name,
        name_key: name.toLowerCase(),
        color: 'teal',
        ...audit,
        ...more,
      });
    addCategory('1', 'B');
    // Its updated_at is the latest of the three and becomes the time of the new classification.
    addCategory('2', 'a', { updated_at: MORNING + 5, version: 3 });
    addCategory('3', 'c', { deleted_at: 7 });
    // A deleted task keeps its choice, while the task with a deleted category loses it, so just
    // one row is expected in task_options.
    addTask('with a', { category_id: '2', deleted_at: 1 });
    addTask('with deleted', { category_id: '3' });
    addTask('with none');
    migrateTo(db, 5);
    const [classification] = all('SELECT * FROM classifications') as { id: string }[];
    expect(all('SELECT * FROM classifications')).toEqual([
      {
        id: expect.stringMatching(/^[0-9a-f-]{36}$/),
        workspace_id: 'w',
        name: 'Danh mục',
        name_key: 'danh mục',
        sort_order: 1,
        created_at: MORNING + 5,
        updated_at: MORNING + 5,
        version: 1,
        deleted_at: null,
      },
    ]);
    // Options are numbered by name without regard to case, so 'a' comes before 'B'. They keep the
    // ids, versions and deletion of their categories.
    expect(
      all('SELECT id, name, sort_order, version, deleted_at FROM classification_options ORDER BY sort_order'),
    ).toEqual([
      { id: '2', name: 'a', sort_order: 1, version: 3, deleted_at: null },
      { id: '1', name: 'B', sort_order: 2, version: 1, deleted_at: null },
      { id: '3', name: 'c', sort_order: 3, version: 1, deleted_at: 7 },
    ]);
    expect(all('SELECT * FROM task_options')).toEqual([
      { task_id: 'with a', classification_id: classification!.id, option_id: '2', workspace_id: 'w' },
    ]);
  });

  it('gives every workspace the document types of its kind (6)', () => {
    migrateTo(db, 5);
    addWorkspace('p', { kind: 'personal' });
    // Deleted, and of a kind other than personal, so it covers both the work types and the rule
    // that deleted workspaces get types.
    addWorkspace('w', { deleted_at: 1 });
    migrateTo(db, 6);
    const typesOf = (id: string) =>
      db
        .prepare<string>('SELECT name FROM document_types WHERE workspace_id = ? ORDER BY sort_order')
        .pluck()
        .all(id);
    expect(typesOf('p')).toEqual(['Đơn từ', 'Hợp đồng', 'Hóa đơn', 'Giấy tờ cá nhân']);
    expect(typesOf('w')).toHaveLength(8);
    // created_at equals the workspace's updated_at, not the time of the test run.
    expect(
      all(`SELECT name_key, sort_order, created_at FROM document_types WHERE name = 'Tờ trình'`),
    ).toEqual([{ name_key: 'tờ trình', sort_order: 1, created_at: MORNING }]);
  });

  it('turns checklist items into subtasks, and those of subtasks into notes (10)', () => {
    migrateTo(db, 9);
    addWorkspace('w');
    // Would be the first 'done' status by sort order, so a step that ignored deleted_at would pick
    // it.
    addStatus('removed', 'done', { deleted_at: 1, sort_order: 0 });
    addStatus('todo', 'todo');
    addStatus('done', 'done');
    // The highest sort order in the workspace is 4, so the new subtasks get 5 and 6.
    addTask('task', { start_date: '2026-03-01', sort_order: 4 });
    addTask('subtask', { parent_id: 'task', notes: 'Cũ', sort_order: 2 });
    const addItem = (id: string, task: string, more = {}) =>
      add('checklist_items', { id, task_id: task, title: id, sort_order: 1, ...audit, ...more });
    // The later updated_at makes it visible that completed_at is taken from there and not from
    // created_at.
    addItem('Ký đơn', 'task', { is_done: 1, updated_at: MORNING + 9 });
    addItem('Gửi đi', 'task', { note: 'Trước trưa', sort_order: 2 });
    // Must turn up neither as a subtask nor in any notes.
    addItem('deleted', 'task', { deleted_at: 1 });
    addItem('In', 'subtask', { is_done: 1 });
    addItem('Scan', 'subtask', { note: 'Màu', sort_order: 2 });
    migrateTo(db, 10);
    // The old subtask keeps its status although one of its items was done, and its version rises
    // to 2. Search text is lower case without Vietnamese marks, so 'Ký đơn' becomes 'ky don'.
    expect(
      all(`SELECT id, status_id, title, notes, start_date, completed_at, sort_order, search_text, version
           FROM tasks WHERE parent_id = 'task' ORDER BY sort_order`),
    ).toEqual([
      {
        id: 'subtask',
        status_id: 'todo',
        title: 'subtask',
        notes: 'Cũ\n☑ In\n☐ Scan: Màu',
        start_date: null,
        completed_at: null,
        sort_order: 2,
        search_text: 'subtask cu ☑ in ☐ scan: mau',
        version: 2,
      },
      {
        id: 'Ký đơn',
        status_id: 'done',
        title: 'Ký đơn',
        notes: '',
        start_date: '2026-03-01',
        completed_at: MORNING + 9,
        sort_order: 5,
        search_text: 'ky don',
        version: 1,
      },
      {
        id: 'Gửi đi',
        status_id: 'todo',
        title: 'Gửi đi',
        notes: 'Trước trưa',
        start_date: '2026-03-01',
        completed_at: null,
        sort_order: 6,
        search_text: 'gui di truoc trua',
        version: 1,
      },
    ]);
  });

  it('keeps the file of a report template as its first version (16)', () => {
    migrateTo(db, 15);
    const file = { file_name: 'Báo cáo.xlsx', size_bytes: 5, sha256: 'ab' };
    // A deleted template, to show that its file is still carried over and is marked as deleted at
    // the same time.
    add('report_templates', { id: 'r', name: 'R', config: '{}', ...file, ...audit, deleted_at: 3 });
    migrateTo(db, 16);
    // The id 'r' serves the template and its first version alike; config is null because the step
    // does not copy it.
    expect(all('SELECT * FROM report_template_files')).toEqual([
      { id: 'r', template_id: 'r', ...file, config: null, ...audit, version: 1, deleted_at: 3 },
    ]);
    expect(all('SELECT * FROM report_templates')).toEqual([
      { id: 'r', name: 'R', config: '{}', ...audit, version: 1, deleted_at: 3, file_id: 'r' },
    ]);
  });

  it('enters every row into the change log, and report templates into the personal workspace (19 to 21)', () => {
    // Stops before the change log exists, so the rows below can get into it only through the
    // backfill.
    migrateTo(db, 18);
    addWorkspace('w');
    addWorkspace('p', { kind: 'personal' });
    addStatus('todo', 'todo');
    // Its own updated_at must show in its stamp, and being deleted does not keep it out of the
    // log.
    addTask('t', { updated_at: MORNING + 1, deleted_at: 1 });
    add('reminders', { id: 'm', task_id: 't', remind_at: 1, ...audit });
    add('task_history', { id: 'h', task_id: 't', workspace_id: 'w', action: 'created', created_at: 1 });
    add('attachments', { id: 'a', task_id: 't', file_name: 'a', size_bytes: 1, sha256: 'a', ...audit });
    // Step 16 has run by now, so the file is a row of its own and file_id names it.
    add('report_templates', { id: 'r', name: 'R', config: '{}', file_id: 'f', ...audit });
    add('report_template_files', {
      id: 'f',
      template_id: 'r',
      file_name: 'f',
      size_bytes: 1,
      sha256: 'f',
      ...audit,
    });
    migrate(db);
    // The time in milliseconds has 13 digits and is padded to 15, so that stamps sort as text in
    // order of time. The history row made at 1 shows the same width.
    const stamp = `00${MORNING}-0000-0`;
    // Numbers 1 to 6 come from step 19 in the order of its table list, and those of step 20 go on
    // above them with a gap. The report template and its file are in 'p' because step 21 assigned
    // them to the personal workspace.
    expect(all('SELECT * FROM sync_rows ORDER BY seq')).toEqual([
      { table_name: 'workspaces', row_key: 'w', workspace_id: 'w', hlc: stamp, seq: 1 },
      { table_name: 'workspaces', row_key: 'p', workspace_id: 'p', hlc: stamp, seq: 2 },
      { table_name: 'task_statuses', row_key: 'todo', workspace_id: 'w', hlc: stamp, seq: 3 },
      { table_name: 'tasks', row_key: 't', workspace_id: 'w', hlc: `00${MORNING + 1}-0000-0`, seq: 4 },
      { table_name: 'reminders', row_key: 'm', workspace_id: 'w', hlc: stamp, seq: 5 },
      { table_name: 'task_history', row_key: 'h', workspace_id: 'w', hlc: '000000000000001-0000-0', seq: 6 },
      { table_name: 'attachments', row_key: 'a', workspace_id: 'w', hlc: stamp, seq: 13 },
      { table_name: 'report_templates', row_key: 'r', workspace_id: 'p', hlc: stamp, seq: 14 },
      { table_name: 'report_template_files', row_key: 'f', workspace_id: 'p', hlc: stamp, seq: 15 },
    ]);
    expect(all('SELECT DISTINCT sync_enabled FROM workspaces')).toEqual([{ sync_enabled: 1 }]);

    // Checks that the triggers work again after step 21 dropped and recreated them: the change
    // gets the next number, 16, and the workspace of the file's template.
    db.exec(`UPDATE report_template_files SET file_name = 'g'`);
    expect(all('SELECT row_key, workspace_id, seq FROM sync_rows ORDER BY seq DESC LIMIT 1')).toEqual([
      { row_key: 'f', workspace_id: 'p', seq: 16 },
    ]);
  });
});
