import { type CellAddress, cellName, MAX_COLUMN, rangeContains } from '@qor/core/cells';
import { isCounterHeading } from '@qor/core/report-suggestions';
import { FormulaError } from '../../formula/formula-error';
import { moveFormula } from '../../formula/rewrite';
import type { SingleValue } from '../../formula/values';
import { first, isYes } from '../../xml';
import { storedValue } from '../calculation/stored-value';
import { readableFormula } from '../cell-formulas';
import { ChangedFormats } from '../changed-formats';
import { formulasAbout } from '../editing/formula-texts';
import {
  countsOn,
  followsLineAbove,
  isOfWholeList,
  looksAtRow,
  moveOwnRow,
  ownRowOnly,
  referencesOf,
} from '../editing/own-row';
import { isCovered } from '../editing/places';
import { withRanges } from '../editing/shift-sheet';
import type { Sheet } from '../sheet';

/** The repeated fields of one row and how many lines follow it. */
export interface GrowingList {
  sheet: string;
  /** Of the first line. */
  row: number;
  /** Of the further lines. */
  count: number;
  columns: ReadonlySet<number>;
}

/** Columns without a gap. Two lists side by side, whose lines share their rows, are two runs. */
interface ColumnRun {
  from: number;
  to: number;
  /** Only there a number counts the lines: the column headed "STT", else the first that the form or a field fills. */
  start: number;
}

export interface ListLines extends GrowingList {
  runs: readonly ColumnRun[];
}

export const isOfLine = ({ runs }: Pick<ListLines, 'runs'>, column: number) =>
  runs.some(({ from, to }) => column >= from && column <= to);

/** Whether a cell is framed; a line on one side alone may be that of its neighbour. */
export function isRuled(sheet: Sheet, cell: CellAddress): boolean {
  const { border } = sheet.workbook.styles.describe(sheet.styleIndex(cell));
  return Boolean(border && (border.top || border.bottom || (border.left && border.right)));
}

/** What official forms write below the headings, to name the columns: "(1)", 2, "B". */
const COLUMN_NUMBER = /^\(?(?:\d{1,2}|\p{L})\)?$/u;

/** The nearest row above a list in which each of its fields has a heading: not one title over all of them. */
export function headingRow(sheet: Sheet, { row, columns }: GrowingList): number {
  for (let above = row - 1; above > 0; above -= 1) {
    const headings = [...columns].map((column) => sheet.anchor({ row: above, column }));
    const isTitle = columns.size > 1 && new Set(headings.map(({ column }) => column)).size === 1;
    if (!isTitle && headings.every((heading) => sheet.hasContent(heading))) return above;
  }
  return 0;
}

/**
 * Says which columns the lines of a list have: those of its table, else from its fields outwards each that is framed, has
 * a heading or holds something. What stands behind an empty column, or beside the frame, is none of the list unless it
 * calculates for the line.
 */
export function linesOf(sheet: Sheet, list: GrowingList): ListLines {
  const { row, columns } = list;
  const tables = sheet.tables().map(({ range }) => range);
  const isFramed = [...columns].some((column) => isRuled(sheet, { row, column }));
  const headings = headingRow(sheet, list);
  const hasHeading = (column: number) => {
    const { from, to } = sheet.range({ row: headings, column });
    const isOfField = [...columns].some((other) => other >= from.column && other <= to.column);
    return !isOfField && sheet.hasContent(from) && (!isFramed || isRuled(sheet, from));
  };
  const belongs = (column: number) => {
    const cell = { row, column };
    if (isRuled(sheet, cell) || hasHeading(column)) return true;
    const anchor = sheet.anchor(cell);
    return sheet.hasContent(anchor) && (!isFramed || looksAtRow(readableFormula(sheet, anchor) ?? '', row));
  };
  const isFilled = (column: number) => columns.has(column) || sheet.hasContent({ row, column });
  const headingOf = (column: number, row = headings) =>
    sheet.displayText(sheet.anchor({ row, column })).replace(/[\s.]+/g, '');
  const isCounter = (column: number) =>
    isCounterHeading(headingOf(column, COLUMN_NUMBER.test(headingOf(column)) ? headings - 1 : headings));

  const runs: ColumnRun[] = [];
  const isOwn = (column: number | null) => isOfLine({ runs }, column ?? 0);
  const addRun = (column: number) => {
    const table = tables.find((range) => rangeContains(range, { row, column }));
    const { from, to } = table ?? sheet.range({ row, column });
    const run = { from: from.column, to: to.column, start: from.column };
    while (!table && run.from > 1 && belongs(run.from - 1)) run.from -= 1;
    while (!table && run.to < MAX_COLUMN && belongs(run.to + 1)) run.to += 1;
    const filled = Array.from({ length: run.to - run.from + 1 }, (_, index) => run.from + index).filter(
      isFilled,
    );
    run.start = filled.find((own) => isCounter(own)) ?? filled[0]!;
    runs.push(run);
  };
  for (const column of [...columns].sort((a, b) => a - b)) if (!isOwn(column)) addRun(column);

  // A second copy beside the first, like an amount behind an empty column, has a formula for each line.
  const cells = sheet.columnsIn(row);
  const isDrawnBelow = (column: number) => isSameFormula(sheet, { row, column }, { row: row + 1, column });
  const hasDrawnLines = cells.some((column) => isOwn(column) && isDrawnBelow(column));
  for (const column of cells) {
    const references = referencesOf(readableFormula(sheet, { row, column }) ?? '') ?? [];
    const looksAtLine = references.some(
      ({ sheet: name, from, to }) => name === null && to === null && from.row === row && isOwn(from.column),
    );
    if (!isOwn(column) && looksAtLine && (isDrawnBelow(column) || !hasDrawnLines)) addRun(column);
  }
  return { ...list, runs };
}

/** The number of a line, as in 1, "01", "1.", "1/" and "1)". */
export const NUMBER = /^(\d{1,9})([./)]?)$/;

/** The cells of a line that hold something. */
export function filledCells(sheet: Sheet, lines: ListLines, row = lines.row): CellAddress[] {
  return sheet
    .cellsIn(row)
    .filter((cell) => isOfLine(lines, cell.column) && sheet.hasContent(cell) && !isCovered(sheet, cell));
}

export const isConstant = (sheet: Sheet, address: CellAddress) =>
  sheet.hasContent(address) && !sheet.hasFormula(address);

/** Whether a cell stands for "and so on", or is left to write in by hand. */
export const isDotted = (sheet: Sheet, address: CellAddress) =>
  isConstant(sheet, address) && /^[.…\s]+$/.test(String(storedValue(sheet, address)));

/** What a line has in place of the number with which the first one begins; null when it begins with something else. */
function runningNumber(sheet: Sheet, { row, runs }: ListLines, address: CellAddress): SingleValue {
  const run = runs.findIndex(({ start }) => start === address.column);
  const value = run < 0 ? null : storedValue(sheet, { ...address, row });
  const [, digits, sign] = NUMBER.exec(String(value)) ?? [];
  // Behind a gap, too, lists are numbered from 1; anything else there may be a rate.
  if (digits === undefined || (run > 0 && Number(digits) !== 1)) return null;
  const number = Number(digits) + address.row - row;
  return typeof value === 'string' ? String(number).padStart(digits.length, '0') + sign : number;
}

const withoutFixing = (formula: string) => formula.replaceAll('$', '');

/** Whether a cell has the formula of the list row as `move` takes it down to its line, whatever "$" either of them has. */
function hasMovedFormula(
  sheet: Sheet,
  source: CellAddress,
  address: CellAddress,
  move: (formula: string, rows: number) => string,
): boolean {
  try {
    const [formula, own] = [sheet.formula(source), sheet.formula(address)];
    if (formula === null || own === null) return false;
    return withoutFixing(own) === withoutFixing(move(formula, address.row - source.row));
  } catch (error) {
    if (error instanceof FormulaError) return false;
    throw error;
  }
}

/** Whether a formula was typed for each line anew, and goes on looking at the same cell elsewhere: =B5*B1, then =B6*B1. */
function isTypedLike(sheet: Sheet, source: CellAddress, address: CellAddress): boolean {
  return hasMovedFormula(sheet, source, address, (formula, rows) => moveOwnRow(formula, source.row, rows));
}

/** Whether a cell calculates what the cell of the list row does. */
export function isSameFormula(sheet: Sheet, source: CellAddress, address: CellAddress): boolean {
  const isCopied = hasMovedFormula(sheet, source, address, (formula, rows) => moveFormula(formula, rows, 0));
  return isCopied || isTypedLike(sheet, source, address);
}

/** Whether a cell below a list row is empty but for dots, or calculates what the list row does. */
function isOpen(sheet: Sheet, row: number, address: CellAddress): boolean {
  const isEmpty = !sheet.hasContent(address) || isDotted(sheet, address);
  return isEmpty || isSameFormula(sheet, { ...address, row }, address);
}

/** Whether a form has printed something else in each line, such as the names of rooms, or prices. */
function differs(sheet: Sheet, source: CellAddress, address: CellAddress): boolean {
  const [value, own] = [storedValue(sheet, source), storedValue(sheet, address)];
  const isNumber = (printed: SingleValue) => typeof printed === 'number' || NUMBER.test(String(printed));
  return isConstant(sheet, address) && isNumber(value) === isNumber(own) && value !== own;
}

/**
 * Whether a form has printed in a cell what the line gets there anyway: its number, the unit of every line, a formula that
 * goes on from the line above, or something of its own.
 */
function isPrinted(sheet: Sheet, lines: ListLines, address: CellAddress, isCopied: boolean): boolean {
  const { row, column } = address;
  const isField = lines.columns.has(column);
  const isNumber = lines.runs.some(({ start }) => start === column);
  const formula = readableFormula(sheet, address);
  if (formula !== null) {
    return (isNumber && countsOn(formula, address)) || (!isField && followsLineAbove(formula, address));
  }
  const source = { ...address, row: lines.row };
  const printed = storedValue(sheet, address);
  const numberIn = (value: SingleValue) => Number(NUMBER.exec(String(value))?.[1]);
  const isNext = (cell: CellAddress) =>
    numberIn(storedValue(sheet, cell)) === numberIn(runningNumber(sheet, lines, cell));
  // A field stands in place of the first number.
  if (isNumber && (isNext(address) || (isField && numberIn(printed) === row - lines.row + 1))) return true;
  // One blank behind each caption is no list: "Thành viên | …", "Ghi chú | …".
  const isLine =
    isCopied || filledCells(sheet, lines, row).some((cell) => sheet.hasFormula(cell) || isNext(cell));
  const isListed = isLine || (lines.columns.size > 1 && isRuled(sheet, address));
  const isOwn = !isField && isListed && differs(sheet, source, address);
  return isConstant(sheet, source) && (isOwn || printed === storedValue(sheet, source));
}

/**
 * Whether a cell of a drawn line looks like the one of the list row. The first and the last line are often framed by
 * other lines than those between them, every second one may be shaded, and an empty cell may have kept another font.
 */
function looksAlike(sheet: Sheet, source: CellAddress, address: CellAddress): boolean {
  const frameOf = (cell: CellAddress) => {
    const { border, font } = sheet.workbook.styles.describe(sheet.styleIndex(cell));
    return String([...Object.values(border ?? {}).map(Boolean), font.bold]);
  };
  return frameOf(source) === frameOf(address);
}

/** The rows down to which something is calculated from the lines of a list. */
export function totalledRows(sheet: Sheet, lines: ListLines): ReadonlySet<number> {
  const rows = new Set<number>();
  for (const { sheet: other, address, formula, isHere } of formulasAbout(sheet)) {
    const isInLine = other === sheet && address.row >= lines.row && isOfLine(lines, address.column);
    for (const { sheet: name, to } of referencesOf(withRanges(formula, lines.row, isHere, isInLine)) ?? []) {
      const isRunning = isInLine && to?.row === address.row && !to.isRowFixed;
      if (to?.row && isHere(name) && isOfLine(lines, to.column ?? 0) && !isRunning) rows.add(to.row);
    }
  }
  return rows;
}

/**
 * The rows in which formulas of other rows name the cells of a list one by one, to add them up or to print them on another
 * sheet: whoever names an empty row means it for a line.
 */
function namedRows(sheet: Sheet, lines: ListLines): ReadonlySet<number> {
  const rows = new Set<number>();
  for (const { sheet: other, address, formula, isHere } of formulasAbout(sheet)) {
    for (const { sheet: name, from, to } of referencesOf(formula) ?? []) {
      const isOwn = other === sheet && address.row === from.row;
      if (to === null && isHere(name) && isOfLine(lines, from.column ?? 0) && !isOwn) rows.add(from.row ?? 0);
    }
  }
  return rows;
}

/**
 * How many of its further lines a form already has room for. `taken` are the cells of fields, by name; `isCopied` says
 * whether the marks of the list were copied into a row.
 */
export function emptyRowsBelow(
  sheet: Sheet,
  lines: ListLines,
  taken: ReadonlySet<string>,
  isCopied: (row: number) => boolean = () => false,
): number {
  const isFilled = (address: CellAddress) => taken.has(cellName(address)) || sheet.hasContent(address);
  const filledIn = (row: number) => sheet.cellsIn(row).filter(isFilled);
  const isOwn = ({ column }: CellAddress) => isOfLine(lines, column);
  const isOpenOrPrinted = (address: CellAddress) =>
    !taken.has(cellName(address)) &&
    (isOpen(sheet, lines.row, address) || isPrinted(sheet, lines, address, isCopied(address.row)));

  let totalled: ReadonlySet<number> | undefined;
  /** Where nothing is drawn, a row may as well stand below the list: under its total, or beside a date to sign at. */
  const isBelow = (row: number) => {
    const isBesideEmpty = filledIn(row).length > 0 && filledIn(row - 1).every(isOwn);
    totalled ??= totalledRows(sheet, lines);
    return isBesideEmpty || totalled.has(row - 1);
  };
  let named: ReadonlySet<number> | undefined;
  const isNamed = (row: number) => {
    named ??= namedRows(sheet, lines);
    return named.has(row);
  };
  const isFree = (row: number) => {
    const cells = [...lines.columns].map((column) => ({ row, column }));
    const own = filledIn(row).filter(isOwn);
    const isDrawn = own.length > 0 || cells.some((cell) => isRuled(sheet, cell));
    const isFlat = (address: CellAddress) => {
      const { from, to } = sheet.range(address);
      return from.row === to.row;
    };
    const isLike = (address: CellAddress) => {
      const source = { ...address, row: lines.row };
      const isSame = sheet.styleIndex(source) === sheet.styleIndex(address);
      return isSame || (isDrawn && looksAlike(sheet, source, address));
    };
    const hasLook = () => sheet.rows.has(row) && cells.every(isLike) && (isDrawn || !isBelow(row));
    return own.every(isOpenOrPrinted) && cells.every(isFlat) && (hasLook() || isNamed(row));
  };

  // What stands below a table is none of its lines.
  const last = Math.min(lines.row + lines.count, sheet.dataRows(lines.row)?.to ?? Number.POSITIVE_INFINITY);
  let { row } = lines;
  while (row < last && isFree(row + 1)) row += 1;
  return row - lines.row;
}

/**
 * Shows the drawn lines that a list uses, and empties dotted cells and those of its fields, in which a number may be
 * printed. These, and the cells that get a copy from the first line, keep their frame and shade; all else looks as there.
 * A line below the frame of the list gets it.
 */
export function openDrawnLines(sheet: Sheet, lines: ListLines, drawn: number): void {
  const { row, columns } = lines;
  const filled = new Set([...columns, ...filledCells(sheet, lines).map(({ column }) => column)]);
  const isFramed = (line: number) => [...columns].some((column) => isRuled(sheet, { row: line, column }));
  const formats = new ChangedFormats(sheet.workbook);
  for (let line = row + 1; line <= row + drawn; line += 1) {
    const attributes = sheet.rows.get(line)?.node.attributes;
    if (isYes(attributes?.hidden)) delete attributes?.hidden;
    for (const address of filledCells(sheet, lines, line)) {
      if (columns.has(address.column) || isDotted(sheet, address)) sheet.setRuns(address, []);
    }
    if (isFramed(row) && !isFramed(line)) {
      for (const address of sheet.cellsIn(row)) {
        const isOwn = isOfLine(lines, address.column);
        if (isOwn) sheet.setStyle({ ...address, row: line }, sheet.styleIndex(address));
      }
    }
    for (const column of filled) {
      const address = { row: line, column };
      if (!columns.has(column) && sheet.hasContent(address)) continue;
      const [look, frame] = [sheet.styleIndex({ row, column }), sheet.styleIndex(address)];
      if (look === frame) continue;
      const format = formats.change(look, `in ${frame}`, (styles) => styles.withFrameOf(look, frame));
      sheet.setStyle(address, format);
    }
  }
}

/** What puts the content of a list row into a line; null for a formula that has a meaning in the list row alone. */
function lineWriter(
  sheet: Sheet,
  lines: ListLines,
  source: CellAddress,
): ((address: CellAddress) => void) | null {
  const { row } = source;
  const formulaNode = first(sheet.cell(source), 'f');
  if (formulaNode) {
    const { t, ref } = formulaNode.attributes;
    const formula = readableFormula(sheet, source);
    const isOwn = ownRowOnly(formula ?? '', row);
    const isRepeatable = isOwn || isTypedLike(sheet, source, { ...source, row: row + 1 });
    if (!formula || !isRepeatable || (t === 'array' && ref !== cellName(source))) return null;
    return (address) => {
      const rows = address.row - row;
      sheet.setFormula(address, isOwn ? moveFormula(formula, rows, 0) : moveOwnRow(formula, row, rows));
      if (t === 'array') first(sheet.cell(address), 'f')!.attributes = { t, ref: cellName(address) };
    };
  }
  const content = sheet.content(source);
  return (address) => {
    const number = runningNumber(sheet, lines, address);
    if (typeof number === 'number') sheet.setNumber(address, number);
    else if (typeof number === 'string') sheet.setRuns(address, [{ text: number, properties: null }]);
    else sheet.putContent(address, content);
  };
}

/**
 * The cell of a list row whose formula looks at other rows, so that nobody can say what it would be in a new line, unless
 * the `free` drawn lines tell.
 */
export function unrepeatableFormula(sheet: Sheet, lines: ListLines, free: number): CellAddress | undefined {
  return filledCells(sheet, lines).find((cell) => {
    const formula = readableFormula(sheet, cell);
    if (!formula || ownRowOnly(formula, cell.row) || isOfWholeList(formula, cell.row)) return false;
    if (free > 0 && isTypedLike(sheet, cell, { ...cell, row: cell.row + 1 })) return false;
    const last = { ...cell, row: cell.row + free };
    return !ownRowOnly(readableFormula(sheet, last) || formula, last.row);
  });
}

/** Whether some line of a list has nothing in the column of that cell. */
export function hasGap(sheet: Sheet, { count }: GrowingList, { row, column }: CellAddress): boolean {
  return Array.from({ length: count }, (_, index) => ({ row: row + index + 1, column })).some(
    (cell) => !sheet.hasContent(cell),
  );
}

/**
 * Repeats what a list row holds in the further lines: also the text among which its fields write, but not the cells of
 * other fields. What a line already holds stays. `taken` are the cells of all fields, by name.
 */
export function copyConstants(sheet: Sheet, lines: ListLines, taken: ReadonlySet<string>): void {
  const { row, count, columns } = lines;
  for (const source of filledCells(sheet, lines)) {
    if (taken.has(cellName(source)) && !columns.has(source.column)) continue;
    // What is merged down the sheet stands for several lines at once.
    if (sheet.range(source).to.row > row) continue;
    const next = { ...source, row: row + 1 };
    const isOwn = isConstant(sheet, source) && differs(sheet, source, next);
    if (isOwn && runningNumber(sheet, lines, next) !== storedValue(sheet, next)) continue;
    const write = lineWriter(sheet, lines, source);
    for (let line = 1; write && line <= count; line += 1) {
      const address = { row: row + line, column: source.column };
      if (!sheet.hasContent(address) && !isCovered(sheet, address)) write(address);
    }
  }
}
