/*
 * Pins the verdicts of checkFormula against a workbook with the sheet Bảng 1 and the name Rate.
 */
import { expect, it } from 'vitest';
import { checkFormula } from './check';
import { workbookOf } from './test-workbook';

// FOO(Missing) gives "function" because the walk meets the call before its argument.
it.each([
  ['SUM(A1', 'syntax'],
  ['FOO(1)', 'function'],
  ['Missing', 'name'],
  ["'Missing'!A1", 'name'],
  ['FOO(Missing)', 'function'],
  ['[1]Sheet1!A1', 'external'],
  ['"[1]"&rate&TRUE&\'Bảng 1\'!A1', null],
  ['ABS()', null],
  [`${'1+'.repeat(4000)}FOO()`, 'function'],
])('finds what is wrong with %s', (formula, problem) => {
  expect(checkFormula(formula, workbookOf({ 'Bảng 1': {} }, { Rate: '1' }))).toBe(problem);
});
