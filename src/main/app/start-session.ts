import { setTimeout as wait } from 'node:timers/promises';

/** Right after signing in, scanners and profile tools may still hold the files. */
const TRANSIENT_ERRORS = ['EBUSY', 'EPERM', 'EACCES', 'SQLITE_BUSY', 'SQLITE_IOERR'];
const START_ATTEMPTS = 5;
const START_RETRY_MS = 1_500;

/** The database also reports finer codes, which begin with the plain one. */
function isTransient(error: unknown): boolean {
  const code = String((error as { code?: unknown } | null)?.code ?? '');
  return TRANSIENT_ERRORS.some((transient) => code === transient || code.startsWith(`${transient}_`));
}

export async function startSession(
  session: { start(): Promise<void> },
  logError: (scope: string, error: unknown) => void,
): Promise<void> {
  for (let attempt = 1; ; attempt++) {
    try {
      await session.start();
      return;
    } catch (error) {
      if (!isTransient(error) || attempt === START_ATTEMPTS) throw error;
      logError('start-retry', error);
      await wait(START_RETRY_MS);
    }
  }
}
