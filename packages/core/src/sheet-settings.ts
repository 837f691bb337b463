import * as z from 'zod';
import { MAX_LABEL, sheetNameSchema } from './template-fields';
import { trimmedText } from './text-schema';

export const MAX_SHEETS = 100;

const sheetSettingSchema = z.strictObject({
  /** Documents can be made from the sheet. */
  isUsed: z.boolean().default(true),
  /** What its documents are called; empty for the name of the template. */
  title: trimmedText(0, MAX_LABEL).default(''),
  /** The document type they are filed under; null for that of the template. */
  typeId: z.uuid().nullable().default(null),
});
export type SheetSetting = z.infer<typeof sheetSettingSchema>;

/** The settings of the sheets of one template, by sheet name. */
export const sheetSettingsSchema = z
  .record(sheetNameSchema, sheetSettingSchema)
  .refine((settings) => Object.keys(settings).length <= MAX_SHEETS, 'Too many sheets');
export type SheetSettings = z.infer<typeof sheetSettingsSchema>;

/** `isUsed` is what holds until the user says whether documents have the sheet. */
export function sheetSetting(settings: Readonly<SheetSettings>, sheet: string, isUsed = true): SheetSetting {
  const own = Object.hasOwn(settings, sheet) ? settings[sheet] : undefined;
  return own ?? { isUsed, title: '', typeId: null };
}
