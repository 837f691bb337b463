import {
  type CellAddress,
  cellName,
  lastCellOf,
  parseCell,
  parseRange,
  rangeContains,
} from '@qor/core/cells';
import { isSentence } from '@qor/core/placement';
import type { GridCell, SheetGrid } from '@qor/office/xlsx/sheet-grid';
import { isNumeric, textAlignOf, textWidth, wrapsText } from '../sheet/cell-css';
import { cellCovering, isBlank, isMerged, type PlaceMarks, styleOf } from '../sheet/grid';
import { mergedCellRef } from '../sheet/selection';
import { columnHeading } from './column-headings';
import { guessFieldFromCell } from './proposals';

/* Which cell a press means: mostly the pressed one, but beside a label the one for its value. */

/** Behind a label that ends in a colon the grid may show its dots: they are a blank of the label's own cell. */
const ENDS_IN_DOTS = /[.…_]{2}\s*$/;
const MAX_LABEL_LENGTH = 40;
/** Neither the unit of an amount, "đồng", "triệu đồng" or "VNĐ", nor a box or the next label. */
export const EARLIER_VALUE =
  /^(?!(?:nghìn|triệu|tỷ|đồng)\s)(?:\d|\p{Lu}(?=.*[\p{Ll}\d\s])|\p{Ll}(?=.*(?:@|\p{L}\s\S)))(?:[^:]|:\d)*$/u;
/** On the own sheet alone. */
const REFERENCES = /(?<![\w!'.:$])\$?[A-Z]{1,3}\$?\d+(?::\$?[A-Z]{1,3}\$?\d+)?(?![\w(])/g;

const textIn = (cell: GridCell | undefined) => cell?.text.trim() ?? '';

/** The first column that the text of a label leaves free: it may run on over the empty cells behind its own. */
function columnBehind(grid: SheetGrid, label: GridCell): number {
  const next = lastCellOf(label).column + 1;
  const style = styleOf(grid, label);
  const isInside = isMerged(label) || isNumeric(label) || wrapsText(style);
  if (isInside || textAlignOf(label, style) !== 'left') return next;
  let free = label.column;
  for (let rest = textWidth(textIn(label), style.font); rest > 0; free += 1) {
    // Words end a text that would run on.
    if (free >= next && textIn(cellCovering(grid, { row: label.row, column: free }))) break;
    rest -= grid.columns[free - 1] ?? rest;
  }
  return free;
}

/** The cell whose text shows at a position: its own, or one before it that runs on over empty ones. */
export function cellShownAt(grid: SheetGrid, position: CellAddress): GridCell | undefined {
  const own = cellCovering(grid, position);
  if (textIn(own)) return own;
  const { row, column } = position;
  const label = grid.cells.findLast((cell) => cell.row === row && cell.column < column && textIn(cell));
  return label && columnBehind(grid, label) > column ? label : undefined;
}

/** Behind a label that runs on over the pressed cell: a value there would cut it, so the first free one is taken. */
function cellBehind(grid: SheetGrid, label: GridCell): string | undefined {
  const { placement, type } = guessFieldFromCell(grid, label.ref);
  const hasPlace = placement === 'colon' || placement === 'placeholder' || type;
  if (hasPlace || ENDS_IN_DOTS.test(label.text)) return label.ref;
  const place = { row: label.row, column: columnBehind(grid, label) };
  const isFree = place.column <= grid.columns.length && !textIn(cellCovering(grid, place));
  return isFree ? mergedCellRef(grid, cellName(place)) : undefined;
}

/** The empty cell that a table has drawn below one of its bold headings, and not the title of a group. */
function cellOfHeading(grid: SheetGrid, heading: GridCell): string | undefined {
  const { row, column } = lastCellOf(heading);
  const beside = [heading.column - 1, column + 1].map((place) => cellCovering(grid, { row, column: place }));
  const headings = [heading, ...beside.filter((cell) => /\p{L}/u.test(textIn(cell)))];
  const isHeading = headings.length > 1 && headings.every((cell) => styleOf(grid, cell).font.bold);
  const below = cellCovering(grid, { row: row + 1, column: heading.column });
  const { border, font } = styleOf(grid, below);
  const isOpen = below && !below.isFormula && isBlank(below.text) && border?.bottom && !font.bold;
  return isHeading && isOpen ? below.ref : undefined;
}

/** What stands behind a label in its row, by columns. */
interface LineBehind {
  row: number;
  /** As in "Họ tên:". The colon may have a column of its own. */
  hasColon: boolean;
  next: number;
  /** The first that the label's text leaves free. */
  free: number;
  /** From `next` on, those that are empty or have a field, and the first that is neither. */
  places: readonly number[];
  end: number;
}

const nameIn = (grid: SheetGrid, row: number, column: number) =>
  mergedCellRef(grid, cellName({ row, column }));

function lineBehind(grid: SheetGrid, label: GridCell, endsInColon: boolean, marks: PlaceMarks): LineBehind {
  const { row } = label;
  const cellOn = (column: number) => cellCovering(grid, { row, column });
  const behind = cellOn(lastCellOf(label).column + 1);
  const colon = textIn(behind) === ':' ? behind : undefined;
  const next = lastCellOf(colon ?? label).column + 1;
  // Words further on are those of somebody else who signs, also with a field.
  const isFree = (column: number) =>
    (marks.has(nameIn(grid, row, column)) && (column === next || !/\p{L}/u.test(textIn(cellOn(column))))) ||
    (!cellOn(column)?.isFormula && isBlank(cellOn(column)?.text));
  let end = next;
  while (end <= grid.columns.length && isFree(end)) end += 1;
  return {
    row,
    hasColon: endsInColon || colon !== undefined,
    next,
    free: Math.max(next, columnBehind(grid, label)),
    places: Array.from({ length: end - next }, (_, index) => next + index),
    end,
  };
}

/** The cell behind a label that a formula reads: an empty one, or the only figure that an earlier paper has there. */
function readBehind(grid: SheetGrid, { row, next, places, end }: LineBehind): string | undefined {
  const references = grid.cells.flatMap(({ formula }) => formula?.match(REFERENCES) ?? []);
  const ranges = [...references, ...(grid.readElsewhere ?? [])]
    .flatMap((reference) => parseRange(reference) ?? [])
    .filter(({ from, to }) => from.row <= row && to.row >= row)
    .map((range) => ({ ...range, isCell: cellName(range.from) === cellName(range.to) }));
  const read = places.find((column) =>
    ranges.some((range) => (range.isCell || column === next) && rangeContains(range, { row, column })),
  );
  if (read) return nameIn(grid, row, read);
  const [figure, behind] = [end, end + 1].map((column) => cellCovering(grid, { row, column }));
  const isRead = ranges.some(({ isCell, from }) => isCell && from.column === end);
  // In a line of a table other numbers follow.
  const isSole = !behind || !isNumeric(behind);
  return figure && isNumeric(figure) && !figure.isFormula && isRead && isSole ? figure.ref : undefined;
}

/** The empty cell behind a label that the form has drawn, or the one that the label's text leaves free. */
function drawnBehind(
  grid: SheetGrid,
  label: GridCell,
  { row, hasColon, free, places, end }: LineBehind,
  marks: PlaceMarks,
  used: number,
): string | undefined {
  const isDrawn = (column: number) => {
    const cell = cellCovering(grid, { row, column });
    const { border, fill } = styleOf(grid, cell);
    return Boolean(isMerged(cell) || border?.bottom || fill || textIn(cell));
  };
  const drawn = places.find((column) => column >= free && isDrawn(column));
  const last = cellCovering(grid, { row, column: end });
  // Next to long labels the values of the short ones stand further on too, below each other.
  const isAligned = [row - 1, row + 1].some((other) => {
    const texts = [label.column, end].map((column) => textIn(cellCovering(grid, { row: other, column })));
    return texts[0]!.endsWith(':') && EARLIER_VALUE.test(texts[1]!);
  });
  if (!drawn && hasColon && isAligned && last && !last.isFormula && EARLIER_VALUE.test(textIn(last)))
    return last.ref;
  const isOfTable = !hasColon && columnHeading(grid, label, false) !== undefined;
  if (drawn && !isOfTable) return nameIn(grid, row, drawn);
  // Behind the place of one label stands the next: "Khách hàng ▁▁▁ Số phiếu".
  const before = label.column - 1;
  const isNext = before > 0 && (marks.has(nameIn(grid, row, before)) || isDrawn(before));
  // A sentence goes on behind its colon, and a formula has the value of "Bằng chữ:".
  const isShort =
    (hasColon || (isNext && !isOfTable)) && label.text.length <= MAX_LABEL_LENGTH && !last?.isFormula;
  return isShort && free <= used && places.includes(free) ? nameIn(grid, row, free) : undefined;
}

/**
 * The cell beside a label that was pressed itself, which is empty or has a field. Words without a colon may as well be a
 * title, or what an earlier paper said: they are a label where that cell is one that a formula reads, or that the form has
 * drawn. What an earlier paper says there gives way, so that it isn't left beside the new value: behind a colon, where
 * another sheet prints it, or a number that a formula reads. What lies behind the `used` columns may not be on the paper.
 */
function cellOfLabel(grid: SheetGrid, label: GridCell, marks: PlaceMarks, used: number): string | undefined {
  if (!/\p{L}|^\s*:\s*$/u.test(label.text) || label.isFormula || isNumeric(label)) return undefined;
  const { placement } = guessFieldFromCell(grid, label.ref);
  if (placement !== 'after' && (placement !== 'replace' || label.text.includes(':'))) return undefined;

  const line = lineBehind(grid, label, placement === 'after', marks);
  const { row, hasColon, free } = line;
  const cellOn = (column: number) => cellCovering(grid, { row, column });
  const beside = cellOn(free);
  // In a frame, and unlike headings, bold labels have values that aren't.
  const { font, border } = styleOf(grid, beside);
  const isValue = beside && border?.bottom && !font.bold && !columnHeading(grid, beside, false);
  const isNamed = isValue && styleOf(grid, label).font.bold;
  const before = cellOn(label.column - 1);
  // "Nguyễn Văn An" behind "Họ tên"
  if (!hasColon && !isNamed && before && textIn(before) && !isNumeric(before))
    return cellOfHeading(grid, label);

  const isPrinted = (column: number) => grid.readElsewhere?.includes(cellName({ row, column }));
  const isEarlier = hasColon
    ? EARLIER_VALUE.test(textIn(beside))
    : textIn(beside) && (isNamed || (isPrinted(free) && !isPrinted(label.column)));
  if (beside && isEarlier && !beside.isFormula) return beside.ref;
  const found = readBehind(grid, line) ?? drawnBehind(grid, label, line, marks, used);
  // What an earlier paper says in the line of a list is no label of the figures beside it.
  const isFigure = (cell: GridCell) => cell.row === row && isNumeric(cell) && !cell.isFormula;
  const isListed = !hasColon && found && guessFieldFromCell(grid, found).column && grid.cells.some(isFigure);
  return isListed ? undefined : (found ?? cellOfHeading(grid, label));
}

/**
 * Whether a sentence stands alone, so that a value would take the form's own words away. In a column of a table, or behind
 * or below its label, it is what an earlier paper says.
 */
export function isSentenceOfForm(grid: SheetGrid, cell: GridCell): boolean {
  const { row, column, columnSpan, text } = cell;
  if (!isSentence(text) || !/\.\s*$/.test(text)) return false;
  const isBeside = grid.cells.some((other) => other.row === row && other.column < column && textIn(other));
  const isBelow = textIn(cellCovering(grid, { row: row - 1, column })).endsWith(':');
  // An empty row ends a table, and words below it may have its whole width.
  const isNext = grid.cells.some((other) => other.row === row - 1 && textIn(other));
  const run = isNext ? columnHeading(grid, cell, false)?.run : undefined;
  const isListed = run !== undefined && columnSpan <= run.to - run.from;
  return !isBeside && !isBelow && !isListed;
}

/** The cell that a press on the one of that name means; `used` is the number of columns that the sheet has. */
export function meantCell(grid: SheetGrid, name: string, marks: PlaceMarks, used: number): string {
  const label = marks.has(name) ? undefined : cellShownAt(grid, parseCell(name)!);
  // What a formula reads is the place, also where the label runs on over it.
  if (!label || readBehind(grid, lineBehind(grid, label, false, marks)) === name) return name;
  const behind = label.ref === name ? undefined : cellBehind(grid, label);
  return behind ?? cellOfLabel(grid, label, marks, used) ?? name;
}
