import type { Duplex } from 'node:stream';
import { ChunkQueue, type FileSync } from './file-sync';
import { type LanMessage, MAX_DATA, writeData, writeMessage } from './frames';
import { LanError } from './lan-errors';

const MAX_ECHOED_ID = 100;
/** Thousands of contents may be on neither device. At a poke this many are asked for again at once, the rest later. */
const RETRIES_AT_ONCE = 32;
const RETRY_MS = 30_000;

/** Answers one "file-get". A stored file that turns out to be damaged costs only itself, not the link. */
export async function sendFile(socket: Duplex, files: FileSync, id: unknown): Promise<void> {
  const row = await files.sendable(id);
  const content = row && files.open(row.id);
  const read = async () => content?.next().catch(() => undefined);
  try {
    let piece = await read();
    if (!row || !piece) {
      writeMessage(socket, { type: 'file-missing', id: String(id).slice(0, MAX_ECHOED_ID) });
      return;
    }
    writeMessage(socket, { type: 'file', id, sizeBytes: row.sizeBytes });
    // What is cut short here fails the receiver's check of its size.
    for (; piece && !piece.done; piece = await read()) {
      for (let start = 0; start < piece.value.length; start += MAX_DATA) {
        await writeData(socket, piece.value.subarray(start, start + MAX_DATA));
      }
    }
    writeMessage(socket, { type: 'file-end' });
  } finally {
    await content?.return();
  }
}

interface Request {
  id: string;
  settle(isKept: boolean | Promise<boolean>): void;
}

interface ArrivingFile {
  queue: ChunkQueue;
  bytesLeft: number;
  isKept: Promise<boolean>;
}

/**
 * Fetches the contents that are missing here over one link, one at a time. An id is asked once, so that a damaged
 * file does not travel for ever; only what the other device did not have yet is asked again when it has news.
 * What this link cannot fetch is offered to the others, over which its row may never have come as news.
 */
export class FileRequests {
  readonly #socket: Duplex;
  readonly #files: FileSync;
  readonly #onSettled: (isKept: boolean) => void;
  readonly #wanted = new Set<string>();
  /** What has been missing for longer, and so must not keep a new file waiting. */
  readonly #backlog = new Set<string>();
  readonly #tried = new Set<string>();
  /** What the other device did not have, in the order in which it first said so. */
  readonly #notThere = new Set<string>();
  #retryTimer: NodeJS.Timeout | undefined;
  #isFetching = false;
  #asked: Request | null = null;
  #arriving: ArrivingFile | null = null;

  constructor(socket: Duplex, files: FileSync, onSettled: (isKept: boolean) => void) {
    this.#socket = socket;
    this.#files = files;
    this.#onSettled = onSettled;
    files.unfetched.on('ids', this.#wantLater);
  }

  /** For the files whose rows have just come. */
  want(ids: readonly string[]): void {
    this.#add(this.#wanted, ids);
  }

  /** For the start of the link, and for a workspace that is shared again. */
  wantAllMissing(): void {
    this.#tried.clear();
    this.#files.missing().then(this.#wantLater, () => this.#socket.destroy());
  }

  /** The other device has news, which may be contents. */
  wantAgain(): void {
    this.#retry([...this.#notThere].slice(-RETRIES_AT_ONCE), this.#wanted);
    this.#retryTimer ??= setTimeout(() => {
      this.#retryTimer = undefined;
      this.#retry([...this.#notThere].slice(0, -RETRIES_AT_ONCE), this.#backlog);
    }, RETRY_MS);
  }

  onFile({ id, sizeBytes }: LanMessage): void {
    if (!this.#asked || id !== this.#asked.id || this.#arriving) throw new LanError('LAN_PROTOCOL');
    this.#notThere.delete(this.#asked.id);
    const queue = new ChunkQueue();
    const isKept = this.#files.receive(this.#asked.id, queue);
    // A file that was refused here still comes to its end, and the queue swallows it.
    void isKept.then(() => queue.fail(new Error('The file is settled')));
    this.#arriving = { queue, isKept, bytesLeft: Number.isInteger(sizeBytes) ? (sizeBytes as number) : 0 };
  }

  onData(data: Buffer): void {
    const file = this.#arriving;
    if (!file || data.length > file.bytesLeft) throw new LanError('LAN_PROTOCOL');
    file.bytesLeft -= data.length;
    file.queue.push(data);
  }

  onEnd(): void {
    const file = this.#arriving;
    if (!file) throw new LanError('LAN_PROTOCOL');
    this.#arriving = null;
    file.queue.end();
    this.#settle(file.isKept);
  }

  onMissing({ id }: LanMessage): void {
    if (!this.#asked || id !== this.#asked.id || this.#arriving) return;
    this.#notThere.add(this.#asked.id);
    this.#settle(false);
  }

  /** Nothing is kept of a file that has not come to its end. */
  close(): void {
    clearTimeout(this.#retryTimer);
    this.#arriving?.queue.fail(new LanError('LAN_UNREACHABLE'));
    this.#settle(false);
    this.#files.unfetched.off('ids', this.#wantLater).emit('ids', [...this.#wanted, ...this.#backlog]);
  }

  readonly #wantLater = (ids: readonly string[]): void => this.#add(this.#backlog, ids);

  #add(queue: Set<string>, ids: readonly string[]): void {
    for (const id of ids) queue.add(id);
    if (!this.#isFetching) this.#fetch().catch(() => this.#socket.destroy());
  }

  #retry(ids: readonly string[], queue: Set<string>): void {
    for (const id of ids) this.#tried.delete(id);
    this.#add(queue, ids);
  }

  #takeNext(): string | undefined {
    if (this.#socket.destroyed) return undefined;
    const queue = this.#wanted.size > 0 ? this.#wanted : this.#backlog;
    const [id] = queue;
    if (id !== undefined) queue.delete(id);
    return id;
  }

  async #fetch(): Promise<void> {
    this.#isFetching = true;
    for (let id = this.#takeNext(); id !== undefined; id = this.#takeNext()) {
      if (this.#tried.has(id)) continue;
      if (await this.#files.isMissing(id)) await this.#request(id);
      else this.#notThere.delete(id);
    }
    this.#isFetching = false;
  }

  async #request(id: string): Promise<void> {
    const isKept = await this.#ask(id);
    if (!isKept) this.#files.unfetched.emit('ids', [id]);
    this.#onSettled(isKept);
  }

  /** Answers whether the content came and was kept. */
  #ask(id: string): Promise<boolean> {
    this.#tried.add(id);
    return new Promise((settle) => {
      this.#asked = { id, settle };
      if (this.#socket.destroyed) this.#settle(false);
      else writeMessage(this.#socket, { type: 'file-get', id });
    });
  }

  #settle(isKept: boolean | Promise<boolean>): void {
    this.#asked?.settle(isKept);
    this.#asked = null;
  }
}
