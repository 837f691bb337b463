import { type CellAddress, type CellRange, parseCell, parseRange } from '@qor/core/cells';
import { overlaps, sizeOf } from '../ranges';
import type { Sheet } from '../sheet';
import { headingRanges } from '../tables';
import { refuse } from './refusal';
import type { Axis } from './shift';

/** The most cells that an edit may go through. */
const MAX_EDIT_CELLS = 20_000;

export function assertSize(range: CellRange): void {
  const { rows, columns } = sizeOf(range);
  if (rows * columns > MAX_EDIT_CELLS) refuse('range');
}

/** A range as the user chose it, from whichever corner, with its corners in order. */
export function readRange(text: string): CellRange {
  const { from, to } = parseRange(text) ?? refuse('range');
  const range = {
    from: { row: Math.min(from.row, to.row), column: Math.min(from.column, to.column) },
    to: { row: Math.max(from.row, to.row), column: Math.max(from.column, to.column) },
  };
  assertSize(range);
  return range;
}

export function readCell(text: string): CellAddress {
  return parseCell(text) ?? refuse('range');
}

/** Whether a table of the sheet lies in any of these rows or columns. */
export function touchesTable(sheet: Sheet, from: number, to: number, axis: Axis = 'row'): boolean {
  return sheet.tables().some(({ range }) => from <= range.to[axis] && to >= range.from[axis]);
}

/** Whether a heading of a table lies in the range. None may lose its text: the workbook would be damaged. */
export function holdsHeading(sheet: Sheet, range: CellRange): boolean {
  return headingRanges(sheet).some((headings) => overlaps(headings, range));
}

/** Whether the cell lies in a merged range but is not the one that holds its value. */
export function isCovered(sheet: Sheet, { row, column }: CellAddress): boolean {
  const anchor = sheet.anchor({ row, column });
  return anchor.row !== row || anchor.column !== column;
}
