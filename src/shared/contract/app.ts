/*
 * Maps each method of five namespaces to the schema of its payload. `satisfies` makes the compiler
 * refuse a method that is missing or unknown, yet keeps the exact type of each schema, which a
 * plain type annotation would widen to `z.ZodType`.
 */
import { profilePatchSchema } from '@qor/core/account';
import { none } from '@qor/core/payloads';
import { settingsPatchSchema } from '@qor/core/settings';
import * as z from 'zod';
import type { NamespaceContract } from './blocks';

export const app = {
  info: none,
  startup: none,
} satisfies NamespaceContract<'app'>;

export const about = {
  get: none,
  open: z.strictObject({ kind: z.enum(['email', 'zalo', 'website']) }),
} satisfies NamespaceContract<'about'>;

export const update = {
  state: none,
  check: none,
  download: none,
  install: none,
  later: none,
  dismiss: none,
  setAutomatic: z.strictObject({ automatic: z.boolean() }),
} satisfies NamespaceContract<'update'>;

export const settings = {
  get: none,
  update: settingsPatchSchema,
} satisfies NamespaceContract<'settings'>;

export const account = {
  get: none,
  updateProfile: profilePatchSchema,
} satisfies NamespaceContract<'account'>;
