import { randomUUID } from 'node:crypto';
import { mkdirSync, readdirSync, readFileSync, rmSync, watch } from 'node:fs';
import { join } from 'node:path';
import Database from 'better-sqlite3-multiple-ciphers';
import { writeAtomically } from '../../base/atomic-write';

const LOCK_FILE = 'instance.lock';
/** Each later copy leaves a notice of its own: several may start at once. */
const NOTICE = /^second-start-.+\.json$/;

export interface Instance {
  /** Hears how later copies were started, also one that came before anybody listened. */
  onSecondStart(listener: (args: readonly string[]) => void): void;
}

/** An unreferenced database would be closed, and the lock with it. */
const held = new Set<Database.Database>();

/**
 * Takes the user data folder for this copy of the program. When another one has it, that one is told how this copy
 * was started, and the answer is null. The lock is the database library's own on a file: the system lets go of it
 * however the process ends.
 */
export async function takeInstance(folder: string, args: readonly string[]): Promise<Instance | null> {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const notices = () =>
    readdirSync(folder)
      .filter((name) => NOTICE.test(name))
      .map((name) => join(folder, name));
  const lock = new Database(join(folder, LOCK_FILE), { timeout: 0 });
  try {
    lock.pragma('locking_mode = EXCLUSIVE');
    lock.exec('BEGIN EXCLUSIVE');
  } catch (error) {
    lock.close();
    if ((error as { code?: unknown }).code !== 'SQLITE_BUSY') throw error;
    await writeAtomically(join(folder, `second-start-${randomUUID()}.json`), [
      Buffer.from(JSON.stringify(args)),
    ]);
    return null;
  }
  held.add(lock);
  for (const notice of notices()) rmSync(notice, { force: true });
  return {
    onSecondStart(listener) {
      const read = () => {
        for (const notice of notices()) {
          const second: unknown = JSON.parse(readFileSync(notice, 'utf8'));
          rmSync(notice);
          if (Array.isArray(second)) listener(second.map(String));
        }
      };
      watch(folder, { persistent: false }, (_, name) => {
        if (NOTICE.test(name ?? '')) read();
      });
      read();
    },
  };
}
