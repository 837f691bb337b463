/*
 * Pins down how cell values are converted, ordered and matched. The conversion tests come first,
 * then comparison and the choice of one value from a line, then wildcard patterns, and last the
 * criteria that filter values. Many cases use Vietnamese notation and letters, so decimal commas,
 * day-first dates and accented texts are covered beside the plain forms.
 */
import { describe, expect, it } from 'vitest';
import { compare } from './comparison';
import { criterion } from './criteria';
import {
  type CellValue,
  type Failure,
  Matrix,
  NA_ERROR,
  type SingleValue,
  single,
  toBoolean,
  toNumber,
  toText,
} from './values';
import { wildcard } from './wildcards';

/** The result of a conversion, or the code of the error that it raises. */
function outcome<T>(convert: (value: CellValue) => T, value: CellValue): T | string {
  // Turning a raised error into its code lets one table hold both numbers and failures.
  try {
    return convert(value);
  } catch (error) {
    return (error as Failure).message;
  }
}

describe('formula values', () => {
  // A dot before three digits groups thousands, so 12.250 is 12250, while 0,5 is a decimal. Dates
  // are day first: 5/3/2024 is 5 March, serial 45356, and the year 24 means 2024 but 65 means
  // 1965. A time is a share of the day, so 06:00 adds 0.25.
  it.each<[CellValue, number | string]>([
    [' -3e2 ', -300],
    ['1,234.5', 1234.5],
    ['-1,234,567', -1234567],
    ['0,5', 0.5],
    ['1.234,567', 1234.567],
    ['12.250', 12250],
    ['8,5%', 0.085],
    ['007', 7],
    ['.5', 0.5],
    ['5.', 5],
    ['50%', 0.5],
    ['5 %', 0.05],
    ['17:30', 17.5 / 24],
    ['5/3/2024', 45356],
    ['5/3/24', 45356],
    ['5/3/65', 23806],
    ['1.2.10', '#VALUE!'],
    ['2024-03-05 06:00', 45356.25],
    [true, 1],
    [undefined, 0],
    [new Matrix(['7', 'x'], 2), 7],
    [new Matrix([NA_ERROR], 1), '#N/A'],
    ['1 000', '#VALUE!'],
    ['$5', '#VALUE!'],
    ['0x10', '#VALUE!'],
    ['', '#VALUE!'],
  ])('takes %j as the number %s', (value, number) => {
    expect(outcome(toNumber, value)).toBe(number);
  });

  it.each<[CellValue, string]>([
    [0.1 + 0.2, '0.3'],
    [1 / 3, '0.333333333333333'],
    [1.2345678901234568e17, '123456789012346000'],
    [1e21, '1e+21'],
    [0.00000015, '1.5e-7'],
    [0.000001, '0.000001'],
    [-0, '0'],
    [true, 'TRUE'],
    [null, ''],
  ])('writes %d as the text %s', (value, text) => {
    expect(toText(value)).toBe(text);
  });

  it('takes only the words as truth values', () => {
    // The words match in either case but not with a space before them; among numbers only 0 is
    // false, and an empty value counts as false.
    const values = ['True', 'FALSE', ' true', 'yes', 0, -2, null];
    expect(values.map((value) => outcome(toBoolean, value))).toEqual([
      true,
      false,
      '#VALUE!',
      '#VALUE!',
      false,
      true,
      false,
    ]);
  });

  it('orders numbers before texts before booleans', () => {
    // An empty value equals 0, the empty text and false alike, although those three differ among
    // themselves, so equality here does not carry over from one pair to the next.
    const pairs = [
      [null, 0],
      [null, ''],
      [false, null],
      ['ABC', 'abc'],
      [5, '1'],
      ['z', false],
      [false, true],
      ['Đ', 'z'],
      ['Ánh', 'Bình'],
      ['m²', 'm2'],
      [null, 'a'],
    ] as const;
    expect(pairs.map(([a, b]) => Math.sign(compare(a, b)))).toEqual([0, 0, 0, 0, -1, -1, -1, -1, -1, 1, -1]);
  });

  it('takes the value of a line that stands beside the formula', () => {
    // The matrix starts at row 4 and covers rows 4 to 6. A formula in row 5 meets the empty place
    // and gets null; one in row 7 has nothing beside it and gets an error as its value.
    const column = new Matrix([1, null, 3], 1, { row: 4, column: 1 });
    const values = [4, 5, 7].map((row) => single(column, { row, column: 2 }));
    expect(values).toEqual([1, null, expect.objectContaining({ code: '#VALUE!' })]);
  });
});

describe('wildcards', () => {
  it.each<[string, string, boolean]>([
    ['a*c', 'ABC', true],
    ['a*c', 'ac', true],
    ['a*c', 'a\nc', true],
    ['a*c', 'abcd', false],
    ['*b*b', 'abcb', true],
    ['ab*b', 'ab', false],
    ['~*', '*', true],
    ['~*', 'a', false],
    ['a~b', 'A~B', true],
    ['?', '😀', true],
    ['(a.b)+', '(A.B)+', true],
    ['ĐƠN*', 'đơn giá', true],
  ])('%s against %s: %s', (pattern, text, isMatch) => {
    // The matcher gives the position of a match or -1, so 0 is a success and must not be tested
    // for truth.
    expect(wildcard(pattern)(text) >= 0).toBe(isMatch);
  });

  it('finds the leftmost match inside a text', () => {
    // With false the pattern may match a part of the text. The "b" at 1 fails, as "d" does not
    // come two places later, so the match starts at 3.
    expect(wildcard('b?d*f', false)('abcbcdef')).toBe(3);
  });

  it.each(['Việc ', 'Việc gì? '])('finds a text of thousands of letters such as "%s"', (words) => {
    const text = words.repeat(1000);
    // The three cases are the whole text in other capitals, one character too many, and a start
    // after the two characters "- ".
    const matches = [
      wildcard(text)(text.toUpperCase()),
      wildcard(text)(`${text}.`),
      wildcard(text, false)(`- ${text}`),
    ];
    expect(matches).toEqual([0, -1, 2]);
  });

  it('does not take long over a hostile pattern', () => {
    // Trying every way to share out the letters among 500 stars would practically never end; the
    // missing "b" makes the match fail.
    expect(wildcard(`${'*a'.repeat(500)}b`)('a'.repeat(30_000))).toBe(-1);
  });
});

describe('criteria', () => {
  // Numbers, texts that look like numbers, blanks and an error stand together to show what each
  // criterion leaves out: "=5" also takes the text " 5 ", but ">=10" takes 12 and not "12". "="
  // passes null alone, while an empty criterion passes the empty text too.
  const values: SingleValue[] = [5, ' 5 ', true, null, '', 'Bob', 12, '12', 0.6, NA_ERROR];
  it.each<[CellValue, SingleValue[]]>([
    [5, [5, ' 5 ']],
    ['=5', [5, ' 5 ']],
    ['<>5', [true, null, '', 'Bob', 12, '12', 0.6, NA_ERROR]],
    ['>=10', [12]],
    ['>50%', [5, 12, 0.6]],
    ['=', [null]],
    ['', [null, '']],
    ['<>', [5, ' 5 ', true, 'Bob', 12, '12', 0.6, NA_ERROR]],
    ['b*', ['Bob']],
    ['<>b*', [5, ' 5 ', true, null, '', 12, '12', 0.6, NA_ERROR]],
    ['>a', ['Bob']],
    [true, [true]],
    [NA_ERROR, [NA_ERROR]],
    [null, []],
    ['true', [true]],
    ['>=1/1/1900', [5, 12]],
  ])('%j passes its values', (wanted, passing) => {
    expect(values.filter(criterion(wanted))).toEqual(passing);
  });

  it.each<[string, SingleValue[]]>([
    ['>=6,5', [6.5, 1500]],
    ['>=1.500', [1500]],
    ['<8,5%', [0.08]],
    ['=6,5', [6.5, '6,5']],
    ['1500', [1500, '1.500']],
    ['<>6,5', [0.08, 1500, '1.500', 'Đức']],
    ['>Bình', ['Đức']],
  ])('%j is read as people in Vietnam type it', (wanted, passing) => {
    // Both 1500 and "1.500" pass the criterion 1500, as the dot groups thousands, and "<8,5%"
    // compares with 0.085, which lets 0.08 through.
    const typed: SingleValue[] = [0.08, 6.5, '6,5', 1500, '1.500', 'Đức'];
    expect(typed.filter(criterion(wanted))).toEqual(passing);
  });
});
