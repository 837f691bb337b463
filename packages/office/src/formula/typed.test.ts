/*
 * Checks the way between a formula as typed and as stored, and which formulas are accepted by
 * argument counts and text length.
 */
import { describe, expect, test } from 'vitest';
import { isAccepted, storedFormula, typedFormula } from './typed';

describe('a typed formula is stored in the grammar of files', () => {
  test.each([
    ['SUM(A1;A2)', 'SUM(A1,A2)'],
    ['IF(A1="x;y";"a;b";TEXTJOIN("; ";TRUE;A1:A2))', 'IF(A1="x;y","a;b",_xlfn.TEXTJOIN("; ",TRUE,A1:A2))'],
    ['ROUND(A1*1,5;0)', 'ROUND(A1*1.5,0)'],
    ['ROUND(1,5)', 'ROUND(1,5)'],
    ['concat(A1,_xlfn.CONCAT(B1))', '_xlfn.CONCAT(A1,_xlfn.CONCAT(B1))'],
    ['SUM(A1`', 'SUM(A1`'],
  ])('%s', (typed, stored) => {
    expect(storedFormula(typed)).toBe(stored);
  });
});

// VND has no known argument count, so it passes. The limit of 257 includes both quotes, which is
// why 255 letters pass and 256 do not.
test.each([
  ['ROUND(A1,2)', true],
  ['ROUND(A1)', false],
  ['1+IF(A1,ABS(1,2),3)', false],
  ['VND(A1)', true],
  [`"${'x'.repeat(255)}"&A1`, true],
  [`"${'x'.repeat(256)}"&A1`, false],
])('tells whether spreadsheet programs accept %s', (formula, isFine) => {
  expect(isAccepted(formula)).toBe(isFine);
});

test('is shown without the prefixes of the file', () => {
  // A prefix inside a quoted text stays, and so does that of STDEV.S, which is not among the
  // listed functions.
  const stored = '_xlfn.CONCAT("_xlfn.IFS(",_xlfn.xlookup(A1,B:B,C:C),_xlfn.STDEV.S(A1:A9))';
  expect(typedFormula(stored)).toBe('CONCAT("_xlfn.IFS(",XLOOKUP(A1,B:B,C:C),_xlfn.STDEV.S(A1:A9))');
});
