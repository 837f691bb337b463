import { deriveKey } from './sealed-box';

/** No vault and no backup opens any more if these change. */
const DATABASE_KEY_INFO = 'qor:database:v1';
const FILE_KEY_INFO = 'qor:files:v1';

/** The key of a vault's database; a new buffer that the caller wipes. */
export function databaseKeyOf(vaultKey: Uint8Array): Buffer {
  return deriveKey(vaultKey, DATABASE_KEY_INFO);
}

/** The key of a vault's stored files; a new buffer that the caller wipes. */
export function fileKeyOf(vaultKey: Uint8Array): Buffer {
  return deriveKey(vaultKey, FILE_KEY_INFO);
}
