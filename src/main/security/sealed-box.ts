import { createCipheriv, createDecipheriv, createHash, hkdfSync, randomBytes } from 'node:crypto';

const CIPHER = 'aes-256-gcm';
const KEY_BYTES = 32;
const NONCE_BYTES = 12;
const TAG_BYTES = 16;
export const SALT_BYTES = 32;

/** Nonce, ciphertext and tag in one. What the secret is for is sealed in as well, but not stored. */
export type SealedBox = Buffer;

/** A secret sealed under a key that is random itself. Salt and box are Base64. */
export interface KeySlot {
  kdf: 'hkdf-sha256';
  salt: string;
  box: string;
}

export function randomKey(): Buffer {
  return randomBytes(KEY_BYTES);
}

export function sha256(bytes: Uint8Array | string): Buffer {
  return createHash('sha256').update(bytes).digest();
}

/** For master keys that are random; a password needs the slow derivation of a password slot. */
export function deriveKey(masterKey: Uint8Array, info: string, salt: Uint8Array = Buffer.alloc(0)): Buffer {
  return Buffer.from(hkdfSync('sha256', masterKey, salt, info, KEY_BYTES));
}

export function seal(key: Uint8Array, plaintext: Uint8Array, aad: string): SealedBox {
  const nonce = randomBytes(NONCE_BYTES);
  const cipher = createCipheriv(CIPHER, key, nonce).setAAD(Buffer.from(aad));
  return Buffer.concat([nonce, cipher.update(plaintext), cipher.final(), cipher.getAuthTag()]);
}

export function unseal(key: Uint8Array, box: SealedBox, aad: string): Buffer {
  if (box.length < NONCE_BYTES + TAG_BYTES) throw new Error('Sealed box is too short');
  const decipher = createDecipheriv(CIPHER, key, box.subarray(0, NONCE_BYTES), { authTagLength: TAG_BYTES })
    .setAAD(Buffer.from(aad))
    .setAuthTag(box.subarray(-TAG_BYTES));
  return Buffer.concat([decipher.update(box.subarray(NONCE_BYTES, -TAG_BYTES)), decipher.final()]);
}

export function createKeySlot(wrappingKey: Uint8Array, secret: Uint8Array, aad: string): KeySlot {
  const salt = randomBytes(SALT_BYTES);
  const key = deriveKey(wrappingKey, aad, salt);
  try {
    const box = seal(key, secret, aad);
    return { kdf: 'hkdf-sha256', salt: salt.toString('base64'), box: box.toString('base64') };
  } finally {
    key.fill(0);
  }
}

export function openKeySlot(slot: KeySlot, wrappingKey: Uint8Array, aad: string): Buffer {
  const key = deriveKey(wrappingKey, aad, Buffer.from(slot.salt, 'base64'));
  try {
    return unseal(key, Buffer.from(slot.box, 'base64'), aad);
  } finally {
    key.fill(0);
  }
}
