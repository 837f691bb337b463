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

/**
 * Stands for the sheets without fields that nobody has ticked or unticked; no sheet can have this name. Templates of earlier
 * versions lack it: their documents also have what shows the typed values.
 */
const OTHER_SHEETS = '*';

/** The documents of a new template have no sheet without fields until the user wants it. */
export const NEW_SHEET_SETTINGS: Readonly<SheetSettings> = {
  [OTHER_SHEETS]: { isUsed: false, title: '', typeId: null },
};

/** `isUsed` is what holds until the user says whether documents have the sheet. */
export function sheetSetting(settings: Readonly<SheetSettings>, sheet: string, isUsed = true): SheetSetting {
  const own = Object.hasOwn(settings, sheet) ? settings[sheet] : undefined;
  return own ?? { isUsed, title: '', typeId: null };
}

/** Whether documents have a sheet without fields, which may show what is typed into others. */
export function isSheetAdded(
  settings: Readonly<SheetSettings>,
  sheet: string,
  showsValues: boolean,
): boolean {
  return sheetSetting(settings, sheet, sheetSetting(settings, OTHER_SHEETS, showsValues).isUsed).isUsed;
}
