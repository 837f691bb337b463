/*
 * Checks how entered texts, document data and patterns become the values to write, and which
 * fields are reported as invalid. The cases resolve small sets of fields against one fixed
 * context, so no result depends on the day of the run. The first group stays on a single line; the
 * second adds rows to lists, where line offsets, row numbers and copied marks matter.
 */
import { describe, expect, it } from 'vitest';
import { DEFAULT_PROFILE } from './account';
import { writtenText } from './cell-content';
import { DEFAULT_TIME, type TimePart } from './moments';
import { sourceContext } from './source-context';
import { newField, type TemplateField } from './template-fields';
import { previewDocument, resolveDocument } from './template-values';

/**
 * Months count from 0 in Date, so the moment is 1 December 2026, 14:05:09. The document date is
 * the day before, which shows which of the two a value came from.
 */
const context = sourceContext(
  {
    profile: { ...DEFAULT_PROFILE, displayName: 'Lê An' },
    title: 'Tờ trình',
    number: '12/TTr',
    documentDate: '2026-11-30',
  },
  new Date(2026, 11, 1, 14, 5, 9),
);
/** Fields are known by their labels here. */
const field = (label: string, properties: Partial<TemplateField> = {}) =>
  newField({ id: label, sheet: 'S1', cell: 'A1', label, ...properties });
const pattern = (label: string, text: string, properties: Partial<TemplateField> = {}) =>
  field(label, { source: 'pattern', pattern: text, ...properties });
/**
 * Gives values by field id. Of several lines with the same field only the last would remain, so
 * this suits cases without extra rows.
 */
const values = (fields: TemplateField[], entered: Record<string, string> = {}) =>
  Object.fromEntries(
    resolveDocument(fields, { values: entered }, context).items.map((item) => [item.field.id, item.value]),
  );

describe('the values of one line', () => {
  it('come from the field, the document, the moment or the user', () => {
    const fields = [
      field('fixed', { isFixed: true, fixedValue: 'cố định', source: 'documentTitle' }),
      field('title', { source: 'documentTitle' }),
      field('date', { source: 'documentDate', type: 'dateTime' }),
      field('now', { source: 'now', type: 'dateTime' }),
      field('name', { source: 'displayName' }),
      field('typed'),
    ];
    // Entered texts lose against fixed and automatic fields, but "name" has a source that only
    // suggests, so "Bình" wins over the profile. The document date has no clock and borrows that
    // of the moment.
    expect(values(fields, { title: 'khác', fixed: 'khác', typed: 'gõ', name: 'Bình' })).toEqual({
      fixed: 'cố định',
      title: 'Tờ trình',
      date: '2026-11-30T14:05:09',
      now: '2026-12-01T14:05:09',
      name: 'Bình',
      typed: 'gõ',
    });
    // Without a "T" in the moment there is no clock to borrow, and 00:00 stands in.
    const dateOnly = { ...context, now: '2026-11-30' };
    expect(resolveDocument(fields, { values: {} }, dateOnly).items[2]?.value).toBe('2026-11-30T00:00');
  });

  it('take days as people write them', () => {
    const signed = field('Ký', { type: 'dateTime' });
    const result = (typed: string) => resolveDocument([signed], { values: { Ký: typed } }, context);
    // "05-3-2026" is no stored moment, so it is read the way a pasted cell is. "mai" cannot be
    // read, stays as typed and then fails the check.
    expect(result('05-3-2026')).toMatchObject({ items: [{ value: '2026-03-05' }], invalid: [] });
    expect(result('mai').invalid).toEqual(['Ký']);
  });

  it.each([
    ['TT/{năm}/{ Tháng }/{Phòng}', 'TT/2026/11/KT'],
    ['{họ tên}, {ngày bằng chữ} {giờ}:{phút}', 'Lê An, ngày 30 tháng 11 năm 2026 14:05'],
    ['{ngày đầy đủ} {ngày lập} {số} {tên tờ trình}', '30/11/2026 30/11/2026 12/TTr Tờ trình'],
    ['{Tiền} {Ký}', '1.234.567,5 01/02/2026'],
    ['{Không có} {} {Khung}', '{Không có} {} {năm}'],
    ['{ngày}', 'thay'],
  ])('fill the pattern %s', (text, expected) => {
    // "Ngày" has the same key as the token {ngày}, and the field wins over the token.
    const fields = [
      pattern('p', text),
      field('Phòng'),
      field('Tiền', { type: 'money' }),
      field('Ký', { type: 'dateTime' }),
      field('Khung'),
      field('Ngày'),
    ];
    // The value of "Khung" looks like a pattern itself. It must come out as {năm}, since inserted
    // texts are not filled again.
    const entered = { Phòng: 'KT', Tiền: '1,234,567.5', Ký: '2026-02-01', Khung: '{năm}', Ngày: 'thay' };
    expect(values(fields, entered).p).toBe(expected);
  });

  it('let a pattern name the field of its own sheet before one of another sheet', () => {
    // Sheet S3 has no field with this label, so "c2" falls back to the label alone, where the last
    // field counts: "b" with "hai".
    const fields = [
      field('a', { label: 'Lý do' }),
      pattern('a2', '{Lý do}'),
      field('b', { label: 'Lý do', sheet: 'S2' }),
      pattern('b2', '{Lý do}', { sheet: 'S2' }),
      pattern('c2', '{Lý do}', { sheet: 'S3' }),
    ];
    expect(values(fields, { a: 'một', b: 'hai' })).toMatchObject({ a2: 'một', b2: 'hai', c2: 'hai' });
  });

  it('let a mark repeat the field that it names, with its kind', () => {
    const mark = { placement: 'placeholder' } as const;
    // A text mark takes over the type and raw value of the field it names, and a dateTime repeat
    // keeps its own type but also gets the raw value. "chữ" is plain text and gets the display
    // form, so 12,3450 loses its last zero.
    const fields = [
      field('Tiền', { type: 'money' }),
      field('Ký', { type: 'dateTime' }),
      pattern('tiền 2', '{Tiền}', mark),
      pattern('ký 2', '{Ký}', { type: 'dateTime' }),
      pattern('chữ', '{Tiền}'),
    ];
    const entered = { values: { Tiền: '12,3450', Ký: '2026-02-01' } };
    const { items, invalid } = resolveDocument(fields, entered, context);
    expect(items.slice(2).map((item) => [item.field.type, item.value])).toEqual([
      ['money', '12,3450'],
      ['dateTime', '2026-02-01'],
      ['text', '12,345'],
    ]);
    expect(invalid).toEqual([]);
  });

  it('say only the year of a birth where nobody knows the day', () => {
    const withParts = (...parts: TimePart[]) =>
      ({ type: 'dateTime', time: { ...DEFAULT_TIME, parts } }) as const;
    // "day" has no year among its parts and stays empty when only 1948 is known. "meeting" also
    // has an hour, so a bare year is not enough there.
    const fields = [
      field('born', withParts('day', 'month', 'year')),
      pattern('day', '{born}', withParts('day')),
      pattern('year', '{born}', withParts('year')),
      field('meeting', withParts('day', 'month', 'year', 'hour')),
    ];
    const { items, invalid } = resolveDocument(
      fields,
      { values: { born: '1948', meeting: '2027' } },
      context,
    );
    expect(items.map((item) => writtenText(item.field, item.value))).toEqual(['1948', '', '1948', '2027']);
    expect(invalid).toEqual(['meeting']);
  });

  it('are invalid when missing or of the wrong kind', () => {
    const required = { isRequired: true };
    // "fixed" is empty yet valid, because only fields that the user is asked for can be missing.
    // "pattern" is not asked for either, but its "x" is still no number.
    const fields = [
      field('blank', required),
      field('fixed', { ...required, isFixed: true }),
      field('automatic', { ...required, source: 'rowNumber' }),
      field('number', { type: 'number' }),
      pattern('pattern', 'x', { type: 'number' }),
    ];
    expect(resolveDocument(fields, { values: { blank: '  ', number: '12a' } }, context).invalid).toEqual([
      'blank',
      'number',
      'pattern',
    ]);
  });
});

describe('the values of a document', () => {
  const list = { isRepeated: true };
  // A list is the repeated fields of one row on one sheet, so these make three: row 5 and row 9 of
  // S1, and row 9 of S2.
  const fields = [
    field('Lý do', { cell: 'B1' }),
    field('no', { ...list, cell: 'A5', source: 'rowNumber' }),
    field('goods', { ...list, cell: 'B5', isRequired: true }),
    pattern('note', '{no}. {goods} ({Lý do})', { ...list, cell: 'C5' }),
    field('person', { ...list, cell: 'A9' }),
    field('other', { ...list, cell: 'A9', sheet: 'S2' }),
  ];

  it('count the lines of every list for itself and leave out what a line does not name', () => {
    // An extra row goes to the first list that has one of its ids. An empty text is enough, so the
    // row with "note" adds a line, while "Lý do" is in no list and its row is dropped. Inherited
    // names such as "constructor" must not match.
    const { items, invalid, invalidRows } = resolveDocument(
      fields,
      {
        values: { 'Lý do': 'mua', goods: 'bút', person: 'An' },
        extraRows: [
          { goods: 'giấy' },
          { person: 'Bình' },
          { 'Lý do': 'lạc' },
          { note: '' },
          { constructor: 'x' },
        ],
      },
      context,
    );
    // Row numbers count within a list, so the row for "person" in between does not raise "no".
    // Each note still shows "mua", as fields outside the list keep their first-line value.
    expect(items.map(({ field: { id }, value, offset }) => `${id}+${offset} ${value}`)).toEqual([
      'Lý do+0 mua',
      'no+0 1',
      'goods+0 bút',
      'note+0 1. bút (mua)',
      'person+0 An',
      'other+0 ',
      'no+1 2',
      'goods+1 giấy',
      'note+1 2. giấy (mua)',
      'person+1 Bình',
      'no+2 3',
      'goods+2 ',
      'note+2 3.  (mua)',
    ]);
    expect(invalid).toEqual([]);
    // There is one entry for each extra row, dropped ones included, so that an index here matches
    // the row entered.
    expect(invalidRows).toEqual([[], [], [], ['goods'], []]);
  });

  it('are shown as typed in a preview', () => {
    const typed = [field('n', { type: 'number' }), field('m', { type: 'dateTime', time: DEFAULT_TIME })];
    const shown = previewDocument(typed, { values: { n: '12a', m: '2026-01-02' } }, context);
    expect(shown.map((item) => [item.field.type, item.value])).toEqual([
      ['text', '12a'],
      ['dateTime', '2026-01-02'],
    ]);
    // The preview changes the type on a copy; the field passed in must keep its own.
    expect(typed[0]?.type).toBe('number');
  });

  it('takes repeats in its line along, and those that were copied down for its further lines', () => {
    const mark = { placement: 'placeholder', token: 'SL' } as const;
    // "SL 2" shares the row of the list and grows with it. The marks in rows 5 and 6 follow
    // directly below in the same columns, so they count as copied lines and give way. C9 has no
    // such mark above it and stays an ordinary repeat of the first line.
    const fields = [
      field('SL', { ...mark, cell: 'C4', isRepeated: true }),
      pattern('SL 2', '{SL}', { ...mark, cell: 'D4' }),
      ...['C5', 'D5', 'C6', 'D6', 'C9'].map((cell) => pattern(cell, '{SL}', { ...mark, cell })),
    ];
    const { items } = resolveDocument(fields, { values: { SL: '1' }, extraRows: [{ SL: '2' }] }, context);
    expect(items.map((item) => [item.field.id, item.offset, item.value])).toEqual([
      ...[
        ['SL', 0, '1'],
        ['SL 2', 0, '1'],
        ['C9', 0, '1'],
      ],
      ...[
        ['SL', 1, '2'],
        ['SL 2', 1, '2'],
      ],
    ]);
  });
});
