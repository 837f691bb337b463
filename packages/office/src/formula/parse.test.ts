/*
 * Checks how formulas are grouped, which ones are refused and how they are cut into tokens. Trees
 * are compared as text: a helper writes each parsed tree back with its operations in parentheses,
 * so the grouping can be read straight from the expected string.
 */
import { describe, expect, it } from 'vitest';
import { type FormulaNode, parseFormula } from './parse';
import { tokenize } from './tokens';

/** The tree with every operation in parentheses. */
function show(node: FormulaNode): string {
  switch (node.type) {
    case 'value':
      return JSON.stringify(node.value);
    case 'error':
      return node.code;
    case 'range':
      // Only the first corner is written, column before row, so B:B shows as <2:null> and 2:2 as
      // <null:2>.
      return `${node.reference.sheet ?? ''}<${node.reference.from.column}:${node.reference.from.row}>`;
    case 'name':
      return node.name;
    case 'call':
      return `${node.name}(${node.args.map(show).join(',')})`;
    case 'unary':
      return `(${node.operator}${show(node.value)})`;
    case 'binary':
      return `(${show(node.left)}${node.operator}${show(node.right)})`;
    case 'percent':
      return `(${show(node.value)}%)`;
    case 'missing':
      return '?';
  }
}

describe('formula parser', () => {
  it.each([
    ['1+2*3', '(1+(2*3))'],
    ['2^3^2', '((2^3)^2)'],
    ['-2^2', '((-2)^2)'],
    ['-A1%', '(-(<1:1>%))'],
    ['1+2%', '(1+(2%))'],
    ['10-2-3', '((10-2)-3)'],
    ['1<2=TRUE', '((1<2)=TRUE)'],
    ['SUM(A1,)', 'SUM(<1:1>,?)'],
    ['sum(;)', 'SUM(?,?)'],
    ['_xlfn.XLOOKUP(A1,B:B,2:2)', 'XLOOKUP(<1:1>,<2:null>,<null:2>)'],
    ['_xlfn._xlws.SORT(1)', 'SORT(1)'],
    ['[1]!MyFunc(1)', 'MYFUNC(1)'],
    ['LOG10(5)', 'LOG10(5)'],
    ['TỔNG(Thuế_A1)', 'TỔNG(Thuế_A1)'],
    ["BảngLương!A1&'It''s'!B2", "(BảngLương<1:1>&It's<2:2>)"],
    ['#n/a&"say ""A1"""', '(#N/A&"say \\"A1\\"")'],
    ['1.5E+3+.5', '(1500+0.5)'],
  ])('reads %s', (formula, tree) => {
    expect(show(parseFormula(formula))).toBe(tree);
  });

  // The second entry is a part of the expected error message, since toThrow looks for a given
  // string within it.
  it.each([
    ['{1,2}', 'unexpected'],
    ['=1', 'unexpected'],
    ['A1 B1', 'rest'],
    ['SUM(1', 'missing )'],
    ['1+', 'incomplete'],
    ['`', 'unknown character'],
    ['1.5:3', 'unknown character'],
    ['1A', 'unknown character'],
    ['A:XFE', 'reference'],
    ['1:1048577', 'reference'],
    ["'x[1]'!A1", 'other workbook'],
    ['[1]Sheet1!A1', 'other workbook'],
    ['1'.repeat(8193), 'too long'],
    [`${'('.repeat(64)}1${')'.repeat(64)}`, 'too deep'],
  ])('cannot read %s', (formula, message) => {
    expect(() => parseFormula(formula)).toThrow(message);
  });

  // The whole formula takes one of the 64 levels itself, which leaves 63 for parentheses; the
  // table above shows 64 failing.
  it('reads 63 nested parentheses', () => {
    // Parentheses leave no node of their own, so just the 1 remains.
    expect(show(parseFormula(`${'('.repeat(63)}1${')'.repeat(63)}`))).toBe('1');
  });

  it('cuts a formula into tokens that make it up again', () => {
    // R2D2 and ABCD1 begin or look like cells but must come out as names: letters follow R2, and
    // ABCD has more than three letters.
    const formula = `'My sheet'!$B$2:C4 &"A1"+R2D2+1:3+ABCD1`;
    const tokens = tokenize(formula);
    expect(tokens.map((token) => token.text).join('')).toBe(formula);
    expect(tokens.map((token) => token.kind).join(' ')).toBe(
      'range space operator string operator name operator range operator name',
    );
  });
});
