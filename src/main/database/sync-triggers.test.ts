/*
 * Checks the triggers that record every captured write in `sync_rows`. The setup writes a
 * workspace, a status and a task, in that order, and so leaves entries 1 to 3; the numbers
 * expected in the tests count on from there. Each test changes rows through the record functions
 * or raw SQL and then looks at the log, mostly at its last entry. The clock stands still, so
 * stamps differ only in their counter.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { formatStamp } from '../base/hlc';
import { type Database, withoutCapture } from './connection';
import { insertRecord, softDelete, updateRecord } from './records';
import { openTestDatabase } from './test-database';

const NOW = 1_800_000_000_000;

interface Entry {
  table: string;
  key: string;
  workspace: string | null;
  hlc: string;
  seq: number;
}

let db: Database;
let workspaceId: string;
let statusId: string;
let taskId: string;

const addTask = (title: string) =>
  insertRecord(db, 'tasks', { workspaceId, statusId, title, searchText: title, sortOrder: 1 }, NOW);

/**
 * The order by `seq` matters: `last` takes the final row as the latest change.
 */
const log = () =>
  db
    .prepare<Entry>(
      `SELECT table_name AS "table", row_key AS "key", workspace_id AS workspace, hlc, seq
       FROM sync_rows ORDER BY seq`,
    )
    .all();

const last = () => log().at(-1)!;

beforeEach(() => {
  db = openTestDatabase({ now: () => NOW });
  workspaceId = insertRecord(
    db,
    'workspaces',
    { name: 'A', kind: 'company', color: 'blue', sortOrder: 1 },
    NOW,
  );
  // The status and the task need the ids made before them, and an extra insert here would shift
  // the numbers in the tests.
  const status = { workspaceId, name: 'Mới', category: 'todo', color: 'blue', sortOrder: 1 };
  statusId = insertRecord(db, 'task_statuses', status, NOW);
  taskId = addTask('T');
});

describe('the change log', () => {
  it('keeps one entry per row, with its latest stamp and the greatest number', () => {
    // The task is the third write. Change numbers start at 1 and the counter in the stamp at 0,
    // hence 3 and 2.
    expect(last()).toEqual({
      table: 'tasks',
      key: taskId,
      workspace: workspaceId,
      hlc: formatStamp(NOW, 2, '0'),
      seq: 3,
    });
    addTask('U');
    updateRecord(db, 'tasks', taskId, { title: 'T2' }, NOW);
    // A soft delete is an update to the trigger, so it is recorded. Adding U took number 4, the
    // new title 5 and this 6, yet T still has a single entry: workspace, status, T and U make
    // four.
    softDelete(db, 'tasks', taskId, NOW);
    expect(last()).toMatchObject({ key: taskId, hlc: formatStamp(NOW, 5, '0'), seq: 6 });
    expect(log()).toHaveLength(4);
  });

  it('records a tag or an option that is added or removed as a change of the task', () => {
    // The tag is a captured row itself and takes number 4, so adding the link gets 5 and removing
    // it 6.
    const tagId = insertRecord(db, 'tags', { workspaceId, name: 'x', nameKey: 'x', color: 'blue' }, NOW);
    db.prepare('INSERT INTO task_tags VALUES (?, ?, ?)').run(taskId, tagId, workspaceId);
    expect(last()).toMatchObject({ table: 'tasks', key: taskId, seq: 5 });
    db.exec('DELETE FROM task_tags');
    expect(last()).toMatchObject({ table: 'tasks', key: taskId, seq: 6 });
  });

  it('finds the workspace through the parent row, and none where there is none', () => {
    const reminderId = insertRecord(db, 'reminders', { taskId, remindAt: NOW }, NOW);
    expect(last()).toMatchObject({ table: 'reminders', key: reminderId, workspace: workspaceId });
    // The session names neither a task nor a workspace, so its entry has null there.
    const session = { plannedMs: 1, focusedMs: 1, startedAt: 1, endedAt: 2, outcome: 'stopped' };
    insertRecord(db, 'focus_sessions', session, NOW);
    expect(last()).toMatchObject({ table: 'focus_sessions', workspace: null });
  });

  it('knows a generated document by its document', () => {
    const documentId = insertRecord(
      db,
      'documents',
      { workspaceId, status: 'draft', title: 'D', documentDate: '2027-01-15', searchText: 'd' },
      NOW,
    );
    const template = { workspaceId, name: 'M', sourceKind: 'excel', workbookFileId: 'f' };
    const templateId = insertRecord(db, 'document_templates', template, NOW);
    // Raw SQL is needed because `insertRecord` always writes an `id` and `updated_at`, and its
    // table type leaves this table out.
    db.prepare(
      `INSERT INTO generated_documents (document_id, template_id, template_version, field_values, created_at)
       VALUES (?, ?, 1, '{}', 1)`,
    ).run(documentId, templateId);
    expect(last()).toMatchObject({ table: 'generated_documents', key: documentId, workspace: workspaceId });
  });

  it('stays as it was when a row is removed for good or written without capture', () => {
    const before = log();
    // Captured tables have triggers for insert and update only, so the entry of the removed task
    // stays in the log.
    db.prepare('DELETE FROM tasks WHERE id = ?').run(taskId);
    withoutCapture(db, () => addTask('from another device'));
    expect(log()).toEqual(before);
  });

  it('numbers everything of a workspace anew when its sharing is switched on', () => {
    const otherId = insertRecord(
      db,
      'workspaces',
      { name: 'B', kind: 'custom', color: 'blue', sortOrder: 2 },
      NOW,
    );
    const numbers = () => log().map(({ workspace, seq }) => [workspace, seq]);
    expect(numbers()).toEqual([
      [workspaceId, 1],
      [workspaceId, 2],
      [workspaceId, 3],
      [otherId, 4],
    ]);
    // Sharing is switched without capture, so the update adds no entry of its own and the new
    // numbers can only come from the switch.
    const share = (value: number) =>
      db.prepare('UPDATE workspaces SET sync_enabled = ? WHERE id = ?').run(value, workspaceId);
    withoutCapture(db, () => share(1));
    // The greatest number was 4, so the three entries of the workspace move from 1, 2, 3 to 5, 6,
    // 7, while the other workspace keeps its 4.
    expect(numbers()).toEqual([
      [otherId, 4],
      [workspaceId, 5],
      [workspaceId, 6],
      [workspaceId, 7],
    ]);
    // Only the step from off to on renumbers. Setting 1 again or switching off leaves the last
    // number at 7.
    withoutCapture(db, () => share(1));
    withoutCapture(db, () => share(0));
    expect(numbers().at(-1)).toEqual([workspaceId, 7]);
  });
});
