import { sum } from '@qor/core/numbers';
import {
  CellError,
  type CellValue,
  DIVISION_ERROR,
  fail,
  Matrix,
  type SingleValue,
  toBoolean,
  toNumber,
  toText,
  VALUE_ERROR,
} from '../values';

/** The longest text that a formula may give. */
const MAX_TEXT = 32_767;

/** A function whose arguments are worked out before the call. */
export type EagerFunction = (...args: CellValue[]) => CellValue;

export function isError(value: CellValue): value is CellError {
  return value instanceof CellError;
}

export function asMatrix(value: CellValue): Matrix {
  return value instanceof Matrix ? value : new Matrix([value ?? null], 1);
}

export function list(value: CellValue): readonly (SingleValue | undefined)[] {
  return value instanceof Matrix ? value.flat() : [value];
}

/** The numbers among the arguments: in ranges only what is a number, of typed values all that can be one. */
export function numbers(args: readonly CellValue[]): number[] {
  const found: number[] = [];
  for (const argument of args) {
    if (argument instanceof Matrix) {
      for (const value of argument.flat()) {
        if (typeof value === 'number') found.push(value);
        else if (isError(value)) fail(value);
      }
    } else if (argument !== undefined) {
      found.push(toNumber(argument));
    }
  }
  return found;
}

export function average(values: readonly number[]): number {
  return values.length > 0 ? sum(values) / values.length : fail(DIVISION_ERROR);
}

/** The truth values among the arguments: in ranges only booleans and numbers, of typed values all. */
export function logical(args: readonly CellValue[]): boolean[] {
  const found: boolean[] = [];
  for (const argument of args) {
    if (!(argument instanceof Matrix)) {
      found.push(toBoolean(argument));
      continue;
    }
    for (const value of argument.flat()) {
      if (isError(value)) fail(value);
      if (typeof value === 'boolean' || typeof value === 'number') found.push(Boolean(value));
    }
  }
  return found;
}

export function strings(args: readonly CellValue[]): string[] {
  return args.flatMap((argument) => list(argument).map(toText));
}

export function optional(value: CellValue, fallback: CellValue): CellValue {
  return value ?? fallback;
}

/** A length, place or number of times. */
export function count(value: CellValue, fallback?: number): number {
  const whole = Math.trunc(toNumber(optional(value, fallback)));
  return whole < 0 ? fail(VALUE_ERROR) : whole;
}

export function assertTextLength(length: number): void {
  if (length > MAX_TEXT) fail(VALUE_ERROR);
}

export function limited(text: string): string {
  assertTextLength(text.length);
  return text;
}

/** Joins texts, but looks at their length before a text beyond all memory is made. */
export function joined(texts: readonly string[], separator = ''): string {
  const lengths = sum(texts.map((text) => text.length));
  assertTextLength(lengths + separator.length * Math.max(texts.length - 1, 0));
  return texts.join(separator);
}
