export const MAX_ROW = 1_048_576;
export const MAX_COLUMN = 16_384;

const CELL = /^\$?([A-Z]{1,3})\$?([1-9]\d{0,6})$/;
const LETTERS = 26;
const CODE_BEFORE_A = 64;
const CODE_Z = 90;
const CODE_0 = 48;
const CODE_9 = 57;

/** Both numbers count from 1; column 1 is A. */
export interface CellAddress {
  column: number;
  row: number;
}

/** The two corners as written: `from` need not lie above and left of `to`. */
export interface CellRange {
  from: CellAddress;
  to: CellAddress;
}

export function columnName(column: number): string {
  let name = '';
  for (let rest = column; rest > 0; rest = Math.floor((rest - 1) / LETTERS)) {
    name = String.fromCharCode(CODE_BEFORE_A + 1 + ((rest - 1) % LETTERS)) + name;
  }
  return name;
}

export function columnNumber(letters: string): number {
  let column = 0;
  for (let place = 0; place < letters.length; place += 1) {
    column = column * LETTERS + letters.charCodeAt(place) - CODE_BEFORE_A;
  }
  return column;
}

export function parseCell(address: string): CellAddress | null {
  return readPlainName(address) ?? readName(address);
}

/** Goes through "AB12" letter by letter: a sheet has too many names for a pattern on each. */
function readPlainName(name: string): CellAddress | null {
  let place = 0;
  let column = 0;
  for (let code = name.charCodeAt(0); code > CODE_BEFORE_A && code <= CODE_Z; code = name.charCodeAt(place)) {
    column = column * LETTERS + code - CODE_BEFORE_A;
    place += 1;
  }
  const first = place;
  let row = 0;
  for (let code = name.charCodeAt(place); code >= CODE_0 && code <= CODE_9; code = name.charCodeAt(place)) {
    row = row * 10 + code - CODE_0;
    place += 1;
  }
  const isPlain = place === name.length && name.charCodeAt(first) !== CODE_0;
  return isPlain && column > 0 && column <= MAX_COLUMN && row > 0 && row <= MAX_ROW ? { column, row } : null;
}

function readName(address: string): CellAddress | null {
  const match = CELL.exec(address.trim().toUpperCase());
  if (!match) return null;
  const column = columnNumber(match[1]!);
  const row = Number(match[2]);
  return column <= MAX_COLUMN && row <= MAX_ROW ? { column, row } : null;
}

export function cellName(address: CellAddress): string {
  return columnName(address.column) + address.row;
}

export function parseRange(reference: string): CellRange | null {
  const [start = '', end = start] = reference.split(':');
  const from = parseCell(start);
  const to = parseCell(end);
  return from && to ? { from, to } : null;
}

export function rangeContains({ from, to }: CellRange, { column, row }: CellAddress): boolean {
  return column >= from.column && column <= to.column && row >= from.row && row <= to.row;
}

/** The bottom-right position of a cell, which differs from its own only where it is merged. */
export function lastCellOf(cell: CellAddress & { rowSpan: number; columnSpan: number }): CellAddress {
  return { row: cell.row + cell.rowSpan - 1, column: cell.column + cell.columnSpan - 1 };
}
