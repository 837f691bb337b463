import { type CellAddress, cellName } from '@qor/core/cells';
import { storedValue } from '../calculation/stored-value';
import { readableFormula } from '../cell-formulas';
import { countsOn } from '../editing/own-row';
import type { Sheet } from '../sheet';
import {
  emptyRowsBelow,
  filledCells,
  isConstant,
  isDotted,
  isOfLine,
  isRuled,
  isSameFormula,
  type ListLines,
  NUMBER,
} from './list-lines';

/*
 * The report of an earlier month often serves as the form. Below the list row it still has the other lines of that month,
 * and behind them a total, remarks and signatures.
 */

export interface OldList extends ListLines {
  /** The columns in which only a filled line says something: those of free text, where there are any. */
  texts: ReadonlySet<number>;
  /** The names of the cells of all fields. */
  taken: ReadonlySet<string>;
}

/** "Tổng hợp số liệu" is a piece of work. */
const TOTAL = /^(?:tổng (?:cộng|số)(?!\p{L})|(?:tổng|cộng)\s*(?::|$))/iu;

const textOf = (sheet: Sheet, address: CellAddress) => String(storedValue(sheet, address) ?? '');

const isNumber = (sheet: Sheet, address: CellAddress) =>
  countsOn(readableFormula(sheet, address) ?? '', address) || NUMBER.test(textOf(sheet, address));

/** The columns in which the first line has its number. */
const numberColumns = (sheet: Sheet, { row, runs }: ListLines) =>
  runs.map(({ start }) => start).filter((column) => isNumber(sheet, { row, column }));

/** Whether a row has a number, or at least the frame of the lines, and says something in the columns of the list. */
function isOldLine(sheet: Sheet, lines: OldList, row: number): boolean {
  const cells = filledCells(sheet, lines, row);
  const numbers = numberColumns(sheet, lines);
  const isLike = (cell: CellAddress) => {
    const source = { ...cell, row: lines.row };
    const [{ from, to }, first] = [sheet.range(cell), sheet.range(source)];
    const isAsWide =
      from.row === to.row && from.column === first.from.column && to.column === first.to.column;
    const isOfLines =
      isConstant(sheet, cell) || isSameFormula(sheet, source, cell) || numbers.includes(cell.column);
    return isAsWide && isOfLines && (row === lines.row || !lines.taken.has(cellName(cell)));
  };
  const isSaid = (cell: CellAddress) =>
    lines.texts.has(cell.column) &&
    !numbers.includes(cell.column) &&
    isConstant(sheet, cell) &&
    !isDotted(sheet, cell);
  if (!cells.every(isLike) || !cells.some(isSaid)) return false;
  if (numbers.some((column) => sheet.hasContent({ row, column }))) {
    return numbers.every((column) => isNumber(sheet, { row, column }));
  }
  const isFramed = [...lines.columns].every((column) => isRuled(sheet, { row, column }));
  return isFramed && !TOTAL.test(textOf(sheet, cells[0]!).normalize('NFC'));
}

/** The last line of an earlier filling; the list row itself where there are no others. */
export function lastOldLine(sheet: Sheet, lines: OldList): number {
  let { row } = lines;
  if (isOldLine(sheet, lines, row)) while (isOldLine(sheet, lines, row + 1)) row += 1;
  return row;
}

/** What the columns without a field say of the first filled line alone would be said of every new one. */
export function forgetFirstLine(sheet: Sheet, lines: OldList, last: number): void {
  const numbers = numberColumns(sheet, lines);
  const filled = Array.from({ length: last - lines.row }, (_, index) => lines.row + index + 1).filter((row) =>
    [...lines.texts].some((column) => !numbers.includes(column) && sheet.hasContent({ row, column })),
  );
  for (const cell of filledCells(sheet, lines)) {
    if (!isConstant(sheet, cell) || lines.taken.has(cellName(cell)) || numbers.includes(cell.column))
      continue;
    const value = textOf(sheet, cell);
    if (filled.some((row) => textOf(sheet, { ...cell, row }) !== value)) sheet.setRuns(cell, []);
  }
}

/**
 * Empties the old lines where their rows have to stay: the form has drawn more of them than were filled, or something else
 * stands beside them.
 */
export function emptyOldLines(sheet: Sheet, lines: OldList, last: number): boolean {
  const next = last + 1;
  const isDrawn = [...lines.columns].some((column) => isRuled(sheet, { row: next, column }));
  const isSpare = isDrawn && emptyRowsBelow(sheet, { ...lines, row: last, count: 1 }, lines.taken) > 0;
  const numbers = numberColumns(sheet, lines);
  const rows = Array.from({ length: last - lines.row }, (_, index) => lines.row + index + 1);
  const isBeside = (row: number) =>
    [...(sheet.rows.get(row)?.cells.keys() ?? [])].some(
      (column) => !isOfLine(lines, column) && sheet.hasContent({ row, column }),
    );
  if (!isSpare && !rows.some(isBeside)) return false;
  for (const cell of rows.flatMap((row) => filledCells(sheet, lines, row))) {
    const stays = isSpare && numbers.includes(cell.column) && sheet.hasContent({ ...cell, row: next });
    if (isConstant(sheet, cell) && !stays) sheet.setRuns(cell, []);
  }
  return true;
}
