/*
 * Worksheet functions that boil their arguments down to a single value, collected by name in
 * AGGREGATION. Most take their input through numbers, which skips cells of a range that hold no
 * number, converts typed values and fails on an error in a range. The counting functions and
 * SUMPRODUCT walk the plain lists instead, as they have their own rules for blanks, errors and
 * truth values. SUBTOTAL hands over to the others.
 */
import { sum } from '@qor/core/numbers';
import { unsupported } from '../formula-error';
import { type CellValue, fail, NA_ERROR, NUMBER_ERROR, toNumber, VALUE_ERROR } from '../values';
import { asMatrix, average, count, type EagerFunction, isError, list, numbers, optional } from './arguments';

type Order = (a: number, b: number) => number;

const ascending: Order = (a, b) => a - b;
const descending: Order = (a, b) => b - a;

/** The first of the numbers in this order, or 0 when there are none. */
function extreme(args: readonly CellValue[], order: Order): number {
  const values = numbers(args);
  let best = values[0] ?? 0;
  // A negative order means that the value comes before the best so far: with descending, 7 against
  // 3 gives -4, so 7 takes over.
  for (const value of values) if (order(value, best) < 0) best = value;
  return best;
}

const SUM: EagerFunction = (...args) => sum(numbers(args));
const AVERAGE: EagerFunction = (...args) => average(numbers(args));
const MIN: EagerFunction = (...args) => extreme(args, ascending);
const MAX: EagerFunction = (...args) => extreme(args, descending);
const PRODUCT: EagerFunction = (...args) => {
  const factors = numbers(args);
  // Without any factor the result is 0, not the 1 that the reduction starts from.
  return factors.length === 0 ? 0 : factors.reduce((product, value) => product * value, 1);
};
/**
 * Goes past numbers on purpose of the rule: errors are skipped instead of failing, and a typed
 * text such as "5" is not counted.
 */
const COUNT: EagerFunction = (...args) =>
  args.flatMap(list).filter((value) => typeof value === 'number').length;
const COUNTA: EagerFunction = (...args) => args.flatMap(list).filter((value) => value !== null).length;

/** By the kind that SUBTOTAL is given; those from 101 on do the same with other rows. */
const SUBTOTALS: Readonly<Record<number, EagerFunction>> = {
  1: AVERAGE,
  2: COUNT,
  3: COUNTA,
  4: MAX,
  5: MIN,
  6: PRODUCT,
  9: SUM,
};

function subtotal(kind: CellValue, ...args: CellValue[]): CellValue {
  // Kinds 9 and 109 both leave 9 and reach SUM; one without an entry, such as 7, throws
  // UnsupportedChoice.
  const calculate = SUBTOTALS[Math.trunc(toNumber(kind)) % 100] ?? unsupported(VALUE_ERROR);
  return calculate(...args);
}

function median(...args: CellValue[]): number {
  // Sorting in place is harmless to the range, because numbers returns a new array.
  const sorted = numbers(args).sort(ascending);
  const middle = Math.floor(sorted.length / 2);
  // For 1, 2, 3, 10 this is 3, and the result (2 + 3) / 2 = 2.5. Without numbers there is no such
  // entry, which gives the error.
  const upper = sorted[middle] ?? fail(NUMBER_ERROR);
  return sorted.length % 2 === 1 ? upper : (sorted[middle - 1]! + upper) / 2;
}

function placed(range: CellValue, place: CellValue, order: Order): number {
  // Places count from 1, so place 0 and one beyond the last number both miss the array and fail.
  // The second largest of 4, 9, 7 is 7.
  return numbers([range]).sort(order)[count(place) - 1] ?? fail(NUMBER_ERROR);
}

function rank(value: CellValue, range: CellValue, order: CellValue): number {
  const wanted = toNumber(value);
  const values = numbers([range]);
  if (!values.includes(wanted)) fail(NA_ERROR);
  const isAscending = toNumber(optional(order, 0)) !== 0;
  // Equal values share a rank and leave a gap: in 9, 7, 7, 4 both sevens are 2 and the 4 is 4.
  return 1 + values.filter((other) => (isAscending ? other < wanted : other > wanted)).length;
}

function countBlank(range: CellValue): number {
  // The list ends with the used rows, so the empty cells below them are added as a number.
  return list(range).filter((value) => value == null || value === '').length + asMatrix(range).cellsBelow;
}

/** Multiplies the lists place by place and adds the products up; truth values count only in a single list. */
function sumProduct(...args: CellValue[]): number {
  const lists = args.map(list);
  const length = lists[0]?.length ?? 0;
  if (lists.some((values) => values.length !== length)) fail(VALUE_ERROR);
  let total = 0;
  for (let place = 0; place < length; place += 1) {
    let product = 1;
    for (const values of lists) {
      const value = values[place];
      // Checked even when the product is already 0, so an error in any list fails the whole sum.
      // After that a TRUE in a single list leaves the product at 1, while texts and blanks make it
      // 0.
      if (isError(value)) fail(value);
      if (typeof value === 'number') product *= value;
      else if (value !== true || lists.length > 1) product = 0;
    }
    total += product;
  }
  return total;
}

export const AGGREGATION = {
  SUM,
  AVERAGE,
  MIN,
  MAX,
  MEDIAN: median,
  COUNT,
  COUNTA,
  COUNTBLANK: countBlank,
  PRODUCT,
  SUMPRODUCT: sumProduct,
  SUBTOTAL: subtotal,
  LARGE: (range, place) => placed(range, place, descending),
  SMALL: (range, place) => placed(range, place, ascending),
  RANK: rank,
} satisfies Readonly<Record<string, EagerFunction>>;
