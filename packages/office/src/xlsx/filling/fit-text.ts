import type { CellAddress } from '@qor/core/cells';
import type { FontMetrics } from '../../font-metrics';
import { type LayoutLine, layoutLines } from '../../text-layout';
import { TEXT_TYPES } from '../cell-content';
import type { ChangedFormats } from '../changed-formats';
import { touchesTable } from '../editing/places';
import { INDENT_POINTS, LINE_PITCH } from '../printing/cell-text';
import { lastColumns } from '../printing/plan';
import { sizeOf } from '../ranges';
import type { Sheet } from '../sheet';
import { isFiltered } from '../tables';

/** What the edges of a cell take of its width. */
const CELL_PADDING_POINTS = 4;
const HEIGHT_MARGIN_POINTS = 2;
/** The smallest share of its size at which a date or a code is still read easily. */
export const LEAST_SIZE = 0.7;

/** The room for text in a cell, or in the merged range that it belongs to. */
export function textWidth(sheet: Sheet, address: CellAddress): number {
  const { horizontal, indent } = sheet.workbook.styles.alignment(sheet.styleIndex(address));
  const indented = horizontal === 'center' ? 0 : (indent || 0) * INDENT_POINTS;
  return sheet.rangeWidth(sheet.range(address)) - CELL_PADDING_POINTS - indented;
}

function linesOf(sheet: Sheet, address: CellAddress, width: number, metrics: FontMetrics): LayoutLine[] {
  const { styles } = sheet.workbook;
  const font = styles.fontOf(sheet.styleIndex(address));
  const runs = sheet
    .runs(address)
    .map(({ text, properties }) => ({ text, font: properties ? styles.font(properties) : font }));
  return layoutLines(runs, { width, metrics, font });
}

function isMerged(sheet: Sheet, address: CellAddress): boolean {
  const { rows, columns } = sizeOf(sheet.range(address));
  return rows * columns > 1;
}

/** The empty cells on one side of a cell, up to column `last`. The text of a merged cell runs into none. */
function freeCells(sheet: Sheet, address: CellAddress, step: 1 | -1, last: number): CellAddress[] {
  if (isMerged(sheet, address)) return [];
  const cells: CellAddress[] = [];
  for (let column = address.column + step; column > 0 && column <= last; column += step) {
    const beside = { row: address.row, column };
    if (sheet.hasContent(beside) || isMerged(sheet, beside)) break;
    cells.push(beside);
  }
  return cells;
}

/** How far a text that doesn't wrap is seen beyond the edges of its cell. */
function roomBeside(sheet: Sheet, address: CellAddress, horizontal: string, last: number): number {
  const side = (step: 1 | -1) =>
    freeCells(sheet, address, step, last).reduce(
      (sum, cell) => sum + sheet.rangeWidth({ from: cell, to: cell }),
      0,
    );
  if (horizontal === 'center') return 2 * Math.min(side(-1), side(1));
  return side(horizontal === 'right' ? -1 : 1);
}

/** What merging would take from a cell: its fill, and the lines above and below it. */
function groundOf(sheet: Sheet, cell: CellAddress): string {
  const { fill, border } = sheet.workbook.styles.describe(sheet.styleIndex(cell));
  return JSON.stringify([fill, border?.top ?? null, border?.bottom ?? null]);
}

/**
 * A line of a form, such as "Bằng chữ: ...", is often typed into a narrow first column and runs on over the others.
 * Wrapped there it would become a strip, so it takes the cells that it ran over, up to one that looks different: a
 * shaded cell to type into, or a line to sign on. Ruled cells, tables and lists stay apart.
 */
function mergeWithFreeCells(sheet: Sheet, address: CellAddress, last: number): void {
  const free = freeCells(sheet, address, 1, last);
  const borderOf = (cell: CellAddress) => sheet.workbook.styles.describe(sheet.styleIndex(cell)).border;
  const isRuled = free.some(
    (cell) => borderOf(cell)?.left || borderOf({ ...cell, column: cell.column - 1 })?.right,
  );
  if (isRuled || isFiltered(sheet, address.row) || touchesTable(sheet, address.row, address.row)) return;
  const ground = groundOf(sheet, address);
  const other = free.findIndex((cell) => groundOf(sheet, cell) !== ground);
  const to = (other < 0 ? free : free.slice(0, other)).at(-1);
  if (to) sheet.addMerge({ from: address, to });
}

/** Makes room for wrapped text. Spreadsheet programs do not do that for merged cells. */
function growToFit(sheet: Sheet, address: CellAddress, metrics: FontMetrics): void {
  const lines = linesOf(sheet, address, textWidth(sheet, address), metrics);
  if (lines.length < 2) return;
  const height = lines.reduce((sum, line) => sum + line.height * LINE_PITCH, 0);
  const { row } = sheet.range(address).to;
  const hasHeight = () => sheet.rows.get(row)?.node.attributes.ht !== undefined;
  const wasFitted = !hasHeight();
  sheet.growHeight(sheet.range(address), height + HEIGHT_MARGIN_POINTS);
  if (!wasFitted || !hasHeight()) return;
  // Whoever opened the file fitted the row to all its texts. The height that it has now must not cut the others off.
  for (const beside of sheet.cellsIn(row)) {
    const isText = TEXT_TYPES.includes(sheet.cell(beside)!.attributes.t ?? 'n');
    if (isText && wrapsText(sheet, beside) && !isMerged(sheet, beside)) growToFit(sheet, beside, metrics);
  }
}

export interface FittingTools {
  metrics: FontMetrics;
  formats: ChangedFormats;
  /** Whether a row is a line of a list, whose cells are columns. */
  isLine(sheet: Sheet, row: number): boolean;
}

export const wrapsText = (sheet: Sheet, address: CellAddress) =>
  sheet.workbook.styles.alignment(sheet.styleIndex(address)).wrap;

function shrink(sheet: Sheet, address: CellAddress, formats: ChangedFormats): void {
  const format = sheet.styleIndex(address);
  const smaller = { wrap: false, shrink: true };
  sheet.setStyle(
    address,
    formats.change(format, 'shrink', (styles) => styles.withAlignment(format, smaller)),
  );
}

/**
 * Lets a text that was not meant to wrap in its cell have the lines that it needs. A code is rather written smaller than
 * torn: of "X/2" the 2 would stand on a line of its own.
 */
function wrapCutText(sheet: Sheet, address: CellAddress, { metrics, formats, isLine }: FittingTools): void {
  const { styles } = sheet.workbook;
  const format = sheet.styleIndex(address);
  const { horizontal, rotation, shrinks, wrap } = styles.alignment(format);
  const exceeds = (width: number) =>
    linesOf(sheet, address, width, metrics).some(
      (line, index, { length }) => index < length - 1 && !line.isBroken,
    );
  const width = textWidth(sheet, address);
  if (rotation || shrinks || !exceeds(width)) return;
  const { ofForm, ofPage } = lastColumns(sheet);
  if (!wrap && !exceeds(width + roomBeside(sheet, address, horizontal, ofPage))) return;
  const text = sheet.displayText(address);
  if (!/\s/.test(text) && metrics.width(text, styles.fontOf(format)) * LEAST_SIZE <= width) {
    shrink(sheet, address, formats);
    return;
  }
  const runsRight = horizontal === 'general' || horizontal === 'left';
  if (runsRight && !isLine(sheet, address.row)) mergeWithFreeCells(sheet, address, ofForm);
  if (!wrap)
    sheet.setStyle(
      address,
      formats.change(format, 'wrap', () => styles.withWrap(format)),
    );
}

/**
 * A figure that does not fit would be shown as "####", so it is written smaller. In the General format it may lose its
 * decimals instead, and with wrapping a date breaks between its words.
 */
function shrinkFigure(sheet: Sheet, address: CellAddress, { metrics, formats }: FittingTools): void {
  const { styles } = sheet.workbook;
  const format = sheet.styleIndex(address);
  const text = sheet.displayText(address);
  const shown = styles.formatCode(format) === 'General' ? text.replace(/\.\d+$/, '') : text;
  // Many formats for money leave room for brackets.
  const width = metrics.width(`(${shown})`, styles.fontOf(format));
  if (width <= textWidth(sheet, address) || (wrapsText(sheet, address) && shown.includes(' '))) return;
  shrink(sheet, address, formats);
}

/** Lets a cell show its whole text or figure. `keepsWrapping`: whether it wraps is settled, and not left to its value. */
export function fitText(
  sheet: Sheet,
  address: CellAddress,
  keepsWrapping: boolean,
  tools: FittingTools,
): void {
  const type = sheet.cell(address)?.attributes.t ?? 'n';
  if (type === 'n') shrinkFigure(sheet, address, tools);
  if (!TEXT_TYPES.includes(type)) return;
  if (!keepsWrapping) wrapCutText(sheet, address, tools);
  if (wrapsText(sheet, address)) growToFit(sheet, address, tools.metrics);
}
