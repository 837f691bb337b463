import type { CellRange } from '@qor/core/cells';
import { MAX_WORD_COLUMNS } from '@qor/core/limits';
import { clamp, sum } from '@qor/core/numbers';
import { attribute, elements, first, type XmlElement } from '../xml';
import { numberAt, propertiesOf, setProperty, TWIPS, throughWrappers, wordNode } from './markup';

/** In points, for the columns of a table that has no `w:tblGrid`. */
const DEFAULT_COLUMN = 72;
/** In points: widths that differ by no more than this agree. */
const TOLERANCE = 1;

/** A cell's part in a vertical merge (`w:vMerge`), null for a cell of its own. */
export type VerticalMerge = 'restart' | 'continue' | null;

/** Rows and grid columns count from 1. */
export interface GridCell {
  node: XmlElement;
  row: number;
  column: number;
  span: number;
  /** The last grid column that it covers. */
  last: number;
  /** In points, when `w:tcW` gives it as a length. */
  width: number | undefined;
  merge: VerticalMerge;
}

export interface GridRow {
  node: XmlElement;
  index: number;
  /** The empty grid columns before the first cell (`w:gridBefore`). */
  skip: number;
  /** Those after the last cell (`w:gridAfter`). */
  after: number;
  cells: GridCell[];
  /** The last grid column that the cells reach. */
  end: number;
}

export interface WordTableGrid {
  node: XmlElement;
  rows: GridRow[];
  /** The width of every grid column in points. */
  columns: number[];
}

/** What a table says about its widths, in points. */
interface TableWidths {
  grid: readonly number[];
  width?: number | null;
  rows: readonly { skip: number; cells: readonly { span: number; width?: number | null }[] }[];
}

function pointsOf(node: XmlElement | undefined): number {
  return Math.max(0, numberAt(node, 'w') ?? 0) / TWIPS;
}

function fixedWidth(node: XmlElement | undefined): number | undefined {
  return attribute(node, 'type') === 'dxa' ? pointsOf(node) : undefined;
}

function countOf(node: XmlElement | undefined, least: number, most: number): number {
  return clamp(Math.trunc(numberAt(node) ?? least), least, most);
}

function mergeOf(node: XmlElement | undefined): VerticalMerge {
  if (!node) return null;
  return attribute(node, 'val') === 'restart' ? 'restart' : 'continue';
}

/** No number in a file takes a row beyond Word's 63 columns: spans shrink so that the later cells keep one each. */
function readRow(node: XmlElement, index: number): GridRow {
  const nodes = throughWrappers(node, 'tc').slice(0, MAX_WORD_COLUMNS);
  const skip = countOf(first(node, 'trPr', 'gridBefore'), 0, MAX_WORD_COLUMNS - nodes.length);
  let end = skip;
  const cells = nodes.map((cell, position): GridCell => {
    const properties = first(cell, 'tcPr');
    const later = nodes.length - position - 1;
    const span = countOf(first(properties, 'gridSpan'), 1, MAX_WORD_COLUMNS - end - later);
    const column = end + 1;
    end += span;
    const width = fixedWidth(first(properties, 'tcW'));
    return {
      node: cell,
      row: index,
      column,
      span,
      last: end,
      width,
      merge: mergeOf(first(properties, 'vMerge')),
    };
  });
  const after = countOf(first(node, 'trPr', 'gridAfter'), 0, MAX_WORD_COLUMNS - end);
  return { node, index, skip, after, cells, end };
}

export function readGrid(table: XmlElement): WordTableGrid {
  const rows = throughWrappers(table, 'tr').map((row, index) => readRow(row, index + 1));
  const grid = elements(first(table, 'tblGrid'), 'gridCol').map(pointsOf);
  const needed = rows.reduce((most, row) => Math.max(most, row.end), 1);
  const average = grid.length > 0 ? sum(grid) / grid.length : DEFAULT_COLUMN;
  while (grid.length < needed) grid.push(average);
  const width = fixedWidth(first(table, 'tblPr', 'tblW'));
  return { node: table, rows, columns: columnWidths({ grid, width, rows }) };
}

/** The grid is believed over the cells only when it agrees with the table's width and none of the rows does. */
function isGridTrusted({ grid, width, rows }: TableWidths): boolean {
  if (!width) return false;
  const agrees = (widths: readonly number[]) => Math.abs(sum(widths) - width) <= TOLERANCE;
  return agrees(grid) && !rows.some((row) => agrees(row.cells.map((cell) => cell.width ?? 0)));
}

function columnWidths(table: TableWidths): number[] {
  if (isGridTrusted(table)) return [...table.grid];
  const ofCells = new Map<number, number>();
  for (const row of table.rows) {
    let column = row.skip;
    for (const { span, width } of row.cells) {
      if (span === 1 && width && !ofCells.has(column)) ofCells.set(column, width);
      column += span;
    }
  }
  return table.grid.map((width, column) => ofCells.get(column) ?? width);
}

/** The edges of a table's columns in points, from 0. */
export function gridOf(table: TableWidths): number[] {
  const edges = [0];
  for (const width of columnWidths(table)) edges.push(edges.at(-1)! + width);
  return edges;
}

export function cellAt(grid: WordTableGrid, row: number, column: number): GridCell | undefined {
  return grid.rows[row - 1]?.cells.find((cell) => cell.column <= column && column <= cell.last);
}

/** The cell that begins in that column. Only such cells merge with each other. */
export function cellFrom(grid: WordTableGrid, row: number, column: number): GridCell | undefined {
  return grid.rows[row - 1]?.cells.find((cell) => cell.column === column);
}

/** The cells of a cell's vertically merged block, top first. */
export function mergedWith(grid: WordTableGrid, cell: GridCell): GridCell[] {
  if (!cell.merge) return [cell];
  let top = cell;
  while (top.merge === 'continue') {
    const above = cellFrom(grid, top.row - 1, top.column);
    if (!above?.merge) break;
    top = above;
  }
  const block = [top];
  for (;;) {
    const below = cellFrom(grid, top.row + block.length, top.column);
    if (below?.merge !== 'continue') return block;
    block.push(below);
  }
}

/** In reading order, every cell that reaches into the range. */
export function cellsIn(grid: WordTableGrid, { from, to }: CellRange): GridCell[] {
  return grid.rows
    .slice(from.row - 1, to.row)
    .flatMap((row) => row.cells.filter((cell) => cell.last >= from.column && cell.column <= to.column));
}

/** The smallest range that holds `range` and cuts no merged cell. */
export function wholeRange(grid: WordTableGrid, range: CellRange): CellRange {
  const whole = { from: { ...range.from }, to: { ...range.to } };
  const { from, to } = whole;
  const seen = new Set<GridCell>();
  // Taking in one block can reach into others, so this goes on until the range holds no new cell.
  for (let count = -1; count < seen.size; ) {
    count = seen.size;
    for (const cell of cellsIn(grid, whole)) {
      if (seen.has(cell)) continue;
      for (const part of mergedWith(grid, cell)) {
        seen.add(part);
        from.row = Math.min(from.row, part.row);
        to.row = Math.max(to.row, part.row);
        from.column = Math.min(from.column, part.column);
        to.column = Math.max(to.column, part.last);
      }
    }
  }
  return whole;
}

function tableGridOf(table: XmlElement): XmlElement {
  const found = first(table, 'tblGrid');
  if (found) return found;
  const made = wordNode(table, 'tblGrid');
  const properties = first(table, 'tblPr');
  table.children.splice(properties ? table.children.indexOf(properties) + 1 : 0, 0, made);
  return made;
}

/** Writes the widths of all grid columns, given in points, to the grid, to every cell and to the table. */
export function writeWidths({ node }: WordTableGrid, widths: readonly number[]): void {
  const twips = widths.map((width) => Math.round(width * TWIPS));
  tableGridOf(node).children = twips.map((w) => wordNode(node, 'gridCol', { w }));
  const widthOf = (from: number, count: number) => ({ w: sum(twips.slice(from, from + count)), type: 'dxa' });
  for (const row of readGrid(node).rows) {
    for (const cell of row.cells)
      setProperty(propertiesOf(cell.node, 'tcPr'), 'tcW', widthOf(cell.column - 1, cell.span));
    // Word sizes a row's empty columns by these where a file has them, not by the grid.
    const properties = first(row.node, 'trPr');
    if (first(properties, 'wBefore')) setProperty(properties!, 'wBefore', widthOf(0, row.skip));
    if (first(properties, 'wAfter')) setProperty(properties!, 'wAfter', widthOf(row.end, row.after));
  }
  if (fixedWidth(first(node, 'tblPr', 'tblW')) !== undefined) {
    setProperty(propertiesOf(node, 'tblPr'), 'tblW', { w: sum(twips), type: 'dxa' });
  }
}

export function setSpan(cell: XmlElement, span: number): void {
  setProperty(propertiesOf(cell, 'tcPr'), 'gridSpan', span > 1 ? { val: span } : null);
}

export function setMerge(cell: XmlElement, kind: VerticalMerge): void {
  setProperty(propertiesOf(cell, 'tcPr'), 'vMerge', kind && (kind === 'restart' ? { val: kind } : {}));
}
