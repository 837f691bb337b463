import { type CellAddress, type CellRange, lastCellOf, rangeContains } from '@qor/core/cells';
import type {
  FillTarget,
  PageRect,
  ParagraphPlace,
  RenderedPages,
  TableCellPlace,
} from '@qor/office/page-model';
import { quotedField } from '../sheet/clipboard-text';

/*
 * What is selected in a Word document. A selection holds numbers only, so it outlives the pages that it was made
 * on: `currentSelection` fits it to those that are shown now.
 */

export type WordView = Pick<RenderedPages, 'pages' | 'targets' | 'cells' | 'paragraphs' | 'tables'>;

/** A rectangle that cuts no merged cell. */
export interface TableSelection extends CellRange {
  table: number;
  /** Where the selection began. */
  anchor: CellAddress;
  /** The focused one among the cells' paragraphs. */
  paragraph: number | undefined;
}

export type WordSelection = TableSelection | { table?: undefined; paragraph: number };

/** What the pointer is on. */
export interface WordTarget {
  paragraph?: number;
  cell?: TableCellPlace;
}

export const WORD_ARROWS = {
  ArrowUp: { row: -1, column: 0 },
  ArrowDown: { row: 1, column: 0 },
  ArrowLeft: { row: 0, column: -1 },
  ArrowRight: { row: 0, column: 1 },
} as const;

/** In reading order, and each once: the view lists a cell for every page that it is drawn on. */
function cellsOf(view: WordView, table: number): TableCellPlace[] {
  return (view.cells ?? [])
    .filter((cell) => cell.table === table)
    .sort((one, other) => one.row - other.row || one.column - other.column)
    .filter(
      ({ row, column }, index, all) => all[index - 1]?.row !== row || all[index - 1]?.column !== column,
    );
}

export function cellCovering(
  view: WordView,
  table: number,
  position: CellAddress,
): TableCellPlace | undefined {
  return view.cells?.find(
    (cell) => cell.table === table && rangeContains({ from: cell, to: lastCellOf(cell) }, position),
  );
}

export function cellOfParagraph(view: WordView, paragraph: number | undefined): TableCellPlace | undefined {
  return paragraph ? view.cells?.find((cell) => cell.paragraphs.includes(paragraph)) : undefined;
}

export function paragraphOf(view: WordView, number: number | undefined): ParagraphPlace | undefined {
  return view.paragraphs?.find((paragraph) => paragraph.number === number);
}

/** The number of the paragraph that a target shows; null for a blank. */
export function paragraphOfTarget({ kind, address }: FillTarget): number | null {
  return kind === 'paragraph' ? Number(address.slice(1)) : null;
}

interface Point {
  x: number;
  y: number;
}

const gap = (point: number, start: number, length: number) =>
  Math.max(start - point, point - start - length, 0);
const across = ({ x, width }: PageRect, point: Point) => gap(point.x, x, width);
const down = ({ y, height }: PageRect, point: Point) => gap(point.y, y, height);

/** Lines that share less of their height, in points, stand under each other. */
const MIN_SHARED = 1;

/** The line at a point's height, or else the next one above or below. Of lines side by side it is the nearer one. */
function lineNear<Line extends PageRect>(lines: readonly Line[], point: Point): Line | undefined {
  const [next] = lines.toSorted((one, other) => down(one, point) - down(other, point));
  const isBeside = ({ y, height }: Line) =>
    Math.min(y + height, next!.y + next!.height) - Math.max(y, next!.y) >= MIN_SHARED;
  return lines
    .filter((line) => line === next || isBeside(line))
    .sort(
      (one, other) => across(one, point) - across(other, point) || down(one, point) - down(other, point),
    )[0];
}

/** The paragraph that a press between the lines of a page means. A press beside a table is one into its next cell. */
export function paragraphNear(
  view: WordView,
  page: number,
  point: Point,
  pressed?: TableCellPlace,
): number | undefined {
  const cells = view.cells?.filter((shown) => shown.page === page && down(shown, point) === 0) ?? [];
  const cell = pressed ?? cells.sort((one, other) => across(one, point) - across(other, point))[0];
  const lines = view.targets.flatMap((target) => {
    const paragraph = paragraphOfTarget(target);
    if (!paragraph || (cell && !cell.paragraphs.includes(paragraph))) return [];
    return target.rects.map((rect) => ({ ...rect, paragraph, page: target.page }));
  });
  // Only the first page of a paragraph has its lines. A press on the rest of it, or on a header, means no other one.
  const begun = cell && lines.findLast((line) => line.page < page)?.paragraph;
  const texts = view.pages[page]!.items.flatMap((item) => {
    if (item.type !== 'text' || item.turn) return [];
    if (cell && (!begun || gap(item.x, cell.x, cell.width) > 0)) return [];
    const middle = { x: item.x, y: item.y - item.font.size / 2, width: item.width, height: 0 };
    return down(middle, point) < item.font.size ? [{ ...middle, paragraph: begun }] : [];
  });
  return lineNear([...lines.filter((line) => line.page === page), ...texts], point)?.paragraph ?? begun;
}

export function touches(cell: TableCellPlace, { from, to }: CellRange): boolean {
  const last = lastCellOf(cell);
  return cell.row <= to.row && last.row >= from.row && cell.column <= to.column && last.column >= from.column;
}

function selectedCells(view: WordView, selection: TableSelection): TableCellPlace[] {
  return cellsOf(view, selection.table).filter((cell) => touches(cell, selection));
}

export function selectedParagraphs(view: WordView, selection: WordSelection | null): number[] {
  if (!selection) return [];
  if (selection.table === undefined) return [selection.paragraph];
  return selectedCells(view, selection).flatMap((cell) => cell.paragraphs);
}

function rangeAround(cells: readonly TableCellPlace[]): CellRange {
  const from = { row: Number.POSITIVE_INFINITY, column: Number.POSITIVE_INFINITY };
  const to = { row: 0, column: 0 };
  for (const cell of cells) {
    const last = lastCellOf(cell);
    from.row = Math.min(from.row, cell.row);
    from.column = Math.min(from.column, cell.column);
    to.row = Math.max(to.row, last.row);
    to.column = Math.max(to.column, last.column);
  }
  return { from, to };
}

/** From the cell at `anchor` to `cell`. Taking in one merged cell can reach into others, so it goes on till none is new. */
function growTableSelection(
  view: WordView,
  anchor: CellAddress,
  cell: TableCellPlace,
): Omit<TableSelection, 'paragraph'> {
  const { table } = cell;
  const cells = cellsOf(view, table);
  let range = rangeAround([cellCovering(view, table, anchor) ?? cell, cell]);
  for (let count = 0; ; ) {
    const touched = cells.filter((other) => touches(other, range));
    if (touched.length === count) return { table, anchor, ...range };
    count = touched.length;
    range = rangeAround(touched);
  }
}

export function selectionOf(view: WordView, target: WordTarget): WordSelection | null {
  const cell = target.cell ?? cellOfParagraph(view, target.paragraph);
  if (!cell) return target.paragraph ? { paragraph: target.paragraph } : null;
  const paragraph = target.paragraph ?? cell.paragraphs[0];
  return { ...growTableSelection(view, { row: cell.row, column: cell.column }, cell), paragraph };
}

/** A selection grows only inside its own table. */
export function extendSelection(
  view: WordView,
  selection: WordSelection | null,
  cell: TableCellPlace,
): WordSelection | null {
  if (selection?.table !== cell.table) return selection;
  return { ...selection, ...growTableSelection(view, selection.anchor, cell) };
}

export function currentSelection(view: WordView, selection: WordSelection | null): WordSelection | null {
  if (!selection) return null;
  if (selection.table === undefined) {
    return paragraphOf(view, selection.paragraph) ? selectionOf(view, selection) : null;
  }
  const { table, anchor, from, to, paragraph } = selection;
  const last = cellCovering(view, table, to);
  if (!last || !cellCovering(view, table, from)) return null;
  const grown = { ...growTableSelection(view, from, last), anchor, paragraph };
  const paragraphs = selectedParagraphs(view, grown);
  return paragraph && paragraphs.includes(paragraph) ? grown : { ...grown, paragraph: paragraphs[0] };
}

/** Of the paragraphs that the pages show, ascending. */
function paragraphNumbers({ targets }: WordView): number[] {
  return targets.flatMap((target) => paragraphOfTarget(target) ?? []).sort((one, other) => one - other);
}

/** The nearest paragraph on the pages before or after the selection, outside the table that it is in. */
function paragraphBeside(view: WordView, selection: WordSelection, step: number): WordSelection | null {
  const selected = selectedParagraphs(view, selection).sort((one, other) => one - other);
  const own = new Set(
    selection.table ? cellsOf(view, selection.table).flatMap((cell) => cell.paragraphs) : [],
  );
  const numbers = paragraphNumbers(view).filter((number) => !own.has(number));
  const paragraph =
    step > 0
      ? numbers.find((number) => number > selected.at(-1)!)
      : numbers.findLast((number) => number < selected[0]!);
  return selectionOf(view, { paragraph });
}

export function moveWordSelection(
  view: WordView,
  selection: WordSelection,
  key: keyof typeof WORD_ARROWS,
): WordSelection {
  const step = WORD_ARROWS[key];
  if (selection.table !== undefined) {
    const { table, from, to } = selection;
    const beside = (axis: keyof CellAddress) => (step[axis] > 0 ? to : from)[axis] + step[axis];
    const cell = cellCovering(view, table, { row: beside('row'), column: beside('column') });
    if (cell || step.row === 0) return selectionOf(view, { cell }) ?? selection;
  }
  return paragraphBeside(view, selection, step.row + step.column) ?? selection;
}

export function tabWordSelection(view: WordView, selection: WordSelection, step: 1 | -1): WordSelection {
  if (selection.table === undefined) return paragraphBeside(view, selection, step) ?? selection;
  const { table, from } = selection;
  const cells = cellsOf(view, table);
  const place = cells.findIndex((cell) => touches(cell, { from, to: from }));
  return selectionOf(view, { cell: cells[place + step] }) ?? selection;
}

/** For the clipboard: cells as spreadsheet programs read them. */
export function wordSelectionText(view: WordView, selection: WordSelection): string {
  const texts = new Map(view.paragraphs?.map(({ number, text }) => [number, text]));
  if (selection.table === undefined) return texts.get(selection.paragraph) ?? '';
  const rows = new Map<number, string>();
  for (const { row, paragraphs } of selectedCells(view, selection)) {
    const field = quotedField(paragraphs.map((number) => texts.get(number)).join('\n'));
    rows.set(row, rows.has(row) ? `${rows.get(row)}\t${field}` : field);
  }
  return [...rows.values()].join('\n');
}
