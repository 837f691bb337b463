import { createHash } from 'node:crypto';
import { EventEmitter } from 'node:events';
import { isDiskFull } from '../base/file-errors';
import type { Database } from '../database/connection';
import { prepared } from '../database/statements';
import type { FileStore } from '../files/file-store';
import { FILE_TABLES } from '../sync/sync-tables';

interface FileRow {
  id: string;
  sizeBytes: number;
  sha256: string;
}

/** What became of an arriving content: "full" when the disk had no room for it. */
export type Receipt = 'kept' | 'refused' | 'full';

/** The rows whose contents may travel: live ones, unless their workspace is known not to be shared. */
const SHARED_FILES = FILE_TABLES.map(
  (table) => `
    SELECT file.id, size_bytes AS sizeBytes, sha256 FROM ${table} AS file
    LEFT JOIN sync_rows ON table_name = '${table}' AND row_key = file.id
    LEFT JOIN workspaces ON workspaces.id = sync_rows.workspace_id
    WHERE file.deleted_at IS NULL AND sync_enabled IS NOT 0`,
);
const ALL_FILES = SHARED_FILES.join(' UNION ALL ');
const ONE_FILE = SHARED_FILES.map((select) => `${select} AND file.id = :id`).join(' UNION ALL ');

/** The contents of stored files, which follow their rows to the other devices. */
export class FileSync {
  /** How many contents were kept since the vault opened: a link that sees it grow has news for its device. */
  kept = 0;
  /** The contents that some link is bringing. */
  readonly arriving = new Set<string>();
  /** Each link listens here for the contents that another one could not fetch. */
  readonly unfetched = new EventEmitter<{ ids: [readonly string[]] }>().setMaxListeners(0);
  readonly #db: Database;
  readonly #fileStore: FileStore;

  constructor({ db, fileStore }: { db: Database; fileStore: FileStore }) {
    this.#db = db;
    this.#fileStore = fileStore;
  }

  async missing(): Promise<string[]> {
    const missing: string[] = [];
    for (const { id } of prepared<FileRow>(this.#db, ALL_FILES).all()) {
      if (!(await this.#fileStore.has(id))) missing.push(id);
    }
    return missing;
  }

  async isMissing(id: string): Promise<boolean> {
    return this.#row(id) !== undefined && !(await this.#fileStore.has(id));
  }

  async hasRoomFor(id: string): Promise<boolean> {
    return this.#fileStore.hasRoomFor(this.#row(id)?.sizeBytes ?? 0);
  }

  async sendable(id: unknown): Promise<FileRow | null> {
    const row = typeof id === 'string' ? this.#row(id) : undefined;
    return row && (await this.#fileStore.has(row.id)) ? row : null;
  }

  open(id: string): AsyncGenerator<Buffer, void, undefined> {
    return this.#fileStore.plain(id);
  }

  /**
   * Keeps the content only when it is what its row describes. The check fails the write itself, so a wrong content is
   * never in place, not even over a good one that another link has just brought.
   */
  async receive(id: string, chunks: AsyncIterable<Uint8Array>): Promise<Receipt> {
    try {
      const row = this.#row(id);
      if (!row) return 'refused';
      await this.#fileStore.put(id, checked(chunks, row), () => {
        if (!this.#row(id)) throw new Error('Removed while it arrived');
      });
      this.kept += 1;
      return 'kept';
    } catch (error) {
      return isDiskFull(error) ? 'full' : 'refused';
    }
  }

  #row(id: string): FileRow | undefined {
    return prepared<FileRow>(this.#db, ONE_FILE).get({ id });
  }
}

async function* checked(chunks: AsyncIterable<Uint8Array>, { sizeBytes, sha256 }: FileRow) {
  const digest = createHash('sha256');
  let size = 0;
  for await (const chunk of chunks) {
    size += chunk.length;
    if (size > sizeBytes) throw new Error('Larger than its row says');
    digest.update(chunk);
    yield chunk;
  }
  if (size !== sizeBytes || digest.digest('hex') !== sha256) throw new Error('Not what its row says');
}

/** Carries the data of one arriving file from the link to its one reader. */
export class ChunkQueue implements AsyncIterable<Uint8Array> {
  #chunks: Uint8Array[] = [];
  #isEnded = false;
  #failure: Error | null = null;
  #wake = () => {};

  /** After a failure nobody will read it, so nothing more is held. */
  push(chunk: Uint8Array): void {
    if (!this.#failure) this.#chunks.push(chunk);
    this.#wake();
  }

  end(): void {
    this.#isEnded = true;
    this.#wake();
  }

  fail(error: Error): void {
    this.#failure ??= error;
    this.#chunks = [];
    this.#wake();
  }

  async *[Symbol.asyncIterator](): AsyncGenerator<Uint8Array, void, undefined> {
    for (;;) {
      if (this.#failure) throw this.#failure;
      const chunk = this.#chunks.shift();
      if (chunk) yield chunk;
      else if (this.#isEnded) return;
      else
        await new Promise<void>((resolve) => {
          this.#wake = resolve;
        });
    }
  }
}
