/*
 * Checks how backup files are named, sorted into their folders and pruned, on real files below a
 * temporary root. The files hold no real backup, since their kind is told by the name alone.
 */
import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { type AppPaths, createPaths } from '../base/paths';
import { BackupFolders, backupFileName } from './backup-folders';

let paths: AppPaths;
let folders: BackupFolders;
beforeEach(() => {
  paths = createPaths(mkdtempSync(join(tmpdir(), 'qor-folders-')));
  folders = new BackupFolders(paths);
});
afterEach(() => rmSync(paths.root, { recursive: true }));

function put(...files: string[]): void {
  for (const file of files) {
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, file);
  }
}

it('names backups by the local time, so that their names sort by it', () => {
  // Both the date and the expected name are in local time, so this holds in any time zone; month 0
  // is January.
  expect(backupFileName(new Date(2026, 0, 5, 7, 8, 9).getTime())).toBe('qor-2026-01-05-070809.qorbackup');
});

it('brings the files of earlier versions home and clears unfinished ones away', async () => {
  put(
    join(paths.backups, 'qor-auto-1.qorbackup'),
    join(paths.backups, 'qor-1.qorbackup'),
    join(paths.backups, 'qor-2.qorbackup'),
    join(paths.backups, 'pre-migration-v3-100.db'),
    join(paths.backups, 'notes.txt'),
    join(paths.manualBackups, 'qor-2.qorbackup'),
    join(paths.manualBackups, 'qor-3.qorbackup.tmp'),
    join(paths.automaticBackups, 'qor-auto-2.qorbackup.tmp'),
  );
  await folders.tidy();
  // notes.txt has no kind and stays. qor-2.qorbackup stays as well, because the manual folder
  // already holds that name and a move would replace the other file.
  expect(readdirSync(paths.backups).sort()).toEqual([
    'automatic',
    'before-update',
    'manual',
    'notes.txt',
    'qor-2.qorbackup',
  ]);
  expect(readdirSync(paths.automaticBackups)).toEqual(['qor-auto-1.qorbackup']);
  expect(readdirSync(paths.manualBackups).sort()).toEqual(['qor-1.qorbackup', 'qor-2.qorbackup']);

  const entries = await folders.entries();
  expect(entries.map(({ kind, fileName }) => `${kind} ${fileName}`).sort()).toEqual([
    'automatic qor-auto-1.qorbackup',
    'manual qor-1.qorbackup',
    'manual qor-2.qorbackup',
    'manual qor-2.qorbackup',
    'update pre-migration-v3-100.db',
  ]);
  // Two of the five share a file name; their ids differ because they derive from the path below
  // the backups folder.
  expect(new Set(entries.map(({ id }) => id)).size).toBe(5);
});

it('keeps the two newest copies from before a migration, by the times in their names', async () => {
  // Written in the order 300, 100, 200, so that file times would keep 100 and 200 instead.
  put(...[300, 100, 200].map((time) => join(paths.updateSnapshots, `pre-migration-v3-${time}.db`)));
  await folders.pruneSnapshots();
  expect(readdirSync(paths.updateSnapshots).sort()).toEqual([
    'pre-migration-v3-200.db',
    'pre-migration-v3-300.db',
  ]);
});
