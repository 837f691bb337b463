import { open, rename, rm } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { type ByteSource, chunked } from './byte-source';
import { fileErrorCode } from './file-errors';

/** Small pieces are written together: each write costs more than its bytes. */
const WRITE_BYTES = 1024 * 1024;
const OWNER_ONLY = 0o600;
/** What a virus scanner or an indexer that holds a file open for a moment causes on Windows. */
const RETRYABLE: ReadonlySet<string> = new Set(['EPERM', 'EBUSY', 'EACCES']);
const RENAME_ATTEMPTS = 8;
const RENAME_WAIT_MS = 50;

/**
 * Replaces the file whole, or leaves it as it was, whatever fails and whenever the power goes.
 * Two writes to one destination at once share a temporary file: the caller keeps them apart.
 */
export async function writeAtomically(destination: string, chunks: ByteSource): Promise<number> {
  const temporary = `${destination}.tmp`;
  try {
    const size = await writeToDisk(temporary, chunks);
    await renameWithRetry(temporary, destination);
    return size;
  } catch (error) {
    await rm(temporary, { force: true }).catch(() => {});
    throw error;
  }
}

export async function renameWithRetry(from: string, to: string): Promise<void> {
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

async function writeToDisk(path: string, chunks: ByteSource): Promise<number> {
  const file = await open(path, 'w', OWNER_ONLY);
  try {
    let size = 0;
    for await (const { chunk } of chunked(chunks, WRITE_BYTES)) {
      await file.writeFile(chunk);
      size += chunk.length;
    }
    await file.sync();
    return size;
  } finally {
    await file.close();
  }
}
