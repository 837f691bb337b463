import type { CellAddress } from '@qor/core/cells';
import type { FontMetrics } from '../../font-metrics';
import { type LayoutLine, layoutLines } from '../../text-layout';
import { TEXT_TYPES } from '../cell-content';
import type { ChangedFormats } from '../changed-formats';
import { INDENT_POINTS, LINE_PITCH } from '../printing/cell-text';
import type { Sheet } from '../sheet';

/** What the edges of a cell take of its width. */
const CELL_PADDING_POINTS = 4;
const HEIGHT_MARGIN_POINTS = 2;

/** The room for text in a cell, or in the merged range that it belongs to. */
export function textWidth(sheet: Sheet, address: CellAddress): number {
  const { horizontal, indent } = sheet.workbook.styles.alignment(sheet.styleIndex(address));
  const indented = horizontal === 'center' ? 0 : (indent || 0) * INDENT_POINTS;
  return sheet.rangeWidth(sheet.range(address)) - CELL_PADDING_POINTS - indented;
}

function linesOf(sheet: Sheet, address: CellAddress, metrics: FontMetrics): LayoutLine[] {
  const { styles } = sheet.workbook;
  const font = styles.fontOf(sheet.styleIndex(address));
  const runs = sheet
    .runs(address)
    .map(({ text, properties }) => ({ text, font: properties ? styles.font(properties) : font }));
  return layoutLines(runs, { width: textWidth(sheet, address), metrics, font });
}

/** Whether a text may run over the edges of its cell: beside it nothing is written, and it is not merged. */
function hasRoomBeside(sheet: Sheet, address: CellAddress, horizontal: string): boolean {
  const { from, to } = sheet.range(address);
  if (from.row !== to.row || from.column !== to.column) return false;
  const steps = horizontal === 'center' ? [-1, 1] : [horizontal === 'right' ? -1 : 1];
  return steps.every((step) => {
    const beside = { row: address.row, column: address.column + step };
    return beside.column > 0 && !sheet.hasContent(sheet.anchor(beside));
  });
}

/** Whether only a part of a text that stands on one line would be seen. */
function isCut(sheet: Sheet, address: CellAddress, metrics: FontMetrics): boolean {
  const { styles } = sheet.workbook;
  const format = sheet.styleIndex(address);
  const { horizontal, isRotated, shrinks } = styles.alignment(format);
  if (isRotated || shrinks || hasRoomBeside(sheet, address, horizontal)) return false;
  return linesOf(sheet, address, metrics).length > 1;
}

/** Makes room for wrapped text. Spreadsheet programs do not do that for merged cells. */
function growToFit(sheet: Sheet, address: CellAddress, metrics: FontMetrics): void {
  const lines = linesOf(sheet, address, metrics);
  if (lines.length < 2) return;
  const height = lines.reduce((sum, line) => sum + line.height * LINE_PITCH, 0);
  sheet.growHeight(sheet.range(address), height + HEIGHT_MARGIN_POINTS);
}

export interface FittingTools {
  metrics: FontMetrics;
  formats: ChangedFormats;
  /** Whether a text that would be cut off wraps, though its cell does not ask for it. */
  wrapsCutTexts: boolean;
}

/** Lets a cell show its whole text. */
export function fitText(sheet: Sheet, address: CellAddress, tools: FittingTools): void {
  const { metrics, formats, wrapsCutTexts } = tools;
  const { styles } = sheet.workbook;
  const format = sheet.styleIndex(address);
  const wraps = styles.alignment(format).wrap;
  if (!wraps && !wrapsCutTexts) return;
  const isText = TEXT_TYPES.includes(sheet.cell(address)?.attributes.t ?? '');
  if (!isText || (!wraps && !isCut(sheet, address, metrics))) return;
  if (!wraps)
    sheet.setStyle(
      address,
      formats.change(format, 'wrap', () => styles.withWrap(format)),
    );
  growToFit(sheet, address, metrics);
}
