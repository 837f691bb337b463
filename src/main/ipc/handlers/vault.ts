/*
 * Serves the vault calls from the session itself and not through serviceOf, because unlocking has
 * to work while there are no services. Calls on passwords and the recovery key reach the vault
 * through withVault.
 */
import type { CallsOf } from '../call-types';
import type { HandlerParts } from '../handler-parts';

export function vaultHandlers({ session }: HandlerParts): CallsOf<'vault'> {
  return {
    status: () => session.status(),
    create: () => session.create(),
    confirmRecoveryKey: () => session.confirmRecoveryKey(),
    unlock: (payload) => session.unlock(payload),
    recover: (payload) => session.recover(payload),
    lock: () => session.lock(),
    setPassword: ({ currentPassword, newPassword }) =>
      session.withVault((vault) => vault.setPassword(currentPassword, newPassword)),
    removePassword: ({ currentPassword }) =>
      session.withVault((vault) => vault.removePassword(currentPassword)),
    // The vault returns the bare key; the answer carries it under a name.
    revealRecoveryKey: async ({ password }) => ({
      recoveryKey: await session.withVault((vault) => vault.revealRecoveryKey(password)),
    }),
  };
}
