/*
 * Writes one backup file from a manifest, a database file and the stored files. The header and
 * backup key are made first, then the entries are encoded as a stream that passes through a
 * progress counter into an atomic write. Contents are read only as that stream is pulled.
 */
import { stat } from 'node:fs/promises';
import type { BackupResult } from '../../shared/records/backups';
import { writeAtomically } from '../base/atomic-write';
import { type ByteSource, fileBytes } from '../base/byte-source';
import type { ScryptParams } from '../security/password-key';
import type { BackupEntry } from './backup-entries';
import { type AnyManifest, DATABASE_ENTRY, encodeBackup, fileEntry, MANIFEST_ENTRY } from './backup-file';
import { createBackupHeader } from './backup-header';
import type { FoundFile } from './found-files';

export interface BackupProgress {
  percent: number;
}

export interface BackupContent {
  manifest: AnyManifest;
  databasePath: string;
  files: readonly FoundFile[];
  recoveryKey: Uint8Array;
  passphrase?: string | undefined;
  scryptParams?: ScryptParams | undefined;
  onProgress: (progress: BackupProgress) => void;
}

export async function writeBackup(destination: string, content: BackupContent): Promise<BackupResult> {
  const { manifest, databasePath, files, recoveryKey, passphrase, scryptParams, onProgress } = content;
  const header = { metadata: manifest, recoveryKey, passphrase, scryptParams };
  const { headerBytes, backupKey } = await createBackupHeader(header);
  const manifestBytes = Buffer.from(JSON.stringify(manifest));
  try {
    const database = { name: DATABASE_ENTRY, path: databasePath, sizeBytes: (await stat(databasePath)).size };
    const stored = files.map(({ id, ...file }) => ({ name: fileEntry(id), ...file }));
    const entries: BackupEntry[] = [
      { name: MANIFEST_ENTRY, size: manifestBytes.length, content: () => [manifestBytes] },
      ...[database, ...stored].map(({ name, path, sizeBytes: size }) => ({
        name,
        size,
        content: () => fileBytes(path),
      })),
    ];
    // Header and manifest are left out of the total, so the count of encoded bytes can run past
    // it.
    const total = files.reduce((sum, file) => sum + file.sizeBytes, database.sizeBytes);
    const encoded = encodeBackup({ headerBytes, backupKey, entries });
    const sizeBytes = await writeAtomically(destination, withProgress(encoded, total, onProgress));
    return { sizeBytes, fileCount: manifest.fileCount, missingFiles: manifest.missingFiles.length };
  } finally {
    // The manifest entry hands out this very buffer, so wiping has to wait until the awaited write
    // has ended.
    manifestBytes.fill(0);
    backupKey.fill(0);
  }
}

async function* withProgress(
  source: ByteSource,
  total: number,
  onProgress: BackupContent['onProgress'],
): AsyncGenerator<Uint8Array, void, undefined> {
  let written = 0;
  let shown = -1;
  for await (const piece of source) {
    // Counting resumes when the consumer asks for more, so 100 can be reported before the file is
    // flushed and renamed.
    yield piece;
    written += piece.length;
    // With a total of 1000 and 1100 bytes written, 110 is capped to 100; the inner maximum avoids
    // dividing by zero.
    const percent = Math.min(100, Math.floor((written / Math.max(1, total)) * 100));
    if (percent === shown) continue;
    shown = percent;
    onProgress({ percent });
  }
}
