import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { type ByteSource, chunked, joined } from '../base/byte-source';
import { deriveKey, sha256 } from './sealed-box';

/** The last byte is the version of the format. */
const MAGIC = Buffer.from('QORS\x01', 'latin1');
const SALT_BYTES = 32;
const STREAM_HEADER_BYTES = MAGIC.length + SALT_BYTES;
const CHUNK_BYTES = 65_536;
const TAG_BYTES = 16;
const CIPHER = 'aes-256-gcm';
/** Nothing that was encrypted opens any more if this changes. */
const STREAM_KEY_INFO = 'qor:stream:v1';

/** `aad` names what the content is and belongs to; it opens under the same name only. */
export async function* encryptStream(
  masterKey: Uint8Array,
  aad: Uint8Array | string,
  source: ByteSource,
): AsyncGenerator<Buffer, void, undefined> {
  const salt = randomBytes(SALT_BYTES);
  const key = deriveKey(masterKey, STREAM_KEY_INFO, salt);
  try {
    const aadDigest = sha256(aad);
    yield Buffer.concat([MAGIC, salt]);
    let counter = 0;
    for await (const { chunk, isLast } of chunked(source, CHUNK_BYTES)) {
      const cipher = createCipheriv(CIPHER, key, nonceFor(counter++, isLast)).setAAD(aadDigest);
      yield Buffer.concat([cipher.update(chunk), cipher.final(), cipher.getAuthTag()]);
    }
  } finally {
    key.fill(0);
  }
}

/**
 * Hands out each chunk as soon as it is proven to be genuine, but only the end proves that nothing is missing:
 * whoever reads it drops everything when it fails.
 */
export async function* decryptStream(
  masterKey: Uint8Array,
  aad: Uint8Array | string,
  source: ByteSource,
): AsyncGenerator<Buffer, void, undefined> {
  const aadDigest = sha256(aad);
  let key: Buffer = Buffer.alloc(0);
  const sealed = stripHeader(source, (header) => {
    if (!header.subarray(0, MAGIC.length).equals(MAGIC)) throw new Error('Not an QOR stream');
    key = deriveKey(masterKey, STREAM_KEY_INFO, header.subarray(MAGIC.length));
  });
  try {
    let counter = 0;
    for await (const { chunk, isLast } of chunked(sealed, CHUNK_BYTES + TAG_BYTES)) {
      if (chunk.length < TAG_BYTES) throw new Error('Encrypted stream is truncated');
      const decipher = createDecipheriv(CIPHER, key, nonceFor(counter++, isLast))
        .setAAD(aadDigest)
        .setAuthTag(chunk.subarray(-TAG_BYTES));
      const plain = decipher.update(chunk.subarray(0, -TAG_BYTES));
      decipher.final();
      if (plain.length > 0) yield plain;
    }
  } finally {
    key.fill(0);
  }
}

/** How many bytes of content a stream of this length holds. */
export function contentBytes(streamBytes: number): number {
  const sealedBytes = streamBytes - STREAM_HEADER_BYTES;
  return sealedBytes - TAG_BYTES * Math.ceil(sealedBytes / (CHUNK_BYTES + TAG_BYTES));
}

async function* stripHeader(
  source: ByteSource,
  onHeader: (header: Buffer) => void,
): AsyncGenerator<Uint8Array, void, undefined> {
  let held: Uint8Array[] | null = [];
  let heldBytes = 0;
  for await (const piece of source) {
    if (!held) {
      yield piece;
      continue;
    }
    held.push(piece);
    heldBytes += piece.length;
    if (heldBytes < STREAM_HEADER_BYTES) continue;
    const start = joined(held);
    held = null;
    onHeader(start.subarray(0, STREAM_HEADER_BYTES));
    yield start.subarray(STREAM_HEADER_BYTES);
  }
  if (held) throw new Error('Encrypted stream is truncated');
}

/** Every stream has a key of its own, so that its nonces can count; the mark on the last one shows a cut. */
function nonceFor(counter: number, isLast: boolean): Buffer {
  const nonce = Buffer.alloc(12);
  nonce.writeUIntBE(counter, 5, 6);
  nonce.writeUInt8(isLast ? 1 : 0, 11);
  return nonce;
}
