import { isUtf8 } from 'node:buffer';
import { crc32, deflateRawSync, inflateRawSync } from 'node:zlib';

const LOCAL_HEADER = 0x04034b50;
const LOCAL_HEADER_BYTES = 30;
const DIRECTORY_ENTRY = 0x02014b50;
const DIRECTORY_ENTRY_BYTES = 46;
const DIRECTORY_END = 0x06054b50;
const DIRECTORY_END_BYTES = 22;
const LARGE_DIRECTORY_LOCATOR_BYTES = 20;
/** The extra field with the sizes and the offset that do not fit their 32 bits. */
const LARGE_SIZES = 0x0001;
const IN_LARGE_FIELD = 0xffffffff;

const STORED = 0;
const DEFLATED = 8;
const UTF8_NAME = 0x0800;
const ENCRYPTED = 0x0001;
const VERSION = 20;
const LEVEL = 6;
const MIN_CHUNK_BYTES = 64;
/** 1 January 2020, so that the same parts always give the same package. */
const DATE = ((2020 - 1980) << 9) | (1 << 5) | 1;

export interface ZipEntry {
  name: string;
  /** The unpacked size that the package declares. */
  size: number;
  packedSize: number;
  offset: number;
  method: number;
  flags: number;
  checksum: number;
}

/** The same bytes with the methods of a buffer. */
export function bufferOf(bytes: Uint8Array): Buffer {
  return Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength);
}

/** Some programs write the folders of Windows into the package. */
function textOfName(name: Buffer): string {
  return name.toString(isUtf8(name) ? 'utf8' : 'latin1').replaceAll('\\', '/');
}

function directoryOf(zip: Buffer): { offset: number; count: number } {
  const signature = Buffer.alloc(4);
  signature.writeUInt32LE(DIRECTORY_END);
  const end = zip.lastIndexOf(signature);
  const offset = zip.readUInt32LE(end + 16);
  if (offset !== IN_LARGE_FIELD) return { offset, count: zip.readUInt16LE(end + 10) };
  const large = Number(zip.readBigUInt64LE(end - LARGE_DIRECTORY_LOCATOR_BYTES + 8));
  return { offset: Number(zip.readBigUInt64LE(large + 48)), count: Number(zip.readBigUInt64LE(large + 32)) };
}

/** Replaces the numbers that stand in the extra field, which holds only those, always in this order. */
function readLargeSizes(entry: ZipEntry, extra: Buffer): void {
  let at = 0;
  while (extra.readUInt16LE(at) !== LARGE_SIZES) at += 4 + extra.readUInt16LE(at + 2);
  at += 4;
  for (const field of ['size', 'packedSize', 'offset'] as const) {
    if (entry[field] !== IN_LARGE_FIELD) continue;
    entry[field] = Number(extra.readBigUInt64LE(at));
    at += 8;
  }
}

/** Lists a package without unpacking anything. Throws when the bytes are no zip. */
export function* zipEntries(bytes: Uint8Array): Generator<ZipEntry> {
  const zip = bufferOf(bytes);
  const { offset, count } = directoryOf(zip);
  let at = offset;
  for (let index = 0; index < count; index += 1) {
    if (zip.readUInt32LE(at) !== DIRECTORY_ENTRY) throw new Error('Damaged zip directory');
    const nameEnd = at + DIRECTORY_ENTRY_BYTES + zip.readUInt16LE(at + 28);
    const extraEnd = nameEnd + zip.readUInt16LE(at + 30);
    const entry: ZipEntry = {
      name: textOfName(zip.subarray(at + DIRECTORY_ENTRY_BYTES, nameEnd)),
      size: zip.readUInt32LE(at + 24),
      packedSize: zip.readUInt32LE(at + 20),
      offset: zip.readUInt32LE(at + 42),
      method: zip.readUInt16LE(at + 10),
      flags: zip.readUInt16LE(at + 8),
      checksum: zip.readUInt32LE(at + 16),
    };
    if ([entry.size, entry.packedSize, entry.offset].includes(IN_LARGE_FIELD)) {
      readLargeSizes(entry, zip.subarray(nameEnd, extraEnd));
    }
    yield entry;
    at = extraEnd + zip.readUInt16LE(at + 32);
  }
}

/** With room for a little more than is declared all data comes in one piece, which saves joining thousands. */
function inflate(packed: Uint8Array, size: number): Uint8Array {
  return inflateRawSync(packed, { maxOutputLength: size || 1, chunkSize: size + MIN_CHUNK_BYTES });
}

/** Unpacks one entry, never beyond its declared size. Throws when the data is damaged or larger than declared. */
export function unzipEntry(bytes: Uint8Array, entry: ZipEntry): Uint8Array {
  const zip = bufferOf(bytes);
  if (zip.readUInt32LE(entry.offset) !== LOCAL_HEADER) throw new Error('Damaged zip entry');
  if (entry.flags & ENCRYPTED) throw new Error('Encrypted zip entry');
  const start =
    entry.offset +
    LOCAL_HEADER_BYTES +
    zip.readUInt16LE(entry.offset + 26) +
    zip.readUInt16LE(entry.offset + 28);
  const packed = zip.subarray(start, start + entry.packedSize);
  let data: Uint8Array;
  // Some programs call an empty entry deflated and write no byte for it.
  if (entry.method === STORED || packed.length === 0) data = packed;
  else if (entry.method === DEFLATED) data = inflate(packed, entry.size);
  else throw new Error(`Unknown compression method ${entry.method}`);
  if (data.length !== entry.size || crc32(data) !== entry.checksum) throw new Error('Damaged zip entry');
  return data;
}

/** What the header before the data and the entry in the directory have in common, from the version on. */
function describe(name: Buffer, data: Uint8Array, packed: Uint8Array): Buffer {
  const header = Buffer.alloc(26);
  header.writeUInt16LE(VERSION, 0);
  header.writeUInt16LE(UTF8_NAME, 2);
  header.writeUInt16LE(DEFLATED, 4);
  header.writeUInt16LE(DATE, 8);
  header.writeUInt32LE(crc32(data), 10);
  header.writeUInt32LE(packed.length, 14);
  header.writeUInt32LE(data.length, 18);
  header.writeUInt16LE(name.length, 22);
  return header;
}

export function writeZip(parts: Iterable<readonly [string, Uint8Array]>): Uint8Array {
  const pieces: Uint8Array[] = [];
  const directory: Uint8Array[] = [];
  let offset = 0;
  for (const [partName, data] of parts) {
    const name = Buffer.from(partName);
    const packed = deflateRawSync(data, { level: LEVEL });
    const description = describe(name, data, packed);

    const header = Buffer.alloc(4);
    header.writeUInt32LE(LOCAL_HEADER);
    pieces.push(header, description, name, packed);

    const entry = Buffer.alloc(6);
    entry.writeUInt32LE(DIRECTORY_ENTRY);
    entry.writeUInt16LE(VERSION, 4);
    const place = Buffer.alloc(14);
    place.writeUInt32LE(offset, 10);
    directory.push(entry, description, place, name);
    offset += header.length + description.length + name.length + packed.length;
  }
  const size = directory.reduce((sum, piece) => sum + piece.length, 0);
  const count = directory.length / 4;
  const end = Buffer.alloc(DIRECTORY_END_BYTES);
  end.writeUInt32LE(DIRECTORY_END);
  end.writeUInt16LE(count, 8);
  end.writeUInt16LE(count, 10);
  end.writeUInt32LE(size, 12);
  end.writeUInt32LE(offset, 16);
  return Buffer.concat([...pieces, ...directory, end]);
}
