import { type CellAddress, MAX_COLUMN, MAX_ROW } from '@qor/core/cells';
import { FormulaError } from './formula-error';
import type { CellReference } from './references';
import { type CellValue, Matrix } from './values';

/** The most cells that a formula reads at once. */
export const MAX_RANGE_CELLS = 200_000;
const END_OF_SHEET: CellAddress = { row: MAX_ROW, column: MAX_COLUMN };

/** The corners of a range in order. */
export interface Area {
  top: number;
  left: number;
  bottom: number;
  right: number;
}

export function sizeOf({ top, left, bottom, right }: Area): number {
  return (bottom - top + 1) * (right - left + 1);
}

/** The cells that a reference covers; whole rows and columns end at the last cell of their sheet. */
export function areaOf({ from, to }: CellReference, last: CellAddress): Area {
  const end = to ?? from;
  const rows = [from.row ?? 1, end.row ?? last.row] as const;
  const columns = [from.column ?? 1, end.column ?? last.column] as const;
  return {
    top: Math.min(...rows),
    left: Math.min(...columns),
    bottom: Math.max(...rows),
    right: Math.max(...columns),
  };
}

const isBetween = (value: number, a: number | null, b: number | null) =>
  a === null || b === null || (value >= Math.min(a, b) && value <= Math.max(a, b));

/** The cell of a single row or column that stands beside a formula, null when there is none. */
export function crossedCell({ from, to }: CellReference, { row, column }: CellAddress): CellAddress | null {
  const end = to ?? from;
  const isColumn = from.column !== null && from.column === end.column;
  const isRow = from.row !== null && from.row === end.row;
  if (isColumn && isRow) return { row: from.row!, column: from.column! };
  if (isColumn && isBetween(row, from.row, end.row)) return { row, column: from.column! };
  return isRow && isBetween(column, from.column, end.column) ? { row: from.row!, column } : null;
}

/** The reference at its first cell, but of the size of another one, as far as the sheet goes. */
export function inSizeOf(reference: CellReference, other: CellReference): CellReference {
  const { top, left } = areaOf(reference, END_OF_SHEET);
  const size = areaOf(other, END_OF_SHEET);
  const bottom = Math.min(top + size.bottom - size.top, MAX_ROW);
  const right = Math.min(left + size.right - size.left, MAX_COLUMN);
  const { from } = reference;
  return {
    ...reference,
    from: { ...from, row: top, column: left },
    to: { ...from, row: bottom, column: right },
  };
}

/** The row or column numbers that a reference goes through, lying as they do; whole rows and columns count as 1. */
export function numbersAlong({ from, to }: CellReference, part: 'row' | 'column'): CellValue {
  const first = from[part] ?? 1;
  const last = (to ?? from)[part] ?? first;
  const length = Math.abs(last - first) + 1;
  if (length > MAX_RANGE_CELLS) throw new FormulaError('too large');
  const numbers = Array.from({ length }, (_, index) => Math.min(first, last) + index);
  return length === 1 ? first : new Matrix(numbers, part === 'row' ? 1 : length);
}
