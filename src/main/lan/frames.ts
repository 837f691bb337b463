import type { Duplex } from 'node:stream';
import { DomainError, type ErrorDetails } from '@qor/core/errors';
import { LanError, remoteCode } from './lan-errors';

// A frame is a type byte, the length of its body in 32 bits (big-endian), and the body. Frames run over any duplex
// stream: its buffer is the one queue of what is written, and its `close` fails everybody who waits on it.
const MESSAGE = 0;
const DATA = 1;
const HEADER = 5;

const MAX_MESSAGE = 65_536;
export const MAX_BATCH = 8 * 1024 * 1024;
export const MAX_DATA = 256 * 1024;
/** With more frames unread the stream is paused, so that nobody can fill the memory. */
const MAX_QUEUED = 4;

/** A message from another device. Every member has to be checked before it is used. */
export interface LanMessage {
  type: unknown;
  [field: string]: unknown;
}

type LanFrame = { message: LanMessage; data?: never } | { data: Buffer; message?: never };

/** Gives false while the buffer of the stream is full, as `Writable.write` does. */
export function writeMessage(socket: Duplex, message: LanMessage, max = MAX_MESSAGE): boolean {
  const body = Buffer.from(JSON.stringify(message, wrapBytes));
  if (body.length > max) throw new Error('Message too large');
  return writeFrame(socket, MESSAGE, body);
}

export async function writeBatch(socket: Duplex, message: LanMessage): Promise<void> {
  if (!writeMessage(socket, message, MAX_BATCH)) await drained(socket);
}

export async function writeData(socket: Duplex, bytes: Uint8Array): Promise<void> {
  if (!writeFrame(socket, DATA, bytes)) await drained(socket);
}

/** In one write, so that frames of several writers never mix. */
function writeFrame(socket: Duplex, type: number, body: Uint8Array): boolean {
  if (!socket.writable) return false;
  const frame = Buffer.allocUnsafe(HEADER + body.length);
  frame.writeUInt8(type);
  frame.writeUInt32BE(body.length, 1);
  frame.set(body, HEADER);
  return socket.write(frame);
}

function drained(socket: Duplex): Promise<void> {
  return new Promise((resolve, reject) => {
    function settle(): void {
      socket.off('drain', settle).off('close', settle);
      if (socket.writable) resolve();
      else reject(new LanError('LAN_UNREACHABLE'));
    }
    if (socket.writable) socket.on('drain', settle).on('close', settle);
    else settle();
  });
}

/** JSON.stringify hands over what a buffer's `toJSON` made of it, so the value itself is taken from its holder. */
function wrapBytes(this: Record<string, unknown>, key: string, value: unknown): unknown {
  const original = this[key];
  return original instanceof Uint8Array ? { $bytes: Buffer.from(original).toString('base64') } : value;
}

function unwrapBytes(_key: string, value: { $bytes?: unknown } | null): unknown {
  return typeof value?.$bytes === 'string' ? Buffer.from(value.$bytes, 'base64') : value;
}

function decodeMessage(body: Buffer): LanMessage | null {
  try {
    const text = body.toString();
    // A reviver makes parsing several times slower, and batches hold no bytes.
    const message: unknown = text.includes('"$bytes"') ? JSON.parse(text, unwrapBytes) : JSON.parse(text);
    return typeof message === 'object' ? (message as LanMessage | null) : null;
  } catch {
    return null;
  }
}

/** Turns the bytes of a stream into frames, for one caller at a time. */
export class FrameReader {
  /** A link raises it for its batches. */
  maxMessage = MAX_MESSAGE;
  readonly #socket: Duplex;
  readonly #frames: LanFrame[] = [];
  /** What has come of the header or body that is being read; joined once, when it is all there. */
  #pieces: Buffer[] = [];
  #pendingBytes = 0;
  #receivedBytes = 0;
  #header: { type: number; length: number } | null = null;
  #failure: LanError | null = null;
  #wake = () => {};

  constructor(socket: Duplex) {
    this.#socket = socket;
    const lost = () => this.#fail(new LanError('LAN_UNREACHABLE'));
    socket.on('end', lost).on('close', lost).on('error', lost);
    socket.on('data', (chunk: Buffer) => this.#take(chunk));
  }

  /**
   * Frames that came before a failure are still handed out, and running out of time consumes nothing. With `inPieces`
   * the time begins anew whenever it ends and more of the frame has arrived, for a large one takes minutes on a slow
   * network. Strangers don't get that: they could keep a connection open for ever.
   */
  async next(timeoutMs: number, { inPieces = false } = {}): Promise<LanFrame> {
    for (let isArriving = true; isArriving && this.#frames.length === 0 && !this.#failure; ) {
      const receivedBytes = this.#receivedBytes;
      let timer: NodeJS.Timeout | undefined;
      await new Promise<void>((resolve) => {
        this.#wake = resolve;
        timer = setTimeout(resolve, timeoutMs);
      });
      clearTimeout(timer);
      isArriving = inPieces && this.#receivedBytes > receivedBytes;
    }
    const frame = this.#frames.shift();
    if (!frame) throw this.#failure ?? new LanError('LAN_TIMEOUT');
    if (this.#frames.length < MAX_QUEUED) this.#socket.resume();
    return frame;
  }

  /** The next frame, which has to be a message of this type. A refusal of the other device becomes its error. */
  async message(type: string, timeoutMs: number): Promise<LanMessage> {
    const { message } = await this.next(timeoutMs);
    if (message?.type === 'error') {
      throw new DomainError(
        remoteCode(message.code),
        'The other device refused',
        message.details as ErrorDetails,
      );
    }
    if (message?.type !== type) throw new LanError('LAN_PROTOCOL');
    return message;
  }

  #take(chunk: Buffer): void {
    this.#pieces.push(chunk);
    this.#pendingBytes += chunk.length;
    this.#receivedBytes += chunk.length;
    while (!this.#failure && this.#pendingBytes >= (this.#header?.length ?? HEADER)) {
      if (this.#header) this.#readBody(this.#header);
      else this.#readHeader();
    }
    if (this.#frames.length >= MAX_QUEUED) this.#socket.pause();
  }

  #readHeader(): void {
    const header = this.#cut(HEADER);
    const type = header.readUInt8();
    const length = header.readUInt32BE(1);
    const isAllowed = type === MESSAGE ? length <= this.maxMessage : type === DATA && length <= MAX_DATA;
    if (isAllowed) this.#header = { type, length };
    else this.#refuse();
  }

  #readBody({ type, length }: { type: number; length: number }): void {
    this.#header = null;
    const body = this.#cut(length);
    const message = type === MESSAGE ? decodeMessage(body) : undefined;
    if (message === null) this.#refuse();
    else this.#frames.push(message ? { message } : { data: body });
    this.#wake();
  }

  #cut(length: number): Buffer {
    const pending = this.#pieces.length === 1 ? this.#pieces[0]! : Buffer.concat(this.#pieces);
    this.#pieces = pending.length > length ? [pending.subarray(length)] : [];
    this.#pendingBytes -= length;
    return pending.subarray(0, length);
  }

  #refuse(): void {
    this.#fail(new LanError('LAN_PROTOCOL'));
    this.#socket.destroy();
  }

  #fail(failure: LanError): void {
    this.#failure ??= failure;
    this.#wake();
  }
}
