import { sum } from '@qor/core/numbers';
import type { Insets, WordCell, WordRow, WordTable } from '../reading/blocks';
import type { Side } from '../reading/properties';
import { gridOf } from '../table-grid';
import { type Container, container } from './floats';
import { append, emptyFragment, type LayoutFragment, type LayoutFrame, verticalShift } from './fragment';
import type { Layout } from './layout';

/** From this mode on a table's indent reaches its edge; before, the text of its first cell. */
export const WORD_2013 = 15;

/** Rows that stay together: one row, or all that a vertical merge joins. */
export interface TablePart {
  fragment: LayoutFragment;
  /** The table's left edge in its container. */
  x: number;
  isHeader: boolean;
}

interface LaidCell {
  cell: WordCell;
  /** Its first grid column, from 0. */
  grid: number;
  from: number;
  to: number;
  margins: Insets;
  content: LayoutFragment;
  /** Covered by a cell above it. */
  isCovered: boolean;
  rowSpan: number;
}

interface LaidRow {
  row: WordRow;
  index: number;
  cells: LaidCell[];
  /** Includes `border`. */
  height: number;
  /** The thickness of the line above the row. */
  border: number;
}

/** The line on one side of a cell. `w:tcBorders` overrides the borders of the table, also with "no line". */
function lineOf({ borders }: WordTable, cell: WordCell, side: keyof Insets, isOuter: boolean): Side {
  if (cell.borders[side] !== undefined) return cell.borders[side];
  if (isOuter) return borders[side];
  return side === 'top' || side === 'bottom' ? borders.insideH : borders.insideV;
}

function thickestLine(
  table: WordTable,
  cells: readonly WordCell[],
  side: keyof Insets,
  isOuter: boolean,
): number {
  return Math.max(0, ...cells.map((cell) => lineOf(table, cell, side, isOuter)?.points ?? 0));
}

const heightOf = ({ content, margins }: LaidCell) => margins.top + content.height + margins.bottom;

const heightOfRows = (rows: readonly LaidRow[]) => sum(rows.map(({ height }) => height));

/**
 * The left edges of the columns and the right edge of the last one. Programs that leave the widths to Word write a
 * `w:tblGrid` of zeros or of token widths: when no column has room for text between its margins, all share the
 * container evenly. A table that would reach beyond the paper is narrowed to the container, unless its layout is fixed.
 */
function edgesOf(table: WordTable, width: number, x: number, { section, originX }: Container): number[] {
  const { grid, margins, isFixed } = table;
  const isToken = grid.every((column) => column <= margins.left + margins.right);
  const total = sum(grid);
  const leavesPaper =
    section && !isFixed && total > width && section.left + originX + x + total > section.width;
  const share = leavesPaper ? width / total : 1;
  return gridOf({ grid: grid.map((column) => (isToken ? width / grid.length : column * share)), rows: [] });
}

function leftOf(table: WordTable, free: number, compatibilityMode: number): number {
  if (table.align === 'center') return free / 2;
  if (table.align === 'right' || table.align === 'end') return free;
  return table.indent - (compatibilityMode < WORD_2013 ? table.margins.left : 0);
}

/**
 * Lays the content of every cell and counts how many rows each one spans. `place` begins at the table's left. Rows
 * are laid as they are asked for: those beyond the last page cost nothing.
 */
function* layRows(
  layout: Layout,
  table: WordTable,
  edges: readonly number[],
  place: Container,
): Generator<LaidRow> {
  /** The cells that the next row may go on with, by grid column. */
  let open = new Map<number, LaidCell>();
  for (const [index, row] of table.rows.entries()) {
    const above = open;
    open = new Map();
    let next = row.skip;
    const cells = row.cells.map((cell): LaidCell => {
      const grid = next;
      next += cell.span;
      const [from, to] = [edges[grid]!, edges[next]!];
      const margins = { ...table.margins, ...cell.margins };
      // A "continue" with nothing to continue is shown as a cell, so that its text is not lost.
      const top = cell.merge === 'continue' ? above.get(grid) : undefined;
      const inside = container(place.section, place.originX + from + margins.left);
      const width = Math.max(1, to - from - margins.left - margins.right);
      const content = top ? emptyFragment() : layout.stack(cell.blocks, width, inside);
      const laid = { cell, grid, from, to, margins, content, isCovered: top !== undefined, rowSpan: 1 };
      if (top) top.rowSpan += 1;
      if (cell.merge) open.set(grid, top ?? laid);
      return laid;
    });
    if (!layout.budget.spendOnItems(cells.length + 1)) return;
    const border = row.isExact ? 0 : thickestLine(table, row.cells, 'top', index === 0);
    const natural = row.isExact ? [] : cells.filter(({ cell }) => !cell.merge).map(heightOf);
    yield { row, index, cells, height: Math.max(row.height, ...natural) + border, border };
  }
}

/** A row stays with the one above it when a vertical merge joins them. */
function* groupRows(rows: Iterable<LaidRow>): Generator<LaidRow[]> {
  let group: LaidRow[] = [];
  for (const row of rows) {
    if (group.length > 0 && !row.cells.some(({ isCovered }) => isCovered)) {
      yield group;
      group = [];
    }
    group.push(row);
  }
  if (group.length > 0) yield group;
}

/** A merged cell that is taller than its rows makes the last of them grow. */
function linkMerges(group: readonly LaidRow[]): void {
  for (const [position, { cells }] of group.entries()) {
    for (const laid of cells) {
      if (!laid.cell.merge || laid.isCovered) continue;
      const spanned = group.slice(position, position + laid.rowSpan);
      spanned.at(-1)!.height += Math.max(0, heightOf(laid) - heightOfRows(spanned));
    }
  }
}

function cellFrame(table: WordTable, index: number, laid: LaidCell, y0: number, y1: number): LayoutFrame {
  const { cell, grid, rowSpan } = laid;
  return {
    x0: laid.from,
    x1: laid.to,
    y0,
    y1,
    borders: {
      top: lineOf(table, cell, 'top', index === 0),
      bottom: lineOf(table, cell, 'bottom', index + rowSpan === table.rows.length),
      left: lineOf(table, cell, 'left', grid === 0),
      right: lineOf(table, cell, 'right', grid + cell.span === table.grid.length),
    },
    ...(cell.diagonals && { diagonals: cell.diagonals }),
    fill: cell.fill,
    place: {
      table: table.number,
      row: index + 1,
      column: grid + 1,
      rowSpan,
      columnSpan: cell.span,
      vertical: cell.vertical,
      paragraphs: cell.blocks.flatMap((block) => (block.type === 'paragraph' ? (block.number ?? []) : [])),
    },
  };
}

function placeRows(table: WordTable, group: readonly LaidRow[]): LayoutFragment {
  const tops = [0];
  for (const { height } of group) tops.push(tops.at(-1)! + height);
  const { row: first, cells: firstCells } = group[0]!;
  const { row: last } = group.at(-1)!;
  const fragment: LayoutFragment = {
    ...emptyFragment(),
    height: tops.at(-1)! + (last === table.rows.at(-1) ? thickestLine(table, last.cells, 'bottom', true) : 0),
    canSplit:
      first === last && !first.cantSplit && firstCells.every(({ content }) => content.frames.length === 0),
    paddingTop: Math.max(0, ...firstCells.map(({ margins }) => margins.top)),
  };
  group.forEach(({ index, cells, border }, position) => {
    for (const laid of cells) {
      if (laid.isCovered) continue;
      const [y0, y1] = [tops[position]!, tops[position + laid.rowSpan]!];
      const shift = verticalShift(laid.cell.vertical, y1 - y0 - border - heightOf(laid));
      const firstBox = fragment.boxes.length;
      fragment.frames.push(cellFrame(table, index, laid, y0, y1));
      append(fragment, laid.content, laid.from + laid.margins.left, y0 + border + laid.margins.top + shift);
      for (const box of fragment.boxes.slice(firstBox)) box.cell = laid.grid;
    }
  });
  return fragment;
}

/** A table in a container of that width: its columns first, then its rows and merges, then frames and lines. */
export function* layTable(
  layout: Layout,
  table: WordTable,
  width: number,
  place: Container,
): Generator<TablePart> {
  const leftAt = (total: number) => leftOf(table, width - total, layout.compatibilityMode);
  const edges = edgesOf(table, width, leftAt(sum(table.grid)), place);
  const x = leftAt(edges.at(-1)!);
  for (const group of groupRows(layRows(layout, table, edges, container(place.section, place.originX + x)))) {
    if (layout.budget.isSpent) return;
    linkMerges(group);
    yield { fragment: placeRows(table, group), x, isHeader: group[0]!.row.isHeader };
  }
}
