/*
 * Runs small workbooks through the calculation and compares what their cells hold afterwards. A
 * cell is given as a value, a formula, or a formula paired with its stored result, which shows
 * whether the formula was worked out or left alone. Tests that need special XML alter the workbook
 * first and only then ask resultsOf.
 */
import { describe, expect, it } from 'vitest';
import { CellError, type SingleValue } from '../../formula/values';
import { element, first } from '../../xml';
import { resultOf, resultsOf, type TestCells, workbookOf } from './test-workbook';

const cells: TestCells = { A1: 1, A2: 2, A3: 3, B1: 10, B2: 20, B3: 30, C1: 2 };

describe('formulas', () => {
  // The formula stands in row 30, as ROW() shows, so A1:A40 crosses the empty A30 and gives 0,
  // while A1:A10 misses that row. SUM(A:A,1:1) counts A1 twice: 6 + 13 = 19.
  it.each<[string, SingleValue]>([
    ['A1*2', 2],
    ['1/0', '#DIV/0!'],
    ['2^1024', '#NUM!'],
    ['-2^2', 4],
    ['2^3^2', 64],
    ['"x"="X"', true],
    ['1<"0"', true],
    ['TRUE>"z"', true],
    ['D9', 0],
    ['"a"&D9', 'a'],
    ['0.1+0.2=0.3', true],
    ['0.1+0.2-0.3', 0],
    ['+"chữ"', 'chữ'],
    ['-"chữ"', '#VALUE!'],
    ['A1:A40', 0],
    ['A1:A10', '#VALUE!'],
    ['SUM(A:A)', 6],
    ['SUM(A:A,1:1)', 19],
    ['ROWS(A1:A100)', 100],
    ['ROWS(A:A)', 1_048_576],
    ["'SHEET1'!A2", 2],
    ['Sheet9!A1', '#REF!'],
    ['ROW()', 30],
    ['ROW(B:B)', 1],
    ['COLUMN(D3:F9)', 4],
    [`${'1+'.repeat(4000)}1`, 4001],
  ])('%s', (formula, result) => {
    expect(resultOf(formula, cells)).toBe(result);
  });

  // IFERROR cannot rescue an unknown function, which raises a FormulaError and not an error value.
  it.each(['FOO(1)', 'IFERROR(FOO(1),0)', 'MyName', '[1]Sheet1!A1', "'Q1:Q4'!A1", 'ROW(1+1)', 'SUM(1', ''])(
    '%s keeps the result that the file holds',
    (formula) => {
      expect(resultOf(formula, cells)).toBe('kept');
    },
  );

  // An empty result becomes 0 only when the whole formula is done; inside it, null still equals
  // "".
  it('takes an empty cell that a lookup finds as empty', () => {
    const list = { A1: 'x', A2: 'y', B2: 0 };
    expect(resultOf('IF(VLOOKUP("x",A1:B2,2,0)="","none",1)', list)).toBe('none');
    expect(resultOf('VLOOKUP("x",A1:B2,2,0)', list)).toBe(0);
  });

  it('works through areas place by place inside SUMPRODUCT and in array formulas', () => {
    expect(resultOf('SUMPRODUCT((A1:A3>1)*B1:B3)', cells)).toBe(50);
    expect(resultOf('SUMPRODUCT($C$1*B1:B3)', cells)).toBe(120);
    expect(resultOf('SUMPRODUCT((A1:A3=2)*(A1:C1=10)*A1:C3)', cells)).toBe(20);
    const days = { A1: 45_300, A2: 45_330, A3: 45_331, B1: 1, B2: 2, B3: 4 };
    expect(resultOf('SUMPRODUCT((MONTH(A1:A3)=2)*B1:B3)', days)).toBe(6);
    const codes = { A1: 'AB1', A2: 'x', A3: 'ab2' };
    expect(resultOf('SUMPRODUCT(--ISNUMBER(SEARCH("ab",A1:A3)))', codes)).toBe(2);
    expect(resultOf('SUMPRODUCT(1/COUNTIF(A1:A4,A1:A4))', { A1: 'a', A2: 'b', A3: 'a', A4: 'b' })).toBe(2);
    // Filled rows give 1 and empty ones #DIV/0!; since 2 is never reached, the last 1 decides, in
    // row 3.
    expect(resultOf('LOOKUP(2,1/(A1:A5<>""),A1:A5)', codes)).toBe('ab2');

    const workbook = workbookOf({ Sheet1: { ...cells, D1: '=SUM(IF(A1:A3>1,B1:B3))', D2: ['=A1:A2*2', 7] } });
    const [sheet] = workbook.sheets;
    first(sheet!.cell({ row: 1, column: 4 }), 'f')!.attributes = { t: 'array', ref: 'D1' };
    // A ref of two cells makes isArrayFormula throw, so D2 keeps its 7.
    first(sheet!.cell({ row: 2, column: 4 }), 'f')!.attributes = { t: 'array', ref: 'D2:D3' };
    expect(resultsOf(workbook, 'D1', 'D2')).toEqual([50, 7]);
  });

  it('reads names of the workbook, but not those that mean something else in the sheet', () => {
    const names = { Rate: '0.1', Amounts: 'Sheet1!$B$1:$B$3', Self: 'Self+1', Outside: '[1]Sheet1!A1' };
    expect(resultOf('SUM(amounts)*Rate', cells, names)).toBe(6);
    expect(resultOf('Self', cells, names)).toBe('kept');
    expect(resultOf('Outside', cells, names)).toBe('kept');

    const workbook = workbookOf({ Sheet1: { A1: ['=Rate', 5] }, Sheet2: { A1: '=Rate' } }, names);
    const global = first(workbook.root, 'definedNames')!.children;
    // This Rate belongs to the first sheet alone, where A1 now takes neither 0.2 nor 0.1 but keeps
    // 5.
    global.push({ name: 'definedName', attributes: { name: 'Rate', localSheetId: '0' }, children: ['0.2'] });
    expect(resultsOf(workbook, 'A1')).toEqual([5]);
    expect(workbook.sheets[1]!.displayText({ row: 1, column: 1 })).toBe('0.1');
  });
});

describe('a calculation of the whole workbook', () => {
  it('leaves the cell that closes a circle as it is and goes on with its value', () => {
    const workbook = workbookOf({
      Sheet1: { A1: ['=B1+1', 5], B1: ['=A1+1', 7], C1: ['=IF(TRUE,1,C1)', 0] },
    });
    // A1 asks for B1, which finds A1 still running and keeps 7, so A1 becomes 7 + 1. C1 never
    // reads itself, because IF leaves the unused branch alone.
    expect(resultsOf(workbook, 'A1', 'B1', 'C1')).toEqual([8, 7, 1]);
  });

  it('keeps the whole circle where the workbook works circles out step by step', () => {
    const workbook = workbookOf({ Sheet1: { A1: ['=B1+1', 5], B1: ['=A1+1', 7], C1: ['=A1*2', 0] } });
    workbook.root.children.push(element('calcPr', { iterate: '1' }));
    // Here A1 is marked as part of the circle too, so its 8 is dropped for the stored 5, and C1
    // doubles that.
    expect(resultsOf(workbook, 'A1', 'B1', 'C1')).toEqual([5, 7, 10]);
  });

  it('follows a chain of 401 cells, however nested they are', () => {
    const chain: TestCells = {};
    for (let row = 1; row <= 500; row += 1) {
      chain[`A${row}`] = [`=${'IF(TRUE,'.repeat(60)}A${row + 1}+1${')'.repeat(60)}`, 0];
    }
    // With 401 formulas running, A401 may not ask for A402 and keeps 0, so A400 gives 1 and A1
    // gives 400. A402 is then worked out afresh down to A500: 99 cells.
    expect(resultsOf(workbookOf({ Sheet1: chain }), 'A1', 'A400', 'A401', 'A402')).toEqual([400, 1, 0, 99]);
  });

  it('keeps what is too large or too costly', () => {
    const wide: TestCells = { A20000: 1, Z1: ['=SUM(A1:J20000)', 'kept'], Z2: ['=SUM(A:K)', 'kept'] };
    // Each range starts one row lower, so none is shared. At nearly 200,000 values apiece, about
    // 25 of them use up MAX_STEPS, between Z25 and Z30.
    for (let row = 3; row <= 30; row += 1) wide[`Z${row}`] = [`=SUM(A${row}:J20000)`, 'kept'];
    expect(resultsOf(workbookOf({ Sheet1: wide }), 'Z1', 'Z2', 'Z25', 'Z30')).toEqual([1, 'kept', 1, 'kept']);
  });

  it('leaves a result alone that differs only beyond 15 digits', () => {
    const workbook = workbookOf({ Sheet1: { A1: ['=0.1*3', 0.3], A2: ['=0.1*3', 0.301] } });
    expect(resultsOf(workbook, 'A1', 'A2')).toEqual([0.3, 0.1 * 3]);
  });

  it('does not fill the memory with texts', () => {
    const texts: TestCells = {};
    for (let row = 1; row <= 3000; row += 1) texts[`A${row}`] = ['=REPT("a",32767)&""', 'kept'];
    // Long texts cost steps as well, so the budget runs out before A3000, and later formulas are
    // no longer evaluated.
    const [first, last] = resultsOf(workbookOf({ Sheet1: texts }), 'A1', 'A3000');
    expect([String(first).length, last]).toEqual([32_767, 'kept']);
  });

  it('stores errors as errors and touches nothing that it cannot work out', () => {
    const workbook = workbookOf({
      Sheet1: { A1: '=NA()', A2: ['=FOO()', new CellError('#N/A')], A3: '=A2' },
    });
    // A copy is needed, as cell() hands out the live node, which would always equal itself.
    const before = structuredClone(workbook.sheets[0]!.cell({ row: 2, column: 1 }));
    expect(resultsOf(workbook, 'A1', 'A3')).toEqual(['#N/A', '#N/A']);
    expect(workbook.sheets[0]!.cell({ row: 1, column: 1 })!.attributes.t).toBe('e');
    expect(workbook.sheets[0]!.cell({ row: 2, column: 1 })).toEqual(before);
  });
});
