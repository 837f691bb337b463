/*
 * Takes one backup, made once with both a recovery key and a passphrase, through the steps of a
 * restore: select, verify, then takeStaged or cancel. Each test has a new RestoreService, so no
 * selection carries over, but the data folder and its temp folder are shared by all of them.
 * Refusals are compared by code and message.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest';
import { CURRENT_SCHEMA_VERSION } from '../database/migrator';
import { formatRecoveryKey } from '../security/recovery-key';
import { createBackupHeader, encodeHeader } from './backup-header';
import { RestoreService } from './restore-service';
import { type DataFolder, openDataFolder } from './test-data-folder';

const PASSPHRASE = 'cụm từ dài';

let data: DataFolder;
let backup: string;
let recoveryKey: string;
let restore: RestoreService;
beforeAll(async () => {
  data = await openDataFolder();
  await data.addWorkspace('A', 'a');
  backup = join(data.paths.root, 'export.qorbackup');
  await data.backups.writeTo(backup, { passphrase: PASSPHRASE });
  recoveryKey = formatRecoveryKey(data.vault.exportSecrets().recoveryKey);
});
afterAll(() => data.close());
beforeEach(() => {
  restore = new RestoreService({ paths: data.paths });
});

/**
 * The names in the temp folder, where verify unpacks a backup into a work folder of its own.
 */
const staged = () => readdirSync(data.paths.temp);
const refused = (code: string, message: string) => expect.objectContaining({ code, message });

describe('restoring a backup', () => {
  it('opens with the passphrase alone, and tries it only without a recovery key', async () => {
    await restore.select(backup);
    // Well formed but of other bytes, so it passes parsing and fails only at opening the backup.
    // The 'x' below already fails at parsing, hence its different message.
    const otherKey = formatRecoveryKey(Buffer.alloc(32, 1));
    const wrong = refused('WRONG_SECRET', 'The recovery key or passphrase is incorrect');
    // The right passphrase does not help beside a wrong recovery key. The selection outlives each
    // failure, so one select serves all four attempts.
    await expect(restore.verify({ recoveryKey: otherKey, passphrase: PASSPHRASE })).rejects.toEqual(wrong);
    await expect(restore.verify({})).rejects.toEqual(wrong);
    await expect(restore.verify({ recoveryKey: 'x', passphrase: PASSPHRASE })).rejects.toEqual(
      refused('WRONG_SECRET', 'The recovery key is not valid'),
    );
    expect(await restore.verify({ passphrase: PASSPHRASE })).toMatchObject({ workspaces: 1 });
    await restore.cancel();
    expect(staged()).toEqual([]);
  });

  it('goes one step after the other, and hands the data over once', async () => {
    await expect(restore.verify({ recoveryKey })).rejects.toEqual(
      refused('INVALID_STATE', 'Choose a backup first'),
    );
    await restore.select(backup);
    const unverified = refused('INVALID_STATE', 'Verify the backup first');
    expect(() => restore.takeStaged()).toThrow(unverified);
    await restore.verify({ recoveryKey });
    // The manifest of a whole vault has no kind. This refusal comes before the staged backup is
    // let go, so the next call can still take it.
    expect(() => restore.takeStaged('workspace')).toThrow(
      refused('INVALID_STATE', 'The backup is of another kind'),
    );
    expect(restore.takeStaged().manifest.vaultId).toBe(await data.vault.vaultId());
    expect(() => restore.takeStaged()).toThrow(unverified);
  });

  it('leaves nothing behind when it is cancelled half-way or the backup is damaged', async () => {
    // Compared with later instead of expecting an empty folder, because the test above took over
    // an unpacked backup and did not remove it.
    const before = staged();
    await restore.select(backup);
    // Not awaited, so that cancel clears the selection while verify is under way. Verify notices
    // this after unpacking, removes its folder and rejects.
    const verifying = restore.verify({ recoveryKey });
    await restore.cancel();
    await expect(verifying).rejects.toMatchObject({ code: 'INVALID_STATE' });

    const damaged = join(data.paths.root, 'damaged.qorbackup');
    const bytes = readFileSync(backup);
    // One byte short at the end: the header is still whole, so select accepts the file and only
    // verify finds the damage.
    writeFileSync(damaged, bytes.subarray(0, -1));
    await restore.select(damaged);
    await expect(restore.verify({ recoveryKey })).rejects.toEqual(
      refused('BACKUP_INVALID', 'The backup file is damaged or is not an QOR backup'),
    );
    expect(staged()).toEqual(before);
  });

  it('refuses data of a later version when it is chosen', async () => {
    // One above the current version is the lowest that select refuses.
    const metadata = { createdAt: 1, appVersion: '9', schemaVersion: CURRENT_SCHEMA_VERSION + 1 };
    const { headerBytes } = await createBackupHeader({ metadata, recoveryKey: Buffer.alloc(32) });
    const later = join(data.paths.root, 'later.qorbackup');
    // A header with nothing after it is enough, since select decides by the header alone.
    writeFileSync(later, encodeHeader(headerBytes));
    await expect(restore.select(later)).rejects.toEqual(
      refused('BACKUP_TOO_NEW', 'The backup needs a newer version of QOR'),
    );
  });
});
