import { MAX_TITLE_LENGTH } from '@qor/core/documents';
import { readySheets } from '@qor/core/field-checks';
import { formatDay } from '@qor/core/formats';
import { sheetSetting } from '@qor/core/sheet-settings';
import { type FieldValues, isAsked, type TemplateField } from '@qor/core/template-fields';
import { cutText } from '@qor/core/text';
import type { TemplateDetails, TemplateSheet } from '../../../../shared/records/templates';

/** Each sheet of a workbook can be a form of its own. A document is made of those that the user chooses. */

/** A sheet that documents can be made from. */
export interface OfferedSheet extends TemplateSheet {
  fieldCount: number;
}

/** How far a chosen sheet is filled in. */
export interface SheetStep extends OfferedSheet {
  missing: number;
  filled: number;
  total: number;
}

export function hasSeveralSheets({ sheets }: TemplateDetails): boolean {
  return sheets.length > 1;
}

/** A template of one sheet has all its fields in play. */
export function fieldsOn(template: TemplateDetails, sheets: readonly string[]): TemplateField[] {
  const { fields } = template;
  return hasSeveralSheets(template) ? fields.filter(({ sheet }) => sheets.includes(sheet)) : fields;
}

export function offeredSheets({ sheets, fields, sheetSettings }: TemplateDetails): OfferedSheet[] {
  const ready = readySheets(fields, sheetSettings);
  return sheets
    .filter(({ name }) => ready.includes(name))
    .map((sheet) => ({ ...sheet, fieldCount: fields.filter((field) => field.sheet === sheet.name).length }));
}

/** The sheets without fields that show what is typed into the chosen ones, and into no other. */
export function followingSheets({ sheets }: TemplateDetails, chosen: readonly string[]): TemplateSheet[] {
  return sheets.filter(
    ({ name, forms }) =>
      forms.length > 0 && !forms.includes(name) && forms.every((form) => chosen.includes(form)),
  );
}

/** Those of an earlier document, else the one asked for. Empty when the user has to choose. */
export function initialSheets(
  offered: readonly string[],
  earlier: readonly string[],
  asked: string | null,
): string[] {
  const stillOffered = earlier.filter((name) => offered.includes(name));
  if (stillOffered.length > 0) return stillOffered;
  if (asked !== null && offered.includes(asked)) return [asked];
  return offered.length > 1 ? [] : [...offered];
}

/** `invalid` holds an id once for every line on which its value is missing or wrong. */
export function stepOf(
  sheet: OfferedSheet,
  fields: readonly TemplateField[],
  values: FieldValues,
  invalid: readonly string[],
): SheetStep {
  const own = fields.filter((field) => field.sheet === sheet.name);
  const ids = new Set(own.map(({ id }) => id));
  const asked = own.filter(isAsked);
  return {
    ...sheet,
    missing: invalid.filter((id) => ids.has(id)).length,
    filled: asked.filter(({ id }) => values[id]?.trim()).length,
    total: asked.length,
  };
}

export function documentBaseTitle(template: TemplateDetails, [first]: readonly string[]): string {
  const own =
    hasSeveralSheets(template) && first !== undefined && sheetSetting(template.sheetSettings, first).title;
  return own || template.name;
}

export function defaultDocumentTitle(base: string, task: { title: string } | null, day: string): string {
  return cutText(task ? `${base} - ${task.title}` : `${base} ${formatDay(day)}`, MAX_TITLE_LENGTH);
}
