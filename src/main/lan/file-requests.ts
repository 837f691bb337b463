import type { Duplex } from 'node:stream';
import { ChunkQueue, type FileSync } from './file-sync';
import { type LanMessage, MAX_DATA, writeData, writeMessage } from './frames';
import { LanError } from './lan-errors';

const MAX_ECHOED_ID = 100;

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
 */
export class FileRequests {
  readonly #socket: Duplex;
  readonly #files: FileSync;
  readonly #onSettled: (isKept: boolean) => void;
  readonly #wanted = new Set<string>();
  readonly #tried = new Set<string>();
  #notThere: string[] = [];
  #isFetching = false;
  #asked: Request | null = null;
  #arriving: ArrivingFile | null = null;

  constructor(socket: Duplex, files: FileSync, onSettled: (isKept: boolean) => void) {
    this.#socket = socket;
    this.#files = files;
    this.#onSettled = onSettled;
  }

  want(ids: readonly string[]): void {
    for (const id of ids) if (!this.#tried.has(id)) this.#wanted.add(id);
    if (!this.#isFetching) this.#fetch().catch(() => this.#socket.destroy());
  }

  /** For the start of the link, and for a workspace that is shared again. */
  wantAllMissing(): void {
    this.#tried.clear();
    this.#files.missing().then(
      (ids) => this.want(ids),
      () => this.#socket.destroy(),
    );
  }

  wantAgain(): void {
    const ids = this.#notThere;
    this.#notThere = [];
    for (const id of ids) this.#tried.delete(id);
    this.want(ids);
  }

  onFile({ id, sizeBytes }: LanMessage): void {
    if (!this.#asked || id !== this.#asked.id || this.#arriving) throw new LanError('LAN_PROTOCOL');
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
    this.#notThere.push(this.#asked.id);
    this.#settle(false);
  }

  /** Nothing is kept of a file that has not come to its end. */
  close(): void {
    this.#wanted.clear();
    this.#arriving?.queue.fail(new LanError('LAN_UNREACHABLE'));
    this.#settle(false);
  }

  async #fetch(): Promise<void> {
    this.#isFetching = true;
    // The loop also meets the ids that are wanted while it runs.
    for (const id of this.#wanted) {
      this.#wanted.delete(id);
      if (!(await this.#files.isMissing(id)) || this.#socket.destroyed) continue;
      this.#tried.add(id);
      const isKept = await new Promise<boolean>((settle) => {
        this.#asked = { id, settle };
        writeMessage(this.#socket, { type: 'file-get', id });
      });
      this.#onSettled(isKept);
    }
    this.#isFetching = false;
  }

  #settle(isKept: boolean | Promise<boolean>): void {
    this.#asked?.settle(isKept);
    this.#asked = null;
  }
}
