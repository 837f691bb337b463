/*
 * Runs the storage service against a test office with real files on the disk. A shared fixture
 * supplies a task, a document and helpers that add template versions or leave stray files. The
 * tests then compare sizes, lists and deletions with files of known length, so many of the
 * expected numbers are sums of those lengths. The last test opens a database file of its own,
 * because compacting has to show on the disk.
 */
import { existsSync, mkdirSync, readdirSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it, onTestFinished, vi } from 'vitest';
import { createPaths } from '../../base/paths';
import { openDatabase } from '../../database/connection';
import { migrate } from '../../database/migrator';
import { insertRecord } from '../../database/records';
import type { StoredFile } from '../../files/file-store';
import { openTestFiles } from '../test-files';
import { openTestOffice } from '../test-office';
import { StorageService } from './storage-service';

/**
 * The base of the list requests; tests spread it and override single fields, so results come
 * largest first unless they say otherwise.
 */
const everything = { unusedOnly: false, sort: 'size', limit: 50, offset: 0 } as const;
const NOTHING = { count: 0, bytes: 0 };

function openStorage() {
  const office = openTestOffice('2024-03-15T10:00');
  const files = openTestFiles(office);
  const { db, now, tasks, documents, workspaceId } = office;
  const { fileStore, paths } = files;
  // Stores content of the given size and adds its row in the callback, once the id and hash of the
  // file are known. Only template files carry a role.
  const addVersion = (table: 'template_files' | 'report_template_files', templateId: string, size: number) =>
    fileStore.addContent(
      'mẫu.xlsx',
      Buffer.alloc(size),
      ({ id, fileName, sizeBytes, sha256 }: StoredFile) => {
        const role = table === 'template_files' ? 'workbook' : undefined;
        return insertRecord(db, table, { id, templateId, role, fileName, sizeBytes, sha256 }, now());
      },
    );
  return {
    ...office,
    ...files,
    storage: new StorageService({ ...office, ...files }),
    taskId: tasks.create({ workspaceId, title: 'Việc' }).id,
    documentId: documents.create({ workspaceId, title: 'Tờ trình' }).id,
    /** A template of two versions, of which the second is in use. */
    addTemplate: async () => {
      // The template comes first because each version carries its id; which file is in use can be
      // filled in only after the versions exist.
      const template = { workspaceId, name: 'Đơn', sourceKind: 'excel', workbookFileId: '' };
      const templateId = insertRecord(db, 'document_templates', template, now());
      const old = await addVersion('template_files', templateId, 100);
      const current = await addVersion('template_files', templateId, 200);
      db.prepare('UPDATE document_templates SET workbook_file_id = ?').run(current);
      return { templateId, old, current };
    },
    addReportTemplate: async () => {
      const template = { workspaceId, name: 'Báo cáo', config: '{}', fileId: '' };
      const templateId = insertRecord(db, 'report_templates', template, now());
      const id = await addVersion('report_template_files', templateId, 50);
      db.prepare('UPDATE report_templates SET file_id = ?').run(id);
      return id;
    },
    /** A file of the data folder; its size is the length of its name. */
    leave: (folder: string, name: string) => {
      // The returned length equals the size on disk only for ASCII names, where each character is
      // one byte.
      mkdirSync(folder, { recursive: true });
      writeFileSync(join(folder, name), name);
      return name.length;
    },
    stored: () => readdirSync(paths.files),
  };
}

// An empty vault still counts its database as one item, though with no bytes to give back, and
// compacting it is refused rather than done for nothing.
it('finds nothing to give back in a new vault', async () => {
  const { storage, workspaceId } = openStorage();
  const summary = await storage.get();
  expect(summary).toMatchObject({
    filesBytes: 0,
    overheadBytes: 0,
    backups: NOTHING,
    largest: [],
    workspaces: [{ id: workspaceId, ...NOTHING }],
    kinds: { document: NOTHING, task: NOTHING, template: NOTHING, report: NOTHING, removed: NOTHING },
    unused: { orphans: NOTHING, versions: NOTHING, database: { count: 1, bytes: 0 } },
  });
  expect(summary.disk!.freeBytes).toBeGreaterThan(0);
  await expect(storage.compact()).rejects.toThrow('There is nothing to compact');
});

it('tells the sizes also when the disk is full', async () => {
  const { storage, db } = openStorage();
  vi.spyOn(db, 'pragma').mockImplementationOnce(() => {
    throw Object.assign(new Error('database or disk is full'), { code: 'SQLITE_FULL' });
  });
  expect((await storage.get()).kinds.task).toEqual(NOTHING);
});

// Each owner gets a file of a different size, so a byte count in the wrong group shows at once: 10
// for the task, 5 for the document, 100 and 200 for the template, 50 for the report.
it('tells whose files take how much room', async () => {
  const office = openStorage();
  const { storage, attachments, documentFiles, tasks, taskId, documentId, workspaceId, write, paths } =
    office;
  const { addTemplate, addReportTemplate, leave } = office;
  await attachments.add(taskId, write('mười chữ', '0123456789'));
  await documentFiles.add(documentId, write('b.pdf', '12345'));
  await addTemplate();
  await addReportTemplate();
  // Moves the 10 bytes of the attachment from the task's group to the removed one.
  tasks.remove({ id: taskId });
  // Looks like a stored file but has no row, which makes it an orphan. Its name, and so its size,
  // is 36 + 8 = 44.
  const orphan = leave(paths.files, `${'a'.repeat(36)}.qorfile`);

  const { kinds, workspaces, largest, unused, filesBytes, overheadBytes } = await storage.get();
  expect(kinds).toEqual({
    task: NOTHING,
    document: { count: 1, bytes: 5 },
    template: { count: 2, bytes: 300 },
    report: { count: 1, bytes: 50 },
    removed: { count: 1, bytes: 10 },
  });
  // The document and both template versions make 3 files and 5 + 300 = 305 bytes. The report file
  // belongs to no workspace here, and the removed attachment is not counted.
  expect(workspaces).toMatchObject([{ id: workspaceId, count: 3, bytes: 305 }]);
  expect(
    largest.map(({ kind, sizeBytes, ownerTitle, workspaceName }) => [
      kind,
      sizeBytes,
      ownerTitle,
      workspaceName,
    ]),
  ).toEqual([
    ['template', 200, 'Đơn', 'Công ty'],
    ['template', 100, 'Đơn', 'Công ty'],
    ['report', 50, 'Báo cáo', null],
    ['document', 5, 'Tờ trình', 'Công ty'],
  ]);
  // The version of 100 bytes is unused because the template points to the second one.
  expect(unused).toMatchObject({ versions: { count: 1, bytes: 100 }, removed: { count: 1, bytes: 10 } });
  expect(unused.orphans).toEqual({ count: 1, bytes: orphan });
  // 365 is the content of all files with a row: 5 + 300 + 50 + 10. What remains after the orphan
  // is the room that stored files take beyond their content.
  expect(overheadBytes).toBe(filesBytes - 365 - orphan);
  expect(overheadBytes).toBeGreaterThan(0);
});

it('lists, filters and pages files of the vault', async () => {
  const { storage, documentFiles, documentId, write, setClock, addTemplate, addReportTemplate } =
    openStorage();
  await documentFiles.add(documentId, write('Bản ký.pdf', '1'));
  // A day between the two files gives the order by age something to go by. The later file is also
  // the larger, so both orders differ.
  setClock('2024-03-16T10:00');
  await documentFiles.add(documentId, write('nháp.pdf', '123'));
  const names = async (filter: object) =>
    (await storage.files({ ...everything, kind: 'document', ...filter })).items.map(
      ({ fileName }) => fileName,
    );
  expect(await names({})).toEqual(['nháp.pdf', 'Bản ký.pdf']);
  expect(await names({ sort: 'oldest' })).toEqual(['Bản ký.pdf', 'nháp.pdf']);
  // Typed without accents, and with words from both the document's title and the file's name.
  expect(await names({ search: 'to trinh ban ky' })).toEqual(['Bản ký.pdf']);
  // The second page holds one file, but the total and the bytes describe all matches: 2 files with
  // 1 + 3 = 4 bytes.
  expect(await storage.files({ ...everything, kind: 'document', limit: 1, offset: 1 })).toMatchObject({
    items: [{ fileName: 'Bản ký.pdf', kind: 'document', fileKind: 'document', ownerId: documentId }],
    total: 2,
    bytes: 4,
  });

  const { old, current } = await addTemplate();
  const report = await addReportTemplate();
  // Report templates are listed under this kind too, so three files come back, by size: 200, 100
  // and 50.
  const templates = await storage.files({ ...everything, kind: 'template' });
  expect(templates.items.map(({ id, isCurrent }) => [id, isCurrent])).toEqual([
    [current, true],
    [old, false],
    [report, true],
  ]);
  const unused = await storage.files({ ...everything, kind: 'template', unusedOnly: true });
  expect(unused.items.map(({ id }) => id)).toEqual([old]);
});

it('deletes files for good, but none that a template needs', async () => {
  const office = openStorage();
  const { storage, attachments, documentFiles, tasks, documents, taskId, documentId, write, stored } = office;
  const attachment = await attachments.add(taskId, write('a.txt', '12'));
  const file = await documentFiles.add(documentId, write('b.txt', '123'));
  const { old, current } = await office.addTemplate();
  // Two of these must fail: the attachment named as a document's file, and the version that the
  // template uses. The others free 2 + 3 + 100 = 105 bytes.
  const items = [
    { kind: 'task', id: attachment.id },
    { kind: 'document', id: attachment.id },
    { kind: 'document', id: file.id },
    { kind: 'template', id: current },
    { kind: 'template', id: old },
  ] as const;
  expect(await storage.remove({ items: [...items] })).toEqual({ removed: 3, bytes: 105, failed: 2 });
  expect(stored()).toEqual([`${current}.qorfile`]);
  // Deleting a file leaves a trace in the history of its owner, whose newest entry comes first.
  expect(tasks.history({ id: taskId })[0]).toMatchObject({ action: 'attachment_removed' });
  expect(documents.history({ id: documentId })[0]).toMatchObject({ action: 'file_removed' });
});

it('takes the file of a removed task away, so that the task comes back without it', async () => {
  const { storage, attachments, tasks, taskId, write, stored } = openStorage();
  const { id } = await attachments.add(taskId, write('a.txt'));
  tasks.remove({ id: taskId });
  // Once its task is removed, the file goes by the kind `removed`; asking for it as a task's file
  // fails and deletes nothing.
  expect(await storage.remove({ items: [{ kind: 'task', id }] })).toMatchObject({ failed: 1 });
  expect(await storage.remove({ items: [{ kind: 'removed', id }] })).toMatchObject({ removed: 1 });
  tasks.restore({ id: taskId });
  expect(attachments.list({ taskId })).toEqual([]);
  expect(stored()).toEqual([]);
});

// A removed document or task without files still appears, with an empty file name, so that it can
// be restored from the list.
it('offers what was removed without a file, to be brought back and not to be deleted', async () => {
  const { storage, documents, tasks, taskId, documentId, workspaceId } = openStorage();
  const stage = tasks.create({ workspaceId, title: 'Bước', parentId: taskId }).id;
  expect((await storage.get()).hasFilelessRemoved).toBe(false);
  documents.remove({ id: documentId });
  tasks.remove({ id: stage });
  const removed = async () => (await storage.files({ ...everything, kind: 'removed' })).items;
  expect(await removed()).toEqual(
    expect.arrayContaining([
      expect.objectContaining({
        fileKind: 'document',
        ownerId: documentId,
        ownerTitle: 'Tờ trình',
        fileName: '',
      }),
      expect.objectContaining({ fileKind: 'task', ownerId: stage }),
    ]),
  );
  expect((await storage.get()).hasFilelessRemoved).toBe(true);
  // Without a file the entry goes by the id of its owner, and there is nothing to delete for it.
  const items = [{ kind: 'removed', id: documentId } as const];
  expect(await storage.remove({ items })).toMatchObject({ removed: 0, failed: 1 });
  documents.restore({ id: documentId });
  tasks.remove({ id: taskId });
  // The stage was removed earlier, yet once its task is removed as well only the task is offered.
  expect((await removed()).map(({ id }) => id)).toEqual([taskId]);
});

it('offers to bring back only what can come back', async () => {
  const { storage, workspaces, attachments, tasks, taskId, workspaceId, write } = openStorage();
  const stage = tasks.create({ workspaceId, title: 'Bước', parentId: taskId }).id;
  await attachments.add(taskId, write('a.txt', '1'));
  // Two bytes against one put the stage's file first in the lists below.
  await attachments.add(stage, write('b.txt', '12'));
  const offered = async () =>
    (await storage.files({ ...everything, kind: 'removed' })).items.map(
      (item) => 'canRestoreOwner' in item && item.canRestoreOwner,
    );
  tasks.remove({ id: taskId });
  // The stage cannot return while its task is removed, but the task can. With the workspace gone
  // neither can.
  expect(await offered()).toEqual([false, true]);
  workspaces.remove({ id: workspaceId });
  expect(await offered()).toEqual([false, false]);
});

it('lists and deletes what lies outside the database, without telling where', async () => {
  const { storage, paths, leave } = openStorage();
  leave(paths.updateSnapshots, 'pre-migration-v20-1000.db');
  leave(paths.updateSnapshots, 'pre-migration-v21-2000.db');
  leave(paths.manualBackups, 'qor-2024.qorbackup');
  leave(join(paths.root, 'vault.previous-3000', 'files'), 'x');
  // Has no number after the dash, so it must not pass for a vault that was set aside.
  leave(paths.root, 'vault.previous-note');
  // 36 characters of the kind that ids of stored files have; `note.txt` below does not fit the
  // pattern and must be left alone.
  const orphan = `${'0'.repeat(35)}a`;
  leave(paths.files, `${orphan}.qorfile`);
  leave(paths.files, 'note.txt');

  // Newest is meant per kind, which is why both the second update copy and the manual one carry
  // it.
  const backups = await storage.files({ ...everything, kind: 'backup', sort: 'oldest' });
  expect(backups.items).toMatchObject([
    { fileKind: 'update', createdAt: 1000, isNewest: false },
    { fileKind: 'update', createdAt: 2000, isNewest: true },
    { fileKind: 'manual', isNewest: true },
  ]);
  // The path stays in the main process; entries are told apart by an opaque id.
  expect(JSON.stringify(backups)).not.toContain(paths.root);
  const unused = await storage.files({ ...everything, kind: 'backup', unusedOnly: true });
  // Only the older update copy is unused. A manual backup does not count as unused, whatever its
  // age.
  expect(unused.items.map(({ createdAt }) => createdAt)).toEqual([1000]);
  const earlier = await storage.files({ ...everything, kind: 'earlier' });
  // The time comes from the folder's name, and the size from the one file of one byte in its inner
  // folder.
  expect(earlier.items).toMatchObject([{ fileKind: 'previous', createdAt: 3000, sizeBytes: 1 }]);
  const orphans = await storage.files({ ...everything, kind: 'orphan' });
  expect(orphans.items).toMatchObject([{ id: orphan, fileKind: 'orphan', sizeBytes: 44 }]);

  // The second id matches no listed backup, so it counts as failed and touches nothing on the
  // disk.
  const items = [
    { kind: 'backup', id: unused.items[0]!.id },
    { kind: 'backup', id: '../vault' },
    { kind: 'earlier', id: earlier.items[0]!.id },
    { kind: 'orphan', id: orphan },
  ] as const;
  // 25 is the length of the older snapshot's name, 1 the file in the earlier vault and 44 the
  // orphan.
  expect(await storage.remove({ items: [...items] })).toEqual({ removed: 3, bytes: 25 + 1 + 44, failed: 1 });
  expect(readdirSync(paths.updateSnapshots)).toEqual(['pre-migration-v21-2000.db']);
  expect(existsSync(join(paths.root, 'vault.previous-3000'))).toBe(false);
  expect(readdirSync(paths.files)).toEqual(['note.txt']);
});

it('gives the room of deleted rows back to the disk, and its own when there is too little for it', async () => {
  const { folder } = openTestFiles(openTestOffice('2024-03-15T10:00'));
  const paths = createPaths(folder('vault'));
  mkdirSync(paths.vault, { recursive: true });
  const db = openDatabase(paths.database, Buffer.alloc(32, 1));
  onTestFinished(() => void db.close());
  migrate(db);
  const office = openTestOffice('2024-03-15T10:00', db);
  // `paths` goes last to replace the ones of the test files, so that the service measures the
  // database opened above.
  const storage = new StorageService({ ...office, ...openTestFiles(office), paths });
  // A long note that is then deleted leaves over a million bytes of free pages in the file.
  office.documents.create({ workspaceId: office.workspaceId, title: 'Dài', notes: 'x'.repeat(1_000_000) });
  db.exec('DELETE FROM document_history; DELETE FROM documents');

  // Acts out a disk that fills up midway: the first `exec` writes 100,000 bytes and then fails. It
  // writes through `prepare`, which is not mocked.
  vi.spyOn(db, 'exec').mockImplementationOnce(() => {
    db.prepare('CREATE TABLE filler AS SELECT zeroblob(100000)').run();
    throw Object.assign(new Error('database or disk is full'), { code: 'SQLITE_FULL' });
  });
  await expect(storage.compact()).rejects.toThrow('database or disk is full');
  // The failed attempt must hand back the room that its own write-ahead log took, so the log has
  // to be empty.
  expect(statSync(`${paths.database}-wal`).size).toBe(0);

  const { database } = await storage.get();
  // The failure must not spoil a later attempt: compacting is still offered, and the next call
  // does it.
  expect(database.canCompact).toBe(true);
  const { bytes } = await storage.compact();
  expect(bytes).toBeGreaterThan(1_000_000);
  // The file has shrunk by exactly the number of bytes reported, and nothing is left to compact.
  expect((await storage.get()).database).toMatchObject({
    canCompact: false,
    fileBytes: database.fileBytes - bytes,
  });
});
