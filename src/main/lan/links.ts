import { once } from 'node:events';
import { DomainError } from '@qor/core/errors';
import type { PairedDeviceRecord } from '../../shared/records/lan';
import { throttled } from '../base/pacing';
import { CURRENT_SCHEMA_VERSION } from '../database/migrator';
import type { FocusSnapshot } from '../modules/focus/focus-message';
import { BATCH_ROWS } from '../sync/outgoing-batch';
import type { SyncStore } from '../sync/sync-store';
import { type Connection, type DialledPeer, isRefusal, QUICK, STEP_MS } from './connections';
import type { FileSync } from './file-sync';
import { type LanMessage, writeMessage } from './frames';
import type { PairedDevice } from './identity';
import type { LanContext } from './lan-context';
import { LanError } from './lan-errors';
import { isPort } from './ports';
import { type LinkTiming, runLink, type SharedFocus, sendFocus } from './sync-link';

const DIAL_MS = 15_000;
/** How long a device that is removed here has to hear of it. */
const PART_MS = 1_000;
/** Every event makes the window load again, and a first sync has many batches and thousands of files. */
const REFRESH_MS = 400;
const BULK_REFRESH_MS = 3_000;

interface LinksOptions {
  sync: SyncStore;
  files: FileSync;
  /** Where a device may be listening when it is not where it was. */
  ports: readonly number[];
  timing: LinkTiming | undefined;
  isLocked(): boolean;
  logError(error: unknown): void;
  /** Notes where paired devices are met. Answers whether there was anywhere left to look. */
  lookAround(): Promise<boolean>;
}

interface Link {
  socket: Connection['socket'];
  dialedBy: string;
}

const hasCode = (error: unknown, code: string) => error instanceof DomainError && error.code === code;

/** Keeps one link to every paired device that can be reached. */
export class Links {
  focus: SharedFocus | null = null;
  readonly #lan: LanContext;
  readonly #options: LinksOptions;
  readonly #links = new Map<string, Link>();
  readonly #dialling = new Set<string>();
  /** The devices whose data has another version than this one's. */
  readonly #otherVersion = new Set<string>();
  readonly #showData = throttled(() => this.#lan.emit('data:changed', undefined), REFRESH_MS);
  readonly #showBulk = throttled(this.#showData, BULK_REFRESH_MS);
  readonly #showState = throttled(() => this.#lan.changed(), REFRESH_MS);
  #dialTimer: NodeJS.Timeout | undefined;
  #isDisposed = false;

  constructor(lan: LanContext, options: LinksOptions) {
    this.#lan = lan;
    this.#options = options;
  }

  start(): void {
    if (this.#isDisposed) return;
    clearInterval(this.#dialTimer);
    this.#dialTimer = setInterval(() => this.dialAll(), DIAL_MS).unref();
    this.dialAll();
  }

  dispose(): void {
    this.#isDisposed = true;
    clearInterval(this.#dialTimer);
    for (const { socket } of this.#links.values()) socket.destroy();
    this.#links.clear();
  }

  describe({ trustsUs, ...device }: PairedDevice): PairedDeviceRecord {
    const isLinked = this.#links.has(device.id);
    const hasRemovedUs = trustsUs === false && !isLinked;
    return {
      ...device,
      isLinked,
      syncedAt: this.#options.sync.syncedAt(device.id),
      problem: hasRemovedUs ? 'removed' : this.#otherVersion.has(device.id) ? 'version' : null,
    };
  }

  dialAll(): void {
    if (this.#options.isLocked()) return;
    for (const device of this.#lan.store.devices) {
      if (!this.#links.has(device.id) && !this.#dialling.has(device.id)) void this.#dial(device);
    }
  }

  /** Lasts as long as the link. */
  async accept(connection: Connection, { schema }: LanMessage): Promise<void> {
    const { socket, peer } = connection;
    if (!this.#lan.store.find(peer.id)) throw new LanError('LAN_NOT_TRUSTED');
    if (schema !== CURRENT_SCHEMA_VERSION) {
      this.#noteOtherVersion(peer.id);
      throw new LanError('LAN_VERSION');
    }
    writeMessage(socket, { type: 'link', schema: CURRENT_SCHEMA_VERSION });
    await this.#keep(connection, peer.id);
  }

  /** A linked device is told, and then ends the link by itself. Another one finds out at its next greeting. */
  async forget(deviceId: string): Promise<void> {
    const { socket } = this.#links.get(deviceId) ?? {};
    if (socket) {
      writeMessage(socket, { type: 'error', code: 'LAN_NOT_TRUSTED' });
      await once(socket, 'close', { signal: AbortSignal.timeout(PART_MS) }).catch(() => {});
    }
    this.#links.get(deviceId)?.socket.destroy();
    this.#links.delete(deviceId);
    this.#options.sync.forget(deviceId);
    this.#otherVersion.delete(deviceId);
  }

  publishFocus(snapshot: FocusSnapshot): void {
    for (const { socket } of this.#links.values()) sendFocus(socket, snapshot, this.#lan.now());
  }

  /** A device that is away is nothing to report: the next dial tries again. */
  async #dial(device: PairedDevice): Promise<void> {
    this.#dialling.add(device.id);
    const connection = await this.#reach(device);
    if (!connection) void this.#lookAround();
    try {
      if (!connection) return;
      if (!connection.peer.trustsUs) {
        if (device.trustsUs !== false) await this.#lan.seen(connection.peer);
        return;
      }
      writeMessage(connection.socket, { type: 'link', schema: CURRENT_SCHEMA_VERSION });
      const { schema } = await connection.reader.message('link', STEP_MS);
      if (schema !== CURRENT_SCHEMA_VERSION) throw new LanError('LAN_VERSION');
      await this.#lan.seen(connection.peer);
      await this.#keep(connection, this.#lan.store.id);
    } catch (error) {
      if (hasCode(error, 'LAN_VERSION')) this.#noteOtherVersion(device.id);
    } finally {
      connection?.socket.destroy();
      this.#dialling.delete(device.id);
    }
  }

  /** A router that starts again may give every device another address, and then no dial finds anybody. */
  async #lookAround(): Promise<void> {
    if (!this.#isDisposed && (await this.#options.lookAround())) this.dialAll();
  }

  /** Two programs on one computer take their ports in the order they start, so another one there is no answer. */
  async #reach({ id, address, port: lastPort }: PairedDevice): Promise<Connection<DialledPeer> | null> {
    for (const port of new Set([lastPort, ...this.#options.ports].filter(isPort))) {
      try {
        const connection = await this.#lan.connections.connect(address, port, QUICK);
        if (connection.peer.id === id) return connection;
        connection.socket.destroy();
      } catch (error) {
        if (!isRefusal(error) && !hasCode(error, 'LAN_PROTOCOL')) break;
      }
    }
    return null;
  }

  /** When both devices dial at once, both keep the link that the one with the smaller id dialled. */
  async #keep(connection: Connection, dialedBy: string): Promise<void> {
    const { store, now, changed } = this.#lan;
    const { sync, files, timing, isLocked, logError } = this.#options;
    const { socket, peer } = connection;
    // During the greetings the service may have closed, or the user may have removed the device.
    if (this.#isDisposed || socket.destroyed || !store.find(peer.id)) return;
    const existing = this.#links.get(peer.id);
    if (existing && dialedBy >= existing.dialedBy) return;
    existing?.socket.destroy();

    const link = { socket, dialedBy };
    this.#links.set(peer.id, link);
    this.#otherVersion.delete(peer.id);
    changed();
    const onApplied = (count: number) => {
      if (count > BATCH_ROWS) this.#showBulk();
      else if (count > 0) this.#showData();
      this.#showState();
    };
    try {
      await runLink({ ...connection, sync, files, focus: this.focus, now, isLocked, timing, onApplied });
    } catch (error) {
      // Links end all the time. A batch that cannot be written is worth a line, since it will come again.
      if (!(error instanceof LanError)) logError(error);
      else if (error.code === 'LAN_NOT_TRUSTED') await this.#lan.seen({ ...peer, trustsUs: false });
    } finally {
      if (this.#links.get(peer.id) === link) this.#links.delete(peer.id);
      changed();
    }
  }

  #noteOtherVersion(deviceId: string): void {
    this.#otherVersion.add(deviceId);
    this.#lan.changed();
  }
}
