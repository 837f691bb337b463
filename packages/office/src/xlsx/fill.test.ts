/*
 * Fills values into small workbooks and checks what the result holds: stored values, number
 * formats, alignment, merges, row heights, hidden sheets, leftover marks and warnings. Most tests
 * go the whole way: a workbook is built in memory, saved to bytes, filled by `fillWorkbookMarked`
 * with items of field, value and offset, and opened again before anything is read from it. The
 * offset counts the lines of a list from 0. Tests of refusals also ask `checkField` directly,
 * which gives a reason or null.
 */
import { cellName, parseCell, parseRange } from '@qor/core/cells';
import { defaultTime } from '@qor/core/moments';
import { namesOf, placesIn } from '@qor/core/placement';
import { newField, type TemplateField } from '@qor/core/template-fields';
import { describe, expect, test } from 'vitest';
import { createFontMetrics } from '../font-metrics';
import { writeTables } from '../tables/write-tables';
import { element, first, textOf } from '../xml';
import { storedValue } from './calculation/stored-value';
import { type TestCells, workbookOf } from './calculation/test-workbook';
import { SheetEditor } from './edit';
import type { Formatting } from './editing/cell-formats';
import { type FillOptions, fillWorkbookMarked } from './fill';
import { checkField } from './filling/target';
import type { Sheet } from './sheet';
import { contentsOf } from './test-file';
import { Workbook } from './workbook';

const at = (name: string) => parseCell(name)!;
/**
 * The day is fixed because dates typed without a year depend on today. Months count from 0 here,
 * so this is 15 March 2026.
 */
const OPTIONS: FillOptions = { metrics: createFontMetrics(() => null), now: new Date(2026, 2, 15) };
const TIME = {
  parts: ['day', 'month', 'year'],
  dateStyle: 'slash',
  clockStyle: '24',
  order: 'dateFirst',
} satisfies TemplateField['time'];
const WORDS = { ...TIME, dateStyle: 'words' } as const;
const CLOCK = { ...TIME, parts: ['hour', 'minute'] } satisfies TemplateField['time'];
const BOTH = { ...TIME, parts: [...TIME.parts, ...CLOCK.parts] } satisfies TemplateField['time'];

/**
 * The given properties come last and win over the defaults. The id "f" is what the tests of
 * refusals expect as `fieldId`.
 */
const field = (properties: Partial<TemplateField> = {}) =>
  newField({ id: 'f', sheet: 'Sheet1', cell: 'B2', ...properties });

/** Fills one value into B2 of a sheet and gives the sheet back. */
function fill(sheet: Sheet, properties: Partial<TemplateField>, value: string, options = OPTIONS): Sheet {
  const items = [{ field: field(properties), value, offset: 0 }];
  // The form is only saved here and the value goes into the reopened copy, so a test can fill one
  // form several times and compare the result with its earlier heights. A `cell` among the
  // properties moves the value away from B2.
  return Workbook.open(fillWorkbookMarked(sheet.workbook.save(), items, options).bytes).sheets[0]!;
}

/**
 * B2 holds the text in a column wide enough for the values of most tests, so that neither
 * shrinking nor wrapping interferes. Tests of narrow cells set a smaller width afterwards.
 */
function sheetOf(text: string, code?: string): Sheet {
  const sheet = workbookOf({ Sheet1: { B2: text } }).sheets[0]!;
  const { styles, archive, stylesPart } = sheet.workbook;
  if (code) sheet.setStyle(at('B2'), styles.withNumberFormat(0, code));
  sheet.setColumnWidth(2, 200);
  // The number format was added to the styles object directly, so their part has to be marked for
  // the save that follows.
  archive.markChanged(stylesPart);
  return sheet;
}

// Marks are removed first and values written second. That order is why the "{{ma}}" inside the
// value for B2 survives, while the same mark printed in C2 and D2 disappears.
test('marks that no field fills go before anything is written', () => {
  const workbook = workbookOf({
    Sheet1: {
      ...{ B2: '{{ten}}', C2: '{{ma}}', D2: 'Gửi {{ma}}, {{nơi nhận}}.', E2: '="{{"&C2', F2: 'Họ tên:' },
      ...{ B3: '{{tuổi}}', C3: '=B3+1', D3: `{{${'dài '.repeat(20)}}}` },
    },
  });
  // "&C" centres what follows and "&P" is the page number. Both codes have to survive when the
  // mark between them is taken out.
  const header = element('oddHeader', {}, ['&C{{Đơn vị}} trang &P']);
  workbook.sheets[0]!.root.children.push(element('headerFooter', {}, [header]));
  // The second field names a mark that stands in D2, but its own cell is F2. Its value therefore
  // goes behind the caption in F2, and the mark in D2 still counts as unfilled.
  const items = [
    { field: field({ placement: 'placeholder', token: 'ten' }), value: 'Mẫu {{ma}}' },
    { field: field({ cell: 'F2', placement: 'placeholder', token: 'nơi nhận' }), value: 'An' },
  ].map((item) => ({ ...item, offset: 0 }));
  const { bytes, found } = fillWorkbookMarked(workbook.save(), items, OPTIONS);
  // A name is listed once even if it stands in several cells, as "ma" does in C2 and D2.
  expect(found.unfilledMarks).toEqual(['ma', 'nơi nhận', 'tuổi', 'dài '.repeat(20), 'Đơn vị']);
  const sheet = Workbook.open(bytes).sheets[0]!;
  expect(textOf(first(sheet.root, 'headerFooter', 'oddHeader'))).toBe('&C trang &P');
  // E2 shows that a formula is left alone although its text contains "{{". C3 shows 1 because B3
  // is empty after its mark went, and an empty cell counts as 0 in "=B3+1".
  const shown = ['B2', 'C2', 'D2', 'E2', 'F2', 'B3', 'C3', 'D3'].map((cell) => sheet.displayText(at(cell)));
  expect(shown).toEqual(['Mẫu {{ma}}', '', 'Gửi , .', '{{', 'Họ tên: An', '', '1', '']);
});

describe('values that stand alone', () => {
  // The columns are the field, the typed value, the format the cell had, the stored value and the
  // format afterwards. Typed numbers use "." for thousands and "," for decimals. A time is a part
  // of a day: 18 hours are 18 / 24 = 0.75, and 13:30 is 0.5625. Each comma at the end of a format
  // divides by a thousand, so 2500000 shows as 2.5 million. A quoted "%" is plain text and does
  // not scale, which is why 50 is stored there and not 0.5.
  test.each<[string, Partial<TemplateField>, string, string | undefined, number | string | null, string]>([
    ['a number', { type: 'number' }, '1.234,5', undefined, 1234.5, 'General'],
    ['an account', { type: 'number' }, '19036725672019', undefined, 19036725672019, '0'],
    ['money', { type: 'money' }, '2.500.000', undefined, 2500000, '#,##0'],
    ['money in a currency', { type: 'money' }, '2.500.000', '0.00 "$"', 2500000, '0.00 "$"'],
    ['a quantity among whole numbers', {}, '3,5', '#,##0" m";-#,##0', 3.5, '#,##0.0" m";-#,##0.0'],
    ['a rate among whole ones', {}, '7,25%', '0%', 0.0725, '0.00%'],
    ['a rate before a sign that the format adds', { type: 'number' }, '50%', '0"%"', 50, '0"%"'],
    ['a calculated amount', {}, '9423.07692307', '#,##0', 9423.07692307, '#,##0'],
    ['a round amount', {}, '2,5 triệu', '#,##0', 2500000, '#,##0.0,," triệu"'],
    ['an hour', {}, '18', 'hh:mm', 0.75, 'hh:mm'],
    ['a date', { type: 'dateTime', time: TIME }, '2026-03-15', undefined, 46096, 'dd/mm/yyyy'],
    [
      'a date in a long form',
      { type: 'dateTime', time: TIME },
      '2026-03-15',
      'd mmm yyyy',
      46096,
      'd mmm yyyy',
    ],
    [
      'a date where a time stood',
      { type: 'dateTime', time: TIME },
      '2026-03-15',
      'h:mm',
      46096,
      'dd/mm/yyyy',
    ],
    ['a time', { type: 'dateTime', time: CLOCK }, '13:30', undefined, 0.5625, 'hh:mm'],
    ['both', { type: 'dateTime', time: BOTH }, '2026-03-15T13:30', undefined, 46096.5625, 'dd/mm/yyyy hh:mm'],
    ['a tick', { type: 'checkbox' }, 'true', undefined, '☑', 'General'],
    ['nothing', {}, '', undefined, null, 'General'],
  ])('%s', (_, properties, value, old, stored, shownAs) => {
    // The cell starts with the text "old", so the case of an empty value also proves that the
    // former content is cleared.
    const sheet = fill(sheetOf('old', old), properties, value);
    const code = sheet.workbook.styles.formatCode(sheet.styleIndex(at('B2')));
    expect([storedValue(sheet, at('B2')), code]).toEqual([stored, shownAs]);
  });

  test('a date that does not fit is written out, never as "####"', () => {
    // The width set by `sheetOf` is overridden here, since a date column of 200 would have room
    // for the date.
    const narrow = sheetOf('');
    narrow.setColumnWidth(2, 30);
    const sheet = fill(narrow, { type: 'dateTime', time: TIME }, '2026-03-15');
    expect(contentsOf(sheet)).toEqual({ B2: '15/03/2026' });
    // "inlineStr" means that the cell now holds text and not a day number. Text can wrap, whereas
    // a number that is too wide is shown as "####".
    expect(sheet.cell(at('B2'))?.attributes.t).toBe('inlineStr');
    expect(sheet.workbook.styles.alignment(sheet.styleIndex(at('B2'))).wrap).toBe(true);
  });
});

// A year is chosen for the pair, not for each date alone. With today at 28 December 2026, 1/1 by
// itself would be nearer in 2027, but together with 31/12 it gets 2026, the span that holds today.
// An end that is a few days before its start stays there: 15/12 to 12/12 counts 12 - 15 + 1 = -2
// days and is not moved to the next year.
test.each([
  [
    ['29/12', '3/1'],
    ['29/12/2026', '03/01/2027', '6'],
  ],
  [
    ['29/12/2026', '3.1'],
    ['29/12/2026', '03/01/2027', '6'],
  ],
  [
    ['22/12', '31/12'],
    ['22/12/2026', '31/12/2026', '10'],
  ],
  [
    ['2/1', '5/1'],
    ['02/01/2027', '05/01/2027', '4'],
  ],
  [
    ['1/1', '31/12'],
    ['01/01/2026', '31/12/2026', '365'],
  ],
  [
    ['1/9', '31/5'],
    ['01/09/2026', '31/05/2027', '273'],
  ],
  [
    ['15/12', '12/12'],
    ['15/12/2026', '12/12/2026', '-2'],
  ],
])('a span from and to %j has the years that bring it nearest to today', (typed, shown) => {
  const workbook = workbookOf({ Sheet1: { B2: '', B3: '', B4: '=B3-B2+1' } });
  const { styles, sheets, archive, stylesPart } = workbook;
  // The format spells out the year, so the shown text reveals which one was chosen.
  for (const cell of ['B2', 'B3']) sheets[0]!.setStyle(at(cell), styles.withNumberFormat(0, 'dd/mm/yyyy'));
  archive.markChanged(stylesPart);
  // The labels read "off from day" and "until the end of day", which makes the two fields the ends
  // of one span.
  const labels = ['Nghỉ từ ngày', 'Đến hết ngày'];
  const items = labels.map((label, index) => {
    const cell = `B${index + 2}`;
    return { field: field({ id: cell, cell, label }), value: typed[index]!, offset: 0 };
  });
  // Month 11 is December, close enough to the turn of the year for both 2026 and 2027 to be
  // possible.
  const { bytes } = fillWorkbookMarked(workbook.save(), items, { ...OPTIONS, now: new Date(2026, 11, 28) });
  const sheet = Workbook.open(bytes).sheets[0]!;
  expect(['B2', 'B3', 'B4'].map((cell) => sheet.displayText(at(cell)))).toEqual(shown);
});

// With 2 and 3.5 the sum 5.5 and the difference 1.5 gain a decimal, and so does the sum over C1.
// The product 10.5 keeps its whole format and shows 11, as does the total over it.
test('the total of what was typed has its decimals too', () => {
  const form = workbookOf({
    Sheet1: { B1: 2, B3: '=SUM(B1:B2)', C1: '=B2-B1', C2: '=B2*3', C3: '=SUM(C2:C2)', C4: '=SUM(C1)' },
  }).sheets[0]!;
  // All cells start with a whole format, including the empty B2, so any decimal in the result was
  // added by the filling.
  new SheetEditor(form.workbook, 'Sheet1').format({ range: 'B1:C4', numberFormat: '#,##0' });
  const sheet = fill(form, {}, '3,5');
  expect(['B2', 'B3', 'C1', 'C2', 'C3', 'C4'].map((cell) => sheet.displayText(at(cell)))).toEqual([
    ...['3.5', '5.5', '1.5', '11', '11', '1.5'],
  ]);
});

// The exact total is 2234567.89. Since the typed amount is whole and B1 shows no decimals, a total
// with decimals would not match the figures above it.
test('a total stays whole where the decimals of an earlier amount do not show', () => {
  const form = workbookOf({ Sheet1: { B1: 1234567.89, B3: '=SUM(B1:B2)' } }).sheets[0]!;
  new SheetEditor(form.workbook, 'Sheet1').format({ range: 'B1:B3', numberFormat: '#,##0' });
  expect(fill(form, {}, '1.000.000').displayText(at('B3'))).toBe('2,234,568');
});

test('no figure is shown as "####", nor a total', () => {
  const form = workbookOf({ Sheet1: { A2: '=B2*2', C2: '=B2+1', D2: 'x' } }).sheets[0]!;
  // Column C keeps its default width, and D2 holds a text. Both widths are set anew on each call
  // because the form is shared by the three checks.
  const shrinksAfter = (width: number, properties: Partial<TemplateField>, value: string) => {
    form.setColumnWidth(1, width);
    form.setColumnWidth(2, width);
    const sheet = fill(form, properties, value);
    // A cell without a type attribute holds a number, so even the date has to shrink and may not
    // turn into text: the formulas beside it calculate with it.
    expect(sheet.cell(at('B2'))?.attributes.t).toBeUndefined();
    return ['A2', 'B2', 'C2'].map(
      (name) => sheet.workbook.styles.alignment(sheet.styleIndex(at(name))).shrinks,
    );
  };
  expect(shrinksAfter(50, { type: 'money' }, '2.500.000.000')).toEqual([true, true, true]);
  expect(shrinksAfter(50, { type: 'money' }, '25')).toEqual([false, false, false]);
  // Only the date shrinks. The formulas give 92192 and 46097, five digits that need less room.
  expect(shrinksAfter(64, { type: 'dateTime', time: TIME }, '2026-03-15')).toEqual([false, true, false]);
});

// Each text gets one remedy and not the other. A short one without a space shrinks, while the long
// code and the text with a space wrap.
test.each([
  ['X/2', 22, { shrinks: true, wrap: false }],
  ['0461234567890', 40, { shrinks: false, wrap: true }],
  ['ca 2', 16, { shrinks: false, wrap: true }],
])('%s does not run out of its narrow column', (text, width, look) => {
  // The text in C2 keeps B2 from running over into the next cell, which an empty neighbour would
  // allow.
  const form = workbookOf({ Sheet1: { C2: 'x' } }).sheets[0]!;
  form.setColumnWidth(2, width);
  const sheet = fill(form, {}, text);
  expect(sheet.workbook.styles.alignment(sheet.styleIndex(at('B2')))).toMatchObject(look);
});

// A mark is text and stands at the left by default, while a number goes to the right. Beside a
// caption the figure is therefore aligned left explicitly; in a bordered cell the general
// alignment remains, which puts it at the right.
test.each([
  ['beside its caption, where the mark stood', undefined, 'left'],
  ['in the column of a table, at the right', { left: { style: 'thin' } }, 'general'],
])('a figure stands %s', (_, border, horizontal) => {
  const form = sheetOf('{{tien}}');
  const { styles } = form.workbook;
  if (border) form.setStyle(at('B2'), styles.withBorder(0, border));
  const sheet = fill(form, { type: 'money', placement: 'placeholder', token: 'tien' }, '5.000');
  expect(sheet.workbook.styles.alignment(sheet.styleIndex(at('B2'))).horizontal).toBe(horizontal);
  expect(storedValue(sheet, at('B2'))).toBe(5000);
});

// The column is as narrow as in the test where a date is written out as text. Here the formula in
// B3 needs the number, and that weighs more than the look.
test('a date stays one in the narrowest cell when a formula counts on from it', () => {
  const form = workbookOf({ Sheet1: { B3: '=$B$2+1' } }).sheets[0]!;
  form.setColumnWidth(2, 30);
  expect(storedValue(fill(form, { type: 'dateTime', time: TIME }, '2026-03-15'), at('B2'))).toBe(46096);
});

describe('values among text', () => {
  // A number inside a sentence becomes text, so it carries its own separators: 2500000 turns into
  // "2.500.000". The printed "20" of a year belongs to the blank and is replaced with it,
  // otherwise the line would end in "202026". Marks of other fields in the same cell are emptied,
  // which leaves the "()".
  test.each<[string, string, Partial<TemplateField>, string, string]>([
    ['after a caption', 'Số lượng: ……', { placement: 'colon', type: 'number' }, '12,5', 'Số lượng: 12,5'],
    ['behind the text', 'Số tiền', { placement: 'after', type: 'money' }, '2500000', 'Số tiền 2.500.000'],
    [
      'in place of a mark',
      'Ông {{ten}} ({{ma}})',
      { placement: 'placeholder', token: 'ten' },
      'An',
      'Ông An ()',
    ],
    [
      'in place of each equal mark',
      '{{ten}}, gọi tắt là {{ten}}.',
      { placement: 'placeholder', token: 'ten' },
      'An',
      'An, gọi tắt là An.',
    ],
    [
      'behind the text when the mark is gone',
      'Ông ',
      { placement: 'placeholder', token: 'ten' },
      'An',
      'Ông An',
    ],
    [
      'in the line of a date',
      'Hà Nội, ngày … tháng … năm 20…',
      { type: 'dateTime', time: WORDS },
      '2026-03-15',
      'Hà Nội, ngày 15 tháng 3 năm 2026',
    ],
    ['behind an indent', '\u2003Tên', {}, 'An', '\u2003An'],
  ])('%s', (_, before, properties, value, after) => {
    expect(contentsOf(fill(sheetOf(before), properties, value))).toEqual({ B2: after });
  });

  // The written value forms a run of its own with the bold look of the run that held its mark. The
  // neighbours keep theirs, and "{{b}}" goes without leaving an empty run.
  test('take the look of the place that they fill', () => {
    const sheet = sheetOf('');
    // Each run has a single property, so the name of its first child is enough to tell the looks
    // apart below.
    const run = (text: string, tag: string) => ({ text, properties: element('rPr', {}, [element(tag)]) });
    sheet.setRuns(at('B2'), [run('Ông ', 'i'), run('{{a}} và {{b}}', 'b'), run('.', 'i')]);
    const runs = fill(sheet, { placement: 'placeholder', token: 'a' }, 'An').runs(at('B2'));
    const written = runs.map(
      ({ text, properties }) => `${text}/${(properties!.children[0] as { name: string }).name}`,
    );
    expect(written).toEqual(['Ông /i', 'An/b', ' và /b', './i']);
  });
});

// A5 mixes marks of a list with one that is filled once. The single value "sáng" is repeated in A6
// and A7 because it belongs to the words of the line, but C5, where no list field stands, is not
// copied down.
test('every line of a list keeps the words around its marks', () => {
  const workbook = workbookOf({ Sheet1: { A5: '{{tu}} - {{den}}, {{ca}}', B5: 'Ca: …', C5: '{{ca}}' } });
  const mark = (token: string, cell: string, isRepeated: boolean) =>
    field({ id: token + cell, cell, placement: 'placeholder', token, isRepeated });
  const once = [mark('ca', 'A5', false), mark('ca', 'C5', false)];
  const repeated = [mark('tu', 'A5', true), mark('den', 'A5', true)];
  repeated.push(field({ cell: 'B5', placement: 'colon', isRepeated: true }));
  // The single fields come with offset 0 only. The list fields come once per offset with the
  // values 7, 8 and 9, so each value tells which line it was meant for.
  const items = [
    ...once.map((own) => ({ field: own, value: 'sáng', offset: 0 })),
    ...[0, 1, 2].flatMap((offset) => repeated.map((own) => ({ field: own, value: `${offset + 7}`, offset }))),
  ];
  const { bytes } = fillWorkbookMarked(workbook.save(), items, OPTIONS);
  expect(contentsOf(Workbook.open(bytes).sheets[0]!)).toEqual({
    ...{ A5: '7 - 7, sáng', B5: 'Ca: 7', C5: 'sáng' },
    ...{ A6: '8 - 8, sáng', B6: 'Ca: 8' },
    ...{ A7: '9 - 9, sáng', B7: 'Ca: 9' },
  });
});

// Without marks, the second value has to join the first and not replace it, with a space between
// them. Where marks exist they decide the order, and a mark that occurs twice is filled twice.
test.each([
  ['', 'An 5'],
  ['Gửi: ', 'Gửi: An 5'],
  ['{{b}}/{{a}}/{{b}}', '5/An/5'],
])('fields whose marks share the cell "%s" keep apart, also when the marks are gone', (text, filled) => {
  const items = ['a', 'b'].map((token, index) => {
    return {
      field: field({ id: token, placement: 'placeholder', token }),
      value: ['An', '5'][index]!,
      offset: 0,
    };
  });
  const { bytes } = fillWorkbookMarked(workbookOf({ Sheet1: { B2: text } }).save(), items, OPTIONS);
  expect(contentsOf(Workbook.open(bytes).sheets[0]!)).toEqual({ B2: filled });
});

test('marks that were copied down beside printed names have their lines there', () => {
  const marks = { B1: '{{ban}}', B2: '{{ban}}', B3: '{{ban}}' };
  const workbook = workbookOf({
    Sheet1: { A1: 'Phòng họp', A2: 'Sảnh', A3: 'Kho', ...marks, A4: 'Ghi chú' },
  });
  // The field names B1 alone. Its lines with offsets 1 and 2 go to B2 and B3, next to the names
  // printed there, and no rows are inserted: "Ghi chú" stays in A4.
  const tables = field({ cell: 'B1', placement: 'placeholder', token: 'ban', isRepeated: true });
  const items = ['hai', 'bốn', 'một'].map((value, offset) => ({ field: tables, value, offset }));
  const { bytes } = fillWorkbookMarked(workbook.save(), items, OPTIONS);
  expect(contentsOf(Workbook.open(bytes).sheets[0]!)).toEqual({
    ...{ A1: 'Phòng họp', B1: 'hai', A2: 'Sảnh', B2: 'bốn', A3: 'Kho', B3: 'một', A4: 'Ghi chú' },
  });
});

test('rows grow for wrapped text, also in merged cells', () => {
  const sheet = sheetOf('');
  sheet.addMerge(parseRange('B2:C3')!);
  const text = 'Thanh toán tiền mua văn phòng phẩm quý I cho toàn công ty theo hợp đồng số 12 và các phụ lục';
  // C3 is the last cell of the merge and not the one that holds its content, yet the value is
  // accepted there. The extra height goes to the last row of the merge, so row 2 keeps the default
  // 15.
  const filled = fill(sheet, { cell: 'C3', type: 'multiline' }, text);
  expect(filled.rowHeight(2)).toBe(15);
  expect(filled.rowHeight(3)).toBeGreaterThan(15);
  expect(fill(sheet, { wraps: true }, 'An').rowHeight(3)).toBe(15);
});

test('a row grows for a text that only the indent of its cell makes wrap', () => {
  // The text cells of a report's table wrap and are indented.
  const block = { columns: [{ header: 'Việc', width: 20 }], rows: [['x']] };
  const sheet = Workbook.open(writeTables([{ name: 'Sheet1', blocks: [block] }])).sheets[0]!;
  const font = sheet.workbook.styles.fontOf(sheet.styleIndex(at('A2')));
  const room = sheet.rangeWidth(sheet.range(at('A2'))) - 5;
  let text = 'Ký';
  // Adds letters as long as the text fits the cell without its indent. The result is the widest
  // such text, so a row that grows for it can do so only if the indent was counted.
  while (OPTIONS.metrics.width(`${text} i`, font) < room) text += ' i';
  expect(fill(sheet, { cell: 'A2' }, text).rowHeight(2)).toBeGreaterThan(sheet.rowHeight(2));
});

test('no text is cut off on paper, also where a formula writes it', () => {
  const workbook = workbookOf({ Sheet1: { A1: '=VND(123456789)', B2: 'old', C3: 'x' } });
  const [sheet] = workbook.sheets;
  sheet!.addMerge(parseRange('A1:B1')!);
  const name = 'Nguyễn Hoàng Thị Phương Thảo';
  const heights = (cells: Sheet) => [1, 2, 3].map((row) => cells.rowHeight(row) > 15);
  // Row 1 is raised in both cases although no value goes there, because the formula in its merged
  // cells writes a long text. The name fits in row 2, where C2 is empty, but not in row 3, where
  // C3 holds a text.
  expect(heights(fill(sheet!, {}, name))).toEqual([true, false, false]);
  expect(heights(fill(sheet!, { cell: 'B3' }, name))).toEqual([true, false, true]);
});

test('a report shows all of a value that is written once, and keeps the rows of its list even', () => {
  const sheet = workbookOf({ Sheet1: { B2: 'Kỳ:', C2: 'x' } }).sheets[0]!;
  const period = 'Từ ngày 21/12/2026 đến ngày 27/12/2026';
  // The same long period is tried as a single value and as a line of a list. C2 is taken, so the
  // text has no free room beside it.
  const isRaised = (isRepeated: boolean) =>
    fill(sheet, { isRepeated }, period, { ...OPTIONS, replacesRows: true }).rowHeight(2) > 15;
  expect([isRaised(false), isRaised(true)]).toEqual([true, false]);
});

// E1 makes the form reach to column E, which is the limit for the merge. A long text, or a
// multiline field, takes B2:E2. A field that wraps or is aligned right stays in its own cell and
// gets a higher row instead.
test.each<[Partial<TemplateField>, number, string[], boolean]>([
  [{}, 1, [], false],
  [{}, 9, ['B2:E2'], true],
  [{ type: 'multiline' }, 1, ['B2:E2'], false],
  [{ wraps: true }, 9, [], true],
  [{ align: 'right' }, 9, [], true],
])(
  'a line of the form stays inside the form: %j, %i times as long',
  (properties, times, merges, isRaised) => {
    const form = workbookOf({ Sheet1: { E1: 'Mẫu 02', B2: 'cũ' } }).sheets[0]!;
    const sheet = fill(form, properties, 'một trăm hai mươi triệu '.repeat(times));
    expect(sheet.merges).toEqual(merges.map(parseRange));
    expect(sheet.rowHeight(2) > form.rowHeight(1)).toBe(isRaised);
  },
);

// The merge stops where something else begins: a shaded D2 leaves B2:C2. With a line to sign on, a
// filter or a list it does not happen at all. The row grows in every case, so the text stays
// readable either way.
test.each<[string, { format?: Formatting; filter?: string; isRepeated?: boolean }, string[]]>([
  ['in a frame', { format: { range: 'B2:E2', border: 'outside' } }, ['B2:E2']],
  ['beside a shaded cell', { format: { range: 'D2', fill: 'FFFF00' } }, ['B2:C2']],
  ['beside a line to sign on', { format: { range: 'C2:E2', border: 'bottom' } }, []],
  ['among the headings of a filter', { filter: 'B2:E9' }, []],
  ['in a list', { isRepeated: true }, []],
])('a long text takes no other part of the form: %s', (_, { format, filter, isRepeated = false }, merges) => {
  const workbook = workbookOf({ Sheet1: { E1: 'Mẫu 02', B2: 'cũ' } });
  const form = workbook.sheets[0]!;
  if (format) new SheetEditor(workbook, 'Sheet1').format(format);
  // The filter is put into the sheet as a bare element, with its range as the only attribute.
  if (filter) form.root.children.push(element('autoFilter', { ref: filter }));
  const sheet = fill(form, { isRepeated }, 'một trăm hai mươi triệu '.repeat(9));
  expect(sheet.merges).toEqual(merges.map(parseRange));
  expect(sheet.rowHeight(2)).toBeGreaterThan(form.rowHeight(1));
});

test('every line of a list is marked, formulas follow, and formats are shared', () => {
  // The total covers just B5, the one line that the list has before it is filled.
  const workbook = workbookOf({ Sheet1: { A5: 1, C6: '=SUM(B5:B5)' }, Other: {} });
  workbook.sheets[0]!.setNumber(at('B5'), 0);
  const money = field({ id: 'm', cell: 'B5', type: 'money', align: 'center', isRepeated: true });
  const items = [0, 1, 2].map((offset) => ({ field: money, value: `${offset + 1}000`, offset }));
  const sheets = { chosen: ['Sheet1'], forms: new Set(['Sheet1']), isAdded: () => false };
  const { bytes, marks } = fillWorkbookMarked(workbook.save(), items, { ...OPTIONS, sheets });
  const filled = Workbook.open(bytes);
  const sheet = filled.sheets[0]!;
  expect(marks.map(({ key, address }) => `${key} ${cellName(address)}`)).toEqual([
    'm:0 B5',
    'm:1 B6',
    'm:2 B7',
  ]);
  // Two added rows move the total from C6 to C8, and its range takes them in: 1000 + 2000 + 3000 =
  // 6000.
  expect(sheet.displayText(at('C8'))).toBe('6000');
  expect(new Set(['B5', 'B6', 'B7'].map((name) => sheet.styleIndex(at(name)))).size).toBe(1);
  // "Other" is neither a form nor ticked by the user, so it is hidden in the document.
  expect(filled.sheets.map(({ isHidden }) => isHidden)).toEqual([false, true]);
});

/** The sheets that are seen in a document, where the user has ticked some of those without fields. */
function seenIn(sheets: Record<string, TestCells>, chosen: string[], forms: string[], ticked: string[]) {
  const isAdded = (sheet: string) => ticked.includes(sheet);
  const options = { ...OPTIONS, sheets: { chosen, forms: new Set(forms), isAdded } };
  // No items are passed, so what is visible depends on the sheet options alone.
  const filled = Workbook.open(fillWorkbookMarked(workbookOf(sheets).save(), [], options).bytes);
  return filled.sheets.filter(({ isHidden }) => !isHidden).map(({ name }) => name);
}

test.each([
  [['T1'], ['T1', 'Phiếu', 'Bìa', 'Quy định']],
  [['T2'], ['T2', 'Quy định']],
  [
    ['T1', 'T2'],
    ['T1', 'T2', 'Phiếu', 'Bìa', 'Cả năm', 'Quy định'],
  ],
])(
  'a document made from %s also shows the ticked sheets that calculate from no other form',
  (chosen, shown) => {
    // "Phiếu" reaches T1 only by way of "Tính", and "Bìa" names it in lower case; both have to be
    // recognised. "Cả năm" needs T2 directly and T1 through "Phiếu", so it appears only when both
    // are chosen. "Tính" and "Danh mục" are not ticked and stay hidden.
    const sheets = {
      T1: { B1: 1 },
      T2: { B1: 2 },
      ...{ Tính: { A1: "='T1'!B1*2" }, Phiếu: { A1: '=Tính!A1' }, Bìa: { A1: '=SUM(t1!B:B)' } },
      ...{ 'Cả năm': { A1: '=T2!B1+Phiếu!A1' }, 'Quy định': { A1: 'Điều 1' }, 'Danh mục': { A1: 'kg' } },
    };
    expect(seenIn(sheets, chosen, ['T1', 'T2'], ['Phiếu', 'Bìa', 'Cả năm', 'Quy định'])).toEqual(shown);
  },
);

// The form has two numbered lines and gets three, so a sheet that copies the lines one by one
// lacks the third. The warning is expected for such copies, but not where a range or a condition
// covers the rest, or where the cells name single people in different roles. Captions decide
// between the two: "Thẻ" twice means cards, "Chủ trì" and "Thư ký" mean two roles.
test.each<[string, Record<string, TestCells>, boolean, string[]?, string[]?]>([
  ['show it by reference', { In: { A1: '=Sheet1!B5', B1: '=Sheet1!C5' } }, true],
  ['show rooms', { In: { A1: '=Sheet1!B5', B1: '=Sheet1!C5' } }, true, ['101', '102', 'Phòng khách']],
  ['show it if it is numbered', { In: { A1: '=IF(Sheet1!A5="","",Sheet1!B5)', A2: '=Sheet1!B6&":"' } }, true],
  ['look it up by number', { In: { A1: 1, B1: '=VLOOKUP(A1,Sheet1!$A:$C,2,0)' } }, true],
  [
    'show the names of its codes',
    {
      Sheet1: { A5: 1, A6: 2, D5: '="Tổ "&B5', D6: '="Tổ "&B6' },
      In: { A1: '=Sheet1!D5', A2: '=Sheet1!D6' },
    },
    true,
    ['N1', 'N2', 'N3'],
  ],
  ['show all of it', { In: { A1: '=Sheet1!B5', A2: '=Sheet1!B6', A3: '=INDEX(Sheet1!B5:B9,3)' } }, false],
  [
    'leave some out by themselves',
    { In: { A1: '=Sheet1!B5', A2: '=Sheet1!B6', A3: '=IF(SUM(Sheet1!C5:C6)>2E6,Sheet1!B6,"")' } },
    false,
  ],
  [
    'show payslips, though others have the same post',
    {
      Phiếu: {
        ...{ A1: 'Họ tên', B1: '=Sheet1!B5', A2: 'Chức vụ', B2: '=Sheet1!C5' },
        ...{ A4: 'Họ tên', B4: '=Sheet1!B6', A5: 'Chức vụ', B5: '=Sheet1!C6' },
      },
    },
    true,
    ['Lê An', 'Vũ Bình', 'Hồ Chi'],
    ['Nhân viên', 'Kế toán', 'Nhân viên'],
  ],
  [
    'name its leaders',
    { In: { A1: 'Chủ trì', B1: '=Sheet1!B5', C1: '=Sheet1!C5', A2: '="Thư ký: "&Sheet1!B6' } },
    false,
  ],
  ['name who signs', { In: { A1: 'Chủ trì', C1: 'Thư ký', A3: '=Sheet1!B5', C3: '=Sheet1!B6' } }, false],
  ['print cards', { In: { A1: 'Thẻ', C1: 'Thẻ', A2: '=Sheet1!B5', C2: '=Sheet1!B6' } }, true],
  ['name one line', { In: { A1: 'Người nhận', B1: '=Sheet1!B5', A2: 'Số tiền', B2: '=Sheet1!C5' } }, false],
  ['show the same texts of other cells', { In: { A1: '=D1', D1: 'Lê An', A2: '=D2', D2: 'Vũ Bình' } }, false],
  ['sum it up', { In: { A1: 'Cộng', B1: '=SUM(Sheet1!C5:C6)', A2: 'Bằng chữ', B2: '=VND(B1)' } }, false],
])('the preview tells of lines that are left out where formulas %s', (_, others, isTold, names, amounts) => {
  // The other sheets are spread last, so a case with its own "Sheet1" replaces the list form
  // completely, including its total.
  const workbook = workbookOf({ Sheet1: { A5: 1, A6: 2, B7: 'Cộng', C7: '=SUM(C5:C6)' }, ...others });
  const items = [names ?? ['Lê An', 'Vũ Bình', 'Hồ Chi'], amounts ?? ['500000', '200000', '300000']].flatMap(
    (values, column) =>
      values.map((value, offset) => {
        // Names are column 0 and go to B5, amounts are column 1 and go to C5.
        const cell = `${'BC'[column]}5`;
        return { field: field({ id: cell, cell, isRepeated: true }), value, offset };
      }),
  );
  const { found } = fillWorkbookMarked(workbook.save(), items, OPTIONS);
  expect(found.warnings).toEqual(isTold ? ['listCopies'] : []);
});

test.each([
  ['Họ tên: Nguyễn An   Tuổi: 60   Giới: Nam', 'Họ tên: Lê Tâm   Tuổi: 7   Giới: Nữ'],
  ['Họ tên: …… Tuổi: 60 Giới: Nam', 'Họ tên: Lê Tâm Tuổi: 7 Giới: Nữ'],
  ['Mã: 15 Tuổi: 60 Giới: Nam', 'Mã: Lê Tâm Tuổi: 7 Giới: Nữ'],
  ['Tôi tên là …… học lớp ...... giới tính ……', 'Tôi tên là Lê Tâm học lớp 7 giới tính Nữ'],
  ['Ngày …… Phòng: …… Tầng ……', 'Ngày Lê Tâm Phòng: 7 Tầng Nữ'],
  ['Sinh ngày 3 tháng 4 năm 1999, nơi sinh: Vinh', 'Sinh ngày 05 tháng 6 năm 2027, nơi sinh: 7'],
  ['vào … giờ, thứ …, ngày … tháng … năm …', 'vào Lê Tâm giờ, thứ 7, ngày 05 tháng 6 năm 2027'],
])('each caption of "%s" has its value', (text, filled) => {
  const workbook = workbookOf({ Sheet1: { A1: text } });
  // Values are dealt out by position, and a day uses up its position too: in "Sinh ngày …, nơi
  // sinh" the day is place 0, so the birthplace gets "7". Whether a value makes sense for its
  // caption does not matter here.
  const items = placesIn(text).map((place, index) => {
    const isDay = place.kind === 'day';
    const named = {
      id: `${index}`,
      cell: 'A1',
      placement: 'colon',
      token: namesOf(text, place)[0]!,
    } as const;
    return {
      field: field(isDay ? { ...named, type: 'dateTime', time: WORDS } : named),
      value: isDay ? '2027-06-05' : ['Lê Tâm', '7', 'Nữ'][index]!,
      offset: 0,
    };
  });
  const { bytes } = fillWorkbookMarked(workbook.save(), items, OPTIONS);
  expect(Workbook.open(bytes).sheets[0]!.displayText(at('A1'))).toBe(filled);
});

// No field is given a date type, so a typed date replaces the whole printed one as it stands. An
// empty value leaves dots for writing by hand but removes a printed date. In "……/……/……" the full
// date goes into the first place, and the two empty ones leave no slashes behind.
test.each([
  ['Họ và tên: Nguyễn Văn An    tuổi ………', ['Lê Tâm', '36'], 'Họ và tên: Lê Tâm    tuổi 36'],
  ['Họ và tên: Nguyễn Văn An    tuổi ……… (đủ)', ['Lê Tâm', ''], 'Họ và tên: Lê Tâm    tuổi ……… (đủ)'],
  ['Số: 15/HĐKT, ký ngày 1 tháng 2 năm 2025.', ['18/HĐKT', '5/3/2027'], 'Số: 18/HĐKT, ký ngày 5/3/2027.'],
  ['Số: 15/HĐKT, ký ngày 1 tháng 2 năm 2025.', ['18/HĐKT', ''], 'Số: 18/HĐKT, ký ngày.'],
  ['Sinh: ……/……/…… Tuổi: ………', ['5/3/1990', '', '', '36'], 'Sinh: 5/3/1990 Tuổi: 36'],
])('the fields of "%s" with %j find their places in its own words', (text, values, filled) => {
  const workbook = workbookOf({ Sheet1: { A1: text } });
  const items = placesIn(text).map((place, index) => {
    const token = namesOf(text, place)[0]!;
    return {
      field: field({ id: `${index}`, cell: 'A1', placement: 'colon', token }),
      value: values[index]!,
      offset: 0,
    };
  });
  const { bytes } = fillWorkbookMarked(workbook.save(), items, OPTIONS);
  expect(Workbook.open(bytes).sheets[0]!.displayText(at('A1'))).toBe(filled);
});

// With an empty value, the dotted line of a date has to come back character for character.
test('a day that nobody types stays to be written in by hand', () => {
  const text = 'Sinh ngày … tháng … năm ……';
  const workbook = workbookOf({ Sheet1: { A1: text } });
  const day = field({ cell: 'A1', type: 'dateTime', time: { ...defaultTime(), dateStyle: 'words' } });
  const { bytes } = fillWorkbookMarked(workbook.save(), [{ field: day, value: '', offset: 0 }], OPTIONS);
  expect(Workbook.open(bytes).sheets[0]!.displayText(at('A1'))).toBe(text);
});

test('says why a cell cannot be filled', () => {
  const workbook = workbookOf({ Sheet1: { A1: '=1', B2: 'Ông {{ten}}' } });
  // One field for each reason, in the order of the expected list. The last one names a mark that
  // B2 really has, so nothing speaks against it.
  const problems = [
    field({ sheet: 'Nope' }),
    field({ cell: '' }),
    field({ cell: 'A1' }),
    field({ placement: 'placeholder', token: 'x' }),
    field({ placement: 'placeholder', token: 'ten' }),
  ].map((place) => checkField(workbook, place));
  expect(problems).toEqual(['sheet', 'address', 'formula', 'placeholder', null]);
  // The value is empty, and the cell with the formula is refused all the same.
  const items = [{ field: field({ cell: 'A1' }), value: '', offset: 0 }];
  expect(() => fillWorkbookMarked(workbook.save(), items, OPTIONS)).toThrow(
    expect.objectContaining({
      code: 'TEMPLATE_CELL',
      details: { fieldId: 'f', cell: 'A1', reason: 'formula' },
    }),
  );
});

test('a list in a cell that is merged over two rows is refused, for its lines would overwrite each other', () => {
  const workbook = workbookOf({ Sheet1: { A3: '=SUM(A1:A2)' } });
  const editor = new SheetEditor(workbook, 'Sheet1');
  editor.merge({ range: 'A1:A2' });
  editor.merge({ range: 'B1:C1' });
  const list = field({ cell: 'A1', type: 'number', isRepeated: true });
  // A list is refused in both cells of the merge over two rows, also in A2, which is not its first
  // cell. A merge across columns is no obstacle, nor is the tall merge when the field is filled
  // once.
  const fields = [list, { ...list, cell: 'A2' }, { ...list, cell: 'B1' }, { ...list, isRepeated: false }];
  expect(fields.map((place) => checkField(workbook, place))).toEqual([
    'listInMerge',
    'listInMerge',
    null,
    null,
  ]);
  const items = ['11', '12', '13'].map((value, offset) => ({ field: list, value, offset }));
  expect(() => fillWorkbookMarked(workbook.save(), items, OPTIONS)).toThrow(
    expect.objectContaining({ details: { fieldId: 'f', cell: 'A1', reason: 'listInMerge' } }),
  );
});

// The value has two lines, which need far less than 100. The long text in the narrow A2 needs
// more, and the new height has to respect it as well.
test('a row without a height stays high enough for the longest text beside the value', () => {
  const sheet = workbookOf({ Sheet1: { A2: 'Lý do đề nghị tạm ứng '.repeat(6), B2: '' } }).sheets[0]!;
  for (const cell of ['A2', 'B2']) sheet.setStyle(at(cell), sheet.workbook.styles.withWrap(0));
  sheet.workbook.archive.markChanged(sheet.workbook.stylesPart);
  expect(fill(sheet, { type: 'multiline' }, 'một\nhai').rowHeight(2)).toBeGreaterThan(100);
});
