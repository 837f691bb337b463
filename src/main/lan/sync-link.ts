import type { Duplex } from 'node:stream';
import { Mutex } from '../base/mutex';
import { giveWay } from '../base/pacing';
import type { FocusMessage, FocusSnapshot } from '../modules/focus/focus-message';
import { isChange } from '../sync/incoming-batch';
import { BATCH_ROWS, versionName } from '../sync/outgoing-batch';
import type { SyncStore } from '../sync/sync-store';
import { FileDownload, FileRequests, sendFile } from './file-requests';
import type { FileSync } from './file-sync';
import { type FrameReader, type LanMessage, MAX_BATCH, writeBatch, writeMessage } from './frames';
import { LanError, remoteCode } from './lan-errors';

export interface LinkTiming {
  /** How often the link looks for own changes to announce, and for a locked session. */
  checkMs: number;
  pingMs: number;
  /** How long it waits for anything to arrive. */
  idleMs: number;
}

const LINK_TIMING: Readonly<LinkTiming> = Object.freeze({ checkMs: 1_000, pingMs: 15_000, idleMs: 45_000 });

/**
 * The batches of a long pull grow to this many entries. Ids are random, so even a small batch changes hundreds of
 * index pages, and its commit encrypts each of them again; larger ones would keep the window waiting.
 */
const LONG_PULL_ROWS = 2_000;

/** The focus timer as it travels: the personal workspace goes by its name between devices. */
export interface SharedFocus {
  snapshot(): FocusSnapshot;
  receive(message: Omit<FocusMessage, 'type'>): void;
}

export interface LinkOptions {
  socket: Duplex;
  reader: FrameReader;
  peer: { id: string };
  sync: SyncStore;
  files: FileSync;
  focus: SharedFocus | null;
  now(): number;
  /** After every batch with the number of changes written, and after every request for a file: 1 if it came. */
  onApplied(count: number): void;
  isLocked(): boolean;
  timing?: LinkTiming | undefined;
}

/**
 * Keeps two devices in step for as long as their connection lasts; both run the same loop. Whatever ends the link
 * does so by destroying the socket or by throwing in that loop, and the promise fails with the reason.
 */
export function runLink(options: LinkOptions): Promise<never> {
  return new SyncLink(options).run();
}

export function sendFocus(socket: Duplex, snapshot: FocusSnapshot, now: number): void {
  writeMessage(socket, { type: 'focus', ...snapshot, sentAt: now });
}

class SyncLink {
  readonly #options: LinkOptions;
  readonly #download: FileDownload;
  readonly #requests: FileRequests;
  /** Answers to pulls and to requests for files go out one after another, so that their frames never mix. */
  readonly #answers = new Mutex();
  /** The highest own change number, and the number of kept contents, that the other device was told of. */
  #announced: { seq: number; kept: number };
  /** The versions of rows that came over this link. Sending them back would double the work of a first sync. */
  readonly #theirs = new Set<string>();
  #sharing: string;
  #isPulling = false;
  #pullAgain = false;

  constructor(options: LinkOptions) {
    const { socket, sync, files, onApplied } = options;
    this.#options = options;
    this.#announced = { seq: sync.maxSeq(), kept: files.kept };
    this.#sharing = sync.sharing();
    this.#download = new FileDownload(socket, files);
    this.#requests = new FileRequests(socket, files, this.#download, (isKept) => {
      // The other device has this content already, so it needs no "poke" for it.
      if (isKept) this.#announced.kept += 1;
      // A view that was opened between the row and its content loads again.
      onApplied(isKept ? 1 : 0);
    });
  }

  async run(): Promise<never> {
    const { socket, reader, focus, now, timing = LINK_TIMING } = this.#options;
    reader.maxMessage = MAX_BATCH;
    const timers = [
      setInterval(() => this.#check(), timing.checkMs),
      setInterval(() => this.#send('ping'), timing.pingMs),
    ];
    try {
      this.#pull();
      if (focus) sendFocus(socket, focus.snapshot(), now());
      this.#requests.wantAllMissing();
      for (;;) {
        const { message, data } = await reader.next(timing.idleMs, { inPieces: true });
        // Frames that were read before the link ended are dropped: the device may be forgotten by now, or the vault
        // closed.
        if (socket.destroyed) throw new LanError('LAN_UNREACHABLE');
        if (data) this.#download.onData(data);
        else this.#handle(message);
        if (message?.type === 'batch' && message.more) await giveWay();
      }
    } finally {
      for (const timer of timers) clearInterval(timer);
      socket.destroy();
      this.#download.close();
      this.#requests.close();
    }
  }

  #handle(message: LanMessage): void {
    const { socket, sync, files, focus } = this.#options;
    switch (message.type) {
      case 'pull':
        this.#answer(() => sendSince(socket, sync, message, this.#theirs));
        break;
      case 'batch':
        this.#apply(message);
        break;
      case 'poke':
        this.#pull();
        this.#requests.wantAgain();
        break;
      case 'file-get':
        this.#answer(() => sendFile(socket, files, message.id));
        break;
      case 'file':
        this.#download.onFile(message);
        break;
      case 'file-end':
        this.#download.onEnd();
        break;
      case 'file-missing':
        this.#download.onMissing(message);
        break;
      case 'focus':
        focus?.receive({ timer: message.timer, stamp: message.stamp, sentAt: message.sentAt });
        break;
      case 'ping':
        this.#send('pong');
        break;
      case 'pong':
        break;
      case 'error':
        throw new LanError(remoteCode(message.code));
      default:
        throw new LanError('LAN_PROTOCOL');
    }
  }

  /** Runs every second, so without changes it costs only one look at an index. */
  #check(): void {
    const { socket, sync, files, isLocked } = this.#options;
    if (isLocked()) socket.destroy();
    if (socket.destroyed) return;
    const seq = sync.maxSeq();
    if (seq <= this.#announced.seq && files.kept <= this.#announced.kept) return;
    this.#announced = { seq, kept: files.kept };
    this.#send('poke');

    const sharing = sync.sharing();
    if (sharing === this.#sharing) return;
    // The other device doesn't announce again what this one passed over while a workspace was not shared.
    this.#sharing = sharing;
    this.#pull();
    this.#requests.wantAllMissing();
  }

  /** Asks for the next changes. Calls during a pull are answered by one further pull after it. */
  #pull(): void {
    this.#pullAgain = this.#isPulling;
    if (this.#isPulling) return;
    this.#isPulling = true;
    const { socket, sync, peer } = this.#options;
    writeMessage(socket, { type: 'pull', ...sync.received(peer.id) });
  }

  #apply({ epoch, rows, upTo, more }: LanMessage): void {
    const { sync, peer, onApplied } = this.#options;
    const { applied, files } = sync.apply(peer.id, { epoch, rows, upTo });
    for (const change of (rows as unknown[]).filter(isChange)) this.#theirs.add(versionName(change));
    onApplied(applied);
    this.#requests.want(files);
    if (more === true) return;
    this.#isPulling = false;
    if (this.#pullAgain) this.#pull();
  }

  #answer(write: () => Promise<void>): void {
    const { socket } = this.#options;
    this.#answers.run(() => (socket.destroyed ? undefined : write())).catch(() => socket.destroy());
  }

  #send(type: 'ping' | 'pong' | 'poke'): void {
    writeMessage(this.#options.socket, { type });
  }
}

/** Answers one pull. `known` holds the versions that the other device has; it is used up by the call. */
async function sendSince(
  socket: Duplex,
  sync: SyncStore,
  pull: LanMessage,
  known: Set<string>,
): Promise<void> {
  let cursor = {
    since: Number.isInteger(pull.since) ? (pull.since as number) : 0,
    epoch: String(pull.epoch ?? ''),
  };
  for (let maxRows = BATCH_ROWS; !socket.destroyed; maxRows = Math.min(2 * maxRows, LONG_PULL_ROWS)) {
    const batch = sync.changesSince(cursor, { maxRows, known });
    if (batch.more) for (const change of batch.rows) known.add(versionName(change));
    else known.clear();
    await writeBatch(socket, { type: 'batch', ...batch });
    if (!batch.more) return;
    cursor = { since: batch.upTo, epoch: batch.epoch };
    await giveWay();
  }
}
