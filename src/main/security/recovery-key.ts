import { DomainError, ErrorCode } from '@qor/core/errors';
import { sha256 } from './sealed-box';

/** Without I, L, O and U, which are easily taken for digits or for each other. */
const ALPHABET = '0123456789ABCDEFGHJKMNPQRSTVWXYZ';
const KEY_CHARS = 52;
const CHECKSUM_CHARS = 4;
const SHOWN_KEY = new RegExp(`^[${ALPHABET}]{${KEY_CHARS + CHECKSUM_CHARS}}$`);

/** The form in which somebody writes the key down: 14 groups of four characters. */
export function formatRecoveryKey(key: Uint8Array): string {
  return (encodeBase32(key) + checksum(key)).match(/.{4}/g)!.join('-');
}

/**
 * Takes what a person types or copies: any case and grouping, the dashes and invisible characters that text programs
 * put in place of hyphens, and letters in place of the digits they resemble.
 */
export function parseRecoveryKey(input: string): Buffer {
  const text = input
    .toUpperCase()
    .replace(/[\s\p{Dash}\p{Cf}]/gu, '')
    .replaceAll('O', '0')
    .replace(/[IL]/g, '1');
  if (SHOWN_KEY.test(text)) {
    const key = decodeBase32(text.slice(0, KEY_CHARS));
    if (checksum(key) === text.slice(KEY_CHARS)) return key;
  }
  throw new DomainError(ErrorCode.WRONG_SECRET, 'The recovery key is not valid');
}

function checksum(key: Uint8Array): string {
  return encodeBase32(sha256(key)).slice(0, CHECKSUM_CHARS);
}

function encodeBase32(bytes: Uint8Array): string {
  let text = '';
  let bits = 0;
  let held = 0;
  for (const byte of bytes) {
    held = (held << 8) | byte;
    for (bits += 8; bits >= 5; bits -= 5) text += ALPHABET[(held >> (bits - 5)) & 31];
    held &= 31;
  }
  return bits > 0 ? text + ALPHABET[(held << (5 - bits)) & 31] : text;
}

function decodeBase32(text: string): Buffer {
  const bytes: number[] = [];
  let bits = 0;
  let held = 0;
  for (const character of text) {
    held = ((held << 5) | ALPHABET.indexOf(character)) & 0xfff;
    bits += 5;
    if (bits < 8) continue;
    bits -= 8;
    bytes.push((held >> bits) & 255);
  }
  return Buffer.from(bytes);
}
