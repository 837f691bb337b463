import { join } from 'node:path';
import { writeAtomically } from '../base/atomic-write';
import { fileBytes } from '../base/byte-source';
import { changeKey, openDatabase } from '../database/connection';
import { listStoredFiles, storedFileAad, storedFileName } from '../files/stored-files';
import { decryptStream, encryptStream } from '../security/encrypted-stream';
import { databaseKeyOf, fileKeyOf } from '../security/vault-keys';
import { type FoundFiles, findFiles } from './found-files';
import { keepWorkspace } from './workspace-data';

export interface WorkspaceCopy {
  workspaceId: string;
  /** A copy of the vault's database, which is cut down in place. */
  databasePath: string;
  filesDir: string;
  /** Where the files go, encrypted anew. */
  folder: string;
  vaultKey: Uint8Array;
  /** What the copy opens with: whoever receives it must not be able to open anything else of the vault. */
  newVaultKey: Uint8Array;
}

/** Leaves one workspace in a copy of the database and puts its files beside it, all under a new key. */
export async function copyWorkspace(copy: WorkspaceCopy): Promise<FoundFiles> {
  const { filesDir, folder, vaultKey, newVaultKey } = copy;
  const fileKey = fileKeyOf(vaultKey);
  const newFileKey = fileKeyOf(newVaultKey);
  try {
    return await findFiles(separateDatabase(copy), async (id) => {
      const name = storedFileName(id);
      const aad = storedFileAad(id);
      const plain = decryptStream(fileKey, aad, fileBytes(join(filesDir, name)));
      const path = join(folder, name);
      const sizeBytes = await writeAtomically(path, encryptStream(newFileKey, aad, plain));
      return { id, path, sizeBytes };
    });
  } finally {
    fileKey.fill(0);
    newFileKey.fill(0);
  }
}

/** The order matters: each step takes away a place where data of other workspaces or the vault's key could stay. */
function separateDatabase({ databasePath, workspaceId, vaultKey, newVaultKey }: WorkspaceCopy): string[] {
  const databaseKey = databaseKeyOf(vaultKey);
  const newDatabaseKey = databaseKeyOf(newVaultKey);
  try {
    const db = openDatabase(databasePath, databaseKey, { fileMustExist: true });
    try {
      db.pragma('journal_mode = DELETE');
      // Each rebuild takes along only what is left, so what goes need not be overwritten before.
      db.pragma('secure_delete = OFF');
      keepWorkspace(db, workspaceId);
      db.exec('VACUUM');
      changeKey(db, newDatabaseKey);
      db.exec('VACUUM');
      return listStoredFiles(db).map(({ id }) => id);
    } finally {
      db.close();
    }
  } finally {
    databaseKey.fill(0);
    newDatabaseKey.fill(0);
  }
}
