import { expect, describe as group, it } from 'vitest';
import { describe, fieldsFromPlaceholders, placeholdersIn, uniqueLabel } from './placeholders';
import { fieldsSchema } from './template-fields';

group('marks in template files', () => {
  it('are found exactly as written', () => {
    const text = `{{a}} {{ b }} {{}} {{c\nd}} {{${'e'.repeat(61)}}} {{a}}`;
    expect(placeholdersIn(text)).toEqual(['a', ' b ', 'a']);
  });

  it.each([
    ['HoTen', { label: 'Họ và tên', source: 'displayName' }],
    ['ho_ten', { label: 'Họ và tên', source: 'displayName' }],
    ['họ tên', { label: 'Họ và tên', source: 'displayName' }],
    ['so_tien_tam_ung', { label: 'So tien tam ung', type: 'money' }],
    ['ngày_ký', { label: 'Ngày ký', type: 'dateTime' }],
    ['employeeCode', { label: 'Employee code', type: 'text' }],
    ['Mã QR Đơn', { label: 'Mã QR Đơn', type: 'text' }],
  ])('tell what %s is about', (token, expected) => {
    expect(describe(token)).toEqual(expected);
  });

  it('become fields, a repeated one showing what the first is given', () => {
    const places = [
      ['A', 'name'],
      ['A', 'Name'],
      ['B', 'name'],
      ['B', 'reason'],
      ['B', 'lydo'],
      ['B', '....'],
      ['B', '..'],
    ].map(([sheet = '', token = ''], index) => ({ sheet, token, cell: `C${index + 1}` }));
    const fields = fieldsSchema.parse(fieldsFromPlaceholders(places, () => crypto.randomUUID()));
    expect(fields.map(({ label, source, pattern }) => [label, source, pattern])).toEqual([
      ['Họ và tên', 'displayName', ''],
      ['Họ và tên (2)', 'pattern', '{Họ và tên}'],
      ['Họ và tên', 'displayName', ''],
      ['Lý do', 'none', ''],
      ['Lý do (2)', 'none', ''],
      ['', 'none', ''],
      ['(2)', 'none', ''],
    ]);
    expect(fields[1]).toMatchObject({ placement: 'placeholder', token: 'Name', cell: 'C2', type: 'text' });
  });

  it('never get a label that is too long', () => {
    const taken = new Set<string>();
    const labels = Array.from({ length: 120 }, () => uniqueLabel('Đ'.repeat(80), taken));
    expect(new Set(labels).size).toBe(120);
    expect(Math.max(...labels.map((label) => label.length))).toBe(80);
    expect(labels[1]).toBe(`${'Đ'.repeat(75)} (2)`);
  });
});
