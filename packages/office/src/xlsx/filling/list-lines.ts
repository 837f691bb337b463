import { type CellAddress, cellName, rangeContains } from '@qor/core/cells';
import { FormulaError } from '../../formula/formula-error';
import { moveFormula } from '../../formula/rewrite';
import type { SingleValue } from '../../formula/values';
import { first } from '../../xml';
import { storedValue } from '../calculation/stored-value';
import { readableFormula } from '../cell-formulas';
import { countsOn, isOfWholeList, moveOwnRow, ownRowOnly } from '../editing/own-row';
import { isCovered } from '../editing/places';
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

const RUNNING_NUMBER = /^\d{1,9}$/;
/** The number in "1." and "1)". */
const LABEL = /^\d{1,9}(?=[.)]$)/;

/** The cells of a list row that hold something. */
function filledCells(sheet: Sheet, row: number): CellAddress[] {
  return [...(sheet.rows.get(row)?.cells.keys() ?? [])]
    .map((column) => ({ row, column }))
    .filter((cell) => sheet.hasContent(cell) && !isCovered(sheet, cell));
}

/** The first cell of a list row that the form or a field fills: only there a number counts the lines. */
function rowStart(sheet: Sheet, { row, columns }: GrowingList): CellAddress {
  return { row, column: Math.min(...columns, ...filledCells(sheet, row).map(({ column }) => column)) };
}

const isConstant = (sheet: Sheet, address: CellAddress) =>
  sheet.hasContent(address) && !sheet.hasFormula(address);

/**
 * What a line has in place of the number, such as 1 or "01", with which the list row begins. Null when it begins
 * with something else, or in another column.
 */
function runningNumber(sheet: Sheet, start: CellAddress, { row: line, column }: CellAddress): SingleValue {
  if (column !== start.column) return null;
  const value = storedValue(sheet, start);
  if (!RUNNING_NUMBER.test(String(value))) return null;
  const number = Number(value) + line - start.row;
  return typeof value === 'string' ? String(number).padStart(value.length, '0') : number;
}

const withoutFixing = (formula: string) => formula.replaceAll('$', '');

/**
 * Whether a cell calculates what the cell of the list row does: by the formula as it is copied down, or by one that was
 * typed for its line and goes on looking at the same cell elsewhere.
 */
function isSameFormula(sheet: Sheet, source: CellAddress, address: CellAddress): boolean {
  const rows = address.row - source.row;
  try {
    const [formula, own] = [sheet.formula(source), sheet.formula(address)];
    if (formula === null || own === null) return false;
    return (
      own === moveFormula(formula, rows, 0) ||
      withoutFixing(own) === withoutFixing(moveOwnRow(formula, source.row, rows))
    );
  } catch (error) {
    if (error instanceof FormulaError) return false;
    throw error;
  }
}

/** Whether a cell below a list row is empty or calculates what the list row does. */
function isOpen(sheet: Sheet, row: number, address: CellAddress): boolean {
  return !sheet.hasContent(address) || isSameFormula(sheet, { ...address, row }, address);
}

/** Whether a form has printed in a cell what the line gets there anyway: its number, or the unit of every line. */
function isPrinted(sheet: Sheet, start: CellAddress, address: CellAddress): boolean {
  const source = { ...address, row: start.row };
  if (!isConstant(sheet, source)) return false;
  const number = runningNumber(sheet, start, address);
  if (!isConstant(sheet, address)) {
    return number !== null && countsOn(readableFormula(sheet, address) ?? '', address);
  }
  const expected = number ?? storedValue(sheet, source);
  const printed = storedValue(sheet, address);
  const labelOf = (first: string) => String(Number(first) + address.row - start.row);
  const isLabel = address.column === start.column && printed === String(expected).replace(LABEL, labelOf);
  return printed === expected || isLabel;
}

/**
 * Whether a cell looks like the one of the list row. In a drawn list the first and the last line are often framed by
 * other lines than those between them.
 */
function looksAlike(sheet: Sheet, source: CellAddress, address: CellAddress): boolean {
  const { styles } = sheet.workbook;
  const [one, other] = [sheet.styleIndex(source), sheet.styleIndex(address)];
  const { border, ...look } = styles.describe(one);
  const { border: otherBorder, ...otherLook } = styles.describe(other);
  const linesOf = (sides: typeof border) => Object.values(sides ?? {}).map(Boolean);
  const isRuled = linesOf(border).includes(true);
  const described = JSON.stringify([look, linesOf(border)]);
  return one === other || (isRuled && described === JSON.stringify([otherLook, linesOf(otherBorder)]));
}

function isFree(
  sheet: Sheet,
  list: GrowingList,
  start: CellAddress,
  row: number,
  taken: ReadonlySet<string>,
): boolean {
  const cells = sheet.rows.get(row)?.cells;
  if (!cells) return false;
  const [first = 0] = list.columns;
  const table = sheet.tables().find(({ range }) => rangeContains(range, { row, column: first }))?.range;
  for (const column of cells.keys()) {
    const address = { row, column };
    // What stands beside a table is none of its line.
    if (table && !rangeContains(table, address)) continue;
    const isFilled = !isOpen(sheet, list.row, address);
    if (taken.has(cellName(address))) return false;
    if (isFilled && (list.columns.has(column) || !isPrinted(sheet, start, address))) return false;
  }
  return [...list.columns].every((column) => {
    const address = { row, column };
    const { from, to } = sheet.range(address);
    const isLine = from.row === to.row && looksAlike(sheet, { row: list.row, column }, address);
    return isLine && !taken.has(cellName(address));
  });
}

/** How many of its further lines a form already has room for. `taken` are the cells of fields, by name. */
export function emptyRowsBelow(sheet: Sheet, list: GrowingList, taken: ReadonlySet<string>): number {
  // What stands below a table is none of its lines.
  const last = Math.min(list.row + list.count, sheet.dataRows(list.row)?.to ?? Number.POSITIVE_INFINITY);
  const start = rowStart(sheet, list);
  let row = list.row;
  while (row < last && isFree(sheet, list, start, row + 1, taken)) row += 1;
  return row - list.row;
}

/** What puts the content of a list row into a line; null for a formula that has a meaning in the list row alone. */
function lineWriter(
  sheet: Sheet,
  start: CellAddress,
  source: CellAddress,
): ((address: CellAddress) => void) | null {
  const { row } = source;
  const formulaNode = first(sheet.cell(source), 'f');
  if (formulaNode) {
    const { t, ref } = formulaNode.attributes;
    const formula = readableFormula(sheet, source);
    if (!formula || !ownRowOnly(formula, row) || (t === 'array' && ref !== cellName(source))) return null;
    return (address) => {
      sheet.setFormula(address, moveFormula(formula, address.row - row, 0));
      if (t === 'array') first(sheet.cell(address), 'f')!.attributes = { t, ref: cellName(address) };
    };
  }
  const content = sheet.content(source);
  return (address) => {
    const number = runningNumber(sheet, start, address);
    if (typeof number === 'number') sheet.setNumber(address, number);
    else if (typeof number === 'string') sheet.setRuns(address, [{ text: number, properties: null }]);
    else sheet.putContent(address, content);
  };
}

/** The cell of a list row whose formula looks at other rows, so that nobody can say what it would be in a new line. */
export function unrepeatableFormula(sheet: Sheet, { row }: GrowingList): CellAddress | undefined {
  return filledCells(sheet, row).find((cell) => {
    const formula = readableFormula(sheet, cell);
    return formula && !ownRowOnly(formula, row) && !isOfWholeList(formula, row);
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
export function copyConstants(sheet: Sheet, list: GrowingList, taken: ReadonlySet<string>): void {
  const { row, count, columns } = list;
  const start = rowStart(sheet, list);
  for (const source of filledCells(sheet, row)) {
    if (taken.has(cellName(source)) && !columns.has(source.column)) continue;
    // An amount that stands for several lines at once.
    if (sheet.range(source).to.row > row && typeof storedValue(sheet, source) === 'number') continue;
    const write = lineWriter(sheet, start, source);
    for (let line = 1; write && line <= count; line += 1) {
      const address = { row: row + line, column: source.column };
      if (!sheet.hasContent(address) && !isCovered(sheet, address)) write(address);
    }
  }
}
