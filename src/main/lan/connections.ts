import { constants } from 'node:crypto';
import { once } from 'node:events';
import type { AddressInfo, Socket } from 'node:net';
import {
  connect,
  createSecureContext,
  createServer,
  type SecureContext,
  type Server,
  type TLSSocket,
} from 'node:tls';
import { MINUTE_MS } from '@qor/core/dates';
import { DomainError, type ErrorCode } from '@qor/core/errors';
import { isDiskFull } from '../base/file-errors';
import { isPrivateAddress, normalizeAddress } from './addresses';
import { fingerprintOf } from './certificate';
import { FrameReader, type LanMessage, writeMessage } from './frames';
import { isDeviceId, type LanStore, MAX_NAME, type Peer, type SelfDescription } from './identity';
import { LanError } from './lan-errors';
import { isPort, portsFrom } from './ports';

const CONNECT_MS = 5_000;
/** The longest wait for one message. */
export const STEP_MS = 30_000;
/** Time for the last message to be read before the connection is destroyed, whatever the other side does. */
const LINGER_MS = 1_000;

const MAX_CONNECTIONS = 8;
const MAX_PER_MINUTE = 30;
const MAX_COUNTED_ADDRESSES = 1_000;
/** The limits above apply after the TLS handshake; these bound what never gets that far. */
const MAX_SOCKETS = 64;
const HANDSHAKE_MS = 10_000;

const NOBODY_THERE: ReadonlySet<unknown> = new Set([
  'EHOSTUNREACH',
  'ENETUNREACH',
  'ETIMEDOUT',
  'EADDRNOTAVAIL',
]);
const PORT_TAKEN: ReadonlySet<unknown> = new Set(['EADDRINUSE', 'EACCES']);

/** Every certificate signs itself, so no chain is checked: its fingerprint alone says who is there. */
const TLS = { minVersion: 'TLSv1.3', rejectUnauthorized: false } as const;

export interface Times {
  connectMs: number;
  stepMs: number;
}

/** For a device that is expected to be there. */
export const QUICK: Times = { connectMs: 2_000, stepMs: 3_000 };

/** A connection after the greetings. */
export interface Connection<Other extends Peer = Peer> {
  socket: TLSSocket;
  reader: FrameReader;
  peer: Other;
}

export interface DialledPeer extends Peer {
  port: number;
  pairable: boolean;
  trustsUs: boolean;
}

interface ConnectionsOptions {
  store: LanStore;
  now(): number;
  /** The first port to listen on; 0 for any. */
  port: number;
  allowLoopback: boolean;
  isVisible(): boolean;
  /** Carries out the request of a device after the greetings. A failure goes back to it as an "error" message. */
  serve(connection: Connection): Promise<void>;
}

/** Whether the computer refused the connection: it is on, but nothing listens on that port. */
export const isRefusal = (error: unknown) => error instanceof LanError && error.details?.isRefused === true;

export function hangUp(socket: Socket): void {
  // Node goes on reading what it can no longer decrypt after the end, and would keep it all. Pausing the stream does
  // not stop that, and an earlier destruction could cost the other side the last message.
  (socket as unknown as { _handle: { readStop(): void } | null })._handle?.readStop();
  socket.end();
  setTimeout(() => socket.destroy(), LINGER_MS).unref();
}

/** The TLS connections of this device in both directions, from the handshake to the end of the greetings. */
export class Connections {
  readonly #options: ConnectionsOptions;
  #server: Server | null = null;
  #context: SecureContext | undefined;
  readonly #accepted = new Set<Socket>();
  readonly #dialled = new Set<Socket>();
  #servedCount = 0;
  /** Connections by address and minute. */
  readonly #counts = new Map<string, number>();
  #isClosed = false;

  constructor(options: ConnectionsOptions) {
    this.#options = options;
  }

  get isListening(): boolean {
    return this.#server !== null;
  }

  self(): SelfDescription {
    const { store, port } = this.#options;
    return {
      id: store.id,
      name: store.name,
      port: (this.#server?.address() as AddressInfo | null)?.port ?? port,
    };
  }

  async listen(): Promise<void> {
    if (this.#server) return;
    const server = this.#createServer();
    for (const port of [...portsFrom(this.#options.port), 0]) {
      try {
        await once(server.listen(port), 'listening');
        break;
      } catch (error) {
        if (port === 0 || !PORT_TAKEN.has((error as NodeJS.ErrnoException).code)) throw error;
      }
    }
    // A connection that could not be accepted is the other side's to try again.
    this.#server = server.on('error', () => {});
    if (this.#isClosed) this.stopListening();
  }

  stopListening(): void {
    this.#server?.close();
    this.#server = null;
    for (const socket of this.#accepted) socket.destroy();
  }

  /** For good: nothing is accepted or dialled afterwards. */
  close(): void {
    this.#isClosed = true;
    this.stopListening();
    for (const socket of this.#dialled) socket.destroy();
  }

  async connect(
    givenAddress: string,
    port: number,
    { connectMs, stepMs }: Times = { connectMs: CONNECT_MS, stepMs: STEP_MS },
  ): Promise<Connection<DialledPeer>> {
    const { store } = this.#options;
    const address = normalizeAddress(givenAddress);
    if (!isPrivateAddress(address, this.#options)) throw new LanError('LAN_NOT_LOCAL');
    if (this.#isClosed) throw new LanError('LAN_UNREACHABLE');
    this.#context ??= createSecureContext({ ...TLS, ...store.credentials });
    // No session is ever handed in: a resumed one would come without the other side's certificate.
    const socket = connect({ ...TLS, host: address, port, secureContext: this.#context });
    track(this.#dialled, socket);
    const reader = new FrameReader(socket);
    try {
      await secured(socket, connectMs);
      const id = deviceIdOf(socket);
      writeMessage(socket, { type: 'hello', v: 1, ...this.self() });
      const hello = await readHello(reader, id, stepMs);
      if (id === store.id) throw new LanError('LAN_PROTOCOL');
      const flags = { pairable: hello.pairable === true, trustsUs: hello.trusted === true };
      return { socket, reader, peer: { id, name: nameIn(hello), address, port, ...flags } };
    } catch (error) {
      socket.destroy();
      throw error;
    }
  }

  #createServer(): Server {
    const server = createServer({
      ...TLS,
      ...this.#options.store.credentials,
      requestCert: true,
      secureOptions: constants.SSL_OP_NO_TICKET,
      handshakeTimeout: HANDSHAKE_MS,
    });
    server.maxConnections = MAX_SOCKETS;
    server.on('connection', (socket: Socket) => track(this.#accepted, socket));
    server.on('tlsClientError', (_, socket) => socket.destroy());
    server.on('secureConnection', (socket) => {
      track(this.#accepted, socket);
      const address = normalizeAddress(socket.remoteAddress ?? '');
      if (this.#isWelcome(address)) void this.#serve(socket, address);
      else socket.destroy();
    });
    return server;
  }

  #isWelcome(address: string): boolean {
    if (!isPrivateAddress(address, this.#options) || this.#servedCount >= MAX_CONNECTIONS) return false;
    if (this.#counts.size > MAX_COUNTED_ADDRESSES) this.#counts.clear();
    const key = `${address} ${Math.floor(this.#options.now() / MINUTE_MS)}`;
    const count = (this.#counts.get(key) ?? 0) + 1;
    this.#counts.set(key, count);
    return count <= MAX_PER_MINUTE;
  }

  /** Every read has a time limit of its own, so a silent device never holds its place for long. */
  async #serve(socket: TLSSocket, address: string): Promise<void> {
    const { store, isVisible, serve } = this.#options;
    const reader = new FrameReader(socket);
    this.#servedCount += 1;
    try {
      const id = deviceIdOf(socket);
      const hello = await readHello(reader, id, STEP_MS);
      const flags = { pairable: isVisible(), trusted: store.find(id) !== null };
      writeMessage(socket, { type: 'hello', v: 1, ...this.self(), ...flags });
      const port = isPort(hello.port) ? hello.port : null;
      await serve({ socket, reader, peer: { id, name: nameIn(hello), address, port } });
    } catch (error) {
      writeMessage(socket, { type: 'error', code: codeOf(error) });
    } finally {
      this.#servedCount -= 1;
      hangUp(socket);
    }
  }
}

function track(sockets: Set<Socket>, socket: Socket): void {
  sockets.add(socket);
  // After a record that is not of TLS the socket would stay open and keep whatever else comes.
  socket.on('close', () => sockets.delete(socket)).on('error', () => socket.destroy());
  // A request and its answer are small, and would each wait for Nagle's algorithm.
  socket.setNoDelay(true);
}

function secured(socket: TLSSocket, connectMs: number): Promise<void> {
  let timer: NodeJS.Timeout | undefined;
  return new Promise<void>((resolve, reject) => {
    const fail = (details?: { isTimeout: true } | { isRefused: boolean }) =>
      reject(new LanError('LAN_UNREACHABLE', details));
    timer = setTimeout(() => fail({ isTimeout: true }), connectMs);
    socket.once('secureConnect', resolve);
    socket.once('error', ({ code }: NodeJS.ErrnoException) => fail({ isRefused: !NOBODY_THERE.has(code) }));
    socket.once('close', () => fail());
  }).finally(() => clearTimeout(timer));
}

function deviceIdOf(socket: TLSSocket): string {
  const id = fingerprintOf(socket.getPeerCertificate()?.fingerprint256 ?? '');
  if (!isDeviceId(id)) throw new LanError('LAN_PROTOCOL');
  return id;
}

async function readHello(reader: FrameReader, id: string, stepMs: number): Promise<LanMessage> {
  const hello = await reader.message('hello', stepMs);
  if (hello.v !== 1 || hello.id !== id) throw new LanError('LAN_PROTOCOL');
  return hello;
}

const nameIn = ({ name }: LanMessage) => (typeof name === 'string' ? name.slice(0, MAX_NAME) : '');

function codeOf(error: unknown): ErrorCode {
  if (error instanceof DomainError) return error.code;
  return isDiskFull(error) ? 'DISK_FULL' : 'LAN_PROTOCOL';
}
