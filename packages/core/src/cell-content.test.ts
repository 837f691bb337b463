/*
 * Checks the two ways a typed value leaves a field: as content for a worksheet cell and as text
 * for a sentence. Each row of the table runs one value through both `cellValue` and `displayText`,
 * since the two may differ. The second table covers amounts with units, which `writtenText` must
 * keep.
 */
import { expect, it } from 'vitest';
import { type CellContent, cellValue, displayText, writtenText } from './cell-content';
import { DEFAULT_TIME } from './moments';
import { newField, type TemplateField } from './template-fields';

/**
 * A date in words has no matching cell format, so it is expected as plain text and not as a
 * moment.
 */
const WORDS = { ...DEFAULT_TIME, dateStyle: 'words' } as const;

// An empty checkbox shows the difference: the cell gets an open box, the sentence nothing. Digits
// that would suffer as a number, by leading zeros or sheer length, stay text.
it.each<[Partial<TemplateField>, string, CellContent, string]>([
  [{ type: 'checkbox' }, 'true', { kind: 'text', value: '☑' }, '☑'],
  [{ type: 'checkbox' }, '', { kind: 'text', value: '☐' }, ''],
  [{ type: 'money' }, '', { kind: 'text', value: '' }, ''],
  [{ type: 'money' }, '1.500.000 đ', { kind: 'number', value: 1500000, format: '#,##0' }, '1.500.000'],
  [{ type: 'number' }, '1234567.5', { kind: 'number', value: 1234567.5 }, '1.234.567,5'],
  [
    { type: 'number' },
    '9704366812345679',
    { kind: 'text', value: '9704366812345679', wraps: false },
    '9704366812345679',
  ],
  [{ type: 'money' }, '0012345', { kind: 'text', value: '0012345', wraps: false }, '0012345'],
  [{ type: 'money' }, '8,25%', { kind: 'number', value: 0.0825, format: '0.00%' }, '8,25%'],
  [{ type: 'number' }, '273123456', { kind: 'number', value: 273123456 }, '273123456'],
  [
    { type: 'dateTime' },
    '2026-11-30',
    { kind: 'moment', value: '30/11/2026', moment: '2026-11-30', format: 'dd/mm/yyyy' },
    '30/11/2026',
  ],
  [
    { type: 'dateTime', time: WORDS },
    '2026-11-30',
    { kind: 'text', value: 'ngày 30 tháng 11 năm 2026' },
    'ngày 30 tháng 11 năm 2026',
  ],
  [{ type: 'multiline' }, 'a\nb', { kind: 'text', value: 'a\nb', wraps: true }, 'a\nb'],
  [{ type: 'choice', allowsOther: true }, 'a', { kind: 'text', value: 'a', wraps: false }, 'a'],
])('%j with "%s"', (properties, value, content, shown) => {
  const field = newField({ id: '', sheet: 'S', ...properties });
  expect(cellValue(field, value)).toEqual(content);
  expect(displayText(field, value)).toBe(shown);
});

// Only the bare digits of "5000000đ" gain separators; the unit is put back behind the regrouped
// number.
it.each([
  ['5.000.000 đồng', '5.000.000 đồng'],
  ['5000000đ', '5.000.000đ'],
  ['8%', '8%'],
  ['250.000 đ/m2', '250.000 đ/m2'],
])('an amount of "%s" stands among other words as "%s"', (typed, written) => {
  expect(writtenText({ type: 'money', time: DEFAULT_TIME }, typed)).toBe(written);
});
