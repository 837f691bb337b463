/*
 * Builds a real data folder on disk, with an unlocked vault, a migrated database, a file store and
 * a backup service on top of them. The steps depend on each other: the keys can be had once the
 * vault is unlocked, and the store and the service share one file lock. Tests steer the service
 * through the returned clock and settings, read what it reported from progress and errors, and
 * call close at the end.
 */
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DEFAULT_SETTINGS, type Settings } from '@qor/core/settings';
import { Mutex } from '../base/mutex';
import { createPaths } from '../base/paths';
import { openDatabase } from '../database/connection';
import { migrate } from '../database/migrator';
import { insertRecord } from '../database/records';
import { FileStore } from '../files/file-store';
import { QUICK_SCRYPT, testVault } from '../security/test-vault';
import { BackupService } from './backup-service';

/** A data folder with an open vault, as the program has it while it runs, for the tests of backups. */
export async function openDataFolder(root = mkdtempSync(join(tmpdir(), 'qor-backup-'))) {
  const paths = createPaths(root);
  mkdirSync(paths.vault, { recursive: true });
  const vault = testVault(paths.keystore);
  // Opening the same root a second time finds the keystore of the first and only unlocks it.
  if (!vault.isInitialized) await vault.create();
  await vault.unlock();
  const db = openDatabase(paths.database, vault.databaseKey());
  migrate(db);
  const fileLock = new Mutex();
  const fileStore = new FileStore({ filesDir: paths.files, fileKey: vault.fileKey(), fileLock });
  await fileStore.initialize();

  // Read anew on each call, so a test moves time by assigning clock.now.
  const clock = { now: Date.UTC(2026, 0, 15) };
  const settings: Settings = { ...DEFAULT_SETTINGS };
  const progress: number[] = [];
  const errors: unknown[] = [];
  const backups = new BackupService({
    db,
    vault,
    paths,
    settings: { get: () => settings },
    fileLock,
    now: () => clock.now,
    appVersion: '0.1.0',
    scryptParams: QUICK_SCRYPT,
    onProgress: ({ percent }) => progress.push(percent),
    onError: (error) => errors.push(error),
  });

  /** A workspace with one task that has one file. */
  async function addWorkspace(name: string, fileContent: string) {
    const look = { color: 'blue', sortOrder: 1 };
    const workspaceId = insertRecord(db, 'workspaces', { name, kind: 'project', ...look }, clock.now);
    const status = { workspaceId, name: 'Mới', category: 'todo', ...look };
    const statusId = insertRecord(db, 'task_statuses', status, clock.now);
    const task = { workspaceId, statusId, title: name, searchText: name, sortOrder: 1 };
    const taskId = insertRecord(db, 'tasks', task, clock.now);
    // A subtask of the first, so the table holds two rows where a count of top-level tasks gives
    // one.
    insertRecord(db, 'tasks', { ...task, parentId: taskId }, clock.now);
    const fileId = await fileStore.addContent('a.txt', Buffer.from(fileContent), (file) =>
      insertRecord(db, 'attachments', { ...file, taskId }, clock.now),
    );
    return { workspaceId, fileId };
  }

  // The service goes before the database it uses, and the database is closed before its file is
  // deleted. The root is removed even if the caller passed it in.
  function close(): void {
    backups.dispose();
    db.close();
    rmSync(root, { recursive: true });
  }

  return { paths, vault, db, fileStore, clock, settings, progress, errors, backups, addWorkspace, close };
}

export type DataFolder = Awaited<ReturnType<typeof openDataFolder>>;
