import { color, description, id, name, none, statusCategory } from '@qor/core/payloads';
import { CREATABLE_WORKSPACE_KINDS } from '@qor/core/workspaces';
import * as z from 'zod';
import type { NamespaceContract } from './blocks';
import { byId } from './blocks';
import { label, labelChange } from './labels';

const MAX_STATUSES = 50;
const kind = z.enum(CREATABLE_WORKSPACE_KINDS);

export const workspaces = {
  list: none,
  create: z.strictObject({ name, kind, color, description: description.optional() }),
  update: z.strictObject({
    id,
    name: name.optional(),
    kind: kind.optional(),
    color: color.optional(),
    description: description.optional(),
    isArchived: z.boolean().optional(),
    /** Shared with the paired computers and kept the same on all of them. */
    syncEnabled: z.boolean().optional(),
  }),
  remove: byId,
  details: byId,
} satisfies NamespaceContract<'workspaces'>;

export const statuses = {
  create: z.strictObject({ ...label, category: statusCategory }),
  update: labelChange,
  reorder: z.strictObject({ workspaceId: id, orderedIds: z.array(id).min(1).max(MAX_STATUSES) }),
  /** The tasks of the removed status move to the other one. */
  remove: z.strictObject({ id, moveToStatusId: id }),
} satisfies NamespaceContract<'statuses'>;
