/*
 * Gives the cells of a range a new look by replacing their style indexes. `formatCells` works out
 * the border sides of each cell, lets `changedFormat` derive a format from the old one through the
 * editor's `ChangedFormats`, and patches rich text along the way. Once the range is done,
 * `clearNeighbors` removes competing lines from the cells around it.
 */
import { type CellAddress, type CellRange, MAX_COLUMN, MAX_ROW } from '@qor/core/cells';
import type { NumberFormat, SheetBorderKind } from '@qor/core/editing';
import type { SheetEditor } from '../edit';
import type { FontChanges } from '../fonts';
import { cellsOf } from '../ranges';
import type { AlignmentChanges, WorkbookStyles } from '../styles';
import { type BorderSides, bordersOf, type Line, type Side } from './border-sides';
import { readRange } from './places';

/**
 * A field that is left out keeps that part of the look as it is.
 */
export interface Formatting {
  range: string;
  font?: FontChanges;
  alignment?: AlignmentChanges;
  numberFormat?: NumberFormat;
  /** Six hexadecimal digits; null takes the fill away. */
  fill?: string | null;
  border?: SheetBorderKind;
  /**
   * Has an effect only together with `border`; a kind with line styles of its own takes just the
   * colour from it.
   */
  line?: Partial<Line>;
}

const OPPOSITE: Readonly<Record<Side, Side>> = { top: 'bottom', bottom: 'top', left: 'right', right: 'left' };

const isEmpty = (changes: object) => Object.keys(changes).length === 0;

/**
 * Each step takes the index that the previous one returned, so the changes add up. Parts without
 * changes are skipped and derive no format.
 */
function changedFormat(
  styles: WorkbookStyles,
  old: number,
  { font = {}, alignment = {}, numberFormat, fill }: Formatting,
  sides: BorderSides | null,
): number {
  let format = old;
  if (!isEmpty(font)) format = styles.withFont(format, font);
  if (!isEmpty(alignment)) format = styles.withAlignment(format, alignment);
  if (numberFormat) format = styles.withNumberFormat(format, numberFormat);
  // Null must get through here, as it means that the fill is removed.
  if (fill !== undefined) format = styles.withFill(format, fill);
  return sides ? styles.withBorder(format, sides) : format;
}

/** Rich text has fonts of its own, which change too. */
function formatRuns({ sheet, workbook }: SheetEditor, address: CellAddress, font: FontChanges): void {
  const runs = sheet.runs(address);
  // Runs without properties follow the font of the cell, which the new format already covers.
  if (!runs.some(({ properties }) => properties)) return;
  sheet.setRuns(
    address,
    runs.map(({ text, properties }) => ({
      text,
      properties: properties && workbook.styles.patchedRun(properties, font),
    })),
  );
}

/** The cells around a range, each with the side of the range that it faces. */
function* neighbors({
  from,
  to,
}: CellRange): Generator<[inside: CellAddress, side: Side, outside: CellAddress]> {
  // Corner cells come up once for each outer side, and cells that touch only diagonally are left
  // out: B2:C3 gives eight pairs. The outside address may lie off the sheet, such as row 0 above
  // row 1.
  for (let { column } = from; column <= to.column; column += 1) {
    yield [{ row: from.row, column }, 'top', { row: from.row - 1, column }];
    yield [{ row: to.row, column }, 'bottom', { row: to.row + 1, column }];
  }
  for (let { row } = from; row <= to.row; row += 1) {
    yield [{ row, column: from.column }, 'left', { row, column: from.column - 1 }];
    yield [{ row, column: to.column }, 'right', { row, column: to.column + 1 }];
  }
}

const isOnSheet = ({ row, column }: CellAddress) =>
  row >= 1 && row <= MAX_ROW && column >= 1 && column <= MAX_COLUMN;

/** A line between two cells belongs to both: the neighbour's is taken away, so that the new one is seen. */
function clearNeighbors({ sheet, formats }: SheetEditor, range: CellRange, border: SheetBorderKind): void {
  for (const [inside, side, outside] of neighbors(range)) {
    // Undefined means that the border leaves this side alone. False means that the line is
    // removed, and then the neighbour's has to go as well.
    if (bordersOf(border, range, inside)[side] === undefined || !isOnSheet(outside)) continue;
    const facing = OPPOSITE[side];
    const format = sheet.styleIndex(outside);
    // Neighbours without a line on that side keep their format.
    if (!sheet.workbook.styles.describe(format).border?.[facing]) continue;
    sheet.setStyle(
      outside,
      formats.change(format, `no ${facing}`, (styles) => styles.withBorder(format, { [facing]: false })),
    );
  }
}

export function formatCells(editor: SheetEditor, formatting: Formatting): void {
  const { sheet, formats } = editor;
  const { font = {}, border, line } = formatting;
  const range = readRange(formatting.range);
  for (const address of cellsOf(range)) {
    const old = sheet.styleIndex(address);
    const sides = border ? bordersOf(border, range, address, line) : null;
    // The sides are enough as a key beside the old format, because the rest of `formatting` is the
    // same for every cell. This holds only while an editor serves a single edit.
    const format = formats.change(old, JSON.stringify(sides), (styles) =>
      changedFormat(styles, old, formatting, sides),
    );
    sheet.setStyle(address, format);
    if (!isEmpty(font)) formatRuns(editor, address, font);
  }
  if (border) clearNeighbors(editor, range, border);
}
