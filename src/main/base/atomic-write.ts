import { type FileHandle, open, rename, rm } from 'node:fs/promises';
import { dirname } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { type ByteSource, oneAhead } from './byte-source';
import { fileErrorCode } from './file-errors';

/** Small pieces are written together: each write costs more than its bytes. */
const BATCH_BYTES = 1024 * 1024;
const OWNER_ONLY = 0o600;
/** For what the user saves for himself: the system takes away what new files don't get. */
export const USUAL_RIGHTS = 0o666;
/** What a virus scanner or an indexer that holds a file open for a moment causes on Windows. */
const RETRYABLE: ReadonlySet<string> = new Set(['EPERM', 'EBUSY', 'EACCES']);
const RENAME_ATTEMPTS = 8;
const RENAME_WAIT_MS = 50;

/**
 * Replaces the file whole, or leaves it as it was, whatever fails and whenever the power goes.
 * Two writes to one destination at once share a temporary file: the caller keeps them apart.
 */
export async function writeAtomically(
  destination: string,
  chunks: ByteSource,
  rights = OWNER_ONLY,
): Promise<number> {
  const temporary = temporaryOf(destination);
  try {
    const size = await writeToDisk(temporary, chunks, rights);
    await renameWithRetry(temporary, destination);
    return size;
  } catch (error) {
    await removeUnfinished(destination);
    throw error;
  }
}

const temporaryOf = (destination: string) => `${destination}.tmp`;

/** Removes what a write leaves when it fails or is killed. What a virus scanner holds just now stays. */
export async function removeUnfinished(destination: string): Promise<void> {
  await rm(temporaryOf(destination), { force: true }).catch(() => {});
}

/** Once it answers, no power cut brings the old name back. */
export async function renameWithRetry(from: string, to: string): Promise<void> {
  await renameWhenFree(from, to);
  for (const folder of new Set([dirname(to), dirname(from)])) await flushFolder(folder);
}

/** A name is on the disk only when its folder is. Windows and some network drives refuse to flush one. */
async function flushFolder(path: string): Promise<void> {
  const folder = await open(path, 'r').catch(() => null);
  await folder?.sync().catch(() => {});
  await folder?.close();
}

async function renameWhenFree(from: string, to: string): Promise<void> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await rename(from, to);
    } catch (error) {
      const isBusy = RETRYABLE.has(fileErrorCode(error) ?? '');
      if (!isBusy || attempt === RENAME_ATTEMPTS) throw error;
      await wait(RENAME_WAIT_MS * attempt);
    }
  }
}

/** Once it answers, no power cut takes the content away. A failed write leaves a part of it. */
export async function writeToDisk(path: string, chunks: ByteSource, rights = OWNER_ONLY): Promise<number> {
  const file = await open(path, 'w', rights);
  try {
    let size = 0;
    for await (const pieces of oneAhead(batches(chunks))) size += await writeAll(file, pieces);
    await file.sync();
    return size;
  } finally {
    await file.close();
  }
}

async function* batches(chunks: ByteSource): AsyncGenerator<Uint8Array[], void, undefined> {
  let batch: Uint8Array[] = [];
  let batchBytes = 0;
  for await (const chunk of chunks) {
    batch.push(chunk);
    batchBytes += chunk.length;
    if (batchBytes < BATCH_BYTES) continue;
    yield batch;
    batch = [];
    batchBytes = 0;
  }
  yield batch;
}

async function writeAll(file: FileHandle, pieces: Uint8Array[]): Promise<number> {
  const size = pieces.reduce((sum, { length }) => sum + length, 0);
  const { bytesWritten } = await file.writev(pieces);
  // The system may take only a part at once, as it does when the disk is nearly full.
  if (bytesWritten < size) await file.writeFile(Buffer.concat(pieces).subarray(bytesWritten));
  return size;
}
