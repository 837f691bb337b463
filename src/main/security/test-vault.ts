import type { ScryptParams } from './password-key';
import { type SecureStorage, Vault, type VaultOptions } from './vault';

export const QUICK_SCRYPT: ScryptParams = { N: 16, r: 1, p: 1 };

/** Stands for the protected store of one user on one computer: what another one protected does not open. */
export function testStorage(user = 'user'): SecureStorage {
  return {
    isAvailable: () => true,
    protect: (bytes) => Buffer.concat([Buffer.from(`${user}:`), bytes]),
    unprotect: (bytes) => {
      const content = Buffer.from(bytes);
      if (!content.toString('latin1').startsWith(`${user}:`)) throw new Error('Protected for somebody else');
      return content.subarray(user.length + 1);
    },
  };
}

export function testVault(keystorePath: string, options: Partial<VaultOptions> = {}): Vault {
  return new Vault({ keystorePath, secureStorage: testStorage(), scryptParams: QUICK_SCRYPT, ...options });
}
