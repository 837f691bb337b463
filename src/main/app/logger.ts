import { appendFileSync, mkdirSync, renameSync, statSync } from 'node:fs';
import { join } from 'node:path';

const LOG_FILE = 'main.log';
const OLDER_FILE = `${LOG_FILE}.1`;
const MAX_LOG_BYTES = 1024 * 1024;

export interface Logger {
  error(scope: string, error: unknown): void;
}

function textOf(error: unknown): string {
  try {
    return String(error);
  } catch {
    // Anything may be thrown, even what has no text.
    return 'unknown error';
  }
}

/** One entry: when, where and what. Never the payload of a call, so nothing of the user's work gets here. */
function entryOf(scope: string, error: unknown): string {
  const { code = '', stack = textOf(error) } = (error ?? {}) as { code?: unknown; stack?: string };
  return `${new Date().toISOString()} [${scope}] ${code} ${stack}\n`;
}

function rotate(directory: string): void {
  const file = join(directory, LOG_FILE);
  const size = statSync(file, { throwIfNoEntry: false })?.size ?? 0;
  if (size > MAX_LOG_BYTES) renameSync(file, join(directory, OLDER_FILE));
}

/** The log of errors on this computer. It works at once and in order, so that a fatal start can end right after. */
export function createLogger(directory: string): Logger {
  // The terminal that started the program may be closed: as an error of its own, that would be logged there again.
  process.stderr.on('error', () => {});
  return {
    error(scope, error) {
      const entry = entryOf(scope, error);
      try {
        mkdirSync(directory, { recursive: true });
        rotate(directory);
        appendFileSync(join(directory, LOG_FILE), entry);
      } catch {
        // A log that cannot be written must not stop what it was to describe.
      }
      process.stderr.write(entry);
    },
  };
}
