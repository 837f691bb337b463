/*
 * Adds and removes the tables, rows and columns of a Word document and sets column widths and row
 * heights. An edit of an existing table takes its grid from the editor, refuses numbers out of
 * range, and then changes the XML tree in place. That grid is a reading from before the changes,
 * so its row numbers, columns and spans stay valid as positions while nodes come and go. Merges
 * are therefore tidied on a grid that is read anew, and widths are written last. A deletion that
 * would leave no cell removes the whole table instead.
 */
import { MAX_WORD_COLUMNS } from '@qor/core/limits';
import { sum } from '@qor/core/numbers';
import { elements, first, isNamed, localName, type XmlElement } from '../../xml';
import { listParagraphs } from '../characters';
import { propertiesOf, setProperty, TWIPS, throughWrappers, wordNode } from '../markup';
import {
  cellFrom,
  type GridRow,
  mergedWith,
  readGrid,
  setMerge,
  setSpan,
  type WordTableGrid,
  writeWidths,
} from '../table-grid';
import { refuse, type WordEditor } from './editor';
import { emptyLike, isOnlyBlock, partsTables, plainLike, shellOf } from './paragraphs';
import { textWidthAt } from './sections';

/*
 * Tables, rows and columns come and go. Every edit works on the table's own elements, found through its grid,
 * so that whatever it does not touch keeps its formats. Afterwards every row has a cell, every cell ends in a
 * paragraph, and no vertical merge is only one row high.
 */

const MAX_ROWS = 500;
const MIN_COLUMN_POINTS = 12;
/**
 * In the order that the schema wants for the children of `w:tblBorders`.
 */
const TABLE_SIDES = ['top', 'left', 'bottom', 'right', 'insideH', 'insideV'];
/** `w:tblLook` of a table that Word itself inserts. */
const USUAL_LOOK = '04A0';

/** The line that edits draw: half a point, as `w:sz` counts eighths. */
export const LINE = { val: 'single', sz: 4, space: 0, color: 'auto' } as const;

export interface InTable {
  /**
   * Counted from 1.
   */
  table: number;
}

function times<T>(count: number, make: () => T): T[] {
  return Array.from({ length: count }, make);
}

export function firstParagraph(cell: XmlElement): XmlElement | undefined {
  return throughWrappers(cell, 'p')[0];
}

/**
 * The copied `tcPr` brings the span and the vertical merge along, so callers reset whichever of
 * them must not carry over.
 */
export function emptyCell(cell: XmlElement): XmlElement {
  const paragraph = firstParagraph(cell);
  const empty = shellOf(cell, 'tcPr');
  empty.children.push(paragraph ? emptyLike(paragraph) : wordNode(cell, 'p'));
  return empty;
}

/**
 * Content controls are not opened here, so they move to another cell whole.
 */
export function blocksOf(cell: XmlElement): XmlElement[] {
  return elements(cell).filter(
    (child) => !['tcPr', 'bookmarkStart', 'bookmarkEnd'].includes(localName(child)),
  );
}

/**
 * Takes the blocks themselves, not copies, and drops whatever else the cell held. The properties
 * must come first in a cell, and an empty list still leaves one paragraph.
 */
export function setBlocks(cell: XmlElement, blocks: XmlElement[]): void {
  cell.children = [propertiesOf(cell, 'tcPr'), ...(blocks.length > 0 ? blocks : [wordNode(cell, 'p')])];
}

/**
 * Reads the grid again, because rows may have gone since the caller's was made. A cell that starts
 * a merge with no other cell in it becomes an ordinary one.
 */
function dropOneRowMerges(table: XmlElement): void {
  const grid = readGrid(table);
  for (const cell of grid.rows.flatMap((row) => row.cells)) {
    if (cell.merge === 'restart' && mergedWith(grid, cell).length === 1) setMerge(cell.node, null);
  }
}

function removeTable(editor: WordEditor, table: XmlElement): void {
  // Asked while the table is still in its place, since both answers depend on its neighbours.
  const needsParagraph = isOnlyBlock(editor, table) || partsTables(editor, table);
  editor.replace(table, needsParagraph ? [plainLike(listParagraphs(table)[0] ?? table)] : []);
}

/**
 * `width` is that of one column in twips, which `dxa` stands for. `like` gives the new elements
 * their namespace prefix and the cells their font and spacing.
 */
function newTable(like: XmlElement, rows: number, columns: number, width: number): XmlElement {
  const node = (name: string, ...children: XmlElement[]) => wordNode(like, name, {}, children);
  const cell = () =>
    node('tc', node('tcPr', wordNode(like, 'tcW', { w: width, type: 'dxa' })), plainLike(like));
  return node(
    'tbl',
    node(
      'tblPr',
      wordNode(like, 'tblW', { w: width * columns, type: 'dxa' }),
      node('tblBorders', ...TABLE_SIDES.map((side) => wordNode(like, side, LINE))),
      wordNode(like, 'tblLayout', { type: 'fixed' }),
      wordNode(like, 'tblLook', { val: USUAL_LOOK }),
    ),
    node('tblGrid', ...times(columns, () => wordNode(like, 'gridCol', { w: width }))),
    ...times(rows, () => node('tr', ...times(columns, cell))),
  );
}

export function insertTable(
  editor: WordEditor,
  edit: { paragraph: number; rows: number; columns: number },
): void {
  const paragraph = editor.paragraph(edit.paragraph);
  const siblings = elements(editor.body);
  // Only a direct child of the body will do: the text width is worked out for the page, not for a
  // cell or text box.
  if (!siblings.includes(paragraph)) refuse('nested');
  // Rounded down so that the columns never exceed the text: 9026 twips in 4 columns gives 2256
  // each, 9024 in all.
  const width = Math.floor(textWidthAt(editor, edit.paragraph) / edit.columns);
  const next = siblings[siblings.indexOf(paragraph) + 1];
  // Unless a paragraph follows directly, one is added, so the new table neither touches another
  // nor ends the body.
  const closing = next && isNamed(next, 'p') ? [] : [plainLike(paragraph)];
  editor.insert([newTable(paragraph, edit.rows, edit.columns, width), ...closing], 'after', paragraph);
}

export function deleteTable(editor: WordEditor, { table }: InTable): void {
  removeTable(editor, editor.grid(table).node);
}

/** An empty row like `source`, to stand above the row numbered `below`. Inside a merged cell it extends that. */
function newRow(grid: WordTableGrid, source: GridRow, below: number): XmlElement {
  // `trPr` also holds `gridBefore` and `gridAfter`, so the new row covers the same grid columns as
  // its source.
  const row = shellOf(source.node, 'tblPrEx', 'trPr');
  const properties = first(row, 'trPr');
  // A copy of a heading row must not become a heading row itself.
  if (properties) setProperty(properties, 'tblHeader', null);
  for (const { node, column } of source.cells) {
    const cell = emptyCell(node);
    // The row below decides. With a merge over rows 2 and 3, a row put between them finds
    // `continue` in row 3 and joins in; one put above row 2 finds `restart` there and stays apart.
    // Below the last row there is no cell, hence no merge.
    setMerge(cell, cellFrom(grid, below, column)?.merge === 'continue' ? 'continue' : null);
    row.children.push(cell);
  }
  return row;
}

interface Rows extends InTable {
  row: number;
  count?: number;
}

export function insertRows(
  editor: WordEditor,
  { table, row, count = 1, isAbove }: Rows & { isAbove?: boolean },
): void {
  const grid = editor.grid(table);
  const source = grid.rows[row - 1];
  if (!source?.cells.length) refuse('range');
  if (grid.rows.length + count > MAX_ROWS) refuse('rows');
  const rows = times(count, () => newRow(grid, source, isAbove ? row : row + 1));
  editor.insert(rows, isAbove ? 'before' : 'after', editor.withWrappers(source.node));
}

export function deleteRows(editor: WordEditor, { table, row, count = 1 }: Rows): void {
  const grid = editor.grid(table);
  const rows = grid.rows.slice(row - 1, row - 1 + count);
  if (rows.length === 0) refuse('range');
  if (rows.length === grid.rows.length) {
    removeTable(editor, grid.node);
    return;
  }
  // A merged cell keeps its content in its top row, so the first row that stays takes it over.
  for (const cell of grid.rows[row - 1 + rows.length]?.cells ?? []) {
    const top = mergedWith(grid, cell)[0]!;
    // A merge that begins above the deleted rows keeps its top cell and simply gets shorter. With
    // a merge over rows 2 to 4, deleting rows 2 and 3 makes row 4 the new start; being alone, it
    // then loses the merge mark below.
    if (top === cell || top.row < row) continue;
    setBlocks(cell.node, blocksOf(top.node));
    setMerge(cell.node, 'restart');
  }
  for (const { node } of rows) editor.remove(editor.withWrappers(node));
  dropOneRowMerges(grid.node);
}

function setOutside(row: GridRow, name: 'gridBefore' | 'gridAfter', count: number): void {
  setProperty(propertiesOf(row.node, 'trPr'), name, count > 0 ? { val: count } : null);
}

/** Makes room in a row for `count` grid columns that begin at `at` and look like the column `like`. */
function widenRow(editor: WordEditor, row: GridRow, at: number, count: number, like: number): void {
  const covering = (column: number) => row.cells.find((cell) => cell.column <= column && column <= cell.last);
  const next = covering(at);
  const last = row.cells.at(-1);
  // The new columns fall inside this cell, so it grows: one over columns 2 and 3 gets a span of 3
  // when a column is added at 3.
  if (next && next.column < at) {
    setSpan(next.node, next.span + count);
  } else if (at <= row.skip) {
    // Within the gap before the first cell or beyond the one after the last, only the gap grows
    // and no cell is made.
    setOutside(row, 'gridBefore', row.skip + count);
  } else if (at > row.end + 1 || !last) {
    setOutside(row, 'gridAfter', row.after + count);
  } else {
    const source = covering(like) ?? next ?? last;
    const cells = times(count, () => emptyCell(source.node));
    // The source may span several columns, but each new cell stands for one.
    for (const cell of cells) setSpan(cell, 1);
    editor.insert(cells, next ? 'before' : 'after', editor.withWrappers((next ?? last).node));
  }
}

interface Columns extends InTable {
  column: number;
  count?: number;
}

export function insertColumns(editor: WordEditor, edit: Columns & { isBefore?: boolean }): void {
  const { table, column, count = 1, isBefore } = edit;
  const grid = editor.grid(table);
  const width = grid.columns[column - 1] ?? refuse('range');
  if (grid.columns.length + count > MAX_WORD_COLUMNS) refuse('columns');
  const at = isBefore ? column : column + 1;
  for (const row of grid.rows) widenRow(editor, row, at, count, column);
  // All columns give way, so that the table stays on its page.
  const widths = grid.columns.toSpliced(at - 1, 0, ...times(count, () => width));
  // For three columns of 100 points and one more, the scale is 300 / 400, so all four become 75. A
  // zero width adds nothing to the sum, and skipping the division avoids 0 / 0 when all widths are
  // zero.
  const scale = width > 0 ? sum(grid.columns) / sum(widths) : 1;
  writeWidths(
    grid,
    widths.map((points) => points * scale),
  );
}

/** Takes the grid columns `from` to `to` out of a row, and the row out of its table when no cell is left. */
function narrowRow(editor: WordEditor, row: GridRow, from: number, to: number): void {
  // How many of the columns `start` to `end` are taken out. With 2 to 3 going, a cell over 3 to 5
  // loses 1 and keeps a span of 2. An empty range, such as a gap of no columns, gives 0.
  const lost = (start: number, end: number) => Math.max(0, Math.min(end, to) - Math.max(start, from) + 1);
  // Also true of a row that has no cells, which goes too.
  if (row.cells.every((cell) => lost(cell.column, cell.last) === cell.span)) {
    editor.remove(editor.withWrappers(row.node));
    return;
  }
  const before = lost(1, row.skip);
  const after = lost(row.end + 1, row.end + row.after);
  if (before > 0) setOutside(row, 'gridBefore', row.skip - before);
  if (after > 0) setOutside(row, 'gridAfter', row.after - after);
  for (const { node, column, last, span } of row.cells) {
    const left = span - lost(column, last);
    if (left === 0) editor.remove(editor.withWrappers(node));
    else if (left < span) setSpan(node, left);
  }
}

export function deleteColumns(editor: WordEditor, { table, column, count = 1 }: Columns): void {
  const grid = editor.grid(table);
  // A count that runs past the table is cut at its last column; a start beyond that is refused.
  const last = Math.min(column + count - 1, grid.columns.length);
  if (column > last) refuse('range');
  if (grid.rows.every((row) => row.cells.every((cell) => cell.column >= column && cell.last <= last))) {
    removeTable(editor, grid.node);
    return;
  }
  for (const row of grid.rows) narrowRow(editor, row, column, last);
  // Rows may have gone with their last cells, which can leave a merge one row high.
  dropOneRowMerges(grid.node);
  // The columns that stay keep their widths, so the table gets narrower.
  writeWidths(grid, grid.columns.toSpliced(column - 1, count));
}

interface Resizing extends InTable {
  axis: 'row' | 'column';
  from: number;
  to: number;
  /** In points. */
  size: number;
}

export function resize(editor: WordEditor, { table, axis, from, to, size }: Resizing): void {
  const grid = editor.grid(table);
  if (to > (axis === 'row' ? grid.rows : grid.columns).length) refuse('range');
  if (axis === 'column') {
    // `from` and `to` count from 1 and are both included; `fill` wants a start from 0 and an end
    // that is left out.
    writeWidths(grid, [...grid.columns].fill(Math.max(MIN_COLUMN_POINTS, size), from - 1, to));
    return;
  }
  for (const { node } of grid.rows.slice(from - 1, to)) {
    // With `atLeast` a row still grows with its text, so a small size cuts nothing off.
    setProperty(propertiesOf(node, 'trPr'), 'trHeight', { val: Math.round(size * TWIPS), hRule: 'atLeast' });
  }
}
