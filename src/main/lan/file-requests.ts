import type { Duplex } from 'node:stream';
import { ChunkQueue, type FileSync, type Receipt } from './file-sync';
import { type LanMessage, MAX_DATA, writeData, writeMessage } from './frames';
import { LanError } from './lan-errors';

const MAX_ECHOED_ID = 100;
/**
 * After a "poke", so many missing contents are asked for again at once, the others later: thousands may be on neither
 * device.
 */
const RETRIES_AT_ONCE = 32;
const RETRY_MS = 30_000;

/** Answers one "file-get". A damaged stored file is not sent, and the link goes on. */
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

type Outcome = Receipt | 'missing';

interface ArrivingFile {
  queue: ChunkQueue;
  bytesLeft: number;
  outcome: Promise<Outcome>;
}

/** Brings one content at a time over a link: a "file-get" goes out, and its answer comes in frame by frame. */
export class FileDownload {
  readonly #socket: Duplex;
  readonly #files: FileSync;
  #asked: { id: string; settle(outcome: Outcome | Promise<Outcome>): void } | null = null;
  #arriving: ArrivingFile | null = null;

  constructor(socket: Duplex, files: FileSync) {
    this.#socket = socket;
    this.#files = files;
  }

  /** The caller waits for the answer before it asks again. */
  ask(id: string): Promise<Outcome> {
    return new Promise((settle) => {
      this.#asked = { id, settle };
      if (this.#socket.destroyed) this.#settle('missing');
      else writeMessage(this.#socket, { type: 'file-get', id });
    });
  }

  onFile({ id, sizeBytes }: LanMessage): void {
    if (!this.#asked || id !== this.#asked.id || this.#arriving) throw new LanError('LAN_PROTOCOL');
    const queue = new ChunkQueue();
    const outcome = this.#files.receive(this.#asked.id, queue).then((receipt) => {
      // The other device sends a refused file to its end all the same. The failed queue drops that data.
      queue.fail(new Error('The file is settled'));
      return receipt;
    });
    this.#arriving = { queue, outcome, bytesLeft: Number.isInteger(sizeBytes) ? (sizeBytes as number) : 0 };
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
    this.#settle(file.outcome);
  }

  onMissing({ id }: LanMessage): void {
    if (id === this.#asked?.id && !this.#arriving) this.#settle('missing');
  }

  /** A file that has arrived only in part is dropped. */
  close(): void {
    this.#arriving?.queue.fail(new LanError('LAN_UNREACHABLE'));
    this.#settle('missing');
  }

  #settle(outcome: Outcome | Promise<Outcome>): void {
    this.#asked?.settle(outcome);
    this.#asked = null;
  }
}

/**
 * Decides which of the contents that are missing here a link brings next. One that failed is not asked for
 * again, so that a damaged file does not travel for ever, unless the other device did not have it and now has news, or
 * the disk here had no room. The ids of contents that this link cannot bring are handed to the links of the other
 * devices.
 */
export class FileRequests {
  readonly #socket: Duplex;
  readonly #files: FileSync;
  readonly #download: FileDownload;
  readonly #onSettled: (isKept: boolean) => void;
  #queue = new Set<string>();
  readonly #failed = new Set<string>();
  /** The contents that the other device did not have, or for which there was no room here, the latest last. */
  readonly #postponed = new Set<string>();
  #retryTimer: NodeJS.Timeout | undefined;
  #isFetching = false;

  constructor(socket: Duplex, files: FileSync, download: FileDownload, onSettled: (isKept: boolean) => void) {
    this.#socket = socket;
    this.#files = files;
    this.#download = download;
    this.#onSettled = onSettled;
    files.unfetched.on('ids', this.#wantLater);
  }

  /** For the files whose rows have just come: what has been missing for longer must not keep them waiting. */
  want(ids: readonly string[]): void {
    this.#queue = new Set([...ids, ...this.#queue]);
    this.#fetch();
  }

  /** For the start of the link, and for a workspace that is shared again. */
  wantAllMissing(): void {
    this.#failed.clear();
    this.#files.missing().then(this.#wantLater, () => this.#socket.destroy());
  }

  /** The other device has news, which may be contents. */
  wantAgain(): void {
    const latest = [...this.#postponed].slice(-RETRIES_AT_ONCE);
    for (const id of latest) this.#failed.delete(id);
    this.want(latest);
    this.#retryLater();
  }

  close(): void {
    clearTimeout(this.#retryTimer);
    this.#files.unfetched.off('ids', this.#wantLater).emit('ids', [...this.#queue]);
  }

  #retryLater(): void {
    this.#retryTimer ??= setTimeout(() => {
      this.#retryTimer = undefined;
      for (const id of this.#postponed) this.#failed.delete(id);
      this.#wantLater([...this.#postponed]);
    }, RETRY_MS);
  }

  readonly #wantLater = (ids: readonly string[]): void => {
    for (const id of ids) this.#queue.add(id);
    this.#fetch();
  };

  #fetch(): void {
    if (!this.#isFetching) this.#fetchAll().catch(() => this.#socket.destroy());
  }

  async #fetchAll(): Promise<void> {
    const { arriving } = this.#files;
    this.#isFetching = true;
    for (let id = this.#next(); id !== undefined && !this.#socket.destroyed; id = this.#next()) {
      this.#queue.delete(id);
      if (this.#failed.has(id)) continue;
      arriving.add(id);
      if (await this.#files.isMissing(id)) await this.#bring(id);
      else this.#postponed.delete(id);
      arriving.delete(id);
    }
    this.#isFetching = false;
  }

  /** What another link is bringing comes last: all begin with the same files, and that one may be slow. */
  #next(): string | undefined {
    const [first] = this.#queue;
    for (const id of this.#queue) if (!this.#files.arriving.has(id)) return id;
    return first;
  }

  async #bring(id: string): Promise<void> {
    const outcome = (await this.#files.hasRoomFor(id)) ? await this.#download.ask(id) : 'full';
    if (outcome === 'missing' || outcome === 'full') this.#postponed.add(id);
    else this.#postponed.delete(id);
    if (outcome === 'full' && !this.#socket.destroyed) this.#retryLater();
    if (outcome !== 'kept') {
      this.#failed.add(id);
      this.#files.unfetched.emit('ids', [id]);
    }
    this.#onSettled(outcome === 'kept');
  }
}
