import { readFile } from 'node:fs/promises';
import { DomainError, ErrorCode } from '@qor/core/errors';
import { writeAtomically } from '../base/atomic-write';
import type { KeySlot } from './sealed-box';

export const KEYSTORE_VERSION = 1;

/** What "keystore.json" in the vault folder holds, in this order. */
export interface Keystore {
  version: typeof KEYSTORE_VERSION;
  vaultId: string;
  hasPassword: boolean;
  recoveryKeyConfirmed: boolean;
  /** Base64 of what the operating system's protected store made of both keys. */
  deviceSlot: string;
  /** The vault key under the recovery key, for when that store is lost. */
  recoverySlot: KeySlot;
}

export async function readKeystore(path: string): Promise<Keystore> {
  const keystore: Keystore = JSON.parse(await readFile(path, 'utf8'));
  if (keystore.version !== KEYSTORE_VERSION) {
    throw new DomainError(ErrorCode.INVALID_STATE, 'This vault needs a newer version of QOR');
  }
  return keystore;
}

export async function writeKeystore(path: string, keystore: Keystore): Promise<void> {
  await writeAtomically(path, [Buffer.from(JSON.stringify(keystore, null, 2))]);
}
