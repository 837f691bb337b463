import type { CellAddress } from '@qor/core/cells';
import type { FontMetrics } from '../../font-metrics';
import { layoutLines } from '../../text-layout';
import type { Sheet } from '../sheet';

/** What the edges of a cell take of its width. */
const CELL_PADDING_POINTS = 4;
const HEIGHT_MARGIN_POINTS = 2;

/** The room for text in a cell, or in the merged range that it belongs to. */
export function textWidth(sheet: Sheet, address: CellAddress): number {
  return sheet.rangeWidth(sheet.range(address)) - CELL_PADDING_POINTS;
}

/** Makes room for wrapped text. Spreadsheet programs do not do that for merged cells. */
export function growToFit(sheet: Sheet, address: CellAddress, format: number, metrics: FontMetrics): void {
  const { styles } = sheet.workbook;
  if (!styles.alignment(format).wrap) return;
  const font = styles.fontOf(format);
  const runs = sheet
    .runs(address)
    .map(({ text, properties }) => ({ text, font: properties ? styles.font(properties) : font }));
  const lines = layoutLines(runs, { width: textWidth(sheet, address), metrics, font });
  if (lines.length < 2) return;
  const height = lines.reduce((sum, line) => sum + line.height, 0);
  sheet.growHeight(sheet.range(address), height + HEIGHT_MARGIN_POINTS);
}
