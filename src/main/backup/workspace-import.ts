import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { WorkspaceImportResult } from '../../shared/records/backups';
import { fileBytes } from '../base/byte-source';
import { fileErrorCode } from '../base/file-errors';
import { type Database, openDatabase } from '../database/connection';
import { migrate } from '../database/migrator';
import type { FileStore } from '../files/file-store';
import { listStoredFiles, storedFileAad, storedFileName } from '../files/stored-files';
import { decryptStream } from '../security/encrypted-stream';
import { databaseKeyOf, fileKeyOf } from '../security/vault-keys';
import type { StagedBackup } from './restore-service';
import { insertWorkspace, planWorkspace, readWorkspace, type WorkspaceRows } from './workspace-data';

export interface WorkspaceImportOptions {
  db: Database;
  now: () => number;
  fileStore: Pick<FileStore, 'arriving' | 'put' | 'discard'>;
}

/** The rows of a staged workspace, brought up to date, and the ids of its stored files. */
function readStaged(directory: string, vaultKey: Uint8Array): WorkspaceRows & { files: string[] } {
  const databaseKey = databaseKeyOf(vaultKey);
  try {
    const db = openDatabase(join(directory, 'qor.db'), databaseKey, { fileMustExist: true });
    try {
      migrate(db);
      return { ...readWorkspace(db), files: listStoredFiles(db).map(({ id }) => id) };
    } finally {
      db.close();
    }
  } finally {
    databaseKey.fill(0);
  }
}

/**
 * Adds a staged workspace beside those of the vault and removes the staging folder, whatever comes of it.
 * Files go before rows, so that a failure leaves no row without its file.
 */
export async function importWorkspace(
  { db, now, fileStore }: WorkspaceImportOptions,
  { directory, manifest }: StagedBackup<{ vaultKey: string }>,
): Promise<WorkspaceImportResult> {
  const vaultKey = Buffer.from(manifest.vaultKey, 'base64');
  const fileKey = fileKeyOf(vaultKey);
  const newIds: string[] = [];
  let damagedFiles = 0;
  try {
    const { files, ...rows } = readStaged(directory, vaultKey);
    const plan = planWorkspace(rows);
    for (const id of files) {
      const newId = plan.ids.get(id)!;
      newIds.push(newId);
      fileStore.arriving.add(newId);
      try {
        const source = fileBytes(join(directory, 'files', storedFileName(id)));
        await fileStore.put(newId, decryptStream(fileKey, storedFileAad(id), source));
      } catch (error) {
        if (fileErrorCode(error) === 'ENOSPC') throw error;
        damagedFiles += 1;
      }
    }
    insertWorkspace(db, plan, now());
    return { workspaceId: plan.workspaceId, damagedFiles };
  } catch (error) {
    // A file that stays behind is found by the clean-up of the storage; the first failure is the one to report.
    await fileStore.discard(newIds).catch(() => {});
    throw error;
  } finally {
    for (const id of newIds) fileStore.arriving.delete(id);
    vaultKey.fill(0);
    fileKey.fill(0);
    // What cannot be removed now goes at the next start; it must not turn an added workspace into a failure.
    await rm(directory, { recursive: true, force: true, maxRetries: 3 }).catch(() => {});
  }
}
