import { closeSync, fsyncSync, mkdirSync, openSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { Entry } from '@napi-rs/keyring';

/** Where the key lies that seals the program's secrets. */
export interface KeyStore {
  /** Null when it holds none. Fails when the store won't tell. */
  read(): string | null;
  write(key: string): void;
}

const ACCOUNT = 'device-key';

/** The system's own key store, or null on a Linux machine without one. */
export function systemKeyStore(service: string): KeyStore | null {
  let entry: Entry;
  try {
    // Left to choose, it would take the memory of the kernel, which forgets the key when the computer restarts.
    entry = new Entry(service, ACCOUNT, { linux: { store: 'secret-service' } });
  } catch {
    return null;
  }
  return {
    read: () => entry.getPassword(),
    write: (key) => entry.setPassword(key),
  };
}

function flushFolder(path: string): void {
  let folder: number | undefined;
  try {
    folder = openSync(path, 'r');
    fsyncSync(folder);
  } catch {
    // Some file systems flush no folders.
  } finally {
    if (folder !== undefined) closeSync(folder);
  }
}

/** A file that only its owner can read. */
export function fileKeyStore(path: string): KeyStore {
  return {
    read() {
      try {
        return readFileSync(path, 'utf8');
      } catch (error) {
        if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null;
        throw error;
      }
    },
    write(key) {
      mkdirSync(dirname(path), { recursive: true, mode: 0o700 });
      const temporary = `${path}.tmp`;
      writeFileSync(temporary, key, { mode: 0o600, flush: true });
      renameSync(temporary, path);
      flushFolder(dirname(path));
      // The folder itself may be new.
      flushFolder(dirname(dirname(path)));
    },
  };
}
