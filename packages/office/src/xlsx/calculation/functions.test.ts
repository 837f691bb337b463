/*
 * Pins the results of spreadsheet formulas, from sums and lookups to dates. Most cases are a
 * formula, its expected result and the cells it reads; checks turns such a table into a describe
 * block and passes each row to resultOf. Tests that need several formulas in one workbook, or
 * change the workbook between calculations, build it with workbookOf and read cells through
 * resultsOf. Errors are expected as their text, such as #N/A, even where a cell holds NA_ERROR.
 */
import { describe, expect, it } from 'vitest';
import { NA_ERROR, type SingleValue } from '../../formula/values';
import { element } from '../../xml';
import { resultOf, resultsOf, type TestCells, workbookOf } from './test-workbook';

type Case = [formula: string, result: SingleValue, cells?: TestCells];

const texts = { A1: 'a', A2: 'b' };
/**
 * Text and logicals in a range are skipped, so SUM over these cells is 2, while the same kinds
 * typed as arguments count: SUM("5",TRUE,2) is 8.
 */
const mixed = { A1: '5', A2: true, A3: 2 };
const withError = { A1: NA_ERROR, A2: 1 };
const numbers = { A1: 5, A2: 7, A3: 5, B1: 10, B2: 20, B3: 30, B4: 40 };
const table = { A1: 1, A2: 5, A3: 3, A4: 9, B1: 'a', B2: 'b', B3: 'c', B4: 'd' };

function checks(name: string, cases: readonly Case[]): void {
  describe(name, () => {
    it.each(cases)('%s', (formula, result, cells) => {
      const value = resultOf(formula, cells);
      // Numbers are compared to nine decimals because results such as 23.5/24 carry binary
      // rounding; everything else must be identical.
      if (typeof result === 'number') expect(value).toBeCloseTo(result, 9);
      else expect(value).toBe(result);
    });
  });
}

/** So many that formulas share them. */
const long = Object.fromEntries(
  Array.from({ length: 90 }, (_, index) => [
    `A${index + 1}`,
    [index, `0${index}`, 'Đỗ An', 'ĐỖ AN', 'a*', NA_ERROR, true, '', 0.3][index % 9]!,
  ]),
);

// The nine kinds of cell repeat ten times. "đỗ an" finds 20 because two kinds differ only in case,
// 1 finds just the text 01 in A2, and "<>" leaves out the ten empty texts: 90 - 10 = 80.
it.each<[string, number]>([
  ['"đỗ an"', 20],
  ['"đỗ*"', 20],
  ['1', 1],
  ['0.1+0.2', 10],
  ['"010"', 1],
  ['A6', 10],
  ['TRUE', 10],
  ['""', 10],
  ['"<>"', 80],
])('a range that several formulas search has %s as often as for the first one', (wanted, count) => {
  const formula = `=COUNTIF(A1:A90,${wanted})`;
  const places = Array.from({ length: 12 }, (_, index) => `C${index + 1}`);
  const cells = { ...long, ...Object.fromEntries(places.map((place) => [place, formula])) };
  // All twelve formulas must agree, so an answer taken from shared work cannot differ from the
  // first one.
  expect(resultsOf(workbookOf({ Sheet1: cells }), ...places)).toEqual(places.map(() => count));
});

// The two 5s in A1:A3 tie behind 7, hence rank 2. A comparison alone in SUMPRODUCT counts its TRUE
// as 1, but next to a second range it counts as 0, so the result is 0 and not 20.
checks('aggregation', [
  ['SUM("5",TRUE,2)', 8],
  ['SUM(A1:A3)', 2, mixed],
  ['SUM("x")', '#VALUE!'],
  ['SUM(A1:A2)', '#N/A', withError],
  ['COUNT(A1:A2)', 1, withError],
  ['COUNTA(1,)', 2],
  ['COUNTBLANK(A1:A5)', 3, { A1: '', A2: 0, A3: 'x' }],
  ['COUNTBLANK(A:A)', 1_048_574, { A1: '', A2: 0, A3: 'x' }],
  ['AVERAGE(A1:A2)', '#DIV/0!', texts],
  ['MIN(A1:A2)', 0, texts],
  ['MAX(-3,-1)', -1],
  ['PRODUCT(A1:A2)', 0, texts],
  ['MEDIAN(1,3,2,4)', 2.5],
  ['LARGE(A1:A3,4)', '#NUM!', numbers],
  ['SMALL(A1:A3,3)', 7, numbers],
  ['RANK(5,A1:A3)', 2, numbers],
  ['RANK(5,A1:A3,1)', 1, numbers],
  ['SUMPRODUCT(A1:A3,B1:B3)', 340, numbers],
  ['SUMPRODUCT(A1:A3,B1:B4)', '#VALUE!', numbers],
  ['SUMPRODUCT(A1:A3>5)', 1, numbers],
  ['SUMPRODUCT(A1:A3>5,B1:B3)', 0, numbers],
  ['SUBTOTAL(109,A1:A3)', 17, numbers],
]);

checks('arithmetic', [
  ['ROUND(2.5)', 3],
  ['ROUND(-2.5)', -3],
  ['ROUND(1.005,2)', 1.01],
  ['ROUND(1234.5678,-2)', 1200],
  ['ROUNDDOWN(-1.9)', -1],
  ['ROUNDUP(-1.1)', -2],
  ['INT(-1.5)', -2],
  ['MOD(-3,2)', 1],
  ['MOD(3,-2)', -1],
  ['QUOTIENT(-7,2)', -3],
  ['CEILING(-2.5,1)', -2],
  ['FLOOR(-2.5,1)', -3],
  ['FLOOR(1,0)', '#DIV/0!'],
  ['MROUND(-2.5,1)', -2],
  ['POWER(0,-1)', '#NUM!'],
  ['EXP(1000)', '#NUM!'],
  ['SUM(1E308,1E308)', '#NUM!'],
  ['LN(0)', '#NUM!'],
]);

// OR looks at every argument, so an error wins over an earlier TRUE, whereas IF leaves the branch
// it does not take unevaluated.
checks('logic', [
  ['AND()', true],
  ['OR()', false],
  ['AND(A1:A2)', true, texts],
  ['AND("yes")', '#VALUE!'],
  ['OR(TRUE,A1:A2)', '#N/A', withError],
  ['AND(TRUE,)', false],
  ['XOR(TRUE,1,1)', true],
  ['IF(FALSE,1)', false],
  ['IF(TRUE,)', 0],
  ['IF(TRUE,1,1/0)', 1],
  ['IFS(FALSE,1,TRUE,2)', 2],
  ['IFERROR(1/0,7)', 7],
  ['IFERROR(A1:A3,0)', 5, numbers],
  ['IFNA(1/0,7)', '#DIV/0!'],
  ['ISBLANK(A1)', true],
  ['ISBLANK(A1)', false, { A1: '' }],
  ['ISERR(NA())', false],
  ['SWITCH(A1,"x",1,"y",2,0)', 2, { A1: 'Y' }],
  ['SWITCH(A1,"x",1,"y",2)', '#N/A', { A1: 5 }],
  ['CHOOSE(0,1,2)', '#VALUE!'],
]);

// Numbers turn into text with a decimal comma: 12.5 has its comma at position 3, and SUBSTITUTE
// finds no point to remove in 1234.5. FIXED still writes a decimal point.
checks('text', [
  ['TEXT(45356,"dd/mm/yyyy")', '05/03/2024'],
  ['TEXT(1234567.5,"#.##0,00"" đ.""")', '1.234.567,50 đ.'],
  ['TEXT("abc","0")', 'abc'],
  ['TEXT("","0")', ''],
  ['TEXT("7,5%","0,0%")', '7,5%'],
  ['TEXT("15/8/2026","dd")', '15'],
  ['TEXT("0912345678","@")', '0912345678'],
  ['TEXT(6.25,"0,0"" đ.""")', '6,3 đ.'],
  ['TEXT(1500000,"#,##")', '1,500,000'],
  ['FIXED(1234.5)', '1,234.50'],
  ['FIXED(1234.5,1,TRUE)', '1234.5'],
  ['FIXED(-0.5,0)', '-1'],
  ['FIXED(1,-1)', '#VALUE!'],
  ['LEFT("abc")', 'a'],
  ['LEFT("abc",)', ''],
  ['RIGHT("abc",5)', 'abc'],
  ['RIGHT("abc",0)', ''],
  ['MID("abc",0,1)', '#VALUE!'],
  ['REPLACE("abc",2,1,"XY")', 'aXYc'],
  ['FIND("b","abcb",3)', 4],
  ['FIND("B","abc")', '#VALUE!'],
  ['FIND("","abc",4)', 4],
  ['FIND(",",12.5)', 3],
  ['SEARCH("B?","abc")', 2],
  ['SEARCH("x","abc",5)', '#VALUE!'],
  ['SUBSTITUTE("aaa","a","b",2)', 'aba'],
  ['SUBSTITUTE("aaa","a","b",0)', 'aaa'],
  ['SUBSTITUTE("aaa","","b")', 'aaa'],
  ['SUBSTITUTE(1234.5,".","")*1', 1234.5],
  [`SUBSTITUTE(REPT("a",30000),"a",REPT("b",30000))`, '#VALUE!'],
  ['TEXTJOIN("-",TRUE,A1:B2)', 'a-b', texts],
  ['TRIM("  a  b ")', 'a b'],
  ['PROPER("o\'neil 2nd đơn giá")', "O'Neil 2Nd Đơn Giá"],
  ['REPT("ab",20000)', '#VALUE!'],
  ['LEN(CHAR(70000))', 1],
  ['VND(745200)', 'Bảy trăm bốn mươi lăm nghìn, hai trăm đồng chẵn.'],
  ['TF(1000000000000000)', '#NUM!'],
]);

// A sum range of another size is stretched from its top left cell: B1 becomes B1:B3 and gives 10 +
// 30 = 40. B3:A1 is the same as A1:B3, so there the sum comes from column A: 5 + 5 = 10.
checks('conditions', [
  ['SUMIF(A1:A3,">5")', 7, numbers],
  ['SUMIF(A1:A3,5,B1)', 40, numbers],
  ['SUMIF(A1:A3,"x*",B1:B3)', 10, { A1: 'xa', A2: 'Xb', B1: 10, B2: 'q' }],
  ['SUMIFS(B1:B3,A1:A3,5,B1:B3,">10")', 30, numbers],
  ['SUMIFS(B1:B3,A1:A3)', '#VALUE!', numbers],
  ['SUMIF(A1:A3,5,B3:A1)', 10, numbers],
  ['COUNTIF(A:A,"<>5")', 1_048_574, numbers],
  ['COUNTIF(A1:A3,">"&A1)', 1, { A1: 7.125, A2: 7, A3: 7.5 }],
  ['COUNTIF(A1:A9,"<>")', 2, { A1: 1, A2: '', A3: 'x' }],
  ['AVERAGEIF(A1:A3,">9")', '#DIV/0!', numbers],
]);

// Đức has to sort between An and Giang for Hòa to land on 3; by character code it would come after
// Yến. INDEX hands AVERAGE a reference, so the empty B7 is skipped and the mean is 15, not 10.
checks('lookups', [
  ['MATCH(25,B1:B4)', 2, numbers],
  ['MATCH(5,B1:B4)', '#N/A', numbers],
  ['MATCH(25,B1:B4,-1)', 2, { B1: 40, B2: 30, B3: 20, B4: 10 }],
  ['MATCH("a*c",A1:A3,0)', 3, { A1: 'abcd', A2: 5, A3: 'ABC' }],
  ['VLOOKUP(4,A1:B4,2)', 'a', table],
  ['VLOOKUP(3,A1:B4,2,FALSE)', 'c', table],
  ['VLOOKUP(3,A1:B4,2,C1)', 'c', table],
  ['VLOOKUP(3,A1:B4,2,)', 'c', table],
  ['MATCH("Hòa",A1:A4)', 3, { A1: 'An', A2: 'Đức', A3: 'Giang', A4: 'Yến' }],
  ['VLOOKUP("đ1",A1:B2,2,FALSE)', 7, { A1: 'x', A2: 'Đ1', B2: 7 }],
  ['VLOOKUP(4,A1:B4,0)', '#VALUE!', table],
  ['VLOOKUP(4,A1:B4,3)', '#REF!', table],
  ['HLOOKUP(20,B1:C2,2,0)', 'x', { B1: 10, C1: 20, C2: 'x' }],
  ['XLOOKUP(7,A1:A4,B1:B4,"none")', 'none', table],
  ['SUM(XLOOKUP(7,A1:A3,A1:B3))', 27, numbers],
  ['INDEX(A1:B4,2,2)', 'b', table],
  ['INDEX(A1:B1,2)', 'a', table],
  ['SUM(INDEX(A1:B3,0,2))', 60, numbers],
  ['AVERAGE(B1:B2,INDEX(B1:B9,7))', 15, numbers],
  ['INDEX(A1:B4,5,1)', '#REF!', table],
]);

// The clock stands at 23:30 on 5 March 2024, day 45356. Of the holidays 45357 and 45360 the second
// is a Saturday, so only one of the six working days is lost, and the reversed dates make the
// count -5.
checks('dates', [
  ['DATEVALUE("2024-03-05")', 45356],
  ['DATEVALUE("5.3.2024")', 45356],
  ['DATEVALUE("2024/03/05")', '#VALUE!'],
  ['DATE(2024,13,1)=DATE(2025,1,1)', true],
  ['YEAR(DATE(99,1,1))', 1999],
  ['EDATE("31/1/2024",1)=DATE(2024,2,29)', true],
  ['EOMONTH("15/2/2023",0)=DATE(2023,2,28)', true],
  ['DATEDIF("31/1/2020","1/3/2020","M")', 1],
  ['DATEDIF("31/1/2020","1/3/2020","D")', 30],
  ['DATEDIF("1/3/2020","31/1/2020","D")', '#NUM!'],
  ['WEEKDAY("10/3/2024")', 1],
  ['WEEKDAY("10/3/2024",2)', 7],
  ['TODAY()', 45356],
  ['NOW()-TODAY()', 23.5 / 24],
  ['HOUR(45356.75)', 18],
  ['MINUTE("9:15")&":"&SECOND(9/24-0.000001)', '15:0'],
  ['DATE(YEAR(A1),MONTH(A1),DAY(A1))', 0],
  ['DAY(EDATE(DATE(1900,1,31),1))', 28],
  ['TIME(25,0,0)', 1 / 24],
  ['YEAR(-1)', '#NUM!'],
  ['YEAR(1E12)', '#NUM!'],
  ['NETWORKDAYS("4/3/2024","11/3/2024")', 6],
  ['NETWORKDAYS("11/3/2024","4/3/2024",A1:A2)', -5, { A1: 45357, A2: 45360 }],
  ['NETWORKDAYS(1,100002)', '#NUM!'],
  ['WORKDAY("8/3/2024",1)=DATE(2024,3,11)', true],
  ['WORKDAY("11/3/2024",-1)=DATE(2024,3,8)', true],
  ['WORKDAY("9/3/2024",0)=DATE(2024,3,9)', true],
  ['WORKDAY("9/3/2024",10,A1)=DATE(2024,3,25)', true, { A1: 45357 + 7 }],
]);

describe('what other programs work out and this one does not', () => {
  it.each<[string, string]>([
    ['WEEKDAY(45356,11)', '#NUM!'],
    ['DATEDIF(1,45356,"MD")', '#NUM!'],
    ['SUBTOTAL(7,A1:A3)', '#VALUE!'],
    ['XLOOKUP(4,A1:A4,B1:B4,,1)', '#VALUE!'],
  ])('%s is an error only where the file has no result', (formula, error) => {
    // Here an earlier result stands, so the unsupported formula leaves it alone; Z1 below has none
    // and shows the error.
    expect(resultOf(formula, table)).toBe('kept');
    expect(resultsOf(workbookOf({ Sheet1: { ...table, Z1: `=${formula}` } }), 'Z1')).toEqual([error]);
  });
});

it('leaves subtotals out of a subtotal', () => {
  const groups = {
    A1: 1,
    A2: 2,
    A3: '=SUBTOTAL(9,A1:A2)',
    A4: 4,
    A5: '=SUBTOTAL(9,A4)',
    A6: '=SUBTOTAL(9,A1:A5)',
  };
  // A6 adds 1 + 2 + 4 and passes over A3 and A5; counting them as well would give 14.
  expect(resultsOf(workbookOf({ Sheet1: groups }), 'A3', 'A6')).toEqual([3, 7]);
});

it('leaves rows that nobody sees out of a subtotal', () => {
  const workbook = workbookOf({
    Sheet1: { A1: 1, A2: 2, A3: 4, A4: '=SUBTOTAL(9,A1:A3)', A5: '=SUBTOTAL(109,A1:A3)' },
  });
  const [sheet] = workbook.sheets;
  // A row hidden by hand still counts for 9 but not for 109: 7 against 1 + 4 = 5.
  sheet!.rows.get(2)!.node.attributes.hidden = '1';
  expect(resultsOf(workbook, 'A4', 'A5')).toEqual([7, 5]);
  // Once the sheet has a filter with a condition, the hidden row counts as filtered out, and 9
  // drops it too.
  sheet!.root.children.push(element('autoFilter', { ref: 'A1:A3' }, [element('filterColumn')]));
  expect(resultsOf(workbook, 'A4', 'A5')).toEqual([5, 5]);
});

it('counts days from 1904 where the workbook does', () => {
  const workbook = workbookOf({ Sheet1: { A1: '=DATEVALUE("5/3/2024")' } });
  Object.defineProperty(workbook, 'uses1904', { value: true });
  // The 1904 count starts 1462 days later: 45356 - 1462 = 43894.
  expect(resultsOf(workbook, 'A1')).toEqual([43894]);
});
