/*
 * Checks the renumbering behind inserted and deleted lines on two levels. The first table passes
 * bare numbers to `span`; the second runs whole formulas through `formula`, which adds the reading
 * and writing of references to the same arithmetic. Three shifts serve both tables.
 */
import { describe, expect, test } from 'vitest';
import { Shift } from './shift';

/**
 * New rows start at 6, yet [2, 5] becomes [2, 7], because 5 is the stretch row; [5, 5] is no range
 * and keeps its end.
 */
const twoBelow5 = new Shift('row', 6, 2, 5);
const twoAbove5 = new Shift('row', 5, 2);
/**
 * The last deleted row is 5 + 3 - 1 = 7, so [6, 9] keeps rows 8 and 9, which become 5 and 6.
 */
const without5To7 = new Shift('row', 5, -3);

test.each<[string, Shift, [number, number], [number, number] | null]>([
  ['rows below stay above', twoBelow5, [4, 4], [4, 4]],
  ['rows after an insertion move', twoBelow5, [6, 9], [8, 11]],
  ['a range that ends on the row grows', twoBelow5, [2, 5], [2, 7]],
  ['the row itself does not', twoBelow5, [5, 5], [5, 5]],
  ['a range around the new rows takes them in', twoBelow5, [3, 8], [3, 10]],
  ['a range that ends above them does not', twoAbove5, [2, 4], [2, 4]],
  ['the end of the sheet stays the end', twoAbove5, [2, 1_048_576], [2, 1_048_576]],
  ['what is pushed off the sheet is gone', twoAbove5, [1_048_575, 1_048_576], null],
  ['a deleted range is gone', without5To7, [5, 6], null],
  ['a range shrinks from within', without5To7, [3, 10], [3, 7]],
  ['a range loses its beginning', without5To7, [6, 9], [5, 6]],
  ['a range loses its end', without5To7, [2, 5], [2, 4]],
])('%s', (_, shift, [from, to], expected) => {
  expect(shift.span(from, to)).toEqual(expected);
});

describe('formulas', () => {
  const isHere = (sheet: string | null) => sheet === null || sheet === 'Sheet1';

  test.each<[Shift, string, string]>([
    [twoBelow5, 'SUM(D2:D5)+D5', 'SUM(D2:D7)+D5'],
    [twoBelow5, 'SUM(A5:A5)+SUM(B5:D5)', 'SUM(A5:A7)+SUM(B5:D5)'],
    [twoBelow5, 'SUM(D5:D2)+SUM(5:5)', 'SUM(D7:D2)+SUM(5:5)'],
    [twoAbove5, "Sheet1!$B$5+Sheet2!B5+'Sheet1'!C1+A:A", 'Sheet1!$B$7+Sheet2!B5+Sheet1!C1+A:A'],
    [twoAbove5, "'Sheet1'!c1", "'Sheet1'!c1"],
    [without5To7, 'A6+1+SUM(A3:A10)', '#REF!+1+SUM(A3:A7)'],
    [without5To7, 'A9`', 'A9`'],
    [new Shift('column', 2, -1), 'B2+C$2+$A2+2:3', '#REF!+B$2+$A2+2:3'],
  ])('%# become what they were meant to be', (shift, formula, expected) => {
    expect(shift.formula(formula, isHere)).toBe(expected);
  });
});
