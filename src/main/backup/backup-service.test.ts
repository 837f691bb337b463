/*
 * Runs backups from end to end on a real data folder with a database, stored files and a vault.
 * What the backup service writes is checked by selecting and verifying it with the restore
 * service, and for one workspace also by opening the staged database and files directly. The
 * schedule is driven by moving the clock of the data folder by hand and calling runScheduled, so
 * no test waits for time to pass.
 */
import { existsSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { HOUR_MS } from '@qor/core/dates';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { Mutex } from '../base/mutex';
import { openDatabase } from '../database/connection';
import { FileStore } from '../files/file-store';
import { storedFileName } from '../files/stored-files';
import { formatRecoveryKey } from '../security/recovery-key';
import { databaseKeyOf, fileKeyOf } from '../security/vault-keys';
import { RestoreService } from './restore-service';
import { type DataFolder, openDataFolder } from './test-data-folder';

let data: DataFolder;
let destination: string;
let restore: RestoreService;
beforeEach(async () => {
  data = await openDataFolder();
  destination = join(data.paths.root, 'export.qorbackup');
  restore = new RestoreService({ paths: data.paths });
});
afterEach(() => data.close());

/**
 * A function, because the data folder and its vault are new for each test.
 */
const recoveryKey = () => formatRecoveryKey(data.vault.exportSecrets().recoveryKey);
const storedPath = (id: string) => join(data.paths.files, storedFileName(id));

describe('a backup of the whole vault', () => {
  it('holds everything, and says which files are missing or damaged', async () => {
    const [kept, missing, damaged] = [
      await data.addWorkspace('A', 'a'),
      await data.addWorkspace('B', 'b'),
      await data.addWorkspace('C', 'c'),
    ];
    // Two kinds of loss: a file that is gone is left out and listed as missing, while one with
    // wrong content is still copied and counted. Hence 2 files and 1 missing below.
    rmSync(storedPath(missing.fileId));
    writeFileSync(storedPath(damaged.fileId), 'no longer what it was');

    const result = await data.backups.writeTo(destination);
    expect(result).toEqual({
      sizeBytes: readFileSync(destination).length,
      fileCount: 2,
      missingFiles: 1,
    });
    expect([data.progress[0], data.progress.at(-1)]).toEqual([0, 100]);
    // Equal to its own sorted copy without duplicates, so the progress only rises and no value is
    // told twice.
    expect(data.progress).toEqual([...new Set(data.progress)].sort((a, b) => a - b));

    await restore.select(destination);
    // The 2 damaged attachments are the missing file and the overwritten one; the restore finds
    // both.
    expect(await restore.verify({ recoveryKey: recoveryKey() })).toEqual({
      createdAt: data.clock.now,
      workspaceName: null,
      workspaces: 3,
      tasks: 3,
      documents: 0,
      attachments: 3,
      damagedAttachments: 2,
    });
    const { directory, manifest } = restore.takeStaged();
    expect(manifest).toMatchObject({ vaultId: await data.vault.vaultId(), missingFiles: [missing.fileId] });
    expect(readFileSync(join(directory, 'files', storedFileName(kept.fileId)))).toEqual(
      readFileSync(storedPath(kept.fileId)),
    );
    // The one thing left is the staged folder, so writing the backup and verifying it left no
    // other work files here.
    expect(readdirSync(data.paths.temp)).toHaveLength(1);
  });

  it('can be restored although another computer sent a row with a strange file id', async () => {
    const { fileId } = await data.addWorkspace('A', 'a');
    // Neither id has the form that an entry name for a stored file requires; the first would even
    // lead out of the folder if it were used as a path.
    for (const id of ['../keystore', 'f1']) {
      data.db.prepare('UPDATE attachments SET id = ?').run(id);
      // The real bytes lie under f1.qorfile, so it is not for want of content that the file counts
      // as missing.
      writeFileSync(join(data.paths.files, 'f1.qorfile'), readFileSync(storedPath(fileId)));
      expect(await data.backups.writeTo(destination)).toMatchObject({ fileCount: 0, missingFiles: 1 });
      await restore.select(destination);
      expect(await restore.verify({ recoveryKey: recoveryKey() })).toMatchObject({ damagedAttachments: 1 });
    }
  });

  it.skipIf(process.platform !== 'linux')(
    'leaves the previous one in place when the disk is full',
    async () => {
      writeFileSync(destination, 'the previous one');
      // Each write to /dev/full fails with ENOSPC, and the link leads the unfinished file there.
      // The device exists on Linux, hence the condition above.
      symlinkSync('/dev/full', `${destination}.tmp`);
      await expect(data.backups.writeTo(destination)).rejects.toMatchObject({ code: 'ENOSPC' });
      expect(readFileSync(destination, 'utf8')).toBe('the previous one');
      // The failed attempt has to clear its work files away too.
      expect(readdirSync(data.paths.temp)).toEqual([]);
    },
  );
});

describe('a backup of one workspace', () => {
  it('opens nothing else of the vault', async () => {
    const chosen = await data.addWorkspace('Dự án', 'hợp đồng');
    await data.addWorkspace('Bí mật', 'lương');
    // Enough to fill pages of its own, which would stay in the file if it were not rebuilt.
    data.db.prepare(`UPDATE tasks SET notes = ? WHERE title = 'Bí mật'`).run('lương '.repeat(5_000));
    // The second workspace is there to be looked for in the result: neither its rows nor its pages
    // may turn up.
    const { workspaceId } = chosen;
    const result = await data.backups.writeWorkspace(destination, { workspaceId, passphrase: 'cụm từ dài' });
    expect(result).toMatchObject({ fileCount: 1, missingFiles: 0 });

    expect(await restore.select(destination)).toMatchObject({ isOfWorkspace: true, hasPassphrase: true });
    // Verified with one secret and then the other on the same selection, since both slots must
    // give the same key.
    expect(await restore.verify({ recoveryKey: recoveryKey() })).toMatchObject({ workspaceName: 'Dự án' });
    expect(await restore.verify({ passphrase: 'cụm từ dài' })).toMatchObject({
      workspaces: 1,
      attachments: 1,
      damagedAttachments: 0,
    });
    const { directory, manifest } = restore.takeStaged('workspace');
    expect(Object.keys(manifest)).not.toContain('recoveryKey');
    const { vaultKey } = data.vault.exportSecrets();
    // A backup of one workspace gets a vault key of its own. With the key of the real vault in its
    // manifest, whoever opens the backup could open everything else.
    expect(manifest.vaultKey).not.toBe(vaultKey.toString('base64'));
    const databasePath = join(directory, 'qor.db');
    // The database has been encrypted anew, so the key of the vault it came from no longer fits.
    expect(() => openDatabase(databasePath, databaseKeyOf(vaultKey))).toThrow();

    const newVaultKey = Buffer.from(manifest.vaultKey, 'base64');
    const copy = openDatabase(databasePath, databaseKeyOf(newVaultKey));
    expect(copy.prepare<string>('SELECT name FROM workspaces').pluck().all()).toEqual(['Dự án']);
    // Rows that were deleted can live on in free pages; a count of 0 shows that the copy has none.
    expect(copy.pragma('freelist_count', { simple: true })).toBe(0);
    copy.close();
    const files = new FileStore({
      filesDir: join(directory, 'files'),
      fileKey: fileKeyOf(newVaultKey),
      fileLock: new Mutex(),
    });
    // Reading works with a key derived from the new vault key, so the stored file was encrypted
    // anew as well.
    expect((await files.read(chosen.fileId)).toString()).toBe('hợp đồng');
  });

  it('is not made of a workspace that does not exist', async () => {
    // Not awaited here, so that the rejection can be examined in the next line.
    const writing = data.backups.writeWorkspace(destination, { workspaceId: 'x' });
    await expect(writing).rejects.toMatchObject({ code: 'NOT_FOUND' });
    expect([existsSync(destination), readdirSync(data.paths.temp)]).toEqual([false, []]);
  });
});

describe('the schedule', () => {
  const automatic = () => readdirSync(data.paths.automaticBackups);

  it('makes a backup when the newest one is old enough, and removes what has no place any more', async () => {
    data.settings.autoBackupKeep = 2;
    await data.backups.startSchedule();
    const [first] = automatic();
    // One millisecond short of a day after the first backup, so nothing is due yet.
    data.clock.now += 24 * HOUR_MS - 1;
    await data.backups.runScheduled();
    expect(automatic()).toEqual([first]);

    // Made by hand just before the next automatic one is due. It must not delay the schedule, or
    // the first backup would still be among the two that are kept.
    await data.backups.create();
    // The first step completes the day and gives a second automatic backup; the next day gives a
    // third, and the first has to go as 2 are kept.
    for (const wait of [1, 24 * HOUR_MS]) {
      data.clock.now += wait;
      await data.backups.runScheduled();
    }
    expect(automatic()).toHaveLength(2);
    expect(automatic()).not.toContain(first);
    const listed = await data.backups.list();
    // Newest first: the two automatic ones are younger than the one made by hand, which the limit
    // does not touch.
    expect(listed.map(({ isAutomatic }) => isAutomatic)).toEqual([true, true, false]);

    data.settings.autoBackupEnabled = false;
    data.clock.now += 24 * HOUR_MS;
    await data.backups.runScheduled();
    expect(automatic()).toHaveLength(2);
    expect(data.errors).toEqual([]);
  });

  it('tells of a failure and does not throw it, and tells the user when that goes on', async () => {
    await data.backups.runScheduled();
    // The time of the last success, which the state must name later as the beginning of the
    // trouble.
    const since = data.clock.now;
    rmSync(data.paths.temp, { recursive: true });
    // A file in place of the folder makes creating the folder fail with EEXIST, whatever rights
    // the test runs with.
    writeFileSync(data.paths.temp, 'no folder');
    // The hours add up: the first failure comes 24 hours after the last success and is not shown
    // to the user yet, the second comes after 72 hours and is.
    for (const [hours, stopped] of [
      [24, null],
      [48, { since, cause: 'folder' }],
    ] as const) {
      data.clock.now += hours * HOUR_MS;
      await data.backups.runScheduled();
      expect(await data.backups.state()).toEqual({ stopped, lostFiles: 0 });
    }
    // Both failures are recorded, also the one that the user was not told about.
    expect(data.errors).toEqual(Array(2).fill(expect.objectContaining({ code: 'EEXIST' })));
    rmSync(data.paths.temp);
    // The clock stands still here: the newest backup is 72 hours old, so one is due at once, and
    // its success ends the warning.
    await data.backups.runScheduled();
    expect(await data.backups.state()).toEqual({ stopped: null, lostFiles: 0 });
  });

  it('keeps the last backup that holds a file which has vanished, until somebody removes it', async () => {
    data.settings.autoBackupKeep = 1;
    const { fileId } = await data.addWorkspace('A', 'hợp đồng');
    await data.backups.runScheduled();
    // The one backup made while the file was still there, and so the last that can bring it back.
    const [last] = automatic();
    const path = storedPath(fileId);
    const content = readFileSync(path);
    rmSync(path);
    // With 1 backup kept, the three runs without the file would push the good one out if it were
    // not set apart.
    for (let day = 0; day < 3; day++) {
      data.clock.now += 24 * HOUR_MS;
      await data.backups.runScheduled();
    }
    expect(automatic()).toHaveLength(1);
    // Moved and renamed, so that it counts as a manual backup, which the limit for automatic ones
    // does not reach.
    expect(readdirSync(data.paths.manualBackups)).toEqual([last!.replace('qor-auto', 'qor')]);
    expect(await data.backups.state()).toEqual({ stopped: null, lostFiles: 1 });
    writeFileSync(path, content);
    // The number follows what is on the disk now: it falls to 0 once the file is back, without
    // another backup.
    expect(await data.backups.state()).toEqual({ stopped: null, lostFiles: 0 });
  });
});
