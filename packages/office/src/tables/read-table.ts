import type { CellAddress } from '@qor/core/cells';
import { parseNumber } from '@qor/core/typed-numbers';
import { tooLarge } from '../archive';
import { serialToDate } from '../formula/date-serials';
import { bare, showsDay } from '../formula/format-code';
import { steady } from '../formula/precision';
import { recalculate } from '../xlsx/calculation/calculate';
import { storedValue } from '../xlsx/calculation/stored-value';
import { widthOf } from '../xlsx/columns';
import { heightOf } from '../xlsx/rows';
import type { Sheet } from '../xlsx/sheet';
import { Workbook } from '../xlsx/workbook';
import { attribute, first, invalidFile } from '../xml';
import { MONTH_FIRST, restoreTypedDays } from './typed-days';

/** More than any batch takes, so that whoever reads a list can tell how many of its rows are left. */
const MAX_ROWS = 5000;
const MAX_COLUMNS = 250;
/** Further sheets are read only below this count. */
const MAX_CELLS = 500_000;
/** Of all cells together, which may share one long text. */
const MAX_CHARACTERS = 50_000_000;

/**
 * The text that a cell shows. Where people in Vietnam would type its number in another way, `value` is that, and for a
 * date its key. The text is no other number or day to them: 2.345 would be thousands, and 3/5 the third of May. Null
 * stands for what the cell to the left covers, being merged.
 */
export type ReadCell = string | Reading | null;

export interface Reading {
  text: string;
  value: string;
}

export interface ReadRow {
  /** In the sheet, from 1. */
  number: number;
  cells: ReadCell[];
}

export interface ReadSheet {
  name: string;
  /** Those that are in sight and not empty. */
  rows: ReadRow[];
  /** The numbers of the others that are not empty. */
  hidden: number[];
}

const CLOCK_CODES = /[hs]/i;
const ELAPSED = /\[[hms]+\]/i;
/** What formats for accounts show for 0. */
const DASH = /^[-–—][^\p{L}\d]*(?:đ|vnđ|vnd)?$/iu;
/** A number too long for its format: the identity number 1.20301E+11. */
const EXPONENT = /^-?[\d.,]+E\+?\d+$/;
/** Three decimals alone would be read as thousands. */
const LIKE_THOUSANDS = /^-?[1-9]\d*,\d{3}$/;

const numberFormatter = new Intl.NumberFormat('vi-VN', { useGrouping: false, maximumSignificantDigits: 15 });

function readNumber(number: number, text: string): Reading {
  const sign = text.endsWith('%') ? '%' : '';
  const size = steady(sign ? number * 100 : number);
  const shown = parseNumber(text);
  if (shown === size) return { text, value: text };
  const typed = numberFormatter.format(size);
  const value = (LIKE_THOUSANDS.test(typed) ? `${typed}0` : typed) + sign;
  // A rounded number or one in thousands is what the author shows; one without its sign or its point is not.
  const isMisread =
    shown === null
      ? EXPONENT.test(text) || (size === 0 && DASH.test(text))
      : shown * size < 0 || Math.abs(shown) > 2 * Math.abs(size);
  return { text: isMisread ? value : text, value };
}

function readMoment(serial: number, text: string, code: string, uses1904: boolean): Reading {
  const hasDay = showsDay(code);
  // A duration, or no day at all.
  if (ELAPSED.test(code) || hasDay !== serial >= 1) return { text, value: text };
  const [date = '', time = ''] = serialToDate(serial, uses1904).toISOString().split(/[T.]/);
  const clock = CLOCK_CODES.test(code) ? time.replace(/:00$/, '') : '';
  const written = (day: string) => [hasDay && day, clock].filter(Boolean).join(' ');
  const isMonthFirst = MONTH_FIRST.test(code);
  return {
    text: isMonthFirst ? written(date.split('-').reverse().join('/')) : text,
    value: written(date),
  };
}

function readCell(sheet: Sheet, address: CellAddress): ReadCell {
  const { styles, uses1904 } = sheet.workbook;
  const shown = sheet.displayText(address).trim();
  const stored = storedValue(sheet, address);
  if (shown === '' || typeof stored !== 'number') return shown;
  const format = sheet.styleIndex(address);
  const { text, value } = styles.isDate(format)
    ? readMoment(stored, shown, bare(styles.formatCode(format)), uses1904)
    : readNumber(stored, shown);
  return text === value ? text : { text, value };
}

/** How far merged cells reach in each row: files need not hold the cells that others cover. */
function mergedWidths(sheet: Sheet): Map<number, number> {
  const widths = new Map<number, number>();
  const last = sheet.lastCell().row;
  for (const { from, to } of sheet.merges) {
    const width = Math.min(to.column, MAX_COLUMNS);
    for (let row = from.row; row <= Math.min(to.row, last); row += 1) {
      widths.set(row, Math.max(width, widths.get(row) ?? 0));
    }
  }
  return widths;
}

/** A cell merged over several rows says the same for each of them, as the name of a department does. */
function cellsOf(sheet: Sheet, row: number, mergedWidth: number): ReadCell[] {
  const columns = sheet.columnsIn(row).filter((column) => column <= MAX_COLUMNS);
  return Array.from({ length: Math.max(mergedWidth, ...columns) }, (_, index) => {
    const column = index + 1;
    const anchor = sheet.anchor({ row, column });
    return anchor.column < column ? null : readCell(sheet, anchor);
  });
}

const lengthOf = (cell: ReadCell) => (typeof cell === 'string' ? cell : (cell?.text ?? '')).length;

/** A row that only shares the cells of the row above it says nothing of its own. */
const isFilled = (sheet: Sheet, row: number) =>
  sheet.cellsIn(row).some((cell) => cell.column <= MAX_COLUMNS && sheet.displayText(cell).trim() !== '');

/**
 * Lists hide what no longer counts, such as last month's salary: whoever looks for a heading meets those in sight first. A
 * merged cell goes on in the first column that is left of it.
 */
function putHiddenLast(sheet: Sheet, rows: readonly ReadRow[]): void {
  const width = Math.max(0, ...rows.map(({ cells }) => cells.length));
  const columns = Array.from({ length: width }, (_, index) => index);
  const hidden = columns.filter((index) => widthOf(sheet, index + 1) === 0);
  if (hidden.length === 0) return;
  const order = [...columns.filter((index) => !hidden.includes(index)), ...hidden];
  for (const row of rows) {
    const cells = columns.map((index) => (row.cells[index] === undefined ? '' : row.cells[index]!));
    for (const index of hidden) {
      if (cells[index + 1] === null) cells[index + 1] = cells[index]!;
      cells[index] ??= '';
    }
    row.cells = order.map((index) => cells[index]!);
  }
}

/**
 * What the visible sheets of a workbook show, the one that was open when it was saved first. Empty rows are left out.
 */
export function readTable(bytes: Uint8Array): ReadSheet[] {
  const workbook = Workbook.open(bytes);
  // Programs that only write files leave the results of formulas to those that show them.
  recalculate(workbook, { now: new Date(), onlyMissing: true });
  const open = Number(attribute(first(first(workbook.root, 'bookViews'), 'workbookView'), 'activeTab') ?? 0);
  const visible = workbook.sheets.filter(({ isHidden }) => !isHidden);
  visible.sort((one, other) => Number(other.index === open) - Number(one.index === open));
  if (visible.length === 0) throw invalidFile();
  const sheets: ReadSheet[] = [];
  let characters = 0;
  let count = 0;
  for (const sheet of visible) {
    if (count > MAX_CELLS) break;
    const { name } = sheet;
    const read: ReadSheet = { name, rows: [], hidden: [] };
    const widths = mergedWidths(sheet);
    for (const number of [...sheet.rows.keys()].sort((one, other) => one - other)) {
      if (!isFilled(sheet, number)) continue;
      if (heightOf(sheet, number) === 0) {
        read.hidden.push(number);
        continue;
      }
      const cells = cellsOf(sheet, number, widths.get(number) ?? 0);
      for (const cell of cells) characters += lengthOf(cell);
      if (characters > MAX_CHARACTERS) throw tooLarge();
      count += cells.length;
      read.rows.push({ number, cells });
      if (read.rows.length === MAX_ROWS) break;
    }
    restoreTypedDays(sheet, read.rows);
    putHiddenLast(sheet, read.rows);
    sheets.push(read);
  }
  return sheets;
}
