/*
 * Holds the payload schemas for looking through the stored files and removing some of them. A file
 * is named by its kind together with its id.
 */
import { MAX_INSTANT } from '@qor/core/limits';
import { none, search, wholeNumber } from '@qor/core/payloads';
import { STORAGE_KINDS } from '@qor/core/storage';
import { text } from '@qor/core/text-schema';
import * as z from 'zod';
import type { NamespaceContract } from './blocks';

const kind = z.enum(STORAGE_KINDS);

/**
 * A request for `files` with just a kind parses to the largest-first style of `sort: 'size'`, 50
 * entries from offset 0, used files included. `remove` takes 1 to 500 items, so an empty selection
 * is refused.
 */
export const storage = {
  get: none,
  files: z.strictObject({
    kind,
    unusedOnly: z.boolean().default(false),
    search: search.optional(),
    sort: z.enum(['size', 'newest', 'oldest']).default('size'),
    limit: wholeNumber(1, 100).default(50),
    offset: wholeNumber(0, MAX_INSTANT).default(0),
  }),
  remove: z.strictObject({
    items: z
      .array(z.strictObject({ kind, id: text(1, 64) }))
      .min(1)
      .max(500),
  }),
  compact: none,
} satisfies NamespaceContract<'storage'>;
