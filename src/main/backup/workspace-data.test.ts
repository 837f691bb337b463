/*
 * Checks how one workspace is cut out of a database and how its rows are added to another. Each
 * test starts from a source with one filled workspace, called kept, whose rows cover the different
 * ways of belonging: a workspace_id, a parent row, a group id and an id inside JSON text. The
 * tests then add foreign rows to the source or carry the kept rows through readWorkspace,
 * planWorkspace and insertWorkspace into a second database. Results are mostly compared as row
 * counts per table, so a row too many or too few shows up.
 */
import { ErrorCode } from '@qor/core/errors';
import { beforeEach, describe, expect, it } from 'vitest';
import { AppStateStore } from '../database/app-state-store';
import { checkIntegrity, type Database } from '../database/connection';
import { insertRecord, type RecordTable } from '../database/records';
import { openTestDatabase } from '../database/test-database';
import { insertWorkspace, keepWorkspace, planWorkspace, readWorkspace, tablesOf } from './workspace-data';

const NOW = 1_800_000_000_000;
/**
 * Has the form of an id but belongs to no row, so renewing ids must leave it as it is.
 */
const FOREIGN_ID = '11111111-2222-4333-8444-555555555555';

type Values = Parameters<typeof insertRecord>[2];

/** A workspace with rows that hang from it directly, through parents and only through texts. */
function fillWorkspace(db: Database, values: Values) {
  const add = (table: RecordTable, row: Values) => insertRecord(db, table, row, NOW);
  const workspaceId = add('workspaces', {
    name: 'Công ty',
    kind: 'company',
    color: 'blue',
    sortOrder: 3,
    ...values,
  });
  const named = { workspaceId, name: 'N', nameKey: 'n', color: 'blue', sortOrder: 1 };
  const statusId = add('task_statuses', {
    workspaceId,
    name: 'S',
    category: 'todo',
    color: 'blue',
    sortOrder: 1,
  });
  const task = { workspaceId, statusId, title: 'T', searchText: 't', sortOrder: 1 };
  const taskId = add('tasks', task);
  // A subtask can be stored before its task.
  const laterId = add('tasks', { ...task, seriesId: taskId, deletedAt: 5 });
  // Turns the order round: the row stored first now refers to the one stored second. Inserting
  // them in that order works only while foreign keys are deferred.
  db.prepare('UPDATE tasks SET parent_id = ? WHERE id = ?').run(laterId, taskId);
  add('reminders', { taskId, remindAt: 1 });
  add('attachments', { taskId, fileName: 'a.pdf', sizeBytes: 1, sha256: 'a' });
  add('focus_sessions', {
    workspaceId,
    taskId,
    plannedMs: 1,
    focusedMs: 1,
    startedAt: 1,
    endedAt: 2,
    outcome: 'stopped',
  });
  const listId = add('choice_lists', { workspaceId, name: 'L', nameKey: 'l', sortOrder: 1 });
  // The list id stands only inside the JSON of the template below, where no foreign key leads to
  // it.
  const typeId = add('document_types', named);
  const templateId = add('document_templates', {
    workspaceId,
    typeId,
    name: 'M',
    sourceKind: 'excel',
    workbookFileId: 'f',
    fields: JSON.stringify([{ choices: listId }, { choices: FOREIGN_ID }]),
  });
  const reportId = add('report_templates', { workspaceId, name: 'R', config: '{}' });
  add('report_template_files', { templateId: reportId, fileName: 'r', sizeBytes: 1, sha256: 'r' });
  const documentId = add('documents', {
    workspaceId,
    typeId,
    taskId,
    status: 'draft',
    title: 'D',
    documentDate: '2027-01-15',
    searchText: 'd',
  });
  return { workspaceId, templateId, documentId, listId, taskId };
}

const generate = (db: Database, documentId: string, templateId: string) =>
  db
    .prepare(
      `INSERT INTO generated_documents (document_id, template_id, template_version, field_values, created_at)
       VALUES (?, ?, 1, '{}', 1)`,
    )
    .run(documentId, templateId);

/**
 * Empty tables are left out, so an untouched database gives {}. The tables of the device, such as
 * sync_rows, are counted as well.
 */
const counts = (db: Database) =>
  Object.fromEntries(
    tablesOf(db)
      .map((table) => [table, db.prepare<number>(`SELECT count(*) FROM ${table}`).pluck().get()!] as const)
      .filter(([, count]) => count > 0),
  );

let source: Database;
let kept: ReturnType<typeof fillWorkspace>;
beforeEach(() => {
  source = openTestDatabase();
  // Each value is one that insertWorkspace or planWorkspace has to change. The name has 67 + 6 × 2
  // = 79 UTF-16 units, so a cut at 68 would fall in the middle of the first emoji.
  kept = fillWorkspace(source, { kind: 'personal', isArchived: true, name: 'x'.repeat(67) + '😀'.repeat(6) });
});

describe('cutting one workspace out', () => {
  it('leaves what belongs to it and nothing of the others or of the device', () => {
    generate(source, kept.documentId, kept.templateId);
    // Taken while the source holds nothing but the kept workspace, so this is what must be left in
    // the end.
    const expected = counts(source);
    const other = fillWorkspace(source, {});
    // Uses the kept template, but its document belongs to another workspace. The row has to go
    // because one of its two parents goes.
    generate(source, other.documentId, kept.templateId);
    const elsewhere = fillWorkspace(source, {});
    const { workspaceId } = kept;
    const document = {
      workspaceId,
      status: 'draft',
      title: 'D',
      documentDate: '2027-01-15',
      searchText: 'd',
    };
    // The reverse case: the document is kept and the template is not. The generated row goes,
    // while the document stays and makes the count 2.
    generate(source, insertRecord(source, 'documents', document, NOW), elsewhere.templateId);
    const session = { plannedMs: 1, focusedMs: 1, startedAt: 1, endedAt: 2, outcome: 'stopped' };
    // Has no workspace at all. The deletion compares with IS NOT, which also takes NULL; with <>
    // this row would stay.
    insertRecord(source, 'focus_sessions', session, NOW);
    new AppStateStore(source).set('profile', {});
    source.exec(`INSERT INTO sync_peers (device_id) VALUES ('paired')`);

    keepWorkspace(source, workspaceId);
    // The change log is emptied along with the other device tables, so its count is not expected
    // back.
    const { sync_rows: _, ...rows } = expected;
    expect(counts(source)).toEqual({ ...rows, documents: 2 });
    expect(checkIntegrity(source)).toBe(true);
  });
});

describe('adding a workspace', () => {
  it('puts a copy under new ids after all others, with every reference inside it renewed', () => {
    generate(source, kept.documentId, kept.templateId);
    const target = openTestDatabase();
    // Deleted, yet its sort order of 7 still counts: the copy is expected at 8.
    const own = fillWorkspace(target, { kind: 'personal', sortOrder: 7, deletedAt: 1 });
    fillWorkspace(target, { kind: 'personal', sortOrder: 1 });

    const rows = readWorkspace(source);
    // Two plans of the same rows draw different ids, so one backup can be added twice without a
    // clash.
    const plans = [planWorkspace(rows), planWorkspace(rows)];
    for (const plan of plans) insertWorkspace(target, plan, NOW + 1);

    expect(checkIntegrity(target)).toBe(true);
    expect(new Set([own.workspaceId, kept.workspaceId, ...plans.map((plan) => plan.workspaceId)]).size).toBe(
      4,
    );
    const { workspaceId, ids } = plans[0]!;
    // The name keeps 67 letters, as half an emoji is not kept. The creation time is copied from
    // the source, and only the update time is that of the insertion.
    expect(target.prepare('SELECT * FROM workspaces WHERE id = ?').get(workspaceId)).toMatchObject({
      name: `${'x'.repeat(67)} (khôi phục)`,
      kind: 'custom',
      is_archived: 0,
      sort_order: 8,
      updated_at: NOW + 1,
      created_at: NOW,
    });
    // SQLite sorts NULL first, so the live task comes before the deleted one.
    expect(
      target
        .prepare('SELECT id, series_id, deleted_at FROM tasks WHERE workspace_id = ? ORDER BY deleted_at')
        .all(workspaceId),
    ).toEqual([
      { id: ids.get(kept.taskId), series_id: null, deleted_at: null },
      { id: expect.any(String), series_id: ids.get(kept.taskId), deleted_at: 5 },
    ]);
    const fields = target
      .prepare<string>('SELECT fields FROM document_templates WHERE workspace_id = ?')
      .pluck()
      .get(workspaceId);
    // The id of the list is replaced inside the text; the unknown one falls back to itself.
    expect(JSON.parse(fields!)).toEqual([{ choices: ids.get(kept.listId) }, { choices: FOREIGN_ID }]);
  });

  it('records every row as a change of the new workspace, which is how sharing tells them apart', () => {
    const target = openTestDatabase();
    const { workspaceId, tables } = planWorkspace(readWorkspace(source));
    // The map of ids can be empty because insertWorkspace reads only the tables and the workspace
    // id.
    insertWorkspace(target, { ids: new Map(), tables, workspaceId }, NOW);
    const { sync_rows: recorded, ...rows } = counts(target);
    // One entry for each row: the UPDATE that renames the workspace at the end adds no second one.
    expect(recorded).toBe(Object.values(rows).reduce((sum, count) => sum + count));
    expect(target.prepare('SELECT DISTINCT workspace_id FROM sync_rows').pluck().all()).toEqual([
      workspaceId,
    ]);
  });

  it('adds nothing when a row has no parent', () => {
    const target = openTestDatabase();
    const plan = planWorkspace(readWorkspace(source));
    // Leaves the tasks pointing at a status that is never inserted. With deferred keys this comes
    // out at the commit, and the whole transaction is undone.
    plan.tables.find(({ table }) => table === 'task_statuses')!.rows.length = 0;
    expect(() => insertWorkspace(target, plan, NOW)).toThrow('FOREIGN KEY');
    expect(counts(target)).toEqual({});
  });

  it('accepts only the data of one workspace', () => {
    fillWorkspace(source, {});
    const refused = expect.objectContaining({ code: ErrorCode.BACKUP_INVALID });
    // Two workspaces are refused here and none at all below, since exactly one is required.
    expect(() => readWorkspace(source)).toThrow(refused);
    expect(() => readWorkspace(openTestDatabase())).toThrow(refused);
  });
});
