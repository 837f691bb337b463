/*
 * Checks three levels that build on each other: whether a value suits a field, whether a field is
 * complete among its neighbours, and whether a sheet has only complete fields. The fields come
 * from one helper, and each case changes just the properties it is about.
 */
import { describe, expect, it } from 'vitest';
import { fieldProblem, isAcceptable, readySheets } from './field-checks';
import { DEFAULT_TIME } from './moments';
import { newField, type TemplateField } from './template-fields';

/**
 * Counts up so that each field gets its own id, cell and label; otherwise fields would be reported
 * as duplicates by accident.
 */
let made = 0;
const field = (properties: Partial<TemplateField> = {}) => {
  made += 1;
  return newField({ id: `field ${made}`, sheet: 'Đơn', cell: `A${made}`, label: `Ô ${made}`, ...properties });
};

describe('checks of fields', () => {
  it.each<[string, string, Partial<TemplateField>, boolean]>([
    ['a number', '12a', { type: 'money' }, false],
    ['a quantity with its unit', '20 cái', { type: 'number' }, true],
    [
      'a day for a clock',
      '2026-11-30',
      { type: 'dateTime', time: { ...DEFAULT_TIME, parts: ['hour'] } },
      false,
    ],
    ['another choice', 'c', { type: 'choice', options: ['a'] }, false],
    ['another choice where allowed', 'c', { type: 'choice', options: ['a'], allowsOther: true }, true],
    ['a fixed choice', 'c', { type: 'choice', isFixed: true }, true],
    ['nothing', '', { type: 'number' }, true],
  ])('judges %s', (_name, value, properties, expected) => {
    expect(isAcceptable(field(properties), value)).toBe(expected);
  });

  it('names the first problem of an unfinished field', () => {
    const mark = { cell: 'C1', placement: 'placeholder' } as const;
    // The problems have a fixed order: the first case lacks both cell and label, and the cell is
    // named. `{Mẫu}` fails because it refers to the field's own label, and `{constructor}` because
    // a name that objects inherit is no known label. `{lý do}` finds "Lý do" in spite of the
    // capital.
    const cases: [Partial<TemplateField>, string | null][] = [
      [{ cell: '', label: '' }, 'cell'],
      [{ label: '' }, 'label'],
      [{ type: 'dateTime', time: { ...DEFAULT_TIME, parts: [] } }, 'time'],
      [{ type: 'choice' }, 'options'],
      [{ type: 'choice', allowsOther: true }, null],
      [{ source: 'pattern', pattern: ' ' }, 'pattern'],
      [{ source: 'pattern', pattern: '{Không có}' }, 'pattern'],
      [{ source: 'pattern', pattern: '{Mẫu}', label: 'Mẫu' }, 'pattern'],
      [{ source: 'pattern', pattern: '{}{ HỌ TÊN }/{constructor}' }, 'pattern'],
      [{ source: 'pattern', pattern: '{}{ HỌ TÊN }/{lý do}' }, null],
      [{ type: 'number', isFixed: true, fixedValue: 'x' }, 'value'],
      [{ ...mark, token: 'a' }, null],
      [{ ...mark, token: 'b' }, 'duplicate'],
      [{ cell: 'C1' }, 'duplicate'],
      [{ cell: 'C1', sheet: 'Khác' }, null],
    ];
    // The second field holds mark `b` in C1. Mark `a` may share that cell, but another `b` or a
    // field that is no mark may not; C1 on another sheet is free.
    const others = [field({ label: 'Lý do', cell: 'D1' }), field({ ...mark, token: 'b' })];
    for (const [properties, problem] of cases) {
      const tried = field(properties);
      // The tried field is in the list as well and must not count as its own duplicate; it is left
      // out by its id.
      expect(fieldProblem(tried, [...others, tried]), JSON.stringify(properties)).toBe(problem);
    }
  });

  it('offers the used sheets whose fields are all complete', () => {
    const fields = [
      field({ sheet: 'B' }),
      field({ sheet: 'A' }),
      field({ sheet: 'Dở' }),
      field({ sheet: 'Dở', label: '' }),
      field({ sheet: 'Tắt' }),
      field({ sheet: 'constructor' }),
    ];
    const settings = { Tắt: { isUsed: false, title: '', typeId: null } };
    // One unfinished field rules out all of "Dở", and the settings rule out "Tắt". The rest keep
    // the order of the fields, and "constructor" must not pick up an inherited property as its
    // settings.
    expect(readySheets(fields, settings)).toEqual(['B', 'A', 'constructor']);
  });
});
