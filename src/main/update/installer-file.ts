/*
 * Brings an installer onto the disk and later tells whether it is still whole. A download goes to
 * a partial file beside its final path, is counted and hashed chunk by chunk, and is renamed once
 * size and SHA-512 agree with the manifest. Network errors are turned into offline errors while
 * disk errors pass through unchanged, so a caller can tell the two apart.
 */
import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { open, readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { DomainError, ErrorCode } from '@qor/core/errors';
import { renameWithRetry } from '../base/atomic-write';
import type { UpdateManifest } from './manifest';
import { causeOf, type Fetch, offline } from './update-server';
import { isNewer, isVersion } from './versions';

/**
 * Counted from the last chunk, not from the start, so a slow download may take long as long as
 * data keeps arriving.
 */
const STALLED_MS = 60_000;
const PROGRESS_EVERY_MS = 250;
const PARTIAL = '.partial';
/**
 * The group captures the version, 1.1.0 in QOR-1.1.0-setup.exe. Being anchored at the end, it does
 * not match a leftover partial file.
 */
const INSTALLER_NAME = /^QOR-(.+)-setup\.exe$/;

/** Whether the installer lies there whole. */
export async function isComplete(path: string, sha512: string): Promise<boolean> {
  const hash = createHash('sha512');
  try {
    await pipeline(createReadStream(path), hash);
  } catch {
    // A missing or unreadable file counts as incomplete, so callers need not test for existence
    // first.
    return false;
  }
  return hash.digest('base64') === sha512;
}

/** Removes everything from the folder but what `isKept` names. */
export async function tidy(folder: string, isKept: (name: string) => boolean): Promise<void> {
  const names = await readdir(folder).catch((error) => {
    if (error.code === 'ENOENT') return [];
    throw error;
  });
  const stale = names.filter((name) => !isKept(name));
  await Promise.all(stale.map((name) => rm(join(folder, name), { recursive: true, force: true })));
}

/** Whether a file is an installer that may still be of use to this version. */
export function isNewerInstaller(name: string, currentVersion: string): boolean {
  const version = INSTALLER_NAME.exec(name)?.[1];
  return isVersion(version) && isNewer(version, currentVersion);
}

export interface Download {
  address: string;
  path: string;
  file: UpdateManifest['file'];
  fetch: Fetch;
  /** Ends the download when the program does. */
  signal: AbortSignal;
  onProgress(received: number): void;
}

/** Writes the installer while hashing it; only a file that matches its manifest gets its name. */
export async function fetchInstaller({
  address,
  path,
  file,
  fetch,
  signal,
  onProgress,
}: Download): Promise<void> {
  const partial = path + PARTIAL;
  const stalled = new AbortController();
  let timer = setTimeout(() => stalled.abort(), STALLED_MS);
  const output = await open(partial, 'w', 0o600);
  let isDone = false;
  try {
    const body = await bodyOf(address, fetch, AbortSignal.any([signal, stalled.signal]));
    const hash = createHash('sha512');
    let received = 0;
    // Zero lets the first chunk report at once; later reports are at least 250 ms apart.
    let reportedAt = 0;
    for await (const chunk of interruptible(body)) {
      clearTimeout(timer);
      timer = setTimeout(() => stalled.abort(), STALLED_MS);
      received += chunk.length;
      // Ends an oversized answer before the surplus is written, instead of filling the disk until
      // the final comparison.
      if (received > file.size) throw new DomainError(ErrorCode.UPDATE_INVALID, 'Too large');
      hash.update(chunk);
      await output.appendFile(chunk);
      if (Date.now() - reportedAt >= PROGRESS_EVERY_MS) {
        reportedAt = Date.now();
        onProgress(received);
      }
    }
    if (received !== file.size || hash.digest('base64') !== file.sha512) {
      throw new DomainError(ErrorCode.UPDATE_INVALID, 'The installer does not match its manifest');
    }
    // Flushed before the rename, so that the final name does not stand for data that is still in a
    // cache.
    await output.sync();
    isDone = true;
  } finally {
    clearTimeout(timer);
    // Closed before the file is removed or renamed, which Windows may refuse while a handle is
    // open.
    await output.close();
    if (!isDone) await rm(partial, { force: true });
  }
  await renameWithRetry(partial, path);
}

async function bodyOf(
  address: string,
  fetch: Fetch,
  signal: AbortSignal,
): Promise<ReadableStream<Uint8Array>> {
  let response: Response;
  try {
    response = await fetch(address, { signal });
  } catch (error) {
    throw offline('The installer cannot be fetched', { cause: causeOf(error) });
  }
  if (!response.ok || !response.body) {
    throw offline('The installer cannot be fetched', { status: response.status });
  }
  return response.body as ReadableStream<Uint8Array>;
}

/** Only reading the network may fail as being offline; a full disk is another matter. */
async function* interruptible(body: ReadableStream<Uint8Array>): AsyncGenerator<Uint8Array> {
  const reader = body.getReader();
  try {
    for (;;) {
      const { done, value } = await reader.read().catch((error) => {
        throw offline('The download stopped', { cause: causeOf(error) });
      });
      if (done) return;
      yield value;
    }
  } finally {
    // Also runs when the consuming loop throws, and so ends a transfer that nobody reads any more.
    await reader.cancel().catch(() => {});
  }
}
