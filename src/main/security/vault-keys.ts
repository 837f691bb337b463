import { deriveKey } from './sealed-box';

/** No database and no stored file opens any more if these change. */
const DATABASE_KEY_INFO = 'qor:database:v1';
const FILE_KEY_INFO = 'qor:files:v1';

/** Both keys of the user's data. Whoever holds them overwrites them when done. */
export interface VaultSecrets {
  vaultKey: Buffer;
  recoveryKey: Buffer;
}

export function databaseKeyOf(vaultKey: Uint8Array): Buffer {
  return deriveKey(vaultKey, DATABASE_KEY_INFO);
}

export function fileKeyOf(vaultKey: Uint8Array): Buffer {
  return deriveKey(vaultKey, FILE_KEY_INFO);
}

export function encodeSecrets({ vaultKey, recoveryKey }: VaultSecrets): Buffer {
  const content = { vaultKey: vaultKey.toString('base64'), recoveryKey: recoveryKey.toString('base64') };
  return Buffer.from(JSON.stringify(content));
}

export function decodeSecrets(bytes: Buffer): VaultSecrets {
  const { vaultKey, recoveryKey } = JSON.parse(bytes.toString());
  return { vaultKey: Buffer.from(vaultKey, 'base64'), recoveryKey: Buffer.from(recoveryKey, 'base64') };
}

export function wipeSecrets({ vaultKey, recoveryKey }: VaultSecrets): void {
  vaultKey.fill(0);
  recoveryKey.fill(0);
}
