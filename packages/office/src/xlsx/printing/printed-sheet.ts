import type { Font, FontMetrics } from '../../font-metrics';
import type { Warnings } from '../../page-items';
import { DEFAULT_FONT } from '../fonts';
import type { Sheet } from '../sheet';
import type { CellStyle } from '../styles';
import { readDrawings, type SheetDrawing } from './drawings';

/** A printer of 600 dots to the inch measures the digit that column widths are counted in. */
const PRINT_STEP = 0.12;
const ROW_STEPS = 4;
/** For a row or column whose stated size is no size. */
const FALLBACK_ROW_POINTS = 15;
const FALLBACK_COLUMN_DIGITS = 9;

/** Where the rows or the columns begin, in sheet points. They are numbered from 1, and the first begins at 0. */
export class Axis {
  readonly sizeOf: (index: number) => number;
  /** Grows up to the highest number asked for. */
  readonly #starts = [0, 0];

  constructor(sizeOf: (index: number) => number) {
    this.sizeOf = sizeOf;
  }

  start(index: number): number {
    const starts = this.#starts;
    for (let last = starts.length - 1; last < index; last += 1)
      starts.push(starts[last]! + this.sizeOf(last));
    return starts[index]!;
  }

  /** Of the numbers from `first` to `last` together. */
  span(first: number, last: number): number {
    return this.start(last + 1) - this.start(first);
  }
}

/** One worksheet with the measures that it has on paper: what planning and drawing its pages both read. */
export interface PrintedSheet {
  sheet: Sheet;
  metrics: FontMetrics;
  warnings: Warnings;
  /** The font of the Normal style. */
  normal: Font;
  columns: Axis;
  rows: Axis;
  drawings: SheetDrawing[];
  format(styleIndex: number): CellStyle;
}

const sizeOr = (size: number, fallback: number) => (Number.isFinite(size) && size >= 0 ? size : fallback);

export function scaledFont(font: Font, scale: number): Font {
  return { ...font, size: (sizeOr(font.size, 0) || DEFAULT_FONT.size) * scale };
}

export function measureSheet(sheet: Sheet, metrics: FontMetrics, warnings: Warnings): PrintedSheet {
  const { styles } = sheet.workbook;
  const normal = scaledFont(styles.fonts[0] ?? DEFAULT_FONT, 1);
  // The small allowances keep a size that is a whole number of steps from falling to the next by rounding.
  const digit = Math.ceil(metrics.width('0', normal) / PRINT_STEP - 0.01) * PRINT_STEP;
  const heightOf = (row: number) =>
    Math.floor(sizeOr(sheet.rowHeight(row), FALLBACK_ROW_POINTS) * ROW_STEPS + 0.001) / ROW_STEPS;
  // No sheet has a row 0. An anchor may ask for a million rows that the file doesn't mention.
  const plainHeight = heightOf(0);
  const rows = new Axis((row) => (sheet.rows.has(row) ? heightOf(row) : plainHeight));
  const columns = new Axis((column) => sizeOr(sheet.columnUnits(column), FALLBACK_COLUMN_DIGITS) * digit);
  const positions = { x: (column: number) => columns.start(column), y: (row: number) => rows.start(row) };

  const formats = new Map<number, CellStyle>();
  function format(index: number): CellStyle {
    let style = formats.get(index);
    if (!style) {
      style = styles.describe(index);
      formats.set(index, style);
    }
    return style;
  }

  return {
    sheet,
    metrics,
    warnings,
    normal,
    columns,
    rows,
    format,
    drawings: readDrawings(sheet, positions, warnings),
  };
}
