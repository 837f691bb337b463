/*
 * Merges and splits the cells of a table, formats them and pastes text into them, by changing the
 * XML nodes in place. Merging, unmerging and formatting first grow the requested range until it
 * cuts no merged cell, and then go through the grid cells of that range. The two that change spans
 * write the column widths as their last step. Pasting takes a starting cell instead of a range,
 * and adds missing rows before it looks for the cells to fill. An edit that does not fit the table
 * ends in a refusal with a short reason.
 */
import type { CellRange } from '@qor/core/cells';
import type { BorderKind } from '@qor/core/editing';
import type { VerticalAlignment } from '../../page-model';
import { elements, localName, type XmlElement } from '../../xml';
import { listParagraphs } from '../characters';
import { propertiesOf, setProperty, type WordAttributes } from '../markup';
import {
  cellAt,
  cellsIn,
  type GridCell,
  mergedWith,
  setMerge,
  setSpan,
  type WordTableGrid,
  wholeRange,
  writeWidths,
} from '../table-grid';
import { refuse, type WordEditor } from './editor';
import { emptyLike, writeText } from './paragraphs';
import { blocksOf, emptyCell, firstParagraph, type InTable, insertRows, LINE, setBlocks } from './tables';

/**
 * What makes a cell count as filled when cells are merged. The blocks of a cell without any of
 * these are not carried over.
 */
const CONTENT: ReadonlySet<string> = new Set([
  't',
  'drawing',
  'pict',
  'object',
  'sym',
  'tab',
  'ptab',
  'br',
  'cr',
  'noBreakHyphen',
  'footnoteReference',
  'endnoteReference',
  // A field may have no text: the check box of a form has none.
  'fldChar',
  'fldSimple',
  'tbl',
  'oMath',
]);
/**
 * Written out rather than removing the element, because a cell that names no border shows the one
 * of its table.
 */
const NO_LINE = { val: 'nil' } as const;

const SIDES = ['top', 'left', 'bottom', 'right'] as const;
type Side = (typeof SIDES)[number];
const FACING: Readonly<Record<Side, Side>> = { top: 'bottom', left: 'right', bottom: 'top', right: 'left' };

type Cells = InTable & CellRange;

/** The table and the range of an edit, grown until it cuts no merged cell. */
function select(editor: WordEditor, { table, from, to }: Cells): [WordTableGrid, CellRange] {
  const grid = editor.grid(table);
  const isOrdered = from.row <= to.row && from.column <= to.column;
  // Checked before the range grows: columns 1 to 3 in a table of two columns are refused.
  if (!isOrdered || to.row > grid.rows.length || to.column > grid.columns.length) refuse('range');
  return [grid, wholeRange(grid, { from, to })];
}

/**
 * Goes by element names and not by text, so an empty w:t counts as content too.
 */
function hasContent(node: XmlElement): boolean {
  return elements(node).some((child) => {
    const kind = localName(child);
    // Paragraph properties are passed over because a tab stop in them is also an element called
    // tab, and would make an empty paragraph look filled.
    return CONTENT.has(kind) || (kind !== 'pPr' && kind !== 'tcPr' && hasContent(child));
  });
}

/** The cells of a range row by row. Rows that leave grid columns empty (`w:gridBefore`) make no rectangle. */
function rectangleOf(grid: WordTableGrid, { from, to }: CellRange): GridCell[][] {
  return grid.rows.slice(from.row - 1, to.row).map(({ index: row }) => {
    const cells = cellsIn(grid, { from: { ...from, row }, to: { ...to, row } });
    // In "a b / . c", a merge of columns 1 and 2 fails here: the second row has its first cell in
    // column 2.
    return cells[0]?.column === from.column && cells.at(-1)?.last === to.column ? cells : refuse('overlap');
  });
}

/** The one empty paragraph of a cell that continues a merge. */
function remainderOf(cell: XmlElement, kept: XmlElement): XmlElement[] {
  const own = firstParagraph(cell);
  if (own && !hasContent(cell)) return [own];
  // The paragraph of a filled cell moves to the kept cell, so an empty one of the same look takes
  // its place here.
  const like = own ?? firstParagraph(kept);
  return like ? [emptyLike(like)] : [];
}

/**
 * The top left cell is kept and takes the blocks of all filled cells, row by row. In the rows
 * below, the first cell stays as the continuing part of the merge, and the other cells of each row
 * go away.
 */
export function merge(editor: WordEditor, edit: Cells): void {
  const [grid, range] = select(editor, edit);
  const rows = rectangleOf(grid, range);
  const cells = rows.flat();
  const kept = cells[0]!;
  // The range is already one merged cell.
  if (mergedWith(grid, kept).length === cells.length) refuse('one');

  // Gathered before the loop, which removes cells and replaces the blocks of others.
  const filled = cells.filter((cell) => hasContent(cell.node));
  const blocks = filled.flatMap((cell) => blocksOf(cell.node));
  for (const [head, ...others] of rows) {
    const { node } = head!;
    for (const other of others) editor.remove(editor.withWrappers(other.node));
    // Columns 1 to 3 give a span of 3.
    setSpan(node, range.to.column - range.from.column + 1);
    if (head === kept) {
      // A merge within one row needs no vertical mark, and an old one is taken away.
      setMerge(node, rows.length > 1 ? 'restart' : null);
    } else {
      setMerge(node, 'continue');
      setBlocks(node, remainderOf(node, kept.node));
    }
  }
  // When no other cell has content, the kept cell stays as it is, even if it is empty, and so
  // keeps its paragraph.
  if (filled.some((cell) => cell !== kept)) setBlocks(kept.node, blocks);
  writeWidths(grid, grid.columns);
}

export function unmerge(editor: WordEditor, edit: Cells): void {
  const [grid, range] = select(editor, edit);
  // The grown range also holds the continuing cells in other rows, so no part of a merge keeps its
  // mark.
  const merged = cellsIn(grid, range).filter((cell) => cell.span > 1 || cell.merge);
  if (merged.length === 0) refuse('notMerged');
  for (const { node, span } of merged) {
    setMerge(node, null);
    setSpan(node, 1);
    // A span of 3 needs two new cells. They go after the old one, which keeps its content on the
    // left.
    const added = Array.from({ length: span - 1 }, () => emptyCell(node));
    editor.insert(added, 'after', editor.withWrappers(node));
  }
  writeWidths(grid, grid.columns);
}

function sidesOf(cell: GridCell, { from, to }: CellRange, border: BorderKind): readonly Side[] {
  if (border === 'all' || border === 'none') return SIDES;
  // A cell with a span lies on the right edge by its last column, not by its first.
  const isOnEdge = {
    top: cell.row === from.row,
    left: cell.column === from.column,
    bottom: cell.row === to.row,
    right: cell.last === to.column,
  };
  return SIDES.filter((side) => isOnEdge[side] && (border === 'outside' || border === side));
}

/** The neighbours that share a side with a cell. Those above or below that reach beyond the range are left out. */
function cellsBeyond(grid: WordTableGrid, cell: GridCell, side: Side, { from, to }: CellRange): GridCell[] {
  if (side === 'left' || side === 'right') {
    const neighbour = cellAt(grid, cell.row, side === 'left' ? cell.column - 1 : cell.last + 1);
    return neighbour ? [neighbour] : [];
  }
  // Rows count from 1 and the array from 0: for a cell in row 2, the row above is at index 0 and
  // the one below at index 2.
  const row = grid.rows[side === 'top' ? cell.row - 2 : cell.row];
  return (row?.cells ?? []).filter(
    ({ column, last }) =>
      last >= cell.column && column <= cell.last && column >= from.column && last <= to.column,
  );
}

/**
 * A line under the newer name is removed before the side is written, or the cell would state two
 * lines for one side.
 */
function setSide(cell: GridCell, side: Side, line: WordAttributes): void {
  const borders = propertiesOf(propertiesOf(cell.node, 'tcPr'), 'tcBorders');
  // The newer names of the same sides.
  if (side === 'left') setProperty(borders, 'start', null);
  if (side === 'right') setProperty(borders, 'end', null);
  setProperty(borders, side, line);
}

/** Both cells of a shared side say what is drawn there, and they must agree. */
function drawBorders(grid: WordTableGrid, cell: GridCell, range: CellRange, border: BorderKind): void {
  const line = border === 'none' ? NO_LINE : LINE;
  for (const side of sidesOf(cell, range, border)) {
    setSide(cell, side, line);
    // The neighbour may lie outside the range: an outline around columns 1 and 2 also writes the
    // left side of the cell in column 3.
    for (const neighbour of cellsBeyond(grid, cell, side, range)) setSide(neighbour, FACING[side], line);
  }
}

interface CellFormats {
  /** Null takes the fill away. */
  fill?: string | null;
  border?: BorderKind;
  vertical?: VerticalAlignment;
}

export function formatCells(editor: WordEditor, edit: Cells & CellFormats): void {
  const { fill, border, vertical } = edit;
  const [grid, range] = select(editor, edit);
  for (const cell of cellsIn(grid, range)) {
    const properties = propertiesOf(cell.node, 'tcPr');
    // Undefined leaves the fill alone, while null writes "auto".
    if (fill !== undefined)
      setProperty(properties, 'shd', { val: 'clear', color: 'auto', fill: fill ?? 'auto' });
    if (vertical) setProperty(properties, 'vAlign', { val: vertical });
    // One call draws one kind of line, so a side that two cells of the range both write ends up
    // the same in either order.
    if (border) drawBorders(grid, cell, range, border);
  }
}

function pasteInto(editor: WordEditor, cell: GridCell, value: string): void {
  if (cell.merge === 'continue') refuse('overlap');
  const target = firstParagraph(cell.node) ?? refuse('range');
  for (const paragraph of listParagraphs(cell.node)) {
    // Paragraphs after the first stay in the cell but lose their text.
    writeText(editor, paragraph, paragraph === target ? value : '');
  }
}

interface Paste extends InTable {
  row: number;
  column: number;
  rows: readonly (readonly string[])[];
}

export function paste(editor: WordEditor, { table, row, column, rows }: Paste): void {
  const present = editor.grid(table).rows.length;
  // Two pasted rows that start at row 1 of a table with one row give 0 + 2 - 1 = 1 missing row.
  const missing = row - 1 + rows.length - present;
  if (missing > 0) insertRows(editor, { table, row: present, count: missing });
  // Read after the insertion, so that the added rows can be found by their index.
  const grid = editor.grid(table);
  for (const [index, values] of rows.entries()) {
    // Starts with the cell that covers the column, even if it begins further left. In "a b*2 c",
    // pasting "1" and "2" at column 3 fills b and then c, because values are matched to cells and
    // not to grid columns.
    const cells = grid.rows[row - 1 + index]!.cells.filter((cell) => cell.last >= column);
    if (values.length > cells.length) refuse('pasteWidth');
    for (const [position, value] of values.entries()) pasteInto(editor, cells[position]!, value);
  }
}
