import type { CellAddress } from '@qor/core/cells';
import type { Font, FontMetrics } from '../../font-metrics';
import type { PageBudget } from '../../page-budget';
import type { Warnings } from '../../page-items';
import { first, isYes } from '../../xml';
import { DEFAULT_FONT } from '../fonts';
import { MAX_ROW_POINTS } from '../rows';
import type { Sheet } from '../sheet';
import type { CellStyle } from '../styles';
import { fittingHeight, scaledFont } from './cell-text';
import { conditionalStyles } from './conditional-formats';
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

/** What the sheets of one rendering share. */
export interface SheetTools {
  metrics: FontMetrics;
  warnings: Warnings;
  /** For what a page says of today. */
  now: Date;
  budget: PageBudget;
  /** For sizing rows and the printed range by their text. Once it is spent they keep the sizes of the file. */
  sizing: PageBudget;
}

/** A worksheet whose columns are measured: enough to lay out the text of its cells. */
export interface MeasuredCells extends SheetTools {
  sheet: Sheet;
  columns: Axis;
  hidesZeros: boolean;
  format(styleIndex: number): CellStyle;
  /** How a cell looks on paper, where rules of the sheet may change its format. */
  styleOf(address: CellAddress): CellStyle;
}

/** One worksheet with the measures that it has on paper: what planning and drawing its pages both read. */
export interface PrintedSheet extends MeasuredCells {
  /** The font of the Normal style. */
  normal: Font;
  rows: Axis;
  drawings: SheetDrawing[];
}

/** A sheet at the scale of its pages. */
export interface ScaledSheet extends PrintedSheet {
  scale: number;
}

const sizeOr = (size: number, fallback: number) => (Number.isFinite(size) && size >= 0 ? size : fallback);

/** A row whose height the file leaves open is as tall as its text, as in the program that opens the file. */
function measureRows(cells: MeasuredCells): Axis {
  const { sheet } = cells;
  const isFixed = isYes(first(sheet.root, 'sheetFormatPr')?.attributes.customHeight);
  const stated = (row: number) => sizeOr(sheet.rowHeight(row), FALLBACK_ROW_POINTS);
  // No sheet has a row 0. An anchor may ask for a million rows that the file doesn't mention.
  const plainHeight = stated(0);
  function heightOf(row: number): number {
    const attributes = sheet.rows.get(row)?.node.attributes;
    if (!attributes) return plainHeight;
    const isOpen = !isFixed && attributes.ht === undefined && !isYes(attributes.hidden);
    return isOpen ? Math.min(fittingHeight(cells, row, plainHeight), MAX_ROW_POINTS) : stated(row);
  }
  // The small allowance keeps a size that is a whole number of steps from falling to the next by rounding.
  return new Axis((row) => Math.floor(heightOf(row) * ROW_STEPS + 0.001) / ROW_STEPS);
}

export function measureSheet(sheet: Sheet, tools: SheetTools): PrintedSheet {
  const { styles } = sheet.workbook;
  const normal = scaledFont(styles.fonts[0] ?? DEFAULT_FONT, 1);
  const digit = Math.ceil(tools.metrics.width('0', normal) / PRINT_STEP - 0.01) * PRINT_STEP;
  const columns = new Axis((column) => sizeOr(sheet.columnUnits(column), FALLBACK_COLUMN_DIGITS) * digit);

  const formats = new Map<number, CellStyle>();
  function format(index: number): CellStyle {
    let style = formats.get(index);
    if (!style) {
      style = styles.describe(index);
      formats.set(index, style);
    }
    return style;
  }

  const view = first(sheet.root, 'sheetViews', 'sheetView');
  const hidesZeros = view !== undefined && !isYes(view.attributes.showZeros ?? '1');
  const styleOf = conditionalStyles(sheet, format, tools);
  const cells = { ...tools, sheet, columns, hidesZeros, format, styleOf };
  const rows = measureRows(cells);
  const positions = { x: (column: number) => columns.start(column), y: (row: number) => rows.start(row) };
  return { ...cells, normal, rows, drawings: readDrawings(sheet, positions, tools) };
}
