import type { CellAddress } from '@qor/core/cells';
import { steady } from './precision';

/** An error as the value of a cell. */
export class CellError {
  readonly code: string;

  constructor(code: string) {
    this.code = code;
  }
}

export const VALUE_ERROR = new CellError('#VALUE!');
export const NA_ERROR = new CellError('#N/A');
export const REF_ERROR = new CellError('#REF!');
export const DIVISION_ERROR = new CellError('#DIV/0!');
export const NUMBER_ERROR = new CellError('#NUM!');

/** What one cell can hold; null is an empty cell. */
export type SingleValue = number | string | boolean | null | CellError;
export type CellValue = SingleValue | Matrix;

/** A value in a calculation: undefined is an argument that was left out, which otherwise counts as empty. */
export type Value = CellValue | undefined;

/** The cells of a range, or the list that a function made; then it has no origin. */
export class Matrix {
  readonly rows: readonly (readonly SingleValue[])[];
  readonly origin: CellAddress | null;
  #values: readonly SingleValue[] | null = null;
  #columns: readonly (readonly SingleValue[])[] | null = null;

  constructor(rows: readonly (readonly SingleValue[])[], origin: CellAddress | null = null) {
    this.rows = rows;
    this.origin = origin;
  }

  get height(): number {
    return this.rows.length;
  }

  get width(): number {
    return this.rows[0]?.length ?? 0;
  }

  get first(): SingleValue {
    return this.rows[0]?.[0] ?? null;
  }

  /** Every value in reading order. Like the columns it is made once, as many formulas may read one range. */
  flat(): readonly SingleValue[] {
    this.#values ??= this.rows.length === 1 ? this.rows[0]! : this.rows.flat();
    return this.#values;
  }

  get columns(): readonly (readonly SingleValue[])[] {
    this.#columns ??= (this.rows[0] ?? []).map((_, column) => this.rows.map((row) => row[column] ?? null));
    return this.#columns;
  }
}

/** Ends a calculation with an error value. It is no `Error`: a sheet may raise thousands, and none needs a stack. */
export class Failure {
  readonly error: CellError;

  constructor(error: CellError) {
    this.error = error;
  }

  get message(): string {
    return this.error.code;
  }
}

export function fail(error: CellError): never {
  throw new Failure(error);
}

const NUMERIC = /^\s*[+-]?(?:\d+(?:\.\d*)?|\.\d+)(?:e[+-]?\d+)?\s*%?\s*$/i;

export function isNumeric(text: string): boolean {
  return NUMERIC.test(text);
}

/** A matrix by its first value, anything else as it is. */
export function firstOf(value: Value): SingleValue {
  return (value instanceof Matrix ? value.first : value) ?? null;
}

export function toNumber(value: Value): number {
  if (typeof value === 'number') return value;
  const single = firstOf(value);
  if (single instanceof CellError) fail(single);
  if (typeof single !== 'string') return Number(single);
  const text = single.replaceAll(',', '');
  if (!isNumeric(text)) fail(VALUE_ERROR);
  return text.includes('%') ? Number(text.replace('%', '')) / 100 : Number(text);
}

export function toText(value: Value): string {
  const single = firstOf(value);
  if (typeof single === 'string') return single;
  if (typeof single === 'number') return String(steady(single));
  if (typeof single === 'boolean') return single ? 'TRUE' : 'FALSE';
  return single === null ? '' : fail(single);
}

export function toBoolean(value: Value): boolean {
  const single = firstOf(value);
  if (single instanceof CellError) fail(single);
  if (typeof single !== 'string') return Boolean(single);
  const text = single.toLowerCase();
  return text === 'true' || (text === 'false' ? false : fail(VALUE_ERROR));
}

/** The one value that a formula in this cell takes where a range stands: the one in its own row or column. */
export function single(value: Value, address: CellAddress): SingleValue {
  if (!(value instanceof Matrix)) return value ?? null;
  const { rows, origin, height, width } = value;
  if (!origin || (height === 1 && width === 1)) return value.first;
  if (height > 1 && width > 1) return VALUE_ERROR;
  const found = width === 1 ? rows[address.row - origin.row]?.[0] : rows[0]?.[address.column - origin.column];
  return found === undefined ? VALUE_ERROR : found;
}
