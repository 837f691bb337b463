/**
 * One message between the window and the main process: a little-endian length, that many bytes of JSON, then the
 * byte arrays of the value one after another. Bytes cross as they are; JSON would make four of each.
 */

type Path = (string | number)[];

interface Envelope {
  value: unknown;
  /** Where in the value each byte array stands, and how long it is. */
  bytes?: [path: Path, length: number][];
}

const LENGTH_BYTES = 4;

function isPlain(value: unknown): value is Record<string, unknown> | unknown[] {
  return typeof value === 'object' && value !== null;
}

const isBytes = (value: unknown) => value instanceof Uint8Array || value instanceof ArrayBuffer;

function holdsBytes(value: unknown): boolean {
  return isPlain(value) && (isBytes(value) || Object.values(value).some(holdsBytes));
}

/** A copy without its byte arrays, which go into `found`; what holds none is not copied. */
function withoutBytes(value: unknown, path: Path, found: [Path, Uint8Array][]): unknown {
  if (isBytes(value)) {
    found.push([path, value instanceof Uint8Array ? value : new Uint8Array(value)]);
    return null;
  }
  if (!isPlain(value) || !holdsBytes(value)) return value;
  if (Array.isArray(value)) return value.map((item, index) => withoutBytes(item, [...path, index], found));
  const entries = Object.entries(value).map(([key, item]) => [
    key,
    withoutBytes(item, [...path, key], found),
  ]);
  return Object.fromEntries(entries);
}

export function encodeMessage(value: unknown): Uint8Array<ArrayBuffer> {
  const found: [Path, Uint8Array][] = [];
  const envelope: Envelope = { value: withoutBytes(value, [], found) };
  if (found.length > 0) envelope.bytes = found.map(([path, bytes]) => [path, bytes.length]);
  const json = new TextEncoder().encode(JSON.stringify(envelope));
  const size = found.reduce((sum, [, bytes]) => sum + bytes.length, LENGTH_BYTES + json.length);
  const message = new Uint8Array(size);
  new DataView(message.buffer).setUint32(0, json.length, true);
  message.set(json, LENGTH_BYTES);
  let offset = LENGTH_BYTES + json.length;
  for (const [, bytes] of found) {
    message.set(bytes, offset);
    offset += bytes.length;
  }
  return message;
}

function put(root: Envelope, path: Path, bytes: Uint8Array): void {
  let owner = root as unknown as Record<string | number, unknown>;
  let key: string | number = 'value';
  for (const next of path) {
    owner = owner[key] as Record<string | number, unknown>;
    if (!isPlain(owner) || !Object.hasOwn(owner, next)) throw new Error('A byte array without a place');
    key = next;
  }
  owner[key] = bytes;
}

export function decodeMessage(message: Uint8Array): unknown {
  const view = new DataView(message.buffer, message.byteOffset, message.byteLength);
  let offset = LENGTH_BYTES + view.getUint32(0, true);
  const envelope = JSON.parse(new TextDecoder().decode(message.subarray(LENGTH_BYTES, offset))) as Envelope;
  for (const [path, length] of envelope.bytes ?? []) {
    if (offset + length > message.length) throw new Error('A message that ends too early');
    // A copy of its own, so that one small array doesn't keep the whole message in memory.
    put(envelope, path, message.slice(offset, offset + length));
    offset += length;
  }
  return envelope.value;
}
