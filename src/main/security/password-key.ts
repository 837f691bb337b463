import { randomBytes, type ScryptOptions, scrypt } from 'node:crypto';
import { promisify } from 'node:util';
import { SALT_BYTES, seal, unseal } from './sealed-box';

const KEY_BYTES = 32;
const SPARE_MEMORY_BYTES = 32 * 1024 * 1024;

export interface ScryptParams {
  N: number;
  r: number;
  p: number;
}

export const SCRYPT_DEFAULTS: ScryptParams = Object.freeze({ N: 2 ** 17, r: 8, p: 1 });
/** A damaged or hostile file must not make the program take all memory or calculate for minutes. */
const SCRYPT_MAX: ScryptParams = Object.freeze({ N: 2 ** 20, r: 8, p: 4 });

/** A secret sealed under a password. It keeps its own parameters, so that later versions can raise the cost. */
export interface PasswordSlot extends ScryptParams {
  kdf: 'scrypt';
  salt: string;
  box: string;
}

// Only the asynchronous form leaves the thread free: one key takes about half a second.
const scryptKey = promisify<Uint8Array, Uint8Array, number, ScryptOptions, Buffer>(scrypt);

export async function passwordKey(password: string, salt: Uint8Array, params: ScryptParams): Promise<Buffer> {
  const { N, r, p } = params;
  const isSupported = isWithin(N, SCRYPT_MAX.N) && isWithin(r, SCRYPT_MAX.r) && isWithin(p, SCRYPT_MAX.p);
  if (!isSupported) throw new Error('Unsupported key derivation parameters');
  // Some keyboards type Vietnamese letters composed, others as a letter and its marks.
  const typed = Buffer.from(password.normalize('NFKC'));
  try {
    const maxmem = 128 * N * r * p + SPARE_MEMORY_BYTES;
    return await scryptKey(typed, salt, KEY_BYTES, { N, r, p, maxmem });
  } finally {
    typed.fill(0);
  }
}

export async function createPasswordSlot(
  password: string,
  secret: Uint8Array,
  aad: string,
  { N, r, p }: ScryptParams = SCRYPT_DEFAULTS,
): Promise<PasswordSlot> {
  const salt = randomBytes(SALT_BYTES);
  const key = await passwordKey(password, salt, { N, r, p });
  try {
    const box = seal(key, secret, aad);
    return { kdf: 'scrypt', N, r, p, salt: salt.toString('base64'), box: box.toString('base64') };
  } finally {
    key.fill(0);
  }
}

export async function openPasswordSlot(slot: PasswordSlot, password: string, aad: string): Promise<Buffer> {
  const key = await passwordKey(password, Buffer.from(slot.salt, 'base64'), slot);
  try {
    return unseal(key, Buffer.from(slot.box, 'base64'), aad);
  } finally {
    key.fill(0);
  }
}

function isWithin(value: number, max: number): boolean {
  return Number.isInteger(value) && value >= 1 && value <= max;
}
