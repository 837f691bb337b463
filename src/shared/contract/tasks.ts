import { id, optionalTaskFields, taskFilter, title } from '@qor/core/payloads';
import * as z from 'zod';
import type { NamespaceContract } from './blocks';
import { byId } from './blocks';

export const tasks = {
  list: taskFilter,
  get: byId,
  /** A task with a parent is one of its stages. */
  create: z.strictObject({ workspaceId: id, parentId: id.optional(), title, ...optionalTaskFields }),
  update: z.strictObject({
    id,
    title: title.optional(),
    isPinned: z.boolean().optional(),
    ...optionalTaskFields,
  }),
  /** Puts the task before another one in the manual order, or last. */
  move: z.strictObject({ id, statusId: id, beforeId: id.nullable() }),
  remove: byId,
  restore: byId,
  history: byId,
} satisfies NamespaceContract<'tasks'>;

export const attachments = {
  list: z.strictObject({ taskId: id }),
  add: z.strictObject({ taskId: id }),
  view: byId,
  saveAs: byId,
  remove: byId,
} satisfies NamespaceContract<'attachments'>;
