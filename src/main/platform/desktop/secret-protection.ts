import { DomainError, ErrorCode } from '@qor/core/errors';
import { randomKey, seal, unseal } from '../../security/sealed-box';
import type { SecretProtection } from '../port';
import type { KeyStore } from './key-stores';

const AAD = 'qor:device-secret:v1';
const KEY_BYTES = 32;

function readKey(store: Pick<KeyStore, 'read'>): Buffer | null {
  const key = Buffer.from(store.read() ?? '', 'base64');
  // A damaged key opens nothing any more, and must not stop a new one.
  return key.length === KEY_BYTES ? key : null;
}

function makeKey(store: KeyStore): Buffer {
  const key = randomKey();
  store.write(key.toString('base64'));
  return key;
}

/** Opens what was sealed with the key of one of these stores. */
export function openSecret(stores: readonly Pick<KeyStore, 'read'>[], bytes: Uint8Array): string {
  for (const store of stores) {
    try {
      const key = readKey(store);
      if (key) return unseal(key, Buffer.from(bytes), AAD).toString();
    } catch {
      // Sealed with the key of another store.
    }
  }
  throw new DomainError(ErrorCode.INVALID_STATE, 'No key of this computer opens the secret');
}

/**
 * Seals secrets with a random key of this user on this computer. `openStores` gives the places where it may lie:
 * a new secret takes the first, and one that was sealed while that was missing still opens.
 */
export function createSecretProtection(openStores: () => readonly KeyStore[]): SecretProtection {
  function firstStore(): KeyStore {
    const [store] = openStores();
    if (!store) throw new DomainError(ErrorCode.INVALID_STATE, 'This computer has no key store');
    return store;
  }

  function check(test: (store: KeyStore) => boolean): boolean {
    try {
      return test(firstStore());
    } catch {
      return false;
    }
  }

  return {
    isAvailable: () =>
      check((store) => {
        store.read();
        return true;
      }),
    // Made here when it is missing: the program asks before it protects anything on a new computer.
    isKeySaved: () =>
      check((store) => {
        if (!readKey(store)) makeKey(store);
        return readKey(store) !== null;
      }),
    protect(text) {
      const store = firstStore();
      return seal(readKey(store) ?? makeKey(store), Buffer.from(text), AAD);
    },
    unprotect: (bytes) => openSecret(openStores(), bytes),
  };
}
