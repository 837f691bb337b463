import { lstat } from 'node:fs/promises';
import { join } from 'node:path';
import { extensionOf } from '@qor/core/file-names';

/** The first path for a name in a folder that no file has: "a.pdf", "a (2).pdf", "a (3).pdf" and so on. */
export async function freePath(folder: string, fileName: string): Promise<string> {
  const extension = extensionOf(fileName);
  const base = fileName.slice(0, fileName.length - extension.length);
  let path = join(folder, fileName);
  for (let number = 2; await exists(path); number++) path = join(folder, `${base} (${number})${extension}`);
  return path;
}

const exists = (path: string) =>
  lstat(path).then(
    () => true,
    () => false,
  );
