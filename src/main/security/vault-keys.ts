import { deriveKey } from './sealed-box';

/** No database and no stored file opens any more if these change. */
const DATABASE_KEY_INFO = 'qor:database:v1';
const FILE_KEY_INFO = 'qor:files:v1';

/** Both keys of the user's data. Whoever holds them overwrites them when done. */
export interface VaultSecrets {
  vaultKey: Buffer;
  recoveryKey: Buffer;
}

export function deriveDatabaseKey(vaultKey: Uint8Array): Buffer {
  return deriveKey(vaultKey, DATABASE_KEY_INFO);
}

export function deriveFileKey(vaultKey: Uint8Array): Buffer {
  return deriveKey(vaultKey, FILE_KEY_INFO);
}

export function wipeSecrets({ vaultKey, recoveryKey }: VaultSecrets): void {
  vaultKey.fill(0);
  recoveryKey.fill(0);
}
