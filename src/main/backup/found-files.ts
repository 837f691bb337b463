import { open } from 'node:fs/promises';
import { join } from 'node:path';
import { fileErrorCode } from '../base/file-errors';
import { storedFileName } from '../files/stored-files';
import { fileEntry, storedFileOf } from './backup-file';

export interface FoundFile {
  id: string;
  path: string;
  sizeBytes: number;
}

export interface FoundFiles {
  files: FoundFile[];
  /** Ids of the files that are gone, damaged or unreadable: the rest is still worth backing up. */
  missingFiles: string[];
}

export async function findFiles(
  ids: Iterable<string>,
  find: (id: string) => Promise<FoundFile>,
): Promise<FoundFiles> {
  const found: FoundFiles = { files: [], missingFiles: [] };
  for (const id of ids) {
    try {
      // An id of another form, sent by another computer, would make a backup that nobody can restore.
      if (!storedFileOf(fileEntry(id))) throw new Error('Not the id of a stored file');
      found.files.push(await find(id));
    } catch (error) {
      if (fileErrorCode(error) === 'ENOSPC') throw error;
      found.missingFiles.push(id);
    }
  }
  return found;
}

/** Opens the file, for one that is there but cannot be read would stop the whole backup later. */
export async function findStoredFile(filesDir: string, id: string): Promise<FoundFile> {
  const path = join(filesDir, storedFileName(id));
  const file = await open(path, 'r');
  try {
    return { id, path, sizeBytes: (await file.stat()).size };
  } finally {
    await file.close();
  }
}
