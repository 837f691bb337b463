/*
 * Writes the entries of a backup into a folder and then checks what came out. Entries stream
 * straight to disk while they are decoded, and the manifest that unpackBackup returns carries the
 * vault key from which examineBackup derives one key for the database and one for the files. So
 * unpackBackup must have finished on the same folder first. A database that cannot be used fails
 * the whole examination, whereas a bad attachment only raises a count.
 */
import { createHash } from 'node:crypto';
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { RestoreSummary } from '../../shared/records/backups';
import { writeAtomically } from '../base/atomic-write';
import { fileBytes } from '../base/byte-source';
import { checkIntegrity, type Database, openDatabase, schemaVersion } from '../database/connection';
import { CURRENT_SCHEMA_VERSION } from '../database/migrator';
import {
  listStoredFiles,
  type StoredFileReference,
  storedFileAad,
  storedFileName,
} from '../files/stored-files';
import { decryptStream } from '../security/encrypted-stream';
import { databaseKeyOf, fileKeyOf } from '../security/vault-keys';
import { asBackupError, backupInvalid, backupTooNew } from './backup-errors';
import {
  type AnyManifest,
  type BackupToRead,
  DATABASE_ENTRY,
  decodeBackup,
  storedFileOf,
} from './backup-file';

/** The first schema version that has documents. */
const DOCUMENTS_VERSION = 6;

/** Unpacks a backup into a folder that is then laid out like a vault. Nothing outside the folder is touched. */
export async function unpackBackup(
  directory: string,
  backup: Omit<BackupToRead, 'onManifest' | 'onEntry'>,
): Promise<AnyManifest> {
  // Not recursive, so the folder must exist already and must not have a "files" folder yet.
  await mkdir(join(directory, 'files'));
  let manifest: AnyManifest | undefined;
  let hasDatabase = false;
  let fileCount = 0;
  await decodeBackup({
    ...backup,
    onManifest: (read) => {
      manifest = read;
    },
    onEntry: async ({ name, content }) => {
      // A second database entry never overwrites the first: it goes on to storedFileOf like any
      // other name.
      if (name === DATABASE_ENTRY && !hasDatabase) {
        hasDatabase = true;
        await writeAtomically(join(directory, 'qor.db'), content);
        return;
      }
      const id = storedFileOf(name);
      if (!id) throw backupInvalid();
      await writeAtomically(join(directory, 'files', storedFileName(id)), content);
      fileCount += 1;
    },
  });
  // Known only after the last entry. A manifest that announces 3 files when 2 arrived is refused,
  // though each entry decoded well.
  if (!manifest || !hasDatabase || fileCount !== manifest.fileCount) throw backupInvalid();
  return manifest;
}

/** Proves that the data opens and is sound, and counts what it holds. A damaged file does not spoil the rest. */
export async function examineBackup(directory: string, manifest: AnyManifest): Promise<RestoreSummary> {
  const vaultKey = Buffer.from(manifest.vaultKey, 'base64');
  const fileKey = fileKeyOf(vaultKey);
  try {
    const { files, ...counts } = examineDatabase(join(directory, 'qor.db'), vaultKey);
    let damagedAttachments = 0;
    for (const file of files) {
      if (!(await isIntact(join(directory, 'files'), fileKey, file))) damagedAttachments += 1;
    }
    return {
      createdAt: manifest.createdAt,
      workspaceName: manifest.kind ? manifest.workspaceName : null,
      ...counts,
      attachments: files.length,
      damagedAttachments,
    };
  } finally {
    vaultKey.fill(0);
    fileKey.fill(0);
  }
}

function examineDatabase(filePath: string, vaultKey: Uint8Array) {
  const databaseKey = databaseKeyOf(vaultKey);
  let db: Database | undefined;
  try {
    db = openDatabase(filePath, databaseKey, { fileMustExist: true });
    // Read before the integrity check and the counts, so that a newer schema is reported as too
    // new and not as whatever later queries make of it.
    const version = schemaVersion(db);
    if (version > CURRENT_SCHEMA_VERSION) throw backupTooNew();
    if (!checkIntegrity(db)) throw backupInvalid();
    // Nothing is migrated here. A database at version 5 gets 0 documents without a query on that
    // table.
    return {
      workspaces: countLive(db, 'workspaces'),
      // The window counts a task and its steps as one.
      tasks: countLive(db, 'tasks', 'parent_id IS NULL'),
      documents: version >= DOCUMENTS_VERSION ? countLive(db, 'documents') : 0,
      files: listStoredFiles(db),
    };
  } catch (error) {
    throw asBackupError(error);
  } finally {
    db?.close();
    databaseKey.fill(0);
  }
}

/**
 * The condition goes into the SQL as it stands, so pass only constant text, never input.
 */
function countLive(db: Database, table: 'workspaces' | 'tasks' | 'documents', condition = 'true'): number {
  const query = `SELECT count(*) FROM ${table} WHERE deleted_at IS NULL AND ${condition}`;
  return db.prepare<number>(query).pluck().get() ?? 0;
}

async function isIntact(
  filesDir: string,
  fileKey: Uint8Array,
  { id, sha256 }: StoredFileReference,
): Promise<boolean> {
  try {
    const digest = createHash('sha256');
    const stored = fileBytes(join(filesDir, storedFileName(id)));
    // Pieces are hashed as they are decrypted. If a later piece fails, the half-made digest is
    // dropped with the exception.
    for await (const piece of decryptStream(fileKey, storedFileAad(id), stored)) digest.update(piece);
    return digest.digest('hex') === sha256;
  } catch {
    // A file that is absent, unreadable or fails to decrypt counts as damaged, just like one with
    // another hash.
    return false;
  }
}
