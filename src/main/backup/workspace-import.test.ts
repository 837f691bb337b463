/*
 * Runs the import of a staged workspace against real files and a test database, both when it
 * succeeds and when it breaks off. stageWorkspace writes a database and encrypted files under one
 * vault key, and run imports them into a store with another key. The tests then look at three
 * places: the rows in db, the files folder and the staging folder, which is expected to be gone
 * after success and failure alike. Failures are brought about by a store that stops writing or by
 * a trigger that refuses rows.
 */
import { randomUUID } from 'node:crypto';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { Mutex } from '../base/mutex';
import { createPaths } from '../base/paths';
import { type Database, openDatabase } from '../database/connection';
import { migrate } from '../database/migrator';
import { insertRecord, softDelete } from '../database/records';
import { openTestDatabase } from '../database/test-database';
import { FileStore } from '../files/file-store';
import { listOrphans } from '../modules/storage/loose-files';
import { databaseKeyOf, fileKeyOf } from '../security/vault-keys';
import { importWorkspace, type WorkspaceImportOptions } from './workspace-import';

type ImportStore = WorkspaceImportOptions['fileStore'];

/**
 * Differs from the key of the receiving store below, so a file merely copied over could not be
 * read there.
 */
const VAULT_KEY = Buffer.alloc(32, 7);
const manifest = { vaultKey: VAULT_KEY.toString('base64') };

const STARTS = [1_000, 2_000, 3_000];
/**
 * The end follows from the start, 1000 giving 1500, because a session is recognised by both times.
 * Equal starts therefore mean the same session.
 */
const focus = (startedAt: number) => ({
  plannedMs: 500,
  focusedMs: 500,
  startedAt,
  endedAt: startedAt + 500,
  outcome: 'completed',
});

let folder: string;
let staging: string;
let files: string;
let db: Database;
let fileStore: FileStore;

/** A workspace with one attachment per name, each file holding its own name. */
async function stageWorkspace(fileNames: string[]): Promise<void> {
  const staged = openDatabase(join(staging, 'qor.db'), databaseKeyOf(VAULT_KEY));
  migrate(staged);
  const look = { color: 'blue', sortOrder: 1 };
  const workspaceId = insertRecord(staged, 'workspaces', { name: 'Dự án', kind: 'project', ...look }, 1);
  const status = { workspaceId, name: 'S', category: 'todo', ...look };
  const statusId = insertRecord(staged, 'task_statuses', status, 1);
  const task = { workspaceId, statusId, title: 'T', searchText: 't', sortOrder: 1 };
  const taskId = insertRecord(staged, 'tasks', task, 1);
  for (const startedAt of STARTS)
    insertRecord(staged, 'focus_sessions', { ...focus(startedAt), workspaceId, taskId }, 1);
  const filesDir = join(staging, 'files');
  const store = new FileStore({ filesDir, fileKey: fileKeyOf(VAULT_KEY), fileLock: new Mutex() });
  for (const fileName of fileNames) {
    // Names the stored file and is the id of its row too, which is the only link between them.
    const id = randomUUID();
    await store.put(id, [Buffer.from(fileName)]);
    // Size and hash do not describe the content. The first test still counts just one damaged
    // file, so a differing hash alone is not counted as damage.
    insertRecord(staged, 'attachments', { id, taskId, fileName, sizeBytes: 1, sha256: 'x' }, 1);
  }
  // Closed before the import opens the same file.
  staged.close();
}

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'qor-import-'));
  staging = join(folder, 'staging');
  files = join(folder, 'files');
  mkdirSync(join(staging, 'files'), { recursive: true });
  mkdirSync(files);
  db = openTestDatabase();
  fileStore = new FileStore({ filesDir: files, fileKey: Buffer.alloc(32, 9), fileLock: new Mutex() });
});
afterEach(() => rmSync(folder, { recursive: true }));

const attachments = () =>
  db.prepare<{ id: string; name: string }>('SELECT id, file_name AS name FROM attachments').all();

/**
 * Takes another store so that a test can make writing fail at a chosen moment.
 */
const run = (store: ImportStore = fileStore) =>
  importWorkspace({ db, now: () => 5, fileStore: store }, { directory: staging, manifest });

describe('adding a staged workspace', () => {
  it('stores its files under this vault, and counts one that is damaged', async () => {
    await stageWorkspace(['a.pdf', 'b.pdf', 'c.pdf']);
    // The names are random ids, so it is left to chance which of the three files is hit. The
    // checks below therefore never name it.
    const [damaged] = readdirSync(join(staging, 'files'));
    const damagedPath = join(staging, 'files', damaged!);
    const bytes = readFileSync(damagedPath);
    // Flips one bit and keeps the length, so only decryption can notice the change.
    bytes[bytes.length - 1]! ^= 1;
    writeFileSync(damagedPath, bytes);

    const { workspaceId, damagedFiles } = await run();
    expect(damagedFiles).toBe(1);
    expect(db.prepare('SELECT id, name FROM workspaces').all()).toEqual([
      { id: workspaceId, name: 'Dự án (khôi phục)' },
    ]);
    // The row of the damaged file is added as well: three rows, but two files.
    expect(attachments()).toHaveLength(3);
    expect(readdirSync(files)).toHaveLength(2);
    // The ids are new, so reading each file and comparing it with the name in its row proves that
    // both were renamed alike.
    for (const { id, name } of attachments()) {
      if (await fileStore.has(id)) expect((await fileStore.read(id)).toString()).toBe(name);
    }
    expect(existsSync(staging)).toBe(false);
  });

  it('counts each focus session once, whether its first workspace is still there or was removed', async () => {
    await stageWorkspace([]);
    const look = { name: 'Dự án', kind: 'project', color: 'blue', sortOrder: 1 };
    const living = insertRecord(db, 'workspaces', look, 1);
    const removed = insertRecord(db, 'workspaces', look, 1);
    // Of the three staged sessions, the one at 1000 is known in a living workspace, the one at
    // 2000 in a removed one, and the one at 3000 is unknown.
    insertRecord(db, 'focus_sessions', { ...focus(1_000), workspaceId: living }, 1);
    insertRecord(db, 'focus_sessions', { ...focus(2_000), workspaceId: removed }, 1);
    softDelete(db, 'workspaces', removed, 2);

    const { workspaceId } = await run();
    // Neither workspace made here has a task, so the only one is the imported task.
    const taskId = db.prepare<string>('SELECT id FROM tasks').pluck().get();
    const sessions = db.prepare(
      'SELECT workspace_id AS w, task_id AS t FROM focus_sessions ORDER BY started_at',
    );
    // Three sessions and not five. The first stays where it was without a task, the second moves
    // to the new workspace and takes on its task, and the third is added.
    expect(sessions.all()).toEqual([
      { w: living, t: null },
      { w: workspaceId, t: taskId },
      { w: workspaceId, t: taskId },
    ]);
  });

  it('leaves nothing behind when the disk is full', async () => {
    await stageWorkspace(['a.pdf', 'b.pdf']);
    let isFull = false;
    const fullDisk: ImportStore = {
      arriving: fileStore.arriving,
      put: async (id, plain) => {
        if (isFull) throw Object.assign(new Error('no space'), { code: 'ENOSPC', syscall: 'write' });
        await fileStore.put(id, plain);
        // Set after a write has succeeded, so the first file is already in the folder when the
        // second fails and has to be removed again.
        isFull = true;
      },
      discard: (ids) => fileStore.discard(ids),
    };
    await expect(run(fullDisk)).rejects.toMatchObject({ code: 'ENOSPC' });
    expect(readdirSync(files)).toEqual([]);
    expect(db.prepare('SELECT * FROM workspaces').all()).toEqual([]);
    expect(existsSync(staging)).toBe(false);
  });

  it('takes the files back when the rows do not fit', async () => {
    await stageWorkspace(['a.pdf']);
    // Lets the files be stored and then fails the transaction at the first attachment, which also
    // undoes the workspace row inserted before it.
    db.exec(`CREATE TRIGGER refuse BEFORE INSERT ON attachments BEGIN SELECT raise(ABORT, 'refused'); END`);
    await expect(run()).rejects.toThrow('refused');
    expect(readdirSync(files)).toEqual([]);
    expect(db.prepare('SELECT * FROM workspaces').all()).toEqual([]);
    expect(existsSync(staging)).toBe(false);
  });

  it('has no file that counts as unused before its row is there, unless it fails', async () => {
    const orphans = () =>
      listOrphans({ db, paths: { ...createPaths(folder), files }, fileStore, fileLock: new Mutex() });
    // Fetched before the spy takes its place. Calling fileStore.put inside the mock would call the
    // mock again without end.
    const { put } = fileStore;
    const unused: unknown[] = [];
    vi.spyOn(fileStore, 'put').mockImplementation(async (...file) => {
      await put.apply(fileStore, file);
      // Looks right after each write, when the file is on disk and its row is not yet in the
      // database.
      unused.push(...(await orphans()));
    });
    await stageWorkspace(['a.pdf', 'b.pdf']);
    await run();
    expect([readdirSync(files).length, unused]).toEqual([2, []]);

    // The first run removed the staging folder, so it has to be made again.
    mkdirSync(join(staging, 'files'), { recursive: true });
    await stageWorkspace(['c.pdf']);
    db.exec(`CREATE TRIGGER refuse BEFORE INSERT ON attachments BEGIN SELECT raise(ABORT, 'refused'); END`);
    // The file can now be neither given a row nor removed. The caller must still get the first
    // error, not the one from cleaning up.
    vi.spyOn(fileStore, 'discard').mockRejectedValue(new Error('in use'));
    await expect(run()).rejects.toThrow('refused');
    // The file left over is listed as unused once the import has failed. The two files of the
    // first run have their rows and are not.
    expect(await orphans()).toHaveLength(1);
  });
});
