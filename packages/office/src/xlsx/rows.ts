import { type CellRange, cellName } from '@qor/core/cells';
import { POINTS_PER_PIXEL } from '@qor/core/units';
import { first, isYes } from '../xml';
import type { Renumbering } from './columns';
import type { Sheet } from './sheet';

const DEFAULT_ROW_POINTS = 15;
export const MAX_ROW_POINTS = 409;

/** In points. */
export function heightOf(sheet: Sheet, row: number): number {
  const attributes = sheet.rows.get(row)?.node.attributes;
  if (isYes(attributes?.hidden)) return 0;
  return Number(
    attributes?.ht ?? first(sheet.root, 'sheetFormatPr')?.attributes.defaultRowHeight ?? DEFAULT_ROW_POINTS,
  );
}

export function writeHeight(sheet: Sheet, row: number, points: number): void {
  sheet.ensureCell({ row, column: 1 });
  const { attributes } = sheet.rows.get(row)!.node;
  attributes.ht = String(points);
  attributes.customHeight = '1';
  delete attributes.hidden;
  sheet.markChanged();
}

/** Makes the last row of a range taller until its rows together have the height. */
export function growRows(sheet: Sheet, { from, to }: CellRange, points: number): void {
  let height = 0;
  for (let row = from.row; row <= to.row; row += 1) height += heightOf(sheet, row);
  if (points <= height) return;
  sheet.ensureCell({ row: to.row, column: from.column });
  const wanted = heightOf(sheet, to.row) + points - height;
  const pixels = Math.ceil(wanted / POINTS_PER_PIXEL);
  const { attributes } = sheet.rows.get(to.row)!.node;
  attributes.ht = String(Math.min(pixels * POINTS_PER_PIXEL, MAX_ROW_POINTS));
  attributes.customHeight = '1';
  sheet.markChanged();
}

/** Gives the rows and their cells new numbers; they keep their places, which an insert or delete leaves in order. */
export function renumberRows(sheet: Sheet, shift: Renumbering): void {
  for (const [number, { node, cells }] of sheet.rows) {
    const row = shift.span(number, number)?.[0] ?? number;
    if (row === number) continue;
    node.attributes.r = String(row);
    for (const [column, cell] of cells) cell.attributes.r = cellName({ column, row });
  }
}
