import { setTimeout as wait } from 'node:timers/promises';
import type { SecretProtection } from '../platform/port';
import type { SecureStorage } from '../security/vault';

const POLL_MS = 250;
const MAX_WAIT_MS = 30_000;

/** The system's protection of secrets, which takes texts, for the bytes that the program keeps with it. */
export function osSecureStorage(secrets: SecretProtection): Required<SecureStorage> {
  return {
    isAvailable: () => secrets.isAvailable(),
    // Base64 belongs to the stored format.
    protect: (bytes) => secrets.protect(Buffer.from(bytes).toString('base64')),
    unprotect: (bytes) => Buffer.from(secrets.unprotect(bytes), 'base64'),
    async whenDurable() {
      for (let waited = 0; waited < MAX_WAIT_MS; waited += POLL_MS) {
        if (secrets.isKeySaved()) return true;
        await wait(POLL_MS);
      }
      return false;
    },
  };
}
