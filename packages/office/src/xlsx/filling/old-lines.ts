import { type CellAddress, type CellRange, cellName, parseCell } from '@qor/core/cells';
import { headingOf, STEP, SURE_TOTAL } from '@qor/core/report-suggestions';
import { isAreaTitle, isSectionTitle } from '@qor/core/section-titles';
import type { FillItem } from '@qor/core/template-values';
import { readTypedMoment } from '@qor/core/typed-moments';
import type { Corner } from '../../formula/references';
import { storedValue } from '../calculation/stored-value';
import { readableFormula } from '../cell-formulas';
import { formulasAbout } from '../editing/formula-texts';
import { countsOn, followsLineAbove, referencesOf } from '../editing/own-row';
import type { Sheet } from '../sheet';
import {
  emptyRowsBelow,
  filledCells,
  type GrowingList,
  headingRow,
  isConstant,
  isDotted,
  isOfLine,
  isRuled,
  isSameFormula,
  type ListLines,
  linesOf,
  NUMBER,
} from './list-lines';

/*
 * The report of an earlier month often serves as the form. Below the list row it still has the other lines of that month,
 * and behind them a total, remarks and signatures. Only what is surely an old line goes: a line too many is seen, but a word
 * that is gone can't be found again.
 */

export interface OldList extends ListLines {
  /** The columns in which the lines are counted from 1. */
  numbers: readonly number[];
  /** Those in which only a filled line says something: the ones for free text, where there are any. */
  texts: readonly number[];
  /** The names of the cells of all fields. */
  taken: ReadonlySet<string>;
  /** The last row before the next list. */
  end: number;
}

const textOf = (sheet: Sheet, address: CellAddress) => String(storedValue(sheet, address) ?? '');

/** The number of a line; `last` is that of the line above, from which a formula may count on. */
function numberIn(sheet: Sheet, address: CellAddress, last = 0): number {
  if (countsOn(readableFormula(sheet, address) ?? '', address)) return last + 1;
  return Number(NUMBER.exec(textOf(sheet, address))?.[1]);
}

/** `items` are those of its sheet. */
export function oldListOf(sheet: Sheet, list: GrowingList, items: readonly FillItem[]): OldList {
  const lines = linesOf(sheet, list);
  const { row, columns } = list;
  const numbers = lines.runs
    .map(({ start }) => start)
    .filter((column) => numberIn(sheet, { row, column }) === 1);
  const free = items.flatMap(({ field }) => {
    const address = field.type === 'multiline' ? parseCell(field.cell) : null;
    return address?.row === row ? [address.column] : [];
  });
  const texts = (free.length > 0 ? free : [...columns]).filter((column) => !numbers.includes(column));
  const lists = items.flatMap(({ field }) => (field.isRepeated ? (parseCell(field.cell)?.row ?? []) : []));
  const end = Math.min(
    sheet.lastCell().row,
    ...lists.filter((other) => other > row).map((other) => other - 1),
  );
  return { ...lines, numbers, texts, taken: new Set(items.map(({ field }) => field.cell)), end };
}

/** Whether a cell goes on from the line above, like a running total. Only the lines below the first say how. */
const goesOn = (sheet: Sheet, cell: CellAddress) =>
  followsLineAbove(readableFormula(sheet, cell) ?? '', cell);

const isSaid = (sheet: Sheet, cell: CellAddress) => isConstant(sheet, cell) && !isDotted(sheet, cell);

/** Whether a row says something in the columns of the list, and nothing that its first line could not. */
function isFilledLine(sheet: Sheet, lines: OldList, row: number): boolean {
  const cells = filledCells(sheet, lines, row);
  const isLike = (cell: CellAddress) => {
    const source = { ...cell, row: lines.row };
    const [{ from, to }, first] = [sheet.range(cell), sheet.range(source)];
    // What is merged down the sheet stands beside several lines.
    const isBeside = from.column === to.column && !lines.columns.has(cell.column);
    const isAsWide =
      isBeside || (from.row === to.row && from.column === first.from.column && to.column === first.to.column);
    const isOfLines =
      isConstant(sheet, cell) ||
      isSameFormula(sheet, source, cell) ||
      lines.numbers.includes(cell.column) ||
      goesOn(sheet, cell);
    return isAsWide && isOfLines && (row === lines.row || !lines.taken.has(cellName(cell)));
  };
  return (
    cells.every(isLike) && cells.some((cell) => lines.texts.includes(cell.column) && isSaid(sheet, cell))
  );
}

const isDay = (sheet: Sheet, cell: CellAddress) =>
  sheet.workbook.styles.isDate(sheet.styleIndex(cell))
    ? typeof storedValue(sheet, cell) === 'number'
    : readTypedMoment(textOf(sheet, cell)).date !== null;

/** Whether a row has a day where the first line has one. */
const isDated = (sheet: Sheet, lines: OldList, row: number) =>
  filledCells(sheet, lines, row).some(
    (cell) => isDay(sheet, cell) && isDay(sheet, { ...cell, row: lines.row }),
  );

function isStep(sheet: Sheet, lines: OldList, row: number): boolean {
  const [first] = filledCells(sheet, lines, row);
  return first !== undefined && STEP.test(textOf(sheet, first).normalize('NFC'));
}

/**
 * Whether a row begins something else than work: a total, "4 | Khó khăn", "PHÒNG KẾ TOÁN", or "5 | Công tác tổ chức" above
 * "- Kết nạp 2 đoàn viên".
 */
function endsLines(sheet: Sheet, lines: OldList, row: number): boolean {
  const textIn = (cell: CellAddress) => textOf(sheet, cell).normalize('NFC').trim();
  const cells = filledCells(sheet, lines, row);
  const index = cells.findIndex((cell) => /\p{L}{2}/u.test(textIn(cell)));
  const first = cells[index];
  if (!first) return false;
  const title = textIn(first);
  // "Nhân viên | | Quản lý" has no result.
  const isResult = (cell: CellAddress) => isSaid(sheet, cell) && !isSectionTitle(textIn(cell), true);
  const isAlone = !cells.slice(index + 1).some(isResult);
  const isCapital = (text: string) => text === text.toUpperCase();
  const standsOut = isCapital(title) && !isCapital(textIn({ ...first, row: lines.row }));
  const isArea = isAreaTitle(title) && (/^\d/.test(title) || isStep(sheet, lines, row + 1));
  const isTotal = cells.some((cell) => SURE_TOTAL.test(textIn(cell)));
  return isTotal || isSectionTitle(title, isAlone) || (isAlone && (standsOut || isArea));
}

const isQuestion = (sheet: Sheet, { texts }: OldList, row: number) =>
  texts.some((column) => textOf(sheet, { row, column }).trim().endsWith('?'));

const isFramed = (sheet: Sheet, { columns }: OldList, row: number) =>
  [...columns].every((column) => isRuled(sheet, { row, column }));

/** Whether a row is in the frame of the list, or has a day where the first line has one. */
const isLikeFirst = (sheet: Sheet, lines: OldList, row: number) =>
  isDated(sheet, lines, row) || (isFramed(sheet, lines, lines.row) && isFramed(sheet, lines, row));

/**
 * The last line of an earlier filling; the list row itself where there are no others. The lines are those that count on from
 * the first, whatever they leave empty, with the steps and the empty rows between them. Without a number, or behind an empty
 * row, they are sure only in the frame of the list, or with a day where the first line has one.
 */
export function lastOldLine(sheet: Sheet, lines: OldList): number {
  const { row, end } = lines;
  const [column] = lines.numbers;
  if (!isFilledLine(sheet, lines, row)) return row;
  let last = row;
  let count = 1;
  let hasToBeLike = column === undefined;
  for (let next = row + 1; next <= end; next += 1) {
    const cells = filledCells(sheet, lines, next);
    if (cells.length === 0) {
      hasToBeLike = true;
      continue;
    }
    const isLike = isLikeFirst(sheet, lines, next);
    const areQuestions = [row, next].every((line) => isQuestion(sheet, lines, line));
    const isOther = !isFilledLine(sheet, lines, next) || (endsLines(sheet, lines, next) && !areQuestions);
    if (isOther || (hasToBeLike && !isLike)) break;
    const number = column ? numberIn(sheet, { row: next, column }, count) : count + 1;
    // Who takes a line out may not have numbered the others anew.
    if (number === count + 1 || (number > count && isLike)) {
      last = next;
      count = number;
    } else if (isStep(sheet, lines, next)) {
      if (isLike) last = next;
    } else if (cells[0]!.column === column) break;
  }
  return last;
}

/**
 * Whether the lines are questions or duties that a superior has listed: these have a column for what came of them, but nobody
 * has written anything there, or a day.
 */
export function areDuties(sheet: Sheet, lines: OldList, last: number): boolean {
  const above = headingRow(sheet, lines);
  const sourceOf = (column: number) => headingOf(sheet.displayText(sheet.anchor({ row: above, column })));
  const columnsOf = (...sources: (string | null)[]) =>
    [...lines.columns].filter((column) => sources.includes(sourceOf(column)));
  const results = columnsOf('task.status', 'task.progress');
  const answers = [...results, ...columnsOf('task.notes')];
  const isOpen = (row: number) =>
    !isDated(sheet, lines, row) && !answers.some((column) => isSaid(sheet, { row, column }));
  const rows = rowsBelow(lines.row - 1, last);
  const areOpen = results.length > 0 && rows.every(isOpen);
  return rows.length > 1 && (areOpen || rows.every((row) => isQuestion(sheet, lines, row)));
}

/** Whether the lines of a list count from 1 again in a row. */
export const beginsAnew = (sheet: Sheet, { numbers }: OldList, row: number) =>
  numbers.some((column) => numberIn(sheet, { row, column }) === 1);

/** "9–11, 14" */
export function rowsText(rows: readonly number[]): string {
  const starts = rows.filter((row) => !rows.includes(row - 1));
  const ends = rows.filter((row) => !rows.includes(row + 1));
  return starts.map((row, index) => (row === ends[index] ? String(row) : `${row}–${ends[index]}`)).join(', ');
}

/** The rows of the old lines. */
export const oldRows = (sheet: Sheet, lines: OldList, last: number) =>
  isFilledLine(sheet, lines, lines.row) ? rowsBelow(lines.row - 1, last) : [];

/**
 * The rows that stay but may be old lines too: what is marked like one, and what stands next to them or in their frame and isn't
 * known as something else. Only somebody who reads them can tell them from remarks and the plan for the next month.
 */
export function rowsLeft(sheet: Sheet, lines: OldList, last: number): number[] {
  if (!isFilledLine(sheet, lines, lines.row)) return [];
  const column = lines.numbers[0] ?? lines.runs[0]!.start;
  let gap = last + 1;
  while (filledCells(sheet, lines, gap).length > 0) gap += 1;
  return rowsBelow(last, lines.end).filter((row) => {
    if (!isFilledLine(sheet, lines, row)) return false;
    const isMarked = numberIn(sheet, { row, column }) > 0 || isStep(sheet, lines, row);
    const isNear = row < gap || isLikeFirst(sheet, lines, row);
    return isMarked || (isNear && !endsLines(sheet, lines, row));
  });
}

const rowsBelow = (row: number, last: number) =>
  Array.from({ length: last - row }, (_, index) => row + index + 1);

/**
 * Whether an earlier paper serves as the form: below the `drawn` lines of a list that are used, a row says whom or what it is
 * about as the lines do. Without a number it may as well be "Thuế suất", with a gap before its rate. Only the user can say
 * whether that row is meant. `items` are those of its sheet.
 */
export function hasOldLines(
  sheet: Sheet,
  list: GrowingList,
  items: readonly FillItem[],
  drawn: number,
): boolean {
  const lines = oldListOf(sheet, list, items);
  const { numbers } = lines;
  const columns = [...list.columns].filter((column) => !numbers.includes(column)).sort((a, b) => a - b);
  const isTotal = (cell: CellAddress) => SURE_TOTAL.test(textOf(sheet, cell).normalize('NFC'));
  for (let row = list.row + drawn + 1; row <= lines.end; row += 1) {
    if (!isFilledLine(sheet, lines, row) || filledCells(sheet, lines, row).some(isTotal)) return false;
    const said = columns.filter((column) => isSaid(sheet, { row, column }));
    const isInFrame = said.every(
      (column) => isRuled(sheet, { row, column }) || !isRuled(sheet, { row: list.row, column }),
    );
    const isNumbered = numbers.some((column) => numberIn(sheet, { row, column }, 1) > 0);
    const isTitle = said.length < Math.min(2, columns.length);
    const isGap = (column: number) =>
      column < said.at(-1)! && !said.includes(column) && sheet.hasContent({ row: list.row, column });
    const isWhole = numbers.length === 0 && !isTitle && !columns.some(isGap);
    if (isInFrame && said[0] === columns[0] && (isNumbered || isWhole)) return true;
    if (isTitle) return false;
  }
  return false;
}

/**
 * What the columns without a field say of the first filled line alone, and not of the other `rows`, would be said of every
 * new one. Where it is the only one, its figures are its own: they would be in the total once for each new line. Answers whether
 * words of such a line stay, which may be the unit of all lines or the name of somebody.
 */
export function forgetFirstLine(sheet: Sheet, lines: OldList, rows: readonly number[]): boolean {
  const { row, numbers, texts } = lines;
  const others = rows.filter((other) => texts.some((column) => sheet.hasContent({ row: other, column })));
  const isAlone = others.length === 0 && isFilledLine(sheet, lines, row);
  let keepsWords = false;
  for (const cell of filledCells(sheet, lines)) {
    if (!isConstant(sheet, cell) || lines.taken.has(cellName(cell)) || numbers.includes(cell.column))
      continue;
    const value = textOf(sheet, cell);
    const isFigure = isAlone && typeof storedValue(sheet, cell) === 'number';
    if (isFigure || others.some((other) => textOf(sheet, sheet.anchor({ ...cell, row: other })) !== value))
      sheet.setRuns(cell, []);
    else keepsWords ||= isAlone;
  }
  return keepsWords;
}

/**
 * Empties the old lines where their rows have to stay: the form has drawn more of them than were filled, something else
 * or a merged cell stands beside them, they have a running total, or a formula elsewhere looks at one of them.
 */
export function emptyOldLines(sheet: Sheet, lines: OldList, last: number): boolean {
  const next = last + 1;
  const isDrawn = [...lines.columns].some((column) => isRuled(sheet, { row: next, column }));
  const isSpare = isDrawn && emptyRowsBelow(sheet, { ...lines, row: last, count: 1 }, lines.taken) > 0;
  const { numbers } = lines;
  const rows = rowsBelow(lines.row, last);
  const hasToStay = (row: number) =>
    sheet.cellsIn(row).some((cell) => {
      if (!isOfLine(lines, cell.column)) return sheet.hasContent(cell);
      return !numbers.includes(cell.column) && goesOn(sheet, cell);
    });
  const isBeside = ({ from, to }: CellRange) =>
    from.row >= lines.row && from.row <= last && to.row > from.row && isOfLine(lines, from.column);
  const isGoing = ({ row, column }: Pick<Corner, 'row' | 'column'>) =>
    Number(row) > lines.row && Number(row) <= last && isOfLine(lines, column ?? 0);
  const isNamed = [...formulasAbout(sheet)].some(
    ({ sheet: other, address, formula, isHere }) =>
      !(other === sheet && isGoing(address)) &&
      referencesOf(formula)?.some(
        ({ sheet: name, from, to }) => isHere(name) && isGoing(from) && isGoing(to ?? from),
      ),
  );
  if (!isSpare && !isNamed && !rows.some(hasToStay) && !sheet.merges.some(isBeside)) return false;
  for (const cell of rows.flatMap((row) => filledCells(sheet, lines, row))) {
    const stays = isSpare && numbers.includes(cell.column) && sheet.hasContent({ ...cell, row: next });
    if (isConstant(sheet, cell) && !stays) sheet.setRuns(cell, []);
  }
  return true;
}
