/*
 * Keeps the updater's state in memory and mirrors it to one JSON file. Loading checks the parsed
 * content field by field, so a damaged file yields defaults instead of an error. Changes are
 * merged into memory first and then written one at a time under a mutex. Await the load before the
 * first update, because loading replaces the whole state.
 */
import { randomUUID } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { writeAtomically } from '../base/atomic-write';
import { Mutex } from '../base/mutex';
import { isVersion } from './versions';

const MAX_NOTES = 20;
const INSTALL_ID = /^[0-9a-f-]{36}$/;

export interface UpdateStoreData {
  automatic: boolean;
  installId: string;
  lastVersion: string | null;
  installing: { version: string; notes: string[] } | null;
  updated: { from: string | null; to: string; notes: string[] } | null;
  failed: string | null;
}

const versionOf = (value: unknown) => (isVersion(value) ? value : null);

const notesOf = (notes: unknown): string[] =>
  Array.isArray(notes) ? notes.filter((note) => typeof note === 'string').slice(0, MAX_NOTES) : [];

/**
 * Each field is judged alone, so one bad value costs only itself: an `installing` with a valid
 * version and `notes: 5` keeps its version and gets an empty list. A new install id exists only in
 * memory until an update saves it.
 */
function sanitize(stored: unknown): UpdateStoreData {
  const data = (typeof stored === 'object' && stored !== null ? stored : {}) as Record<string, unknown>;
  // The cast proves nothing: a stored number or string gets through as well, finds no `version`
  // below and ends as null.
  const installing = data.installing as { version?: unknown; notes?: unknown } | null | undefined;
  const updated = data.updated as { from?: unknown; to?: unknown; notes?: unknown } | null | undefined;
  return {
    automatic: typeof data.automatic === 'boolean' ? data.automatic : true,
    installId:
      typeof data.installId === 'string' && INSTALL_ID.test(data.installId) ? data.installId : randomUUID(),
    lastVersion: versionOf(data.lastVersion),
    installing: isVersion(installing?.version)
      ? { version: installing.version, notes: notesOf(installing.notes) }
      : null,
    updated: isVersion(updated?.to)
      ? { from: versionOf(updated.from), to: updated.to, notes: notesOf(updated.notes) }
      : null,
    failed: versionOf(data.failed),
  };
}

/** What the updater remembers between two runs of the program. */
export class UpdateStore {
  readonly #file: string;
  readonly #writes = new Mutex();
  data: UpdateStoreData = sanitize(null);

  constructor({ file }: { file: string }) {
    this.#file = file;
  }

  async load(): Promise<void> {
    let stored: unknown = null;
    try {
      stored = JSON.parse(await readFile(this.#file, 'utf8'));
    } catch {
      // Missing or unreadable: begin anew.
    }
    this.data = sanitize(stored);
  }

  /** The change counts at once; the answer is the end of its save. An older state never overwrites a newer one. */
  update(patch: Partial<UpdateStoreData>): Promise<void> {
    this.data = { ...this.data, ...patch };
    // The text is fixed before the wait for the mutex, so each write holds the state as of its own
    // call.
    const json = JSON.stringify(this.data, null, 2);
    return this.#writes.run(async () => {
      await writeAtomically(this.#file, [Buffer.from(json)]);
    });
  }
}
