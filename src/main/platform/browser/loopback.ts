import { randomBytes, timingSafeEqual } from 'node:crypto';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Duplex } from 'node:stream';
import { type WebSocket, WebSocketServer } from 'ws';
import type { ContentReader } from '../port';

export const HOST_NAME = 'qor.localhost';
export const LOOPBACK = '127.0.0.1';
export const COOKIE_NAME = 'qor';

const CALLS_PATH = '/calls';
const SECRET_BYTES = 32;
/** How long refusals wait at most for a window to have its page. On a computer that was just switched on it takes its time. */
export const LOADING_MS = 70_000;
/** Dropped template files: 30 of 12 MiB, and some room for the rest. */
const MAX_MESSAGE_BYTES = 400 * 1024 * 1024;
/** Connections that have not shown the secret: how many are kept, and for how long. */
const MAX_STRANGERS = 64;
const STRANGER_MS = LOADING_MS + 5_000;

export interface Loopback {
  origin: string;
  /** The cookie that a request must bring. */
  secret: string;
  /** The first message of a connection for calls: only the program's own page knows it. */
  ticket: string;
  /**
   * A window is about to ask for its page before its cookie can be planted. Refused at once, it would show an error
   * page: until its own page is there, requests without the cookie wait for their refusal. Answers once it has asked.
   */
  expectWindow(): Promise<void>;
  /** Answers when the expected window has its page, or has taken too long. */
  whenLoaded(): Promise<void>;
  /** The browser keeps the cookie in a process that may die, and its page then comes back without it. */
  onCookieLost(plant: () => void): void;
  close(): void;
}

export interface LoopbackOptions {
  read: ContentReader;
  onPage(socket: WebSocket): void;
}

function isSame(given: string, expected: string): boolean {
  const [a, b] = [Buffer.from(given), Buffer.from(expected)];
  return a.length === b.length && timingSafeEqual(a, b);
}

function cookieOf(request: IncomingMessage): string {
  const cookies = (request.headers.cookie ?? '').split(/;\s*/);
  const prefix = `${COOKIE_NAME}=`;
  return cookies.find((cookie) => cookie.startsWith(prefix))?.slice(prefix.length) ?? '';
}

/** Every connection is a stranger until it is admitted. Strangers must not use up the descriptors that saving needs. */
function watchStrangers(server: Server): (admitted: Duplex) => void {
  const strangers = new Map<Duplex, NodeJS.Timeout>();
  function forget(stream: Duplex): void {
    clearTimeout(strangers.get(stream));
    strangers.delete(stream);
  }
  server.on('connection', (stream) => {
    // The server lets go of a connection that asks for an upgrade, and then nobody else hears of its reset.
    stream.on('error', () => {});
    stream.on('close', () => forget(stream));
    strangers.set(stream, setTimeout(() => stream.destroy(), STRANGER_MS).unref());
    if (strangers.size <= MAX_STRANGERS) return;
    const [oldest] = strangers.keys();
    forget(oldest!);
    oldest!.destroy();
  });
  return forget;
}

/**
 * The one listener of the program: on the loopback address, on a port that the system gives. Every user and every
 * page of this computer can reach it, so whoever doesn't hold this start's secret meets an empty 404.
 */
export async function listenOnLoopback({ read, onPage }: LoopbackOptions): Promise<Loopback> {
  const secret = randomBytes(SECRET_BYTES).toString('hex');
  const ticket = randomBytes(SECRET_BYTES).toString('hex');
  let host = '';
  let isLoaded = Promise.resolve();
  let setLoaded = () => {};
  let setAsked = () => {};
  let plantCookie = () => {};

  const isOwn = (request: IncomingMessage) =>
    request.headers.host === host && isSame(cookieOf(request), secret);

  async function answer(request: IncomingMessage, response: ServerResponse) {
    if (!isOwn(request)) {
      // Security software asks for addresses too, but navigates to none.
      if (request.headers['sec-fetch-mode'] === 'navigate') setAsked();
      await isLoaded;
      response.writeHead(404).end();
      return;
    }
    admit(request.socket);
    const { status, headers, body } = await read(new URL(request.url ?? '/', `http://${host}`));
    response.writeHead(status, headers).end(request.method === 'HEAD' ? undefined : body);
  }

  const server = createServer((request, response) => {
    answer(request, response).catch(() => response.destroy());
  });
  const admit = watchStrangers(server);
  const sockets = new WebSocketServer({
    noServer: true,
    maxPayload: MAX_MESSAGE_BYTES,
    perMessageDeflate: false,
    // Each call is answered before the next one begins; else the first answer would wait for the slowest call.
    allowSynchronousEvents: false,
  });
  server.on('upgrade', (request: IncomingMessage, stream: Duplex, head: Buffer) => {
    const isForCalls = request.headers.origin === `http://${host}` && request.url === CALLS_PATH;
    if (!isForCalls || !isOwn(request)) {
      // The page tries again soon. Anybody can ask like it, and gains nothing: the cookie goes to our browser.
      if (isForCalls && sockets.clients.size === 0) plantCookie();
      stream.end('HTTP/1.1 404 Not Found\r\nContent-Length: 0\r\nConnection: close\r\n\r\n', () =>
        stream.destroy(),
      );
      return;
    }
    admit(stream);
    sockets.handleUpgrade(request, stream, head, (socket) => {
      socket.on('error', () => socket.terminate());
      socket.once('message', (message, isBinary) => {
        if (isBinary || !isSame(message.toString(), ticket)) {
          socket.terminate();
          return;
        }
        setLoaded();
        onPage(socket);
      });
    });
  });

  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(0, LOOPBACK, resolve);
  });
  host = `${HOST_NAME}:${(server.address() as AddressInfo).port}`;

  return {
    origin: `http://${host}`,
    secret,
    ticket,
    expectWindow() {
      isLoaded = new Promise((resolve) => {
        setLoaded = resolve;
        setTimeout(resolve, LOADING_MS).unref();
      });
      return new Promise((resolve) => {
        setAsked = resolve;
      });
    },
    whenLoaded: () => isLoaded,
    onCookieLost(plant) {
      plantCookie = plant;
    },
    close() {
      for (const socket of sockets.clients) socket.terminate();
      server.close();
      server.closeAllConnections();
    },
  };
}
