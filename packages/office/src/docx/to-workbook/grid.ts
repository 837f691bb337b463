import { cellName } from '@qor/core/cells';
import { POINTS_PER_PIXEL } from '@qor/core/units';
import { tooLarge } from '../../archive';
import type { FrameBorders } from '../../page-items';
import { escaped } from '../../xlsx/escapes';
import { element, type XmlElement } from '../../xml';
import type { LayoutBox } from '../layout/fragment';
import type { PlacedBox, PlacedFrame, Rectangle } from './geometry';
import { type CellLook, fontKey, fontNode, type StyleTable } from './style-table';

/** One unit of a column's width under the default font. */
const COLUMN_UNIT_POINTS = 6.121;
/** Excel counts widths in these parts of a unit. */
const WIDTH_STEPS = 256;
/** Ten times what the longest documents take. Thousands of different indents would fill the memory. */
const MAX_CELLS = 3_000_000;

interface GridCell {
  borders: FrameBorders;
  fill?: string;
  /** In the top-left cell of the range that it takes. */
  box?: LayoutBox;
  isTaken?: boolean;
}

/** The cells between the edges of everything that is placed. Column and row i lie between edge i and i + 1. */
export class Grid {
  /** In A1 notation. */
  readonly merges: string[] = [];
  /** By row and column, with holes where nothing was placed. */
  readonly cells: GridCell[][] = [];
  readonly #columns: ReadonlyMap<number, number>;
  readonly #rows: ReadonlyMap<number, number>;
  #count = 0;

  constructor(columns: readonly number[], rows: readonly number[]) {
    this.#columns = new Map(columns.map((edge, index) => [edge, index]));
    this.#rows = new Map(rows.map((edge, index) => [edge, index]));
  }

  cell(column: number, row: number): GridCell {
    this.cells[row] ??= [];
    const known = this.cells[row][column];
    if (known) return known;
    this.#count += 1;
    if (this.#count > MAX_CELLS) throw tooLarge();
    const cell = { borders: {} };
    this.cells[row][column] = cell;
    return cell;
  }

  /** The first and last column and row of an item, which has at least one of each. */
  range({ left, right, top, bottom }: Rectangle): Rectangle {
    const [column, row] = [this.#columns.get(left)!, this.#rows.get(top)!];
    return {
      left: column,
      right: Math.max(column, this.#columns.get(right)! - 1),
      top: row,
      bottom: Math.max(row, this.#rows.get(bottom)! - 1),
    };
  }

  *#cellsOf({
    left,
    right,
    top,
    bottom,
  }: Rectangle): Generator<[cell: GridCell, column: number, row: number]> {
    for (let row = top; row <= bottom; row += 1) {
      for (let column = left; column <= right; column += 1) yield [this.cell(column, row), column, row];
    }
  }

  addFrame(frame: PlacedFrame): void {
    const range = this.range(frame);
    const { top, bottom, left, right } = frame.borders;
    for (const [cell, column, row] of this.#cellsOf(range)) {
      if (frame.fill) cell.fill = frame.fill;
      if (top && row === range.top) cell.borders.top = top;
      if (bottom && row === range.bottom) cell.borders.bottom = bottom;
      if (left && column === range.left) cell.borders.left = left;
      if (right && column === range.right) cell.borders.right = right;
    }
  }

  /** Answers false, and leaves the box out, when another one has taken one of its cells. */
  addBox(box: PlacedBox): boolean {
    const range = this.range(box);
    const cells = Array.from(this.#cellsOf(range), ([cell]) => cell);
    if (cells.some((cell) => cell.isTaken)) return false;
    for (const cell of cells) cell.isTaken = true;
    cells[0]!.box = box;
    if (cells.length > 1)
      this.merges.push(`${nameOf(range.left, range.top)}:${nameOf(range.right, range.bottom)}`);
    return true;
  }
}

function nameOf(column: number, row: number): string {
  return cellName({ column: column + 1, row: row + 1 });
}

/** Justified from top to bottom, the lines of a whole paragraph get the spacing that they have in Word. */
function alignmentOf({ align: horizontal, lines, isTop }: LayoutBox): CellLook['alignment'] {
  if (lines.length > 1) return { horizontal, vertical: 'justify', wrapText: '1' };
  return { horizontal, vertical: isTop ? 'top' : 'center' };
}

function inlineString(runs: LayoutBox['runs']): XmlElement {
  const textNode = (text: string) => element('t', { 'xml:space': 'preserve' }, [escaped(text)]);
  if (new Set(runs.map(({ font }) => fontKey(font))).size === 1) {
    return element('is', {}, [textNode(runs.map(({ text }) => text).join(''))]);
  }
  return element(
    'is',
    {},
    runs.map(({ text, font }) => element('r', {}, [fontNode(font, 'rPr'), textNode(text)])),
  );
}

/** Nothing for a cell that a merge only covers. */
function cellNode(r: string, { box, fill, borders }: GridCell, styles: StyleTable): XmlElement[] {
  if (!box && !fill && Object.keys(borders).length === 0) return [];
  const runs = box?.runs.filter(({ text }) => text !== '') ?? [];
  const format = styles.format({
    font: runs[0]?.font ?? box?.font,
    fill,
    borders,
    alignment: box && alignmentOf(box),
  });
  const s = format === 0 ? undefined : String(format);
  return [
    runs.length > 0 ? element('c', { r, s, t: 'inlineStr' }, [inlineString(runs)]) : element('c', { r, s }),
  ];
}

function sizesOf(edges: readonly number[]): number[] {
  return edges.slice(1).map((edge, index) => (edge - edges[index]!) * POINTS_PER_PIXEL);
}

/** Empty rows too, since each has a height of its own. */
export function rowNodes(edges: readonly number[], grid: Grid, styles: StyleTable): XmlElement[] {
  return sizesOf(edges).map((height, row) => {
    const cells = grid.cells[row]?.flatMap((cell, column) => cellNode(nameOf(column, row), cell, styles));
    return element('row', { r: String(row + 1), ht: String(height), customHeight: '1' }, cells);
  });
}

export function columnNodes(edges: readonly number[]): XmlElement[] {
  return sizesOf(edges).map((points, column) => {
    const number = String(column + 1);
    const width = Math.round((points / COLUMN_UNIT_POINTS) * WIDTH_STEPS) / WIDTH_STEPS;
    return element('col', { min: number, max: number, width: String(width), customWidth: '1' });
  });
}
