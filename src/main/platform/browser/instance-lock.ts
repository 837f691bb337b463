import { mkdirSync, watch } from 'node:fs';
import { readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import Database from 'better-sqlite3-multiple-ciphers';
import { writeAtomically } from '../../files/atomic-write';

const LOCK_FILE = 'instance.lock';
const MESSAGE_FILE = 'second-start.json';

/**
 * Takes the user data folder for this copy of the program, or tells the copy that has it how this one was started.
 * The lock is the database library's own on a file: the system lets go of it however the process ends.
 */
export async function takeInstance(
  folder: string,
  args: readonly string[],
  onSecondStart: (args: readonly string[]) => void,
): Promise<boolean> {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const message = join(folder, MESSAGE_FILE);
  const lock = new Database(join(folder, LOCK_FILE), { timeout: 0 });
  try {
    lock.pragma('locking_mode = EXCLUSIVE');
    lock.exec('BEGIN EXCLUSIVE');
  } catch {
    lock.close();
    await writeAtomically(message, [Buffer.from(JSON.stringify(args))]);
    return false;
  }
  await rm(message, { force: true });
  const watcher = watch(folder, async (_, name) => {
    if (name !== MESSAGE_FILE) return;
    try {
      const second: unknown = JSON.parse(await readFile(message, 'utf8'));
      await rm(message, { force: true });
      if (Array.isArray(second)) onSecondStart(second.map(String));
    } catch {
      // The notice of the removal, or a file that the next notice reads whole.
    }
  });
  watcher.unref();
  held.add(lock);
  return true;
}

/** An unreferenced database would be closed, and the lock with it. */
const held = new Set<Database.Database>();
