/*
 * Puts discovery, scanning, pairing, questions and links behind one object with a single shared
 * `LanContext`, through which the parts tell the window of changes. Requests of the window come in
 * through the public methods. Connections of other devices come in through `#serve`, which hands
 * each to the links, a workspace transfer or pairing by the type of its first message. What should
 * be open depends on visibility and on the number of paired devices, so a method that alters
 * either calls `#updateListening` afterwards. `start` begins the dialling, and `dispose` is final.
 */
import type { ValidPayload } from '../../shared/ipc-contract';
import type { FoundDevice, LanState, ScanReport, SentWorkspace } from '../../shared/records/lan';
import { Mutex } from '../base/mutex';
import { coalesced } from '../base/pacing';
import type { FocusSnapshot } from '../modules/focus/focus-message';
import type { SyncStore } from '../sync/sync-store';
import { shownAddresses } from './addresses';
import { type Connection, Connections, STEP_MS } from './connections';
import { Discovery } from './discovery';
import type { FileSync } from './file-sync';
import { discover, foundDevice, probe, Scanner } from './finding';
import type { LanStore, Peer } from './identity';
import type { Emit, LanContext } from './lan-context';
import { LanError } from './lan-errors';
import { Links } from './links';
import { LAN_PORT, LAST_LAN_PORT, portsFrom } from './ports';
import { Questions } from './questions';
import type { LinkTiming, SharedFocus } from './sync-link';
import { receiveWorkspace, sendWorkspace, type TransferParts } from './transfer';
import { VISIBLE_MS, Visibility } from './visibility';

/** An installed program gives none of these. */
export interface LanOptions {
  /** The first TCP port to listen on, and the UDP port of discovery; 0 listens on any free port. */
  port?: number | undefined;
  allowLoopback?: boolean;
  /** When given, the datagrams of discovery go to these addresses and nowhere else. */
  searchTargets?: readonly string[];
  /** When given, a scan asks exactly these addresses. */
  scanTargets?: readonly string[];
  /**
   * Left out, discovery takes `port`, so a 0 given there reaches it too.
   */
  discoveryPort?: number;
  linkTiming?: LinkTiming;
}

interface LanParts extends TransferParts {
  store: LanStore;
  sync: SyncStore;
  files: FileSync;
  now(): number;
  emit: Emit;
  isLocked(): boolean;
  logError(error: unknown): void;
  options: LanOptions;
}

/** Its curve arithmetic takes a while to load, and on most days nobody pairs. */
const pairing = () => import('./pairing');

/** Where the program meets the user's other devices, for as long as the vault is open. */
export class LanService {
  readonly store: LanStore;
  readonly sync: SyncStore;
  /**
   * Kept whole because sending and receiving a workspace take it as it is.
   */
  readonly #parts: LanParts;
  readonly #lan: LanContext;
  readonly #visibility: Visibility;
  readonly #discovery: Discovery;
  readonly #scanner: Scanner;
  readonly #links: Links;
  /** Opening a port takes a moment, in which the next change may come. */
  readonly #listening = new Mutex();
  /** The window asks again at every change of data, and other devices refuse one that greets them that often. */
  readonly #search = coalesced(() => discover(this.#lan, this.#discovery));
  #visibilityTimer: NodeJS.Timeout | undefined;
  /**
   * The outcome of the last attempt to listen for searches. It can lag behind the visibility, so
   * `state` combines the two.
   */
  #isDiscoverable = false;
  #isDisposed = false;

  constructor(parts: LanParts) {
    const { store, sync, files, now, emit, isLocked, logError, options } = parts;
    const { port = LAN_PORT, allowLoopback = false, searchTargets, scanTargets, linkTiming } = options;
    this.store = store;
    this.sync = sync;
    this.#parts = parts;
    this.#visibility = new Visibility(now);
    const connections = new Connections({
      store,
      now,
      port,
      allowLoopback,
      isVisible: () => this.#visibility.isVisible,
      // A closure, since `#serve` reads `#lan` and `#links`, which are assigned further down. No
      // connection may be served before the constructor is through.
      serve: (connection) => this.#serve(connection),
    });
    const questions = new Questions((request) => emit('lan:request', request));
    const changed = () => emit('lan:changed', undefined);
    // Only a device that is already paired is written down again, for instance with a new address.
    // A greeting from a stranger leaves the store as it was.
    const seen = async (peer: Peer) => {
      if (store.find(peer.id)) await store.remember(peer).then(changed);
    };
    this.#lan = { store, connections, questions, now, emit, changed, seen };
    // Giving targets turns off asking the network, and so does an empty list of them, because the
    // test is for undefined and not for length.
    this.#discovery = new Discovery({
      port: options.discoveryPort ?? port,
      self: () => connections.self(),
      allowLoopback,
      targets: searchTargets ?? [],
      asksNetwork: !searchTargets,
    });
    // With the default port these are 47420 to 47429. With port 0 the list is empty, and the links
    // can only try the port where a device was last met.
    const ports = portsFrom(port);
    this.#scanner = new Scanner(this.#lan, ports, scanTargets);
    this.#links = new Links(this.#lan, {
      sync,
      files,
      ports,
      timing: linkTiming,
      isLocked,
      logError,
      lookAround: () => this.#scanner.lookAround(),
    });
  }

  /** A device that cannot listen can still dial. */
  async start(): Promise<void> {
    // The links start once the attempt to listen has settled, whichever way it went, and a failure
    // still reaches the caller.
    await this.#updateListening().finally(() => this.#links.start());
  }

  dispose(): void {
    // An update of the listening may be queued or in the middle of an await at this moment. It
    // reads this flag afterwards and leaves nothing of discovery open.
    this.#isDisposed = true;
    clearTimeout(this.#visibilityTimer);
    this.#links.dispose();
    this.#scanner.cancel();
    // Open questions end with LAN_REJECTED and not with a no, so `answerPairing` throws before it
    // would write `paired`.
    this.#lan.questions.rejectAll();
    this.#discovery.close();
    this.#lan.connections.close();
  }

  state(): LanState {
    const { connections, store, questions } = this.#lan;
    const visibility = this.#visibility.state();
    return {
      ...visibility,
      self: { ...connections.self(), addresses: shownAddresses() },
      isListening: connections.isListening,
      isDiscoverable: visibility.isVisible && this.#isDiscoverable,
      ports: { first: LAN_PORT, last: LAST_LAN_PORT },
      receive: store.receive,
      devices: store.devices.map((device) => this.#links.describe(device)),
      questions: questions.open,
    };
  }

  async setVisible({ visible, password }: ValidPayload<'lan', 'setVisible'>): Promise<LanState> {
    // Without this, showing the device a second time would leave the first timer running, and that
    // would cut the new period short.
    clearTimeout(this.#visibilityTimer);
    if (visible) {
      this.#visibility.show(password);
      // Goes through the whole method, so that running out of time also updates the ports and
      // tells the window. Nobody awaits this call, hence the catch.
      const hide = () => this.setVisible({ visible: false }).catch(this.#parts.logError);
      this.#visibilityTimer = setTimeout(hide, VISIBLE_MS).unref();
    } else {
      this.#visibility.hide();
    }
    await this.#updateListening();
    return this.#announce();
  }

  newCode(): LanState {
    this.#visibility.newCode();
    return this.#announce();
  }

  async rename({ name }: ValidPayload<'lan', 'rename'>): Promise<LanState> {
    await this.store.update({ name });
    return this.#announce();
  }

  async setReceive({ receive }: ValidPayload<'lan', 'setReceive'>): Promise<LanState> {
    await this.store.update({ receive });
    await this.#updateListening();
    return this.#announce();
  }

  async discover(): Promise<{ devices: FoundDevice[] }> {
    return { devices: await this.#search() };
  }

  scan(): Promise<ScanReport> {
    return this.#scanner.scan();
  }

  cancelScan(): void {
    this.#scanner.cancel();
  }

  probe({ address, port = LAN_PORT }: ValidPayload<'lan', 'probe'>): Promise<FoundDevice> {
    return probe(this.#lan, address, port);
  }

  async pair({
    address,
    port = LAN_PORT,
    code,
  }: ValidPayload<'lan', 'pair'>): Promise<{ device: FoundDevice }> {
    // Loaded before the connection is opened, because the other device waits only for STEP_MS for
    // the first message after the greeting.
    const { initiatePairing } = await pairing();
    const connection = await this.#lan.connections.connect(address, port);
    await initiatePairing(this.#lan, connection, code);
    // Reached only when the other user has agreed, since a wrong code and a refusal both throw
    // above. That connection has been hung up by then, so `#trust` dials anew for the link.
    await this.#trust(connection.peer);
    return { device: foundDevice(this.#lan, connection.peer) };
  }

  answer({ requestId, accept }: ValidPayload<'lan', 'answer'>): void {
    // Wakes the `ask` that waits under this id. A question that has timed out or lost its
    // connection is no longer there, and then this throws NOT_FOUND.
    this.#lan.questions.answer(requestId, accept);
  }

  async forget({ id }: ValidPayload<'lan', 'forget'>): Promise<void> {
    // The link goes first, while its other end can still be told, which may take up to a second.
    // The record follows, and with the last record the port closes unless the device is visible.
    await this.#links.forget(id);
    await this.store.forget(id);
    await this.#updateListening();
    this.#lan.changed();
  }

  sendWorkspace(payload: ValidPayload<'lan', 'sendWorkspace'>): Promise<SentWorkspace> {
    return sendWorkspace(this.#lan, this.#parts, payload);
  }

  attachFocus(focus: SharedFocus): void {
    // Read when a link begins, so a link that is already running keeps what was attached before.
    this.#links.focus = focus;
  }

  publishFocus(snapshot: FocusSnapshot): void {
    this.#links.publishFocus(snapshot);
  }

  /** A device that only looks who is here has left by the time the next message is awaited. */
  async #serve(connection: Connection): Promise<void> {
    const { reader, peer } = connection;
    if (this.#parts.isLocked()) throw new LanError('LOCKED');
    await this.#lan.seen(peer);
    const { message } = await reader.next(STEP_MS);
    // Asked again because the session may have been locked during the wait for the message.
    if (this.#parts.isLocked()) throw new LanError('LOCKED');
    if (message?.type === 'link') await this.#links.accept(connection, message);
    else if (message?.type === 'offer') await receiveWorkspace(this.#lan, this.#parts, connection, message);
    else if (message?.type === 'pair') {
      // A wrong code throws and a refusal gives false, so only an agreement leads to `#trust`.
      const { answerPairing } = await pairing();
      if (await answerPairing(this.#lan, this.#visibility, connection, message)) await this.#trust(peer);
    }
  }

  /**
   * Both sides of a pairing end up here and may dial each other at once. `Links` then keeps the
   * link dialled by the smaller id: of "a" and "b", the one from "a".
   */
  async #trust(peer: Peer): Promise<void> {
    await this.store.remember(peer, { isNew: true });
    await this.#updateListening();
    this.#lan.changed();
    this.#links.dialAll();
  }

  /** No port is open unless somebody may pair or is paired, and searches are answered only in the first case. */
  #updateListening(): Promise<void> {
    const { connections, store } = this.#lan;
    return this.#listening.run(async () => {
      if (this.#isDisposed) return;
      // Read inside the lock, so that of several queued updates the last one acts on the newest
      // visibility.
      const { isVisible } = this.#visibility;
      if (isVisible || store.devices.length > 0) await connections.listen();
      else connections.stopListening();
      // While the device is hidden, discovery is not even asked to listen. The await gives
      // `dispose` a chance to run, which is why the flag is looked at once more below.
      this.#isDiscoverable = isVisible && (await this.#discovery.listen());
      if (!isVisible || this.#isDisposed) this.#discovery.close();
    });
  }

  #announce(): LanState {
    this.#lan.changed();
    return this.state();
  }
}
