/*
 * Checks the stream format from both sides: what `encryptStream` writes must come back whole
 * through `decryptStream`, and anything cut, reordered or opened under another key or name must
 * fail. The tests work on raw offsets, so they also pin the layout of a 37-byte header followed by
 * chunks that each carry a 16-byte tag.
 */
import { describe, expect, it } from 'vitest';
import { allBytes } from '../base/byte-source';
import { decryptStream, encryptStream } from './encrypted-stream';

const KEY = Buffer.alloc(32, 1);
const CHUNK = 65_536;
const encrypt = (plain: Uint8Array) => allBytes(encryptStream(KEY, 'a', [plain]));
const decrypt = (bytes: Uint8Array, { key = KEY, aad = 'a' } = {}) =>
  allBytes(decryptStream(key, aad, [bytes]));

/**
 * Pieces of 13 bytes fit neither the header nor a chunk, so both have to be put together across
 * pieces.
 */
function* crumbs(bytes: Uint8Array) {
  for (let index = 0; index < bytes.length; index += 13) yield bytes.subarray(index, index + 13);
}

describe('an encrypted stream', () => {
  it.each([
    { size: 0, chunks: 1 },
    { size: 1, chunks: 1 },
    { size: CHUNK, chunks: 1 },
    { size: CHUNK + 1, chunks: 2 },
    { size: 3 * CHUNK, chunks: 3 },
  ])('holds $size bytes in $chunks chunks and gives them back', async ({ size, chunks }) => {
    const plain = Buffer.alloc(size, 'Quyết định');
    const bytes = await encrypt(plain);
    // The header is 5 bytes of magic and 32 of salt. With 65,537 bytes of content there are two
    // tags: 37 + 65,537 + 32 = 65,606.
    expect(bytes.length).toBe(37 + size + 16 * chunks);
    expect((await decrypt(bytes)).equals(plain)).toBe(true);
  });

  it('does not depend on the pieces in which it arrives', async () => {
    const plain = Buffer.alloc(CHUNK + 10, 'x');
    const bytes = await allBytes(encryptStream(KEY, 'a', crumbs(plain)));
    expect((await allBytes(decryptStream(KEY, 'a', crumbs(bytes)))).equals(plain)).toBe(true);
  });

  it('is refused with chunks missing, added or in another order, and under another key or purpose', async () => {
    const bytes = await encrypt(Buffer.alloc(3 * CHUNK, 'x'));
    const header = bytes.subarray(0, 37);
    const [first, second, third] = [0, 1, 2].map((index) =>
      bytes.subarray(37 + index * (CHUNK + 16), 37 + (index + 1) * (CHUNK + 16)),
    ) as [Buffer, Buffer, Buffer];
    // The nonce holds the chunk's number and whether it is the last, so a moved chunk or a new end
    // no longer fits its tag.
    const changed = [
      [header, first, second],
      [header, second, third],
      [header, second, first, third],
      [header, first, second, third, third],
      [header, first, second, third, Buffer.alloc(16)],
    ];
    for (const parts of changed) await expect(decrypt(Buffer.concat(parts))).rejects.toThrow();
    await expect(decrypt(bytes, { aad: 'b' })).rejects.toThrow();
    await expect(decrypt(bytes, { key: Buffer.alloc(32, 2) })).rejects.toThrow();
  });

  it('says what it is not', async () => {
    const bytes = await encrypt(Buffer.alloc(0));
    // 0 and 36 end within the header, 37 leaves no chunk, and 52 leaves 15 bytes, one less than a
    // tag.
    for (const length of [0, 36, 37, 52]) {
      await expect(decrypt(bytes.subarray(0, length))).rejects.toThrow('Encrypted stream is truncated');
    }
    bytes[4] = 2;
    await expect(decrypt(bytes)).rejects.toThrow('Not an QOR stream');
  });
});
