/*
 * Checks the schemas that read a report's configuration and values, then the two functions that
 * use them: one judges a field against the others, one pairs fields with the values to write. The
 * field helper makes a usable field with a fresh id, and the cases change only the properties they
 * test.
 */
import { describe, expect, it } from 'vitest';
import {
  EMPTY_REPORT_CONFIG,
  type ReportField,
  reportConfigSchema,
  reportFieldProblem,
  reportItems,
  reportRowsSchema,
  reportValuesSchema,
} from './report-files';

const field = (properties: Partial<ReportField>): ReportField => ({
  id: crypto.randomUUID(),
  sheet: 'Báo cáo',
  cell: 'B5',
  source: 'task.title',
  detail: '',
  keepsText: false,
  ...properties,
});

describe('report files', () => {
  it('reads a configuration in its normal form', () => {
    const filter = { states: ['done'], text: '', includesSubtasks: true };
    // Without detail and keepsText the defaults must fill them in, and " b$5" is parsed and named
    // again as "B5".
    const { detail: _detail, keepsText: _keepsText, ...bare } = field({ cell: ' b$5' });
    const config = reportConfigSchema.parse({ fields: [bare], filter });
    expect(config.fields).toEqual([{ ...bare, cell: 'B5', detail: '', keepsText: false }]);
    expect(config.filter).toMatchObject({ stepsOnly: false, sort: 'report', hidesDoneSteps: false });
    expect(reportConfigSchema.parse(EMPTY_REPORT_CONFIG)).toEqual(EMPTY_REPORT_CONFIG);

    const refused = reportConfigSchema.safeParse({ fields: [field({ cell: 'P1.2' })], filter });
    expect(refused.error?.issues[0]?.message).toBe('Invalid cell');
  });

  it('names what keeps a field from being used', () => {
    const first = field({});
    expect(reportFieldProblem(field({ cell: '' }), [])).toBe('cell');
    expect(reportFieldProblem(field({ source: 'task.text' }), [])).toBe('detail');
    // A bullet is the one kind of detail that may stay empty.
    expect(reportFieldProblem(field({ source: 'task.withSubtasks' }), [])).toBeNull();
    expect(reportFieldProblem(field({}), [first])).toBe('duplicate');
    expect(reportFieldProblem(field({ sheet: 'Khác' }), [first])).toBeNull();
    // Only a field with another id can take the cell, so the list may hold the field itself.
    expect(reportFieldProblem(first, [first])).toBeNull();
  });

  it('takes values only under the keys of known sources', () => {
    const row = (key: string) => reportRowsSchema.safeParse([{ [key]: 'x' }]);
    expect(row('task.text:').success).toBe(true);
    // The source ends at the first colon; a later one belongs to the detail.
    expect(row('task.classification:Nhóm: A').success).toBe(true);
    // In turn: a detail where none belongs, a missing detail part, a source of another group, a
    // name that is only inherited, and 10 + 231 = 241 characters where 240 are allowed.
    for (const key of [
      'task.title:x',
      'task.text',
      'report.period',
      'constructor',
      `task.text:${'x'.repeat(231)}`,
    ]) {
      expect(row(key).error?.issues[0]).toMatchObject({ message: 'Unknown source', path: [0, key] });
    }
    expect(reportValuesSchema.safeParse({ 'report.period': 'x', 'work.title': 'x' }).success).toBe(true);
    expect(reportValuesSchema.safeParse({ 'report.period': 'x'.repeat(10_001) }).success).toBe(false);

    const many = Object.fromEntries(Array.from({ length: 201 }, (_, index) => [`task.text:${index}`, '']));
    expect(reportRowsSchema.safeParse([many]).error?.issues[0]?.message).toBe('Too many values');
  });

  it('writes the values of tasks line by line and every other value once', () => {
    const fields = [
      field({ source: 'report.period', keepsText: true }),
      field({ source: 'task.text', detail: '{mã}', keepsText: true }),
    ];
    const values = { 'report.period': 'Tháng 11' };
    const rows: Record<string, string>[] = [{ 'task.text:{mã}': 'A' }, {}];
    const written = reportItems(fields, { values, rows }).map(
      ({ field: { placement, isRepeated }, ...item }) => ({
        placement,
        isRepeated,
        ...item,
      }),
    );
    // The task field is replaced despite its keepsText, and the row without its key gives an empty
    // value.
    expect(written).toEqual([
      { placement: 'after', isRepeated: false, value: 'Tháng 11', offset: 0 },
      { placement: 'replace', isRepeated: true, value: 'A', offset: 0 },
      { placement: 'replace', isRepeated: true, value: '', offset: 1 },
    ]);
    // Without rows a list still writes one empty value, at offset 0.
    expect(reportItems(fields, { values, rows: [] }).map(({ value }) => value)).toEqual(['Tháng 11', '']);
  });
});
