import { mkdir, mkdtemp, readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';

/** Makes a fresh folder for one piece of work. What a crash leaves of it goes when "temp" is emptied at the start. */
export async function makeWorkFolder(temp: string, prefix: string): Promise<string> {
  await mkdir(temp, { recursive: true });
  return mkdtemp(join(temp, prefix));
}

/** A file that cannot be removed now is no reason to call the work itself a failure. */
export async function removeWorkFolder(folder: string): Promise<void> {
  await rm(folder, { recursive: true, force: true }).catch(() => {});
}

/** What a virus scanner holds just now stays until the next start. */
export async function emptyWorkFolder(temp: string): Promise<void> {
  const names = await readdir(temp).catch(() => []);
  await Promise.all(names.map((name) => removeWorkFolder(join(temp, name))));
}
