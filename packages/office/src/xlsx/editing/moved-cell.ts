import { type CellAddress, cellName, parseCell, rangeContains } from '@qor/core/cells';
import type { SheetEdit } from '../edit';
import { type CellsPaste, isMove } from './paste-cells';
import { readRange } from './places';
import { Shift } from './shift';

/** The rows or columns that an edit inserts or deletes. */
function shiftOf(edit: SheetEdit): Shift | null {
  switch (edit.kind) {
    case 'insertRows':
      return new Shift('row', edit.isAbove ? edit.row : edit.row + 1, edit.count ?? 1);
    case 'deleteRows':
      return new Shift('row', edit.row, -(edit.count ?? 1));
    case 'insertColumns':
      return new Shift('column', edit.isBefore ? edit.column : edit.column + 1, edit.count ?? 1);
    case 'deleteColumns':
      return new Shift('column', edit.column, -(edit.count ?? 1));
    default:
      return null;
  }
}

/** Where a cell is after cells were cut and pasted. */
function cutCell(address: CellAddress, paste: CellsPaste): string {
  const { from, to } = readRange(paste.source);
  if (!isMove(paste) || !rangeContains({ from, to }, address)) return cellName(address);
  const target = readRange(paste.range).from;
  return cellName({
    row: address.row + target.row - from.row,
    column: address.column + target.column - from.column,
  });
}

/** Where a cell was before cells were cut and pasted; null for one that the cut has emptied. */
function cellBeforeCut(address: CellAddress, paste: CellsPaste): string | null {
  if (!isMove(paste)) return cellName(address);
  const source = readRange(paste.source);
  const target = readRange(paste.range).from;
  const origin = {
    row: address.row + source.from.row - target.row,
    column: address.column + source.from.column - target.column,
  };
  if (rangeContains(source, origin)) return cellName(origin);
  return rangeContains(source, address) ? null : cellName(address);
}

/** Where a cell is after an edit of its sheet; null when it was deleted. What is no cell stays as it is. */
export function movedCell(cell: string, edit: SheetEdit): string | null {
  const address = parseCell(cell);
  if (!address) return cell;
  if (edit.kind === 'pasteCells') return cutCell(address, edit);
  const shift = shiftOf(edit);
  return shift ? shift.text(cellName(address)) : cell;
}

/** Where a cell was before an edit of its sheet; null when the edit made it. */
export function cellBefore(cell: string, edit: SheetEdit): string | null {
  const address = parseCell(cell);
  if (!address) return cell;
  if (edit.kind === 'pasteCells') return cellBeforeCut(address, edit);
  const shift = shiftOf(edit);
  return shift ? new Shift(shift.axis, shift.at, -shift.count).text(cellName(address)) : cell;
}
