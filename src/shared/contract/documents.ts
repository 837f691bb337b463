/*
 * Holds the payload schemas for documents and for the reminders and files that hang on them. Calls
 * that list or add go by the document's id, while calls on one existing reminder or file go by its
 * own id through `byId`. Strict objects refuse keys they don't know.
 */
import { MAX_EXPORTED_DOCUMENTS, MAX_INSTANT } from '@qor/core/limits';
import { documentFields, documentFilter, id, title, wholeNumber } from '@qor/core/payloads';
import * as z from 'zod';
import type { NamespaceContract } from './blocks';
import { byId } from './blocks';

const ofDocument = z.strictObject({ documentId: id });

/**
 * In `create`, `title` stands after the spread so that it replaces a title among the shared
 * fields; put before them, it could be overridden. `update` takes the shared fields as they are.
 */
export const documents = {
  list: documentFilter,
  get: byId,
  create: z.strictObject({ workspaceId: id, ...documentFields, title }),
  update: z.strictObject({ id, ...documentFields }),
  remove: byId,
  restore: byId,
  history: byId,
  importFiles: z.strictObject({ workspaceId: id, typeId: id.optional() }),
  exportFiles: z.strictObject({ ids: z.array(id).min(1).max(MAX_EXPORTED_DOCUMENTS) }),
} satisfies NamespaceContract<'documents'>;

export const documentReminders = {
  list: ofDocument,
  add: z.strictObject({ documentId: id, remindAt: wholeNumber(0, MAX_INSTANT) }),
  remove: byId,
} satisfies NamespaceContract<'documentReminders'>;

export const documentFiles = {
  list: ofDocument,
  add: ofDocument,
  view: byId,
  saveAs: byId,
  remove: byId,
} satisfies NamespaceContract<'documentFiles'>;
