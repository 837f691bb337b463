/*
 * Pins down in tables what formatNumber, formatColor and isDateCode give for a value and a format
 * code. The rows cover plain numbers, the general format, colours, the accounting format and
 * moments, with the fallbacks between sections among them. The expected texts are exact, so a
 * change in rounding, sign or spacing shows up here.
 */
import { describe, expect, it } from 'vitest';
import { formatColor, formatNumber, isDateCode } from './format';

describe('number format codes', () => {
  // Two commas divide by a thousand twice, so 12345678 becomes 12.35 and shows as 12. The sign of
  // -0.001 is dropped because "0.00" has no digit from 1 to 9. In "0;;" the section for negative
  // numbers is there but empty, so -7 shows nothing. The phone number fills its places from the
  // right, and the tenth place, a "0" without a digit left, writes a zero.
  it.each<[number, string, string]>([
    [1234.5, '#,##0.00', '1,234.50'],
    [-1234.5, '#,##0.00', '-1,234.50'],
    [-1234.5, '#,##0.00;(#,##0.00)', '(1,234.50)'],
    [0.125, '0.00%', '12.50%'],
    [0.285, '0%', '29%'],
    [1.005, '0.00', '1.01'],
    [2.5, '0', '3'],
    [-0.001, '0.00', '0.00'],
    [12345678, '#,##0,,', '12'],
    [1234567, '#,##0.0,,', '1.2'],
    [1234567, '0.00," k"', '1234.57 k'],
    [12345, '0.00E+00', '1.23E+4'],
    [0.00012, '0.00E+00', '1.20E-4'],
    [5, '00000', '00005'],
    [0.5, '#.##', '0.5'],
    [1234.5678, '#,##0.0#', '1,234.57'],
    [3.5, '# ?/?', '4 ?/?'],
    [7, '0;;', '7'],
    [-7, '0;;', ''],
    [100, '[Red]0.00', '100.00'],
    [1500000, '#,##0\\ "đồng"', '1,500,000 đồng'],
    [1500, '[$₫-42A]#,##0', '₫1,500'],
    [7, '"a;b"0;-0', 'a;b7'],
    [0.3, '#,###', ''],
    [912345678, '0000\\ 000\\ 000', '0912 345 678'],
    [-1234567, '#\\.###\\.##0" đ"', '-1.234.567 đ'],
    [5, '"HĐ-"00\\/0000', 'HĐ-00/0005'],
    [Number.NaN, 'dd/mm/yyyy', 'NaN'],
  ])('shows %d under %s as "%s"', (value, code, text) => {
    expect(formatNumber(value, code)).toBe(text);
  });

  // Below 10 ** 11 a number keeps eleven significant digits; from there on it is rounded to a
  // whole one, so -123456789012.5 becomes -123456789013 and long account numbers stay intact.
  it.each<[number, string]>([
    [1 / 3, '0.33333333333'],
    [0.1 + 0.2, '0.3'],
    [1.23456789012345, '1.2345678901'],
    [1e21, '1e+21'],
    [0.0000001, '1e-7'],
    [-0, '0'],
    [19036825672019, '19036825672019'],
    [-999999999999999, '-999999999999999'],
    [1234567890123456, '1234567890123456'],
    [126293201971875.7, '126293201971876'],
    [-123456789012.5, '-123456789013'],
    [12345678901.25, '12345678901'],
  ])('shows %d as a general number', (value, text) => {
    expect(formatNumber(value, 'General')).toBe(text);
    expect(formatNumber(value, '@')).toBe(text);
  });

  // Colours are numbered from 1, so red is 3 and magenta 7. Zero falls back to the first section
  // when there is no third, and a text needs a section with "@".
  it.each<[string, number[]]>([
    ['#,##0;[Red]-#,##0', [0, 3, 0, 0]],
    ['[Blue]0;[Red]-0;[color 10]0;[Magenta]@', [5, 3, 10, 7]],
    ['[$-409][Red]0', [3, 3, 3, 0]],
    ['"[Red]"0;[h]:mm', [0, 0, 0, 0]],
    ['[Red][>100]0;[Blue]0', [0, 0, 0, 0]],
  ])('colours a positive and a negative number, zero and a text by their sections of %s', (code, colors) => {
    expect([5, -5, 0, 'x'].map((value) => formatColor(value, code))).toEqual(colors);
  });

  it('shows a dash for nothing in the accounting format', () => {
    // Gaps such as "_(" and fills such as "* " write nothing. For zero the "??" stays empty too,
    // which leaves just the quoted dash.
    const code = '_(* #,##0_);_(* \\(#,##0\\);_(* "-"??_);_(@_)';
    expect([1200, -1200, 0].map((value) => formatNumber(value, code))).toEqual(['1,200', '(1,200)', '-']);
  });

  // Serial 45000 is 15/03/2023 and .75 is 18:00. A negative serial, or one too large for a Date,
  // falls back to the general number. 0.9999999 must not round up to the next day.
  it.each<[number, string, string]>([
    [45000.75, 'dd/mm/yyyy h:mm', '15/03/2023 18:00'],
    [45000.75, 'd-mmm-yy', '15-Mar-23'],
    [45000.75, 'h:mm AM/PM', '6:00 PM'],
    [45000.75, 'dddd, mmmm d', 'Wed, Mar 15'],
    [45000.75, '[$-42A]dddd, d mmmm', 'Thứ Tư, 15 Tháng 03'],
    [45000.75, '"Ngày "dd" tháng "mm" năm "yyyy', 'Ngày 15 tháng 03 năm 2023'],
    [45000.7535, 'hh" giờ "mm" phút"', '18 giờ 05 phút'],
    [45000.75, '[$-409]d\\ mmm;@', '15 Mar'],
    [0.5, 'h:mm A/P', '12:00 PM'],
    [0.5, 'mm:ss', '00:00'],
    [1.5, '[h]:mm', '36:00'],
    [0.125, '[mm]:ss', '180:00'],
    [0.9999999, 'hh:mm:ss', '23:59:59'],
    [0.7 * 3 - 0.1, '[h]:mm', '48:00'],
    [1, 'dd/mm/yyyy', '31/12/1899'],
    [60, 'dd/mm/yyyy', '28/02/1900'],
    [61, 'dd/mm/yyyy', '01/03/1900'],
    [-3, 'dd/mm/yyyy', '-3'],
    [1e12, 'dd/mm/yyyy', '1000000000000'],
  ])('shows the moment %d under %s as "%s"', (value, code, text) => {
    expect(formatNumber(value, code)).toBe(text);
  });

  it('counts days from 1904 where the workbook does', () => {
    expect(formatNumber(0, 'dd/mm/yyyy', { uses1904: true })).toBe('01/01/1904');
  });

  it('tells dates from numbers by the letters outside texts and brackets', () => {
    // "[h]" is the bracket kind that counts as a date, while quoted, escaped and other bracketed
    // letters do not. Seconds alone are not enough either.
    const codes = ['dd/mm/yyyy', '[h]:mm', '0.00" days"', '[Red]0', '\\d0', 'General', '[$-42A]0', 'ss'];
    expect(codes.map(isDateCode)).toEqual([true, true, false, false, false, false, false, false]);
  });
});
