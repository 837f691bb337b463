/*
 * Turns a list of entries into one stream of bytes, and takes such a stream apart again. Reading
 * goes through one StreamReader, whose leftover bytes are shared by its calls, so a description
 * and its content have to be consumed in turn and to the end before the next entry is read.
 */
import { z } from 'zod';
import { allBytes, type ByteSource } from '../base/byte-source';
import { backupInvalid } from './backup-errors';

const MAX_META_BYTES = 65_536;

export interface EntryMeta {
  name: string;
  size: number;
}

/** One part of a backup as it is written; `content` gives its bytes from the start at each call. */
export interface BackupEntry extends EntryMeta {
  content: () => ByteSource;
}

const metaSchema = z.object({ name: z.string(), size: z.int().min(0) });

/** Each entry is the length of its description, the description as JSON, and its content. */
export async function* serializeEntries(
  entries: Iterable<BackupEntry>,
): AsyncGenerator<Uint8Array, void, undefined> {
  for (const { name, size, content } of entries) {
    const meta = Buffer.from(JSON.stringify({ name, size }));
    const length = Buffer.alloc(4);
    length.writeUInt32BE(meta.length);
    yield Buffer.concat([length, meta]);
    let written = 0;
    for await (const piece of content()) {
      written += piece.length;
      yield piece;
    }
    // The description with its size has already gone out, so a content of another length would
    // shift the place where the reader looks for the next entry.
    if (written !== size) throw new Error(`Backup entry ${name} changed while it was being read`);
  }
}

export async function readEntryMeta(reader: StreamReader): Promise<EntryMeta> {
  const length = (await reader.read(4)).readUInt32BE();
  // Tested before the read, since four damaged bytes could otherwise ask for up to 4 GiB of
  // memory.
  if (length > MAX_META_BYTES) throw backupInvalid();
  const meta = metaSchema.safeParse(JSON.parse((await reader.read(length)).toString()));
  if (!meta.success) throw backupInvalid();
  return meta.data;
}

/** Reads given numbers of bytes from pieces of any sizes. */
export class StreamReader {
  readonly #source: AsyncIterator<Uint8Array>;
  #pending: Uint8Array = new Uint8Array();

  constructor(source: AsyncIterable<Uint8Array>) {
    this.#source = source[Symbol.asyncIterator]();
  }

  async isAtEnd(): Promise<boolean> {
    // A loop, because the source may give empty pieces, which do not mean its end.
    while (this.#pending.length === 0) {
      const next = await this.#source.next();
      if (next.done) return true;
      this.#pending = next.value;
    }
    return false;
  }

  async *take(size: number): AsyncGenerator<Uint8Array, void, undefined> {
    for (let left = size; left > 0; ) {
      if (await this.isAtEnd()) throw backupInvalid();
      // With pieces of 3 and 5 bytes, take(4) yields 3 bytes, then 1, and leaves 4 pending for the
      // next call.
      const piece = this.#pending.subarray(0, left);
      this.#pending = this.#pending.subarray(piece.length);
      left -= piece.length;
      yield piece;
    }
  }

  read(size: number): Promise<Buffer> {
    return allBytes(this.take(size), size);
  }
}
