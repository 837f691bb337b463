import { createHash, createHmac, randomBytes, timingSafeEqual } from 'node:crypto';
import { ristretto255, ristretto255_hasher } from '@noble/curves/ed25519.js';

// CPace (draft-irtf-cfrg-cpace) over ristretto255 with SHA-512, in its initiator-responder form, under the draft's
// own names. Two sides get the same ISK only from the same password, and each run tests one guess and no more.
const DSI = Buffer.from('CPaceRistretto255');
const DSI_ISK = Buffer.from('CPaceRistretto255_ISK');
const SHA512_BLOCK = 128;

/** Devices of different versions pair only as long as these stay. */
const CONFIRMATION_LABEL = 'qor:pairing:tag:';
const COMPARISON_LABEL = 'qor:compare';

const { Point } = ristretto255;

type Role = 'initiator' | 'responder';

export interface CpaceInput {
  /** The password. */
  prs: Uint8Array;
  /** What identifies the channel. */
  ci: Uint8Array;
  sid: Uint8Array;
  /** What this side binds to its share. */
  ad: Uint8Array;
}

interface CpaceRun {
  share: Uint8Array;
  /** The ISK, or null when the other side's share cannot be used. */
  finish(isInitiator: boolean, otherShare: Uint8Array, otherAd: Uint8Array): Buffer | null;
}

export function startCpace(input: CpaceInput, scalar = randomScalar()): CpaceRun {
  const share = generator(input).multiply(scalar).toBytes();
  return {
    share,
    finish(isInitiator, otherShare, otherAd) {
      const k = sharedPoint(otherShare, scalar);
      if (!k) return null;
      const transcript = [lvCat(share, input.ad), lvCat(otherShare, otherAd)];
      if (!isInitiator) transcript.reverse();
      return sha512(Buffer.concat([lvCat(DSI_ISK, input.sid, k), ...transcript]));
    },
  };
}

/** Each item after its length in LEB128. */
export function lvCat(...items: Uint8Array[]): Buffer {
  return Buffer.concat(items.flatMap((item) => [leb128(item.length), item]));
}

export function confirmation(isk: Uint8Array, role: Role): Buffer {
  return hmac(isk, CONFIRMATION_LABEL + role);
}

export function isConfirmed(isk: Uint8Array, role: Role, tag: unknown): boolean {
  const expected = confirmation(isk, role);
  return tag instanceof Uint8Array && tag.length === expected.length && timingSafeEqual(tag, expected);
}

/** The six digits that both screens show. */
export function shortCode(isk: Uint8Array): string {
  const digits = String(hmac(isk, COMPARISON_LABEL).readUInt32BE() % 1_000_000).padStart(6, '0');
  return `${digits.slice(0, 3)} ${digits.slice(3)}`;
}

export const newSessionId = () => randomBytes(16);

function generator({ prs, ci, sid }: CpaceInput) {
  const padding = Buffer.alloc(Math.max(0, SHA512_BLOCK - 1 - lvCat(DSI, prs).length));
  // The one-way map of RFC 9496 by itself; `hashToCurve` would hash once more and give another point.
  return ristretto255_hasher.deriveToCurve!(sha512(lvCat(DSI, prs, padding, ci, sid)));
}

function sharedPoint(otherShare: Uint8Array, scalar: bigint): Uint8Array | null {
  try {
    const product = Point.fromBytes(otherShare).multiply(scalar);
    return product.is0() ? null : product.toBytes();
  } catch {
    return null;
  }
}

function randomScalar(): bigint {
  return BigInt(`0x${randomBytes(64).toString('hex')}`) % Point.Fn.ORDER || randomScalar();
}

function leb128(value: number): Buffer {
  return value < 0x80
    ? Buffer.of(value)
    : Buffer.concat([Buffer.of((value & 0x7f) | 0x80), leb128(value >> 7)]);
}

const sha512 = (bytes: Uint8Array) => createHash('sha512').update(bytes).digest();
const hmac = (key: Uint8Array, text: string) => createHmac('sha512', key).update(text).digest();
