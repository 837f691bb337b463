import { difference } from './precision';
import type { SingleValue } from './values';

/** What two values can be compared as; errors are raised before. */
export type Comparable = Exclude<SingleValue, object> | null | undefined;

type Filled = number | string | boolean;

/** The comparison operators as tests of what `compare` gives. */
export const COMPARE = {
  '=': (difference: number) => difference === 0,
  '<>': (difference: number) => difference !== 0,
  '<': (difference: number) => difference < 0,
  '>': (difference: number) => difference > 0,
  '<=': (difference: number) => difference <= 0,
  '>=': (difference: number) => difference >= 0,
} as const;

export type Comparison = keyof typeof COMPARE;

const KINDS = ['number', 'string', 'boolean'];

function emptyLike(other: Comparable): Filled {
  if (typeof other === 'string') return '';
  return typeof other === 'boolean' ? false : 0;
}

/** The letters of Vietnam are in its alphabet, "Đ" behind "D" and not behind "Z". */
const ALPHABET = new Intl.Collator('vi', { sensitivity: 'accent' });

function compareTexts(a: string, b: string): number {
  if (a === b) return 0;
  const order = ALPHABET.compare(a, b);
  if (order !== 0) return order;
  // To the alphabet "m²" is "m2" too.
  const lowerA = a.toLowerCase();
  const lowerB = b.toLowerCase();
  if (lowerA === lowerB) return 0;
  return lowerA < lowerB ? -1 : 1;
}

/**
 * Below, at or above zero as the first value is smaller, equal or greater: numbers come before texts and texts
 * before booleans, letter case does not count, and an empty value equals the empty value of any kind.
 */
export function compare(a: Comparable, b: Comparable): number {
  const left = a ?? emptyLike(b);
  const right = b ?? emptyLike(left);
  if (typeof left === 'string' && typeof right === 'string') return compareTexts(left, right);
  if (typeof left === typeof right) return difference(Number(left), Number(right));
  return KINDS.indexOf(typeof left) - KINDS.indexOf(typeof right);
}
