import type { CellAddress } from '@qor/core/cells';
import { cellNumber } from '@qor/core/typed-numbers';
import { readMoment } from './moment-texts';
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

/** A value in a calculation: undefined is an argument that was left out, which otherwise counts as empty. */
export type CellValue = SingleValue | Matrix | undefined;

/** The cells of a range, or the list that a function made; then it has no origin. */
export class Matrix {
  readonly width: number;
  readonly origin: CellAddress | null;
  /** How many rows of a whole column lie below these. Nobody reads them, as they are empty. */
  readonly rowsBelow: number;
  readonly #values: readonly SingleValue[];
  #rows: readonly (readonly SingleValue[])[] | null = null;
  #columns: readonly (readonly SingleValue[])[] | null = null;

  /** Takes the values in reading order. */
  constructor(
    values: readonly SingleValue[],
    width: number,
    origin: CellAddress | null = null,
    rowsBelow = 0,
  ) {
    this.#values = values;
    this.width = width;
    this.origin = origin;
    this.rowsBelow = rowsBelow;
  }

  get height(): number {
    return this.width === 0 ? 0 : this.#values.length / this.width;
  }

  get fullHeight(): number {
    return this.height + this.rowsBelow;
  }

  get cellsBelow(): number {
    return this.width * this.rowsBelow;
  }

  flat(): readonly SingleValue[] {
    return this.#values;
  }

  at(row: number, column: number): SingleValue {
    return (column < this.width ? this.#values[row * this.width + column] : null) ?? null;
  }

  /** Like the columns they are made once, as many formulas may look into one range. */
  get rows(): readonly (readonly SingleValue[])[] {
    this.#rows ??= Array.from({ length: this.height }, (_, row) =>
      this.#values.slice(row * this.width, (row + 1) * this.width),
    );
    return this.#rows;
  }

  get columns(): readonly (readonly SingleValue[])[] {
    this.#columns ??= Array.from({ length: this.width }, (_, column) =>
      Array.from({ length: this.height }, (_, row) => this.at(row, column)),
    );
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

/** Tells most texts from numbers and days at once. */
const STARTS_NUMBER = /^[\d.,+-]/;
const PERCENT = /(?<!\s)\s*%$/;
/** Also "007", and numbers as programs write them: "1.5e-7". */
const PLAIN = /^[+-]?(?:\d+(?:\.\d*)?|\.\d+)(?:e[+-]?\d+)?$/i;

/** Spreadsheet programs take "1 000" for a text. */
const typedNumber = (digits: string) => (/\s/.test(digits) ? null : cellNumber(digits));

/**
 * The number that a text stands for wherever a formula needs one, read as people in Vietnam type it: "1.500,5", "8,5%",
 * "5/8/2026", "17:30". Null for any other text.
 */
export function readNumber(text: string): number | null {
  const typed = text.trim();
  if (!STARTS_NUMBER.test(typed)) return null;
  const digits = typed.replace(PERCENT, '');
  const number = typedNumber(digits) ?? (PLAIN.test(digits) ? Number(digits) : null);
  if (number === null) return readMoment(typed);
  return digits === typed ? number : number / 100;
}

/** A matrix by its first value, anything else as it is. */
export function firstOf(value: CellValue): SingleValue {
  return (value instanceof Matrix ? value.at(0, 0) : value) ?? null;
}

export function toNumber(value: CellValue): number {
  if (typeof value === 'number') return value;
  const single = firstOf(value);
  if (single instanceof CellError) fail(single);
  if (typeof single !== 'string') return Number(single);
  return readNumber(single) ?? fail(VALUE_ERROR);
}

export function toText(value: CellValue): string {
  const single = firstOf(value);
  if (typeof single === 'string') return single;
  if (typeof single === 'number') return String(steady(single));
  if (typeof single === 'boolean') return single ? 'TRUE' : 'FALSE';
  return single === null ? '' : fail(single);
}

export function toBoolean(value: CellValue): boolean {
  const single = firstOf(value);
  if (single instanceof CellError) fail(single);
  if (typeof single !== 'string') return Boolean(single);
  const text = single.toLowerCase();
  return text === 'true' || (text === 'false' ? false : fail(VALUE_ERROR));
}

/** The one value that a formula in this cell takes where a range stands: the one in its own row or column. */
export function single(value: CellValue, address: CellAddress): SingleValue {
  if (!(value instanceof Matrix)) return value ?? null;
  const { origin, height, width } = value;
  if (!origin || (height === 1 && width === 1)) return value.at(0, 0);
  if (height > 1 && width > 1) return VALUE_ERROR;
  const place = width === 1 ? address.row - origin.row : address.column - origin.column;
  const found = value.flat()[place];
  return found === undefined ? VALUE_ERROR : found;
}
