/**
 * One message between the window and the main process: a little-endian length, that many bytes of JSON, then the
 * byte arrays of the value one after another. Bytes cross as they are; JSON would make four of each.
 */

import { isPage, type PackedPage, packPage, unpackPage } from './packed-pages';

type Path = (string | number)[];

interface Envelope {
  value: unknown;
  /** Where in the value each byte array stands, and how long it is. */
  bytes?: [path: Path, length: number][];
  /** Where the packed pages stand. */
  pages?: Path[];
}

/** What cannot stay in the JSON as it is. */
interface Found {
  bytes: [Path, Uint8Array][];
  pages: Path[];
}

type Holder = Record<string | number, unknown>;

const LENGTH_BYTES = 4;
const TEXT_PIECE_BYTES = 32 * 1024;

const isObject = (value: unknown): value is object => typeof value === 'object' && value !== null;

/** The value with its pages packed and without its byte arrays. What holds neither is not copied. */
function forJson(value: object, path: Path, found: Found): unknown {
  if (value instanceof Uint8Array || value instanceof ArrayBuffer) {
    found.bytes.push([[...path], value instanceof Uint8Array ? value : new Uint8Array(value)]);
    return null;
  }
  if (isPage(value)) {
    const packed = packPage(value);
    found.pages.push([...path]);
    found.bytes.push([[...path, 'numbers'], packed.numbers]);
    return { ...packed, numbers: null };
  }
  let copy: object | undefined;
  for (const key of Array.isArray(value) ? value.keys() : Object.keys(value)) {
    const part = (value as Holder)[key];
    if (!isObject(part)) continue;
    path.push(key);
    const changed = forJson(part, path, found);
    path.pop();
    if (changed === part) continue;
    copy ??= Array.isArray(value) ? [...value] : { ...value };
    (copy as Holder)[key] = changed;
  }
  return copy ?? value;
}

const encodeText = (text: string): Uint8Array => new TextEncoder().encode(text);

/** Node.js brings a `toUtf8` of its own: `Buffer.from` is four times as fast on Vietnamese text. */
export function encodeMessage(value: unknown, toUtf8 = encodeText): Uint8Array<ArrayBuffer> {
  const found: Found = { bytes: [], pages: [] };
  const envelope: Envelope = { value: isObject(value) ? forJson(value, [], found) : value };
  if (found.bytes.length > 0) envelope.bytes = found.bytes.map(([path, bytes]) => [path, bytes.length]);
  if (found.pages.length > 0) envelope.pages = found.pages;
  const json = toUtf8(JSON.stringify(envelope));
  const size = found.bytes.reduce((sum, [, bytes]) => sum + bytes.length, LENGTH_BYTES + json.length);
  const message = new Uint8Array(size);
  new DataView(message.buffer).setUint32(0, json.length, true);
  message.set(json, LENGTH_BYTES);
  let offset = LENGTH_BYTES + json.length;
  for (const [, bytes] of found.bytes) {
    message.set(bytes, offset);
    offset += bytes.length;
  }
  return message;
}

function replace(root: Envelope, path: Path, replacement: (old: unknown) => unknown): void {
  let owner = root as unknown as Holder;
  let key: string | number = 'value';
  for (const next of path) {
    owner = owner[key] as Holder;
    if (!isObject(owner) || !Object.hasOwn(owner, next)) throw new Error('A part without a place');
    key = next;
  }
  owner[key] = replacement(owner[key]);
}

/** Chromium decodes a long Vietnamese text five times as fast in pieces as in one go. */
function decodeText(bytes: Uint8Array): string {
  const decoder = new TextDecoder();
  let text = '';
  for (let start = 0; start < bytes.length; start += TEXT_PIECE_BYTES) {
    const end = start + TEXT_PIECE_BYTES;
    text += decoder.decode(bytes.subarray(start, end), { stream: end < bytes.length });
  }
  return text;
}

export function decodeMessage(message: Uint8Array): unknown {
  const view = new DataView(message.buffer, message.byteOffset, message.byteLength);
  let offset = LENGTH_BYTES + view.getUint32(0, true);
  const envelope = JSON.parse(decodeText(message.subarray(LENGTH_BYTES, offset))) as Envelope;
  for (const [path, length] of envelope.bytes ?? []) {
    if (offset + length > message.length) throw new Error('A message that ends too early');
    // A copy of its own, so that one small array doesn't keep the whole message in memory.
    replace(envelope, path, () => message.slice(offset, offset + length));
    offset += length;
  }
  for (const path of envelope.pages ?? []) replace(envelope, path, (page) => unpackPage(page as PackedPage));
  return envelope.value;
}
