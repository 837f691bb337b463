/*
 * Opens a stored keystore and a stored backup with the present code and compares the outcome with
 * fixed values. The keystore is opened by password and then by recovery key. The backup goes from
 * its header to its key, then through decoding to its entries, and the stored file among them is
 * finally read through a FileStore.
 */
import { cpSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { allBytes } from '../base/byte-source';
import { Mutex } from '../base/mutex';
import { FileStore } from '../files/file-store';
import { storedFileName } from '../files/stored-files';
import { formatRecoveryKey } from '../security/recovery-key';
import { Vault } from '../security/vault';
import { type AnyManifest, decodeBackup, storedFileOf } from './backup-file';
import { openBackupKey, readBackupHeader } from './backup-header';

/**
 * Files that were written once, from the description of the formats and not by this program, with keys of equal
 * bytes. If one of them no longer opens, neither does the data of any user.
 */
const KNOWN = join(import.meta.dirname, 'known-formats');
/**
 * Used twice: as the id of the vault in the manifest and as the id of the one stored file.
 */
const VAULT_ID = '0b6e1c1e-3f5a-4c8e-9d2b-7a1f0c9e8d7c';
const VAULT_KEY = Buffer.alloc(32, 1);
const RECOVERY_KEY = Buffer.alloc(32, 2);
/**
 * This key and the next are written out, not computed, so that a change in how the vault arrives
 * at them fails the test.
 */
const FILE_KEY = Buffer.from('a0555ee35b891901dd4898ec9567d1bc34421ee640da6ef2fe8f66fe7bdd0b8c', 'hex');
const DATABASE_KEY = 'ed0ed168817c46180a4295bf1d8ce50aab75e49d15e39a1fc4a86126dac45992';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'qor-known-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

describe('what earlier versions wrote', () => {
  it('opens a keystore with the password and with the recovery key', async () => {
    const keystorePath = join(folder, 'keystore.json');
    // The vault gets a copy, so nothing it writes to its keystore can alter the known file.
    cpSync(join(KNOWN, 'keystore.json'), keystorePath);
    // Hands the bytes back as they came, so that the result does not depend on the machine.
    const secureStorage = {
      isAvailable: () => true,
      protect: (bytes: Uint8Array) => bytes,
      unprotect: (bytes: Uint8Array) => bytes,
    };
    const vault = new Vault({ keystorePath, secureStorage });

    await vault.unlock('mật khẩu');
    expect(vault.exportSecrets()).toEqual({ vaultKey: VAULT_KEY, recoveryKey: RECOVERY_KEY });
    expect(vault.databaseKey().toString('hex')).toBe(DATABASE_KEY);
    expect(vault.fileKey()).toEqual(FILE_KEY);

    // Without this, the keys from the password would still be there and recovery would prove
    // nothing.
    vault.lockKeys();
    await vault.recover(formatRecoveryKey(RECOVERY_KEY));
    expect(vault.exportSecrets().vaultKey).toEqual(VAULT_KEY);
  });

  it('opens a backup with either secret, and the stored file in it', async () => {
    const filePath = join(KNOWN, 'vault.qorbackup');
    const { header, headerBytes } = await readBackupHeader(filePath);
    const backupKey = await openBackupKey(header, { recoveryKey: RECOVERY_KEY });
    // Both secrets have to lead to the same backup key. The passphrase goes in alone, because it
    // is not tried beside a recovery key.
    expect(await openBackupKey(header, { passphrase: 'cụm từ' })).toEqual(backupKey);

    let manifest: AnyManifest | undefined;
    const contents = new Map<string, Buffer>();
    await decodeBackup({
      filePath,
      headerBytes,
      backupKey,
      onManifest: (read) => {
        manifest = read;
      },
      onEntry: async ({ name, content }) => {
        // A Map keeps the order of insertion, so the keys read below are in the order of the
        // entries in the backup.
        contents.set(name, await allBytes(content));
      },
    });
    expect(manifest).toMatchObject({
      vaultId: VAULT_ID,
      vaultKey: VAULT_KEY.toString('base64'),
      fileCount: 1,
    });
    const [database, storedFile] = contents.keys();
    // The database comes first, and the name of the second entry must turn back into the id of the
    // stored file.
    expect([database, storedFileOf(storedFile!)]).toEqual(['database', VAULT_ID]);

    const filesDir = join(folder, 'files');
    mkdirSync(filesDir);
    // The bytes go to disk just as the backup held them, which shows that a backup carries stored
    // files in the form that FileStore reads with the file key.
    writeFileSync(join(filesDir, storedFileName(VAULT_ID)), contents.get(storedFile!)!);
    const store = new FileStore({ filesDir, fileKey: FILE_KEY, fileLock: new Mutex() });
    expect((await store.read(VAULT_ID)).toString()).toBe('Quyết định số 12');
  });
});
