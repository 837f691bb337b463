import { isMoment } from './moments';
import { type SheetSettings, sheetSetting } from './sheet-settings';
import type { TemplateField } from './template-fields';
import { patternProblem } from './template-patterns';
import { parseNumber, readQuantity } from './typed-numbers';

export type FieldProblem = 'cell' | 'label' | 'time' | 'options' | 'pattern' | 'value' | 'duplicate';

type PlacedField = Pick<TemplateField, 'id' | 'sheet' | 'cell' | 'placement' | 'token'>;
type ValueRules = Pick<TemplateField, 'type' | 'options' | 'isFixed' | 'allowsOther' | 'time'>;

/** Whether a value suits the kind of a field. An empty value suits every field. */
export function isAcceptable(field: ValueRules, value: string): boolean {
  if (value === '') return true;
  switch (field.type) {
    case 'number':
    case 'money':
      return parseNumber(value) !== null || readQuantity(value) !== null;
    case 'dateTime':
      return isMoment(value, field.time);
    case 'choice':
      return field.isFixed || field.allowsOther || field.options.includes(value);
    default:
      return true;
  }
}

/** Several marks or captions may stand in one cell or paragraph, as long as they are different ones. */
function sharesPlace(field: PlacedField, other: PlacedField): boolean {
  const isPart = field.placement === 'placeholder' || field.placement === 'colon';
  return isPart && field.placement === other.placement && field.token !== other.token;
}

/** Whether another field stands in the place of this one, so that only one of their values would be seen. */
export function isPlaceTaken(field: PlacedField, fields: readonly PlacedField[]): boolean {
  const { id, sheet, cell } = field;
  return fields.some(
    (other) => other.id !== id && other.cell === cell && other.sheet === sheet && !sharesPlace(field, other),
  );
}

/** The first reason why a field cannot be used yet, or null. `fields` are all fields of the template. */
export function fieldProblem(field: TemplateField, fields: readonly TemplateField[]): FieldProblem | null {
  const { cell, label, type, time, isFixed, allowsOther, options, source, fixedValue } = field;
  if (cell === '') return 'cell';
  if (label === '') return 'label';
  if (type === 'dateTime' && time.parts.length === 0) return 'time';
  if (type === 'choice' && !isFixed && !allowsOther && options.length === 0) return 'options';
  if (!isFixed && source === 'pattern' && patternProblem(field, fields)) return 'pattern';
  if (isFixed && !isAcceptable(field, fixedValue)) return 'value';
  return isPlaceTaken(field, fields) ? 'duplicate' : null;
}

/** The sheets that documents can be made from: used ones whose fields are all complete. */
export function readySheets(fields: readonly TemplateField[], settings: Readonly<SheetSettings>): string[] {
  const unfinished = new Set(
    fields.filter((field) => fieldProblem(field, fields) !== null).map(({ sheet }) => sheet),
  );
  return [...new Set(fields.map(({ sheet }) => sheet))].filter(
    (sheet) => !unfinished.has(sheet) && sheetSetting(settings, sheet).isUsed,
  );
}
