/*
 * Checks that references in a formula are moved, shared and rewritten while the text around them
 * stays as it was. Expected results are whole formulas, so a lost space or changed name would
 * show.
 */
import { describe, expect, it } from 'vitest';
import { quoteSheet } from './references';
import { mapReferences, moveFormula, sharedFormula } from './rewrite';

describe('rewriting references', () => {
  it.each<[string, number, number, string]>([
    ['A1+$B$2+B$3+$C4', 1, 1, 'B2+$B$2+C$3+$C5'],
    ['A1', -1, 0, '#REF!'],
    ['SUM(A:A)', 5, 1, 'SUM(B:B)'],
    ['SUM(2:$5)', 1, 1, 'SUM(3:$5)'],
    ['Sheet2!A1:B2', 0, 16_384, '#REF!'],
    ['"A1"&A1', 1, 0, '"A1"&A2'],
    ["[1]Sheet1!A1+'[2]x'!A1", 1, 1, "[1]Sheet1!A1+'[2]x'!A1"],
    ["Sales[[#This Row],['[A1']]]*A1", 1, 0, "Sales[[#This Row],['[A1']]]*A2"],
    ['LOG10(A1) + Rate1000000000', 1, 0, 'LOG10(A2) + Rate1000000000'],
  ])('moves %s by %i rows and %i columns', (formula, rows, columns, moved) => {
    expect(moveFormula(formula, rows, columns)).toBe(moved);
  });

  it('gives a follower of a shared formula its own text', () => {
    // From B2 to row 4, column 2 is two rows down and no columns across, so A2 becomes A4 and the
    // fixed $C$1 stays.
    expect(sharedFormula('A2*$C$1', 'B2', { column: 2, row: 4 })).toBe('A4*$C$1');
  });

  it('writes references in one form', () => {
    // Even an unchanged reference is written anew, with capitals and without needless quotes.
    expect(mapReferences("$a$1+'Sheet1'!b2 ", (reference) => reference)).toBe('$A$1+Sheet1!B2 ');
  });

  it('quotes only the sheet names that need it', () => {
    // AB12 reads like a cell, C and RC1x like R1C1 references.
    expect(['Sheet 1', 'AB12', 'C', 'RC1x', 'Data_2024', 'BảngLương', "It's"].map(quoteSheet)).toEqual([
      "'Sheet 1'",
      "'AB12'",
      "'C'",
      "'RC1x'",
      'Data_2024',
      'BảngLương',
      "'It''s'",
    ]);
  });
});
