import type { CellAddress } from '@qor/core/cells';
import { parseNumber } from '@qor/core/typed-numbers';
import { tooLarge } from '../archive';
import { serialToDate } from '../formula/date-serials';
import { bare, showsDay } from '../formula/format-code';
import { steady } from '../formula/precision';
import { storedValue } from '../xlsx/calculation/stored-value';
import type { Sheet } from '../xlsx/sheet';
import { Workbook } from '../xlsx/workbook';
import { invalidFile } from '../xml';

const MAX_ROWS = 2000;
const MAX_COLUMNS = 250;
/** Of all cells together, which may share one long text. */
const MAX_CHARACTERS = 50_000_000;

/**
 * The text that a cell shows. Where people in Vietnam would type its number or date in another way, `value` is that,
 * and the text is no other number or day to them: 2.345 would be thousands, and 3/5 the third of May.
 */
export type ReadCell = string | Reading;

interface Reading {
  text: string;
  value: string;
}

const CLOCK_CODES = /[hs]/i;
const ELAPSED = /\[[hms]+\]/i;
const MONTH_FIRST = /^[^dy]*(?<!m)mm?[^a-z]+d/i;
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
  const isMisread = shown !== null && (shown * size < 0 || Math.abs(shown) > 2 * Math.abs(size));
  return { text: isMisread ? value : text, value };
}

function readMoment(serial: number, text: string, code: string, uses1904: boolean): Reading {
  const hasDay = showsDay(code);
  // A duration, or no day at all.
  if (ELAPSED.test(code) || hasDay !== serial >= 1) return { text, value: text };
  const [date = '', clock = ''] = serialToDate(serial, uses1904).toISOString().split(/[T.]/);
  const day = hasDay ? date.split('-').reverse().join('/') : '';
  const value = [day, CLOCK_CODES.test(code) ? clock.replace(/:00$/, '') : ''].filter(Boolean).join(' ');
  return { text: MONTH_FIRST.test(code) ? value : text, value };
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

function cellsOf(sheet: Sheet, row: number): ReadCell[] {
  const columns = [...sheet.rows.get(row)!.cells.keys()].filter((column) => column <= MAX_COLUMNS);
  return Array.from({ length: Math.max(0, ...columns) }, (_, index) =>
    readCell(sheet, { row, column: index + 1 }),
  );
}

/** What the first visible sheet of a workbook shows, row by row. Empty rows are left out. */
export function readTable(bytes: Uint8Array): ReadCell[][] {
  const sheet = Workbook.open(bytes).sheets.find(({ isHidden }) => !isHidden);
  if (!sheet) throw invalidFile();
  const rows: ReadCell[][] = [];
  let characters = 0;
  for (const row of [...sheet.rows.keys()].sort((one, other) => one - other)) {
    const cells = cellsOf(sheet, row);
    for (const cell of cells) characters += (typeof cell === 'string' ? cell : cell.text).length;
    if (characters > MAX_CHARACTERS) throw tooLarge();
    if (cells.some(Boolean)) rows.push(cells);
    if (rows.length === MAX_ROWS) break;
  }
  return rows;
}
