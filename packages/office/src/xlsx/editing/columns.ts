/*
 * Inserts or deletes whole columns by handing a `Shift` along the column axis to `shiftSheet`,
 * with a negative count for a deletion. The refusals come before `unshare`, so a refused edit
 * leaves the sheet as it was. The sheet is reset after the shift, and the calculation order is
 * dropped last.
 */
import { MAX_COLUMN } from '@qor/core/cells';
import type { SheetEditor } from '../edit';
import { touchesTable } from './places';
import { refuse } from './refusal';
import { Shift } from './shift';
import { shiftSheet } from './shift-sheet';

export interface ColumnsInsertion {
  /** The column that the new ones look like. */
  column: number;
  count?: number;
  isBefore?: boolean;
}

export interface ColumnsDeletion {
  column: number;
  count?: number;
}

/** Adds empty columns that look like `column`. */
export function insertColumns(
  editor: SheetEditor,
  { column, count = 1, isBefore = false }: ColumnsInsertion,
): void {
  const { sheet } = editor;
  const at = isBefore ? column : column + 1;
  if (sheet.lastCell().column + count > MAX_COLUMN) refuse('rows');
  if (touchesTable(sheet, column, at, 'column')) refuse('table');

  editor.unshare();
  // Styles are read before the shift, while `column` still means the model.
  const looks = [...sheet.rows.keys()].map((row) => [row, sheet.styleIndex({ row, column })] as const);
  shiftSheet(sheet, new Shift('column', at, count));
  sheet.reset();
  for (let target = at; target < at + count; target += 1) {
    // Two columns inserted before column 3 push the model to 5, so 3 and 4 are copied from there.
    sheet.copyColumn(isBefore ? column + count : column, target);
    for (const [row, style] of looks) {
      const address = { row, column: target };
      if (sheet.styleIndex(address) !== style) sheet.setStyle(address, style);
    }
  }
  sheet.reset();
  editor.forgetCalculationOrder();
}

export function deleteColumns(editor: SheetEditor, { column, count = 1 }: ColumnsDeletion): void {
  const { sheet } = editor;
  const last = column + count - 1;
  // Deleting column B from a merge B1:D1 would take its first cell and leave the rest, so that is
  // refused.
  if (sheet.merges.some(({ from, to }) => from.column >= column && from.column <= last && to.column > last)) {
    refuse('mergedColumn');
  }
  if (touchesTable(sheet, column, last, 'column')) refuse('table');

  editor.unshare();
  shiftSheet(sheet, new Shift('column', column, -count));
  sheet.reset();
  editor.forgetCalculationOrder();
}
