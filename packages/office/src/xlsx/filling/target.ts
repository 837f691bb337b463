import { type CellAddress, cellName, parseCell } from '@qor/core/cells';
import { DomainError, ErrorCode } from '@qor/core/errors';
import { isPlaceTaken } from '@qor/core/field-checks';
import { isMarkGone } from '@qor/core/insertion';
import type { TemplateField } from '@qor/core/template-fields';
import type { Sheet } from '../sheet';
import type { Workbook } from '../workbook';

/** Why the cell of a field cannot be filled. */
export type CellProblem = 'sheet' | 'address' | 'formula' | 'table' | 'placeholder' | 'listInMerge';

export interface FieldTarget {
  sheet: Sheet;
  address: CellAddress;
}

type PlacedField = Pick<TemplateField, 'id' | 'sheet' | 'cell' | 'placement' | 'token' | 'isRepeated'>;

function find(workbook: Workbook, { sheet: name, cell, isRepeated }: PlacedField): FieldTarget | CellProblem {
  const sheet = workbook.sheet(name);
  if (!sheet) return 'sheet';
  const place = parseCell(cell);
  if (!place) return 'address';
  const address = sheet.anchor(place);
  if (sheet.hasFormula(address)) return 'formula';
  if (sheet.isTableHeader(address)) return 'table';
  // The lines of a list are rows. In a cell merged over several, each line would overwrite the one before.
  const { from, to } = sheet.range(address);
  return isRepeated && from.row < to.row ? 'listInMerge' : { sheet, address };
}

/** The cell that a field fills: in a merged range the one that holds its value. */
export function targetOf(workbook: Workbook, field: PlacedField): FieldTarget {
  const target = find(workbook, field);
  if (typeof target === 'object') return target;
  throw new DomainError(ErrorCode.TEMPLATE_CELL, 'The cell cannot be filled', {
    fieldId: field.id,
    cell: field.cell,
    reason: target,
  });
}

function* textsOf(sheet: Sheet): Generator<string> {
  for (const [address] of sheet.cells()) yield sheet.displayText(address);
}

/** Tells beforehand why a field cannot be filled; null when it can. */
export function checkField(workbook: Workbook, field: PlacedField): CellProblem | null {
  const target = find(workbook, field);
  if (typeof target === 'string') return target;
  const { sheet, address } = target;
  return isMarkGone(field, sheet.displayText(address), textsOf(sheet)) ? 'placeholder' : null;
}

/** The ids of the fields that a merged range has put into the cell of another field. */
export function findDuplicates(workbook: Workbook, fields: readonly PlacedField[]): ReadonlySet<string> {
  const placed = fields.map((field) => {
    const address = parseCell(field.cell);
    const sheet = workbook.sheet(field.sheet);
    return { ...field, cell: address && sheet ? cellName(sheet.anchor(address)) : field.id };
  });
  return new Set(placed.filter((field) => isPlaceTaken(field, placed)).map(({ id }) => id));
}
