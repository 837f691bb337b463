import { cellName, MAX_ROW } from '@qor/core/cells';
import { moveFormula } from '../../formula/rewrite';
import { first, sibling, textOf, type XmlElement } from '../../xml';
import { isPlain } from '../cell-formulas';
import type { SheetRow } from '../cell-index';
import type { SheetEditor } from '../edit';
import { ownRowOnly } from './own-row';
import { touchesTable } from './places';
import { refuse } from './refusal';
import { Shift } from './shift';
import { type IsOfLine, shiftSheet } from './shift-sheet';

/** Lists grow and shrink inside tables too; everybody else changes tables in a spreadsheet program. */
interface TableOption {
  allowsTables?: boolean;
}

export interface RowsInsertion extends TableOption {
  /** The row that the new ones look like. */
  row: number;
  count?: number;
  isAbove?: boolean;
  /** Which columns of the row are a line of a list. What stands beside them is not repeated. */
  isOfLine?: IsOfLine;
}

export interface RowsDeletion extends TableOption {
  row: number;
  count?: number;
}

/** Makes rows that look like a row and calculate like it, but are empty otherwise. `origin` is its present number. */
function rowCopier(
  { node, cells }: SheetRow,
  origin: number,
  isOfLine: IsOfLine,
): (row: number) => XmlElement {
  const copied = [...cells].map(([column, cell]) => {
    const formula = first(cell, 'f');
    const text = formula && isPlain(formula) ? textOf(formula) : '';
    return { column, cell, formula: text && isOfLine(column) && ownRowOnly(text, origin) ? text : null };
  });
  return (row) => {
    const children = copied.map(({ column, cell, formula }) =>
      sibling(
        cell,
        'c',
        { r: cellName({ row, column }), s: cell.attributes.s },
        formula === null ? [] : [sibling(cell, 'f', {}, [moveFormula(formula, row - origin, 0)])],
      ),
    );
    return { name: node.name, attributes: { ...node.attributes, r: String(row) }, children };
  };
}

/** Adds rows that look like `row`. Ranges that end on it grow when the new ones come below it. */
export function insertRows(
  editor: SheetEditor,
  { row, count = 1, isAbove = false, allowsTables = false, isOfLine = () => true }: RowsInsertion,
): void {
  const { sheet } = editor;
  const at = isAbove ? row : row + 1;
  if (sheet.lastCell().row + count > MAX_ROW) refuse('rows');
  if (!allowsTables && touchesTable(sheet, row, at)) refuse('table');

  editor.unshare();
  const source = sheet.rows.get(row);
  const merges = sheet.merges.filter(({ from, to }) => from.row === row && to.row === row);
  // Rows without a cell may still stand at the end of the sheet.
  sheet.removeRow(MAX_ROW - count + 1, MAX_ROW);
  shiftSheet(sheet, new Shift('row', at, count, isAbove ? null : row), isOfLine);

  const targets = Array.from({ length: count }, (_, index) => at + index);
  if (source) sheet.addRow(at, ...targets.map(rowCopier(source, isAbove ? row + count : row, isOfLine)));
  sheet.addMerges(
    targets.flatMap((target) =>
      merges.map(({ from, to }) => ({ from: { ...from, row: target }, to: { ...to, row: target } })),
    ),
  );
  sheet.reset();
  editor.forgetCalculationOrder();
}

export function deleteRows(
  editor: SheetEditor,
  { row, count = 1, allowsTables = false }: RowsDeletion,
): void {
  const { sheet } = editor;
  const last = row + count - 1;
  if (sheet.merges.some(({ from, to }) => from.row >= row && from.row <= last && to.row > last)) {
    refuse('merged');
  }
  if (!allowsTables && touchesTable(sheet, row, last)) refuse('table');

  editor.unshare();
  sheet.removeRow(row, last);
  shiftSheet(sheet, new Shift('row', row, -count));
  sheet.reset();
  editor.forgetCalculationOrder();
}
