import { open } from 'node:fs/promises';

/** Bytes in pieces of any sizes. A piece is not changed any more once it was handed out. */
export type ByteSource = Iterable<Uint8Array> | AsyncIterable<Uint8Array>;

const READ_BYTES = 1024 * 1024;

interface Chunk {
  chunk: Buffer;
  isLast: boolean;
}

/** The file is opened by the first pull, read as it is pulled, and closed however the reading ends. */
export async function* fileBytes(path: string, start = 0): AsyncGenerator<Buffer, void, undefined> {
  const file = await open(path, 'r');
  try {
    const { size } = await file.stat();
    const pieceBytes = Math.min(READ_BYTES, Math.max(1, size - start));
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

/** Only for content that is worked on as a whole. */
export async function allBytes(source: ByteSource): Promise<Buffer> {
  const pieces: Uint8Array[] = [];
  for await (const piece of source) pieces.push(piece);
  return Buffer.concat(pieces);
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
