import { randomUUID } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, watch } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import Database from 'better-sqlite3-multiple-ciphers';
import { writeAtomically } from '../../base/atomic-write';
import { fileErrorCode } from '../../base/file-errors';

const LOCK_FILE = 'instance.lock';
/** Each later copy leaves a notice of its own: several may start at once. */
const NOTICE = /^second-start-.+\.json$/;

/** The longest that a copy waits for one that is ending, which may have a large backup to finish. */
const MAX_WAIT_MS = 600_000;
const RETRY_MS = 200;
const MAX_RETRIES = 5;

export interface Instance {
  /**
   * Hears how later copies were started, also one that came before anybody listened. It answers false while this copy
   * is ending: the later one then waits and takes its place.
   */
  onSecondStart(listener: (args: readonly string[]) => boolean): void;
}

/** An unreferenced database would be closed, and the lock with it. */
const held = new Set<Database.Database>();

function tryLock(folder: string): boolean {
  const lock = new Database(join(folder, LOCK_FILE), { timeout: 0 });
  try {
    lock.pragma('locking_mode = EXCLUSIVE');
    lock.exec('BEGIN EXCLUSIVE');
    held.add(lock);
    return true;
  } catch (error) {
    lock.close();
    if ((error as { code?: unknown }).code !== 'SQLITE_BUSY') throw error;
    return false;
  }
}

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
  if (!tryLock(folder)) {
    if (process.platform === 'win32') (await import('../desktop/windows/foreground')).passForegroundOn();
    const own = join(folder, `second-start-${randomUUID()}.json`);
    await writeAtomically(own, [Buffer.from(JSON.stringify(args))]);
    for (const end = Date.now() + MAX_WAIT_MS; !tryLock(folder); await wait(RETRY_MS)) {
      // Whoever has read the notice goes on running.
      if (!existsSync(own) || Date.now() > end) return null;
    }
  }
  for (const notice of notices()) rmSync(notice, { recursive: true, force: true, maxRetries: MAX_RETRIES });
  return {
    onSecondStart(listener) {
      const heard = new Set<string>();
      const read = () => {
        try {
          for (const notice of notices()) {
            const second: unknown = heard.has(notice) || JSON.parse(readFileSync(notice, 'utf8'));
            if (Array.isArray(second) && !listener(second.map(String))) continue;
            heard.add(notice);
            rmSync(notice, { force: true });
          }
        } catch (error) {
          if (fileErrorCode(error) === null) throw error;
          // A virus scanner may hold a notice for a moment, and as long as it lies there, a later copy waits.
          setTimeout(read, RETRY_MS).unref();
        }
      };
      watch(folder, { persistent: false }, (_, name) => {
        if (NOTICE.test(name ?? '')) read();
      });
      read();
    },
  };
}
