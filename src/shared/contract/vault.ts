/*
 * Holds the payload schemas for locking and unlocking the vault, and for making and restoring
 * backups. A secret that is typed to prove access is checked as `enteredSecret`, one that is being
 * set as `newSecret`; the two must not be swapped when a field is added.
 */
import { enteredSecret, id, newSecret, none } from '@qor/core/payloads';
import * as z from 'zod';
import type { NamespaceContract } from './blocks';

export const vault = {
  status: none,
  create: none,
  confirmRecoveryKey: none,
  unlock: z.strictObject({ password: enteredSecret }),
  recover: z.strictObject({ recoveryKey: enteredSecret, newPassword: newSecret.optional() }),
  lock: none,
  setPassword: z.strictObject({ currentPassword: enteredSecret.optional(), newPassword: newSecret }),
  removePassword: z.strictObject({ currentPassword: enteredSecret }),
  revealRecoveryKey: z.strictObject({ password: enteredSecret.optional() }),
} satisfies NamespaceContract<'vault'>;

/**
 * `verify` accepts a recovery key, a passphrase, both or neither, so the schema alone doesn't tell
 * which one a backup needs.
 */
export const backup = {
  list: none,
  state: none,
  create: none,
  exportTo: z.strictObject({ passphrase: newSecret.optional() }),
  exportWorkspace: z.strictObject({ workspaceId: id, passphrase: newSecret.optional() }),
  importWorkspace: none,
  chooseFile: none,
  verify: z.strictObject({ recoveryKey: enteredSecret.optional(), passphrase: enteredSecret.optional() }),
  restore: none,
  cancelRestore: none,
  openFolder: none,
} satisfies NamespaceContract<'backup'>;
