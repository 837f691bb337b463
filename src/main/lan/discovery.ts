import { createSocket, type RemoteInfo, type Socket } from 'node:dgram';
import { once } from 'node:events';
import { setTimeout as wait } from 'node:timers/promises';
import { isPrivateAddress, normalizeAddress, ownAddresses } from './addresses';
import { isDeviceId, MAX_NAME, type SelfDescription } from './identity';
import { isPort } from './ports';

const GROUP = '224.0.0.167';
const MAX_DATAGRAM = 1_024;
/** Each answer is greeted afterwards, and anybody on the network can make up thousands of them. */
const MAX_FOUND = 64;
/** Further queries are not answered: replies to computers that are not there wait, and would fill the memory. */
const MAX_WAITING = 32;

type DiscoveryDatagram = { type: 'query' } | ({ type: 'reply' | 'announce' } & SelfDescription);

interface DiscoveryOptions {
  /** The UDP port. */
  port: number;
  self(): SelfDescription;
  allowLoopback?: boolean;
  /** Further addresses that are asked. */
  targets?: readonly string[];
  /** When false, nothing goes anywhere but to the targets. */
  asksNetwork?: boolean;
}

/** Tells at which addresses devices answer. Who they really are is learned over TLS afterwards. */
export class Discovery {
  readonly #options: Required<DiscoveryOptions>;
  #listener: Socket | null = null;

  constructor(options: DiscoveryOptions) {
    this.#options = { allowLoopback: false, targets: [], asksNetwork: true, ...options };
  }

  /** Starts answering queries. False when the port is taken: the device is then found only by its address. */
  async listen(): Promise<boolean> {
    if (this.#listener) return true;
    const { port, self } = this.#options;
    if (!isPort(port)) return false;
    const socket = await bound(port).catch(() => null);
    if (!socket) return false;
    this.#listener = socket;
    // Each waiting reply listens for the end of the socket. Node.js warns of more than ten.
    socket.setMaxListeners(2 * MAX_WAITING).on('error', () => this.close());
    let waiting = 0;
    socket.on('message', async (bytes, from) => {
      // Nothing can be sent to port 0, from which a forged datagram may come.
      if (waiting >= MAX_WAITING || from.port === 0 || this.#read(bytes, from)?.type !== 'query') return;
      waiting += 1;
      await send(socket, { type: 'reply', ...self() }, from.port, from.address);
      waiting -= 1;
    });
    for (const { address } of this.#networks()) {
      try {
        socket.addMembership(GROUP, address);
      } catch {
        // Not every adapter knows multicast; the broadcast reaches those.
      }
    }
    await this.#sendToAll(socket, { type: 'announce', ...self() });
    return true;
  }

  close(): void {
    this.#listener?.close();
    this.#listener = null;
  }

  /** The other devices that answer in time, in the order in which they first did. */
  async search(timeoutMs: number): Promise<(SelfDescription & { address: string })[]> {
    const found = new Map<string, SelfDescription & { address: string }>();
    const socket = await bound(0);
    try {
      socket.on('error', () => {});
      socket.on('message', (bytes, from) => {
        const datagram = this.#read(bytes, from);
        if (!datagram || datagram.type === 'query' || datagram.id === this.#options.self().id) return;
        const { id, name, port } = datagram;
        if (found.size >= MAX_FOUND && !found.has(id)) return;
        found.set(id, { id, name, port, address: normalizeAddress(from.address) });
      });
      await this.#sendToAll(socket, { type: 'query' });
      await wait(timeoutMs);
    } finally {
      socket.close();
    }
    return [...found.values()];
  }

  #networks() {
    return this.#options.asksNetwork ? ownAddresses() : [];
  }

  #read(bytes: Buffer, { address }: RemoteInfo): DiscoveryDatagram | null {
    return isPrivateAddress(address, this.#options) ? parseDatagram(bytes) : null;
  }

  async #sendToAll(socket: Socket, datagram: DiscoveryDatagram): Promise<void> {
    const { port, targets, asksNetwork } = this.#options;
    const broadcasts = this.#networks().map(({ broadcast }) => broadcast);
    for (const address of [...(asksNetwork ? [GROUP] : []), ...broadcasts, ...targets]) {
      await send(socket, datagram, port, address);
    }
  }
}

async function bound(port: number): Promise<Socket> {
  // With SO_REUSEADDR the system may hand out a port that another such socket holds.
  const socket = createSocket({ type: 'udp4', reuseAddr: port !== 0 });
  try {
    await once(socket.bind(port), 'listening');
    socket.setBroadcast(true);
    return socket;
  } catch (error) {
    socket.close();
    throw error;
  }
}

/** Never fails: some destinations are always out of reach. */
function send(socket: Socket, datagram: DiscoveryDatagram, port: number, address: string): Promise<void> {
  return new Promise<void>((resolve) => {
    const done = () => {
      socket.off('close', done);
      resolve();
    };
    socket.on('close', done).send(JSON.stringify({ qor: 1, ...datagram }), port, address, done);
  }).catch(() => {});
}

function parseDatagram(bytes: Buffer): DiscoveryDatagram | null {
  if (bytes.length > MAX_DATAGRAM) return null;
  try {
    const { qor, type, id, name, port } = JSON.parse(bytes.toString()) as Record<string, unknown>;
    if (qor !== 1) return null;
    if (type === 'query') return { type };
    const isDevice = isDeviceId(id) && typeof name === 'string' && name.length <= MAX_NAME && isPort(port);
    return isDevice && (type === 'reply' || type === 'announce') ? { type, id, name, port } : null;
  } catch {
    return null;
  }
}
