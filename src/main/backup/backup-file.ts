import { type ByteSource, fileBytes } from '../files/byte-source';
import { decryptStream, encryptStream } from '../security/encrypted-stream';
import {
  type BackupEntry,
  type EntryMeta,
  readEntryMeta,
  StreamReader,
  serializeEntries,
} from './backup-entries';
import { asBackupError, backupInvalid } from './backup-errors';
import { type BackupMetadata, bodyStart, encodeHeader, type WORKSPACE_KIND } from './backup-header';

export const MANIFEST_ENTRY = 'manifest';
export const DATABASE_ENTRY = 'database';
const MAX_MANIFEST_BYTES = 64 * 1024 * 1024;

interface ManifestContent extends BackupMetadata {
  /** Base64 of the key from which the keys of this backup's database and files derive. */
  vaultKey: string;
  fileCount: number;
  /** Ids of the files that the database refers to but that could not be read. */
  missingFiles: string[];
}

/** The first entry of a backup of the whole vault. */
export interface BackupManifest extends ManifestContent {
  kind?: undefined;
  vaultId: string;
  recoveryKey: string;
}

/** The first entry of a backup of one workspace, whose key opens nothing else of the vault. */
export interface WorkspaceBackupManifest extends ManifestContent {
  kind: typeof WORKSPACE_KIND;
  workspaceName: string;
}

export interface BackupToWrite {
  headerBytes: Uint8Array;
  backupKey: Uint8Array;
  /** The manifest comes first, then the database, then the stored files. */
  entries: Iterable<BackupEntry>;
}

export interface BackupToRead {
  filePath: string;
  headerBytes: Uint8Array;
  backupKey: Uint8Array;
  onManifest: (manifest: BackupManifest | WorkspaceBackupManifest) => void | Promise<void>;
  /** Reads the content to its end. It is proven to be complete only when the whole backup was read. */
  onEntry: (entry: EntryMeta & { content: ByteSource }) => void | Promise<void>;
}

/** The header is sealed in with the body: a changed header makes the body fail to open. */
export async function* encodeBackup({
  headerBytes,
  backupKey,
  entries,
}: BackupToWrite): AsyncGenerator<Buffer, void, undefined> {
  yield encodeHeader(headerBytes);
  yield* encryptStream(backupKey, headerBytes, serializeEntries(entries));
}

export async function decodeBackup(backup: BackupToRead): Promise<void> {
  const { filePath, headerBytes, backupKey, onManifest, onEntry } = backup;
  const body = decryptStream(backupKey, headerBytes, fileBytes(filePath, bodyStart(headerBytes)));
  try {
    const reader = new StreamReader(body);
    const { name, size } = await readEntryMeta(reader);
    if (name !== MANIFEST_ENTRY || size > MAX_MANIFEST_BYTES) throw backupInvalid();
    await onManifest(JSON.parse((await reader.read(size)).toString()));
    while (!(await reader.isAtEnd())) {
      const entry = await readEntryMeta(reader);
      await onEntry({ ...entry, content: reader.take(entry.size) });
    }
  } catch (error) {
    throw asBackupError(error);
  } finally {
    await body.return();
  }
}
