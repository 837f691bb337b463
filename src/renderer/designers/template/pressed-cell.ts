import {
  type CellAddress,
  cellName,
  lastCellOf,
  parseCell,
  parseRange,
  rangeContains,
} from '@qor/core/cells';
import type { GridCell, SheetGrid } from '@qor/office/xlsx/sheet-grid';
import { isNumeric, textAlignOf, textWidth, wrapsText } from '../sheet/cell-css';
import { cellCovering, isBlank, isMerged, type PlaceMarks, styleOf } from '../sheet/grid';
import { mergedCellRef } from '../sheet/selection';
import { columnHeading } from './column-headings';
import { guessFieldFromCell } from './proposals';

/* Which cell a press means: mostly the pressed one, but beside a label the one for its value. */

/** Behind a label that ends in a colon the grid may show its dots: they are a blank of the label's own cell. */
const ENDS_IN_DOTS = /[.…_]{2,}\s*$/;
const MAX_LABEL_LENGTH = 40;
/** Neither the unit of an amount, "đồng" or "VNĐ", nor a box or the next label. */
export const EARLIER_VALUE = /^[\p{Lu}\d](?=.*[\p{Ll}\d\s])(?:[^:]|:\d)*$/u;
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
  for (let rest = textWidth(textIn(label), style.font); rest > 0; free += 1)
    rest -= grid.columns[free - 1] ?? rest;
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

  const { row } = label;
  const cellOn = (column: number) => cellCovering(grid, { row, column });
  const nameOf = (column: number) => mergedCellRef(grid, cellName({ row, column }));
  // The colons may have a column of their own.
  const behind = cellOn(lastCellOf(label).column + 1);
  const colon = textIn(behind) === ':' ? behind : undefined;
  const hasColon = placement === 'after' || colon !== undefined;
  const next = lastCellOf(colon ?? label).column + 1;
  const free = Math.max(next, columnBehind(grid, label));
  let value = next;
  while (value < free && !textIn(cellOn(value))) value += 1;
  const beside = cellOn(value);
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
    : textIn(beside) && (isNamed || (isPrinted(value) && !isPrinted(label.column)));
  if (beside && isEarlier && !beside.isFormula) return beside.ref;

  // Words further on are those of somebody else who signs, also with a field.
  const isFree = (column: number) =>
    (marks.has(nameOf(column)) && (column === next || !/\p{L}/u.test(textIn(cellOn(column))))) ||
    (!cellOn(column)?.isFormula && isBlank(cellOn(column)?.text));
  let end = next;
  while (end <= grid.columns.length && isFree(end)) end += 1;
  const places = Array.from({ length: end - next }, (_, index) => next + index);

  const references = grid.cells.flatMap(({ formula }) => formula?.match(REFERENCES) ?? []);
  const ranges = [...references, ...(grid.readElsewhere ?? [])]
    .flatMap((reference) => parseRange(reference) ?? [])
    .filter(({ from, to }) => from.row <= row && to.row >= row);
  const isRead = (column: number) =>
    ranges.some((range) => {
      const isCell = cellName(range.from) === cellName(range.to);
      return (isCell || column === next) && rangeContains(range, { row, column });
    });
  const read = places.find(isRead);
  if (read) return nameOf(read);
  const [figure, behindFigure] = [cellOn(end), cellOn(end + 1)];
  const isCounted = ranges.some(({ from, to }) => cellName(from) === cellName(to) && from.column === end);
  // In a line of a table other numbers follow.
  const isSole = !behindFigure || !isNumeric(behindFigure);
  if (figure && isNumeric(figure) && !figure.isFormula && isCounted && isSole) return figure.ref;

  const isDrawn = (column: number) => {
    const { border, fill } = styleOf(grid, cellOn(column));
    return Boolean(isMerged(cellOn(column)) || border?.bottom || fill || textIn(cellOn(column)));
  };
  const drawn = places.find((column) => column >= free && isDrawn(column));
  // Next to long labels the values of the short ones stand further on too, below each other.
  const isAligned = [row - 1, row + 1].some((other) => {
    const texts = [label.column, end].map((column) => textIn(cellCovering(grid, { row: other, column })));
    return texts[0]!.endsWith(':') && EARLIER_VALUE.test(texts[1]!);
  });
  if (!drawn && hasColon && isAligned && figure && !figure.isFormula && EARLIER_VALUE.test(textIn(figure)))
    return figure.ref;
  const isOfTable = !hasColon && columnHeading(grid, label, false) !== undefined;
  if (drawn && !isOfTable) return nameOf(drawn);
  // Behind the place of one label stands the next: "Khách hàng ▁▁▁ Số phiếu".
  const isNext = label.column > 1 && (marks.has(nameOf(label.column - 1)) || isDrawn(label.column - 1));
  // A sentence goes on behind its colon, and a formula has the value of "Bằng chữ:".
  const isShort =
    (hasColon || (isNext && !isOfTable)) && label.text.length <= MAX_LABEL_LENGTH && !cellOn(end)?.isFormula;
  if (isShort && free <= used && places.includes(free)) return nameOf(free);
  return cellOfHeading(grid, label);
}

/** The cell that a press on the one of that name means; `used` is the number of columns that the sheet has. */
export function meantCell(grid: SheetGrid, name: string, marks: PlaceMarks, used: number): string {
  const label = marks.has(name) ? undefined : cellShownAt(grid, parseCell(name)!);
  if (!label) return name;
  const behind = label.ref === name ? undefined : cellBehind(grid, label);
  return behind ?? cellOfLabel(grid, label, marks, used) ?? name;
}
