import type { Dirent } from 'node:fs';
import { readdir, stat, statfs } from 'node:fs/promises';
import { join } from 'node:path';
import type { SizeCount, StorageSummary } from '../../../shared/records/storage';
import { fileErrorCode } from '../../base/file-errors';

/** Asking for thousands of files at once would keep everything else from the disk. */
const BATCH = 100;
/** The file vanished while it was measured, or somebody keeps it to himself. */
const OUT_OF_REACH: ReadonlySet<string | null> = new Set(['ENOENT', 'EPERM', 'EBUSY', 'EACCES']);

export interface FileTimes {
  sizeBytes: number;
  /** When the content last changed, epoch ms. */
  changedAt: number;
}

/** What is out of reach counts as nothing. */
async function orNothing<T>(result: Promise<T>, nothing: T): Promise<T> {
  try {
    return await result;
  } catch (error) {
    if (OUT_OF_REACH.has(fileErrorCode(error))) return nothing;
    throw error;
  }
}

export function entriesOf(folder: string): Promise<Dirent[]> {
  return orNothing(readdir(folder, { withFileTypes: true }), []);
}

async function measureFile(path: string): Promise<FileTimes> {
  const file = await orNothing(stat(path), null);
  return { sizeBytes: file?.size ?? 0, changedAt: Math.round(file?.mtimeMs ?? 0) };
}

export async function measureFiles(paths: readonly string[]): Promise<FileTimes[]> {
  const measured: FileTimes[] = [];
  for (let index = 0; index < paths.length; index += BATCH) {
    measured.push(...(await Promise.all(paths.slice(index, index + BATCH).map(measureFile))));
  }
  return measured;
}

async function sumOfFiles(paths: readonly string[]): Promise<number> {
  return (await measureFiles(paths)).reduce((sum, { sizeBytes }) => sum + sizeBytes, 0);
}

/** The files of a folder and of all folders in it. */
export async function measureFolder(folder: string): Promise<SizeCount> {
  const entries = await entriesOf(folder);
  const paths = entries.filter((entry) => entry.isFile()).map(({ name }) => join(folder, name));
  const total = { count: paths.length, bytes: await sumOfFiles(paths) };
  for (const entry of entries.filter((found) => found.isDirectory())) {
    const inner = await measureFolder(join(folder, entry.name));
    total.count += inner.count;
    total.bytes += inner.bytes;
  }
  return total;
}

/** Null where the operating system gives no figures. */
export async function measureDrive(path: string): Promise<StorageSummary['disk']> {
  const drive = await statfs(path).catch(() => null);
  return drive && { totalBytes: drive.bsize * drive.blocks, freeBytes: drive.bsize * drive.bavail };
}
