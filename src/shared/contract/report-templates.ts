/*
 * Holds the payload schemas for report templates, from the design of one to the report written
 * with it. A design is opened, changed by `edit` and `keepDesign`, and ends with `save` or
 * `discardDesign`; those that change it carry the entered values along. Rendering and exporting
 * share one description of the content.
 */
import { id, name, title } from '@qor/core/payloads';
import {
  reportConfigSchema,
  reportFieldsSchema,
  reportRowsSchema,
  reportValuesSchema,
} from '@qor/core/report-files';
import { sheetNameSchema } from '@qor/core/template-fields';
import { text } from '@qor/core/text-schema';
import * as z from 'zod';
import type { NamespaceContract } from './blocks';
import { byId } from './blocks';
import { sheetEdit } from './sheet-edit';

/** The name may stay empty until the template is saved. */
const reportDesign = z.strictObject({ name: text(0, 80), config: reportConfigSchema });

/** A report to be written into the template's workbook. */
const reportContent = {
  id,
  fields: reportFieldsSchema,
  values: reportValuesSchema,
  rows: reportRowsSchema,
};

/**
 * `save` replaces the loose name of the design with the strict `name`, so a draft may be kept
 * unnamed but not saved so. In `list` the whole payload is optional as well as its field:
 * undefined and an empty object both pass.
 */
export const reportTemplates = {
  /** Without a workspace: those of every workspace. */
  list: z.strictObject({ workspaceId: id.optional() }).optional(),
  design: byId,
  keepDesign: z.strictObject({ id, values: reportDesign }),
  edit: z.strictObject({ id, sheet: sheetNameSchema, edit: sheetEdit, values: reportDesign }),
  undo: byId,
  redo: byId,
  save: z.strictObject({ id, values: reportDesign.extend({ name }) }),
  discardDesign: byId,
  preview: z.strictObject({ id, sheet: text(0, 31).optional() }),
  add: z.strictObject({ workspaceId: id }),
  replaceFile: byId,
  versions: byId,
  restoreVersion: z.strictObject({ id, fileId: id }),
  clearVersions: byId,
  remove: byId,
  saveFile: byId,
  render: z.strictObject({ ...reportContent, isDraft: z.boolean().optional() }),
  exportReport: z.strictObject({ ...reportContent, title }),
} satisfies NamespaceContract<'reportTemplates'>;
