/*
 * Holds the payload schemas for document templates: bringing files in, designing the fields, and
 * making documents from them. A design goes from `design` through edits and `keepDesign` to `save`
 * or `discardDesign`, with the entered values sent along at each change. The calls that make a
 * document share `generation` and add what is special to them.
 */
import { DOCUMENT_STATUSES } from '@qor/core/documents';
import { WORD_MODES } from '@qor/core/editing';
import { MAX_DROPPED_BYTES, MAX_DROPPED_FILES } from '@qor/core/limits';
import { dateKey, id, name, shortText, title } from '@qor/core/payloads';
import { MAX_SHEETS, sheetSettingsSchema } from '@qor/core/sheet-settings';
import { extraRowsSchema, fieldsSchema, sheetNameSchema, valuesSchema } from '@qor/core/template-fields';
import { text } from '@qor/core/text-schema';
import * as z from 'zod';
import type { NamespaceContract } from './blocks';
import { byId } from './blocks';
import { sheetEdit } from './sheet-edit';
import { wordEdit } from './word-edit';

/** The name may stay empty until the template is saved. */
const designValues = z.strictObject({
  name: text(0, 80),
  typeId: id.nullable(),
  isActive: z.boolean(),
  fields: fieldsSchema,
  sheetSettings: sheetSettingsSchema,
});

/** A document to be filled. */
const generation = {
  id,
  title,
  number: shortText.optional(),
  documentDate: dateKey,
  values: valuesSchema,
  extraRows: extraRowsSchema.default(() => []),
  /** The sheets that the document gets; all of them when left out. */
  sheets: z.array(sheetNameSchema).min(1).max(MAX_SHEETS).optional(),
};

/**
 * The size is limited per file and `importDropped` limits their number, so one call carries at
 * most the product of the two. The bytes must be a real `Uint8Array`; a plain array of numbers is
 * refused.
 */
const droppedFile = z.strictObject({
  fileName: text(1, 260),
  bytes: z.instanceof(Uint8Array).refine((bytes) => bytes.length <= MAX_DROPPED_BYTES, 'Too large'),
});

/**
 * Shared by `generate` and `regenerate`, both of which may leave the status out.
 */
const status = z.enum(DOCUMENT_STATUSES).optional();
const customStatusId = id.optional();

/**
 * Three calls build on `generation` and differ in the document they name: `render` may name one,
 * `regenerate` must, and `generate` refuses the key. `save` swaps the design's loose name for the
 * strict one, so an empty name can be kept but not saved. In `update`, a missing `typeId` and null
 * are different values: the first says nothing of the type, the second says there is none.
 * `convert` leaves out `keep`, which is a valid Word mode elsewhere but no target of a conversion.
 */
export const templates = {
  list: z.strictObject({ workspaceId: id }),
  get: byId,
  preview: z.strictObject({ id, sheet: text(0, 31).optional(), isDraft: z.boolean().optional() }),
  importFiles: z.strictObject({ workspaceId: id }),
  importDropped: z.strictObject({
    workspaceId: id,
    files: z.array(droppedFile).min(1).max(MAX_DROPPED_FILES),
  }),
  replaceFile: byId,
  useOriginal: byId,
  convert: z.strictObject({ id, wordMode: z.enum(WORD_MODES).exclude(['keep']) }),
  duplicate: z.strictObject({ id, name: name.optional() }),
  versions: byId,
  restoreVersion: z.strictObject({ id, fileId: id }),
  clearVersions: byId,
  design: byId,
  keepDesign: z.strictObject({ id, values: designValues }),
  edit: z.strictObject({ id, sheet: sheetNameSchema, edit: sheetEdit, values: designValues }),
  editWord: z.strictObject({ id, edit: wordEdit, values: designValues }),
  undo: byId,
  redo: byId,
  save: z.strictObject({ id, values: designValues.extend({ name }) }),
  discardDesign: byId,
  /** With the document that is to be made again. */
  render: z.strictObject({ ...generation, documentId: id.optional() }),
  update: z.strictObject({
    id,
    name: name.optional(),
    typeId: id.nullable().optional(),
    fields: fieldsSchema.optional(),
    sheetSettings: sheetSettingsSchema.optional(),
    isActive: z.boolean().optional(),
  }),
  remove: byId,
  restore: byId,
  saveAs: byId,
  entered: z.strictObject({ documentId: id }),
  generate: z.strictObject({ ...generation, status, customStatusId, taskId: id.optional() }),
  regenerate: z.strictObject({
    ...generation,
    documentId: id,
    status,
    customStatusId,
    /** The file made before stays beside the new one. */
    keepsFile: z.boolean().optional(),
  }),
} satisfies NamespaceContract<'templates'>;
