/*
 * Holds the payload schemas for the things a workspace uses to sort its records: tags, document
 * types and statuses, classifications with their options, and choice lists. Most are built from
 * the same few parts, so a change to `label` or `labelChange` reaches several namespaces at once.
 */
import { DOCUMENT_STATUSES } from '@qor/core/documents';
import { color, id, name } from '@qor/core/payloads';
import { trimmedText } from '@qor/core/text-schema';
import * as z from 'zod';
import type { NamespaceContract } from './blocks';
import { byId } from './blocks';

const MAX_CHOICES = 200;
const choiceItem = trimmedText(1, 200);
/**
 * The limit is on the number of items; the length of each is checked by `choiceItem`, which
 * `addItem` also uses alone.
 */
const choiceItems = z.array(choiceItem).max(MAX_CHOICES);

/**
 * A plain object rather than a schema, so that `documentStatuses` can spread it and add its own
 * field.
 */
export const label = { workspaceId: id, name, color };
/**
 * Both values are optional, so a change of the name alone need not send the colour. The workspace
 * is no part of it: sending one is refused, as the object is strict.
 */
export const labelChange = z.strictObject({ id, name: name.optional(), color: color.optional() });

/**
 * One object serves tags and document types alike; a method added for one of them appears in both.
 */
const labelContract = { create: z.strictObject(label), update: labelChange, remove: byId };

export const tags = labelContract satisfies NamespaceContract<'tags'>;
export const documentTypes = labelContract satisfies NamespaceContract<'documentTypes'>;

export const documentStatuses = {
  create: z.strictObject({ ...label, baseStatus: z.enum(DOCUMENT_STATUSES) }),
  update: labelChange,
  remove: byId,
} satisfies NamespaceContract<'documentStatuses'>;

export const classifications = {
  create: z.strictObject({ workspaceId: id, name }),
  update: z.strictObject({ id, name }),
  remove: byId,
} satisfies NamespaceContract<'classifications'>;

export const classificationOptions = {
  create: z.strictObject({ classificationId: id, name, color }),
  update: labelChange,
  remove: byId,
} satisfies NamespaceContract<'classificationOptions'>;

/**
 * A new list without items becomes an empty one, made afresh by the function for each parse. In
 * `update`, missing items stay undefined, which differs from an empty array.
 */
export const choiceLists = {
  list: z.strictObject({ workspaceId: id }),
  create: z.strictObject({ workspaceId: id, name, items: choiceItems.default(() => []) }),
  update: z.strictObject({ id, name: name.optional(), items: choiceItems.optional() }),
  addItem: z.strictObject({ id, item: choiceItem }),
  remove: byId,
} satisfies NamespaceContract<'choiceLists'>;
