import { columnName, columnNumber, MAX_COLUMN, MAX_ROW, parseCell } from '@qor/core/cells';
import { FormulaError } from './formula-error';

const PLAIN_SHEET = /^[\p{L}_][\p{L}\p{N}_.]*$/u;
/** How the other way of writing references begins, R1C1, which no bare name may look like. */
const ROW_AND_COLUMN = /^(?:RC?|C)(?:\d|$)/i;
const CORNER = /^(\$?)([A-Z]*)(\$?)(\d*)$/;

/** One end of a reference. The row is null in "A:C", the column in "2:5"; "$" fixes either. */
export interface Corner {
  row: number | null;
  column: number | null;
  isRowFixed: boolean;
  isColumnFixed: boolean;
}

/** A reference as written: the corners are not put in order, and `to` is null for a single cell. */
export interface CellReference {
  sheet: string | null;
  from: Corner;
  to: Corner | null;
}

function needsQuotes(name: string): boolean {
  return !PLAIN_SHEET.test(name) || parseCell(name) !== null || ROW_AND_COLUMN.test(name);
}

export function quoteSheet(name: string): string {
  return needsQuotes(name) ? `'${name.replaceAll("'", "''")}'` : name;
}

function readSheet(text: string): string {
  const name = text.startsWith("'") ? text.slice(1, -1).replaceAll("''", "'") : text;
  if (name.includes('[')) throw new FormulaError('other workbook');
  return name;
}

/** Reads "$B$7", "$B" or "$7"; what does not stand within a sheet is refused. */
function readCorner(text: string): Corner {
  const [, first, letters, second, digits] = CORNER.exec(text) ?? [];
  const column = letters ? columnNumber(letters) : null;
  const row = digits ? Number(digits) : null;
  const isInside = (column ?? 1) <= MAX_COLUMN && (row ?? 1) <= MAX_ROW && row !== 0;
  if (!isInside || (column === null && row === null)) throw new FormulaError('reference');
  const isRowFixed = letters ? second === '$' : first === '$';
  return { row, column, isRowFixed, isColumnFixed: first === '$' && column !== null };
}

export function parseReference(text: string): CellReference {
  const bang = text.lastIndexOf('!');
  const sheet = bang < 0 ? null : readSheet(text.slice(0, bang));
  const [from = '', to] = text
    .slice(bang + 1)
    .toUpperCase()
    .split(':');
  return { sheet, from: readCorner(from), to: to === undefined ? null : readCorner(to) };
}

function cornerText({ row, column, isRowFixed, isColumnFixed }: Corner): string {
  const columnText = column === null ? '' : (isColumnFixed ? '$' : '') + columnName(column);
  const rowText = row === null ? '' : (isRowFixed ? '$' : '') + row;
  return columnText + rowText;
}

export function referenceText({ sheet, from, to }: CellReference): string {
  const prefix = sheet === null ? '' : `${quoteSheet(sheet)}!`;
  return prefix + cornerText(from) + (to ? `:${cornerText(to)}` : '');
}
