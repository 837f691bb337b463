import { z } from 'zod';
import { type ByteSource, fileBytes } from '../base/byte-source';
import { decryptStream, encryptStream } from '../security/encrypted-stream';
import {
  type BackupEntry,
  type EntryMeta,
  readEntryMeta,
  StreamReader,
  serializeEntries,
} from './backup-entries';
import { asBackupError, backupInvalid } from './backup-errors';
import { bodyStart, encodeHeader, WORKSPACE_KIND } from './backup-header';

export const MANIFEST_ENTRY = 'manifest';
export const DATABASE_ENTRY = 'database';
const MAX_MANIFEST_BYTES = 64 * 1024 * 1024;
const FILE_ENTRY = /^file\/([\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12})$/;

const manifestContent = {
  createdAt: z.number(),
  appVersion: z.string(),
  schemaVersion: z.number(),
  /** Base64 of the key from which the keys of this backup's database and files derive. */
  vaultKey: z.string(),
  fileCount: z.number(),
  /** Ids of the files that the database refers to but that could not be read. */
  missingFiles: z.array(z.string()),
};

const vaultManifestSchema = z.object({
  ...manifestContent,
  kind: z.undefined().optional(),
  vaultId: z.string(),
  recoveryKey: z.string(),
});

const workspaceManifestSchema = z.object({
  ...manifestContent,
  kind: z.literal(WORKSPACE_KIND),
  workspaceName: z.string(),
});

const manifestSchema = z.union([vaultManifestSchema, workspaceManifestSchema]);

/** The first entry of a backup of the whole vault. */
export type BackupManifest = z.infer<typeof vaultManifestSchema>;
/** The first entry of a backup of one workspace, whose key opens nothing else of the vault. */
export type WorkspaceBackupManifest = z.infer<typeof workspaceManifestSchema>;
export type AnyManifest = z.infer<typeof manifestSchema>;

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
  onManifest: (manifest: AnyManifest) => void | Promise<void>;
  /** Reads the content to its end. It is proven to be complete only when the whole backup was read. */
  onEntry: (entry: EntryMeta & { content: ByteSource }) => void | Promise<void>;
}

export function fileEntry(id: string): string {
  return `file/${id}`;
}

/** The id of the stored file that an entry holds; null for every other name. */
export function storedFileOf(entryName: string): string | null {
  return FILE_ENTRY.exec(entryName)?.[1] ?? null;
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
    await onManifest(manifestSchema.parse(JSON.parse((await reader.read(size)).toString())));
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
