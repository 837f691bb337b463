import { open } from 'node:fs/promises';
import { clamp } from '@qor/core/numbers';

/** Bytes in pieces of any sizes. A piece is not changed any more once it was handed out. */
export type ByteSource = Iterable<Uint8Array> | AsyncIterable<Uint8Array>;

const READ_BYTES = 1024 * 1024;

interface Chunk {
  chunk: Buffer;
  isLast: boolean;
}

/** The file is opened by the first pull, read as it is pulled, and closed however the reading ends. */
export function fileBytes(path: string, start = 0): AsyncGenerator<Buffer, void, undefined> {
  return oneAhead(readPieces(path, start));
}

async function* readPieces(path: string, start: number): AsyncGenerator<Buffer, void, undefined> {
  const file = await open(path, 'r');
  try {
    const { size } = await file.stat();
    const pieceBytes = clamp(size - start, 1, READ_BYTES);
    let position = start;
    for (;;) {
      const piece = Buffer.allocUnsafeSlow(pieceBytes);
      const { bytesRead } = await file.read(piece, 0, pieceBytes, position);
      if (bytesRead === 0) return;
      position += bytesRead;
      yield piece.subarray(0, bytesRead);
    }
  } finally {
    await file.close();
  }
}

/** Has the next value made while the last one is worked on, so that the disk and the program need not wait in turn. */
export async function* oneAhead<T>(source: AsyncGenerator<T, void>): AsyncGenerator<T, void, undefined> {
  try {
    let next = source.next();
    for (;;) {
      const { value, done } = await next;
      if (done) return;
      next = source.next();
      // A failure is met where the value is awaited, if it still is.
      next.catch(() => {});
      yield value;
    }
  } finally {
    await source.return();
  }
}

/** Only for content that is worked on as a whole. With its size given, it is in memory once and not twice. */
export async function allBytes(source: ByteSource, expectedBytes = 0): Promise<Buffer> {
  let bytes = Buffer.allocUnsafeSlow(expectedBytes);
  let length = 0;
  for await (const piece of source) {
    const end = length + piece.length;
    if (end > bytes.length) {
      const larger = Buffer.allocUnsafeSlow(Math.max(end, 2 * bytes.length));
      bytes.copy(larger, 0, 0, length);
      bytes = larger;
    }
    bytes.set(piece, length);
    length = end;
  }
  return bytes.subarray(0, length);
}

/**
 * Cuts the source into chunks of `size` bytes and a last one of 0 to `size` bytes. A full chunk is held back
 * until more bytes follow, for only then is it known not to be the last.
 */
export async function* chunked(source: ByteSource, size: number): AsyncGenerator<Chunk, void, undefined> {
  let held: Uint8Array[] = [];
  let heldBytes = 0;
  for await (const piece of source) {
    let offset = 0;
    while (heldBytes + piece.length - offset > size) {
      const end = offset + size - heldBytes;
      held.push(piece.subarray(offset, end));
      yield { chunk: joined(held), isLast: false };
      held = [];
      heldBytes = 0;
      offset = end;
    }
    held.push(piece.subarray(offset));
    heldBytes += piece.length - offset;
  }
  yield { chunk: joined(held), isLast: true };
}

/** A single piece is passed on as it is: copying all content once more would show in large files. */
export function joined(pieces: readonly Uint8Array[]): Buffer {
  const [piece, ...more] = pieces.filter(({ length }) => length > 0);
  if (!piece || more.length > 0) return Buffer.concat(pieces);
  return Buffer.from(piece.buffer, piece.byteOffset, piece.length);
}
