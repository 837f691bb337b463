import { type Comparable, compare } from '../comparison';
import { unsupported } from '../formula-error';
import {
  type CellValue,
  fail,
  firstOf,
  Matrix,
  NA_ERROR,
  REF_ERROR,
  type SingleValue,
  toBoolean,
  toNumber,
  VALUE_ERROR,
} from '../values';
import { wildcard } from '../wildcards';
import { asMatrix, type EagerFunction, isError, list, optional } from './arguments';

const LAST_FIRST = -1;

type Line = readonly (SingleValue | undefined)[];

function exactTest(wanted: Comparable): (value: SingleValue | undefined) => boolean {
  if (wanted == null) return () => false;
  if (typeof wanted !== 'string') return (value) => value === wanted;
  const find = wildcard(wanted);
  return (value) => typeof value === 'string' && find(value) >= 0;
}

/**
 * Where a value stands in a list, or -1. Mode 0 looks for the value itself; 1 for the last one not greater before
 * the first greater one, -1 for the last one not smaller before the first smaller one.
 */
function position(wanted: CellValue, values: Line, mode: number): number {
  const value = firstOf(wanted);
  if (isError(value)) fail(value);
  if (mode === 0) return values.findIndex(exactTest(value));

  let last = -1;
  for (let place = 0; place < values.length; place += 1) {
    const other = values[place];
    if (other == null || isError(other) || typeof other !== typeof value) continue;
    if (compare(other, value) * mode > 0) break;
    last = place;
  }
  return last;
}

/** What a range holds in one cell: an empty one or a text there is no number in a sum. */
function cellOf(value: SingleValue | undefined): Matrix {
  return new Matrix([value ?? null], 1);
}

function found(place: number): number {
  return place < 0 ? fail(NA_ERROR) : place;
}

/** Looks for the value in the first line of a table and answers with what stands at its place in another one. */
function lookup(value: CellValue, lines: readonly Line[], index: CellValue, isSorted: CellValue): CellValue {
  const wanted = Math.trunc(toNumber(index)) - 1;
  if (wanted < 0) fail(VALUE_ERROR);
  const line = lines[wanted] ?? fail(REF_ERROR);
  const mode = toBoolean(optional(isSorted, true)) ? 1 : 0;
  return line[found(position(value, lines[0]!, mode))];
}

/** Finds only the value itself, and the first one. */
function xlookup(
  value: CellValue,
  range: CellValue,
  results: CellValue,
  missing: CellValue,
  mode: CellValue = 0,
  order: CellValue = 1,
): CellValue {
  if (![0, 2].includes(toNumber(mode)) || toNumber(order) === LAST_FIRST) unsupported(VALUE_ERROR);
  const place = position(value, list(range), 0);
  if (place < 0) return missing === undefined ? fail(NA_ERROR) : missing;
  const table = asMatrix(results);
  if (table.height === 1 || table.width === 1) return cellOf(list(results)[place]);
  const lines = asMatrix(range).width === 1 ? table.rows : table.columns;
  const line = lines[place] ?? [null];
  return new Matrix(line, line.length);
}

function index(table: CellValue, row: CellValue, column: CellValue): CellValue {
  const matrix = asMatrix(table);
  let rowPlace = Math.trunc(toNumber(row));
  let columnPlace = Math.trunc(toNumber(column));
  if (column === undefined && matrix.height === 1) [rowPlace, columnPlace] = [1, rowPlace];
  else if (column === undefined && matrix.width === 1) columnPlace = 1;

  const isOutside = rowPlace < 0 || rowPlace > matrix.height || columnPlace < 0 || columnPlace > matrix.width;
  if (isOutside) fail(REF_ERROR);
  if (rowPlace === 0 && columnPlace === 0) return matrix;
  if (rowPlace === 0) return new Matrix(matrix.columns[columnPlace - 1]!, 1);
  const line = matrix.rows[rowPlace - 1]!;
  return columnPlace === 0 ? new Matrix(line, line.length) : cellOf(line[columnPlace - 1]);
}

function match(value: CellValue, range: CellValue, mode: CellValue = 1): number {
  return found(position(value, list(range), Math.sign(toNumber(mode)))) + 1;
}

export const LOOKUPS = {
  VLOOKUP: (value, table, column, isSorted) => lookup(value, asMatrix(table).columns, column, isSorted),
  HLOOKUP: (value, table, row, isSorted) => lookup(value, asMatrix(table).rows, row, isSorted),
  LOOKUP: (value, range, results = range) => list(results)[found(position(value, list(range), 1))],
  XLOOKUP: xlookup,
  MATCH: match,
  INDEX: index,
  ROWS: (range) => asMatrix(range).fullHeight,
  COLUMNS: (range) => asMatrix(range).width,
} satisfies Readonly<Record<string, EagerFunction>>;
