/*
 * Checks how a pressed cell, paragraph or blank becomes a named field, and how the list of drafts
 * changes when fields are placed, renamed or removed. Sample sheets and texts go through the
 * guessing functions, whose proposals become drafts; several tests then turn these into contract
 * fields and check them with the schema or with the range that a value would replace. Each test
 * builds its own drafts, so their order does not matter. Expected labels are compared letter by
 * letter, including case and Vietnamese accents.
 */
import { insertionRange } from '@qor/core/insertion';
import { pressStarts } from '@qor/core/placement';
import { fieldsSchema, newField } from '@qor/core/template-fields';
import type { ParagraphPlace, TableCellPlace } from '@qor/office/page-model';
import { describe, expect, it } from 'vitest';
import { sheetPreview } from '../../testing/sheet-previews';
import {
  type FieldDraft,
  fieldsForBlanks,
  fromFieldDraft,
  newTemplateField,
  pickPlace,
  withLabel,
  withoutField,
  withPlace,
} from './field-drafts';
import { isSentenceOfForm } from './pressed-cell';
import { guessFieldFromCell, guessFieldFromText, guessFieldIn, unboundBlanks } from './proposals';
import { captionInTable } from './table-captions';

/**
 * Eleven words before a colon: a long caption must be kept whole as the label.
 */
const SENTENCE = 'Chúng tôi xin cam đoan rằng mọi điều ghi sau đây';
/**
 * Matched as a part of the guess, so only the date style is fixed here and the other time settings
 * may be anything.
 */
const DATE_LINE = { type: 'dateTime', source: 'documentDate', time: { dateStyle: 'words' } };

describe('proposals', () => {
  // Several refs below have no entry here, since pressing an empty cell must find its name in the
  // cells around it. C7 shows the most: its heading is the merged B5:C5, the column number in C6
  // is passed over, and A7, trimmed, gives the row, which makes "Họ tên (dòng 1)".
  const view = sheetPreview({
    A1: 'Họ và tên:',
    B1: 'Họ và tên: ......',
    C1: 'Số: 12/TTr',
    D1: 'Hà Nội, ngày ... tháng ... năm 2026',
    A2: 'Đơn vị ……',
    A3: `${SENTENCE}: đúng`,
    B3: `${SENTENCE}:`,
    'B5:C5': { text: 'Họ tên', style: 1 },
    C6: { text: '2', style: 1 },
    A7: ' 1 ',
    B7: 'Ngày ký: {{ngày ký}}',
    A8: 'Lúc 8:30, tại ……',
    A9: 'Số tiền',
    B9: '…… đồng',
    A10: '………',
    A11: '{{stt}}',
    A12: 'Số',
    B12: '{{stt}}',
    A13: 'Chiết khấu',
    B13: '1,000,000',
    A14: '☐ Tiền mặt',
    B14: 'Chuyển khoản ❑',
  });

  // Columns are the pressed cell, its label, the placement and further properties. In C12 and C13
  // the label comes from column A, past a mark or an amount in column B. A8 keeps "8:30" within
  // its label, so the colon of a clock time ends no caption. C10 finds only dots in its row and
  // gets an empty label. C11 has a mark where the row's name would be, so its label is the heading
  // alone.
  it.each([
    ['A1', 'Họ và tên', 'after', {}],
    ['B1', 'Họ và tên', 'colon', {}],
    ['C1', 'Số', 'colon', {}],
    ['D1', 'Ngày lập', 'replace', DATE_LINE],
    ['C2', 'Đơn vị', 'replace', {}],
    ['A3', SENTENCE, 'colon', {}],
    ['B3', SENTENCE, 'after', {}],
    ['C7', 'Họ tên (dòng 1)', 'replace', { column: 'Họ tên' }],
    ['B7', 'Ngày ký', 'placeholder', { token: 'ngày ký', type: 'dateTime' }],
    ['F10', '', 'replace', {}],
    ['C10', '', 'replace', {}],
    ['C11', 'Họ tên', 'replace', { column: 'Họ tên' }],
    ['C12', 'Số', 'replace', {}],
    ['C13', 'Chiết khấu', 'replace', {}],
    ['B14', 'Chuyển khoản', 'replace', { type: 'checkbox' }],
    ['A8', 'Lúc 8:30, tại', 'colon', {}],
    ['B9', 'Số tiền', 'colon', {}],
  ])('%s is "%s"', (ref, label, placement, more) => {
    expect(guessFieldFromCell(view, ref)).toMatchObject({ label, placement, ...more });
  });

  // Headings on two levels: B3:C3 spans "cũ" and "mới", and both levels are joined, as in "Điện
  // (kWh), cũ". The band in row 5 crosses the whole table and must not become a heading. Below the
  // total come a row with its own label and captions for signing.
  const table = sheetPreview({
    'A1:D1': { text: 'BẢNG TÍNH', style: 1 },
    'A3:A4': 'Phòng',
    'B3:C3': 'Điện (kWh)',
    'D3:D4': 'Tiền',
    B4: 'cũ',
    C4: 'mới',
    'A5:D5': { text: 'TẦNG 1', style: 1 },
    A6: '101',
    A7: 'Hành lang',
    D8: { text: '0', isFormula: true, formula: '(C8-B8)*D2' },
    A9: 'Cộng',
    D9: { text: '0', isFormula: true, formula: 'SUM(D6:D8)' },
    A10: 'Đã trả',
    A12: 'Người nhận',
    C12: 'Người giao',
    C13: '(Ký tên)',
  });

  // B6 adds its row's name, but B8 has an empty cell in column A and so gets no row part. D10 lies
  // below the total and takes its row's label instead of a heading. C15 passes over the note in
  // C13 to reach "Người giao".
  it.each([
    ['B6', 'Điện (kWh), cũ (dòng 101)'],
    ['C6', 'Điện (kWh), mới (dòng 101)'],
    ['C7', 'Điện (kWh), mới (dòng Hành lang)'],
    ['A8', 'Phòng'],
    ['B8', 'Điện (kWh), cũ'],
    ['D10', 'Đã trả'],
    ['A7', 'Phòng'],
    ['C12', 'Người giao'],
    ['A15', 'Người nhận'],
    ['C15', 'Người giao'],
  ])('%s of a table is "%s"', (ref, label) => {
    expect(guessFieldFromCell(table, ref)).toMatchObject({ label });
  });

  // A day is named by the words that lead to it: "sinh ngày" behind a birth phrase, "Ngày lập"
  // when it stands alone or belongs to today. A time with its day already filled in counts as one
  // value, so "Thời gian" names it, while dotted blanks give "ngày". Across a line break the two
  // halves of a bilingual caption are joined, yet a heading in capitals above "Số:" is dropped.
  it.each([
    ['blank', ', sinh ngày ', 'sinh ngày', 'replace'],
    ['blank', 'Nơi cấp. ', 'Nơi cấp', 'replace'],
    ['paragraph', 'Kính gửi: ', 'Kính gửi', 'after'],
    ['paragraph', 'Kính gửi: Ban giám đốc', 'Kính gửi', 'colon'],
    ['paragraph', 'ngày 1 tháng 2 năm 2026', 'Ngày lập', 'replace'],
    ['paragraph', 'Tôi là An, sinh ngày … tháng … năm …', 'sinh ngày', 'replace'],
    ['paragraph', 'Sinh ngày … tháng … năm …', 'Sinh ngày', 'replace'],
    ['paragraph', 'Ông An (sinh ngày 5 tháng 3 năm 1980)', 'sinh ngày', 'replace'],
    ['paragraph', 'Thời gian: … giờ …, ngày … tháng … năm …', 'ngày', 'replace'],
    ['paragraph', 'Theo … số …… ngày … tháng … năm … của …', 'Theo', 'colon'],
    ['paragraph', 'Theo Quyết định số …/QĐ ngày … tháng … năm …', 'Theo Quyết định số', 'colon'],
    ['paragraph', 'Theo Hợp đồng số 5/HĐ ngày 5 tháng 3 năm 2025', 'Theo Hợp đồng số', 'colon'],
    ['paragraph', 'Kiểm kê lúc 8 giờ 00 ngày 31 tháng 12 năm 2025', 'Kiểm kê lúc', 'colon'],
    ['paragraph', 'Thời gian: 8 giờ 30 phút, ngày 5 tháng 2 năm 2026', 'Thời gian', 'colon'],
    ['paragraph', 'Bắt đầu: 08h30 ngày 5 tháng 2 năm 2026', 'Bắt đầu', 'colon'],
    ['paragraph', 'Hôm nay, hồi … giờ … phút, ngày … tháng … năm …', 'Ngày lập', 'replace'],
    ['paragraph', 'Giới: Nam □  Nữ □   Tuổi: ……', 'Tuổi', 'colon'],
    ['paragraph', 'Mẹ:    Lớp:', 'Mẹ', 'colon'],
    ['paragraph', 'CÔNG TY NƯỚC SẠCH\nSố: 17/GM', 'Số', 'colon'],
    ['paragraph', 'Ngày sinh\nDate of birth: 1990', 'Ngày sinh Date of birth', 'colon'],
    ['paragraph', 'Điểm học kỳ …: ……', 'Điểm học kỳ', 'colon'],
    ['paragraph', '…', '', 'replace'],
    ['paragraph', 'Tôi là …… đồng ý', 'Tôi là', 'colon'],
    ['paragraph', `${SENTENCE}: đúng`, SENTENCE, 'colon'],
    ['box', ' Xe máy, ô tô ', 'Xe máy, ô tô', 'replace'],
    ['paragraph', 'Kính gửi: {{noi_nhan}}', 'Noi nhan', 'placeholder'],
  ] as const)('a %s at "%s" is "%s"', (kind, text, label, placement) => {
    // The same string serves as the whole text and as the words before the press, so a blank is
    // tested at the end of its line.
    expect(guessFieldFromText({ kind, text, before: text })).toMatchObject({ label, placement });
  });
});

it('names a cell by the headings right above it, and by the label before a colon of its own', () => {
  // Each block holds a rival for the right name. B4 must take the nearer heading in B3, not the
  // one in B1. C6 has a lone colon on its left and must look past it to A6. B12 stands under a
  // value, so its name comes from A12.
  const view = sheetPreview({
    A1: { text: 'Mã số', style: 1 },
    B1: { text: 'Họ tên', style: 1 },
    C1: { text: 'Phòng', style: 1 },
    B2: { style: 2 },
    A3: { text: 'Số thẻ', style: 1 },
    B3: { text: 'Địa chỉ', style: 1 },
    A6: 'Khách hàng',
    B6: ':',
    A8: { text: 'Hạng mục', style: 1 },
    B8: { text: 'Đạt', style: 1 },
    C8: { text: 'Ghi chú', style: 1 },
    A9: 'Đèn',
    B9: '□',
    A11: { text: 'Đại diện', style: 1 },
    B11: 'Ông Minh',
    C11: { text: 'Chức vụ', style: 1 },
    A12: { text: 'Số tiền', style: 1 },
    B12: '500',
  });
  const labels = ['B2', 'B4', 'C6', 'C9', 'B12'].map((ref) => guessFieldFromCell(view, ref).label);
  expect(labels).toEqual(['Họ tên', 'Địa chỉ', 'Khách hàng', 'Ghi chú (dòng Đèn)', 'Số tiền']);
  // The box itself makes the field a checkbox, still named by its column and row.
  expect(guessFieldFromCell(view, 'B9')).toMatchObject({ label: 'Đạt (dòng Đèn)', type: 'checkbox' });
});

it('takes no bold day of an earlier line for a heading', () => {
  // Style 1 marks the heading row and also every second line below it. C4 thus holds a day in the
  // same style as the heading in C1. C6 is empty and in style 1 too, and the search upwards from
  // it must pass C4 and C2 and end at "Hạn".
  const cells = [
    ['STT', 'Việc', 'Hạn', 'Kết quả'],
    ['1', 'Kho', '6/11/2026', 'Xong'],
    ['-', 'Lập tổ', '', 'Xong'],
    ['2', 'Lương', '9/11/2026', 'Xong'],
    ['-', 'Lập biểu', '', 'Xong'],
    ['Tổng', '', '', '2'],
  ].flatMap((texts, row) =>
    texts.map((text, column) => [
      `${'ABCD'[column]}${row + 1}`,
      { text, style: row % 2 === 0 && row > 0 ? 0 : 1 },
    ]),
  );
  expect(guessFieldFromCell(sheetPreview(Object.fromEntries(cells)), 'C6').column).toBe('Hạn');
});

describe('a pick', () => {
  // A guess for C7 with both names: label carries the row, column does not. Which of the two a new
  // field gets depends on whether it joins a list.
  const picked = {
    sheet: 'S',
    cell: 'C7',
    label: 'Họ tên (dòng 1)',
    column: 'Họ tên',
    placement: 'replace',
  } as const;

  it('only opens the field that stands there, however its place was typed', () => {
    // The first draft has the same cell on another sheet and must not be opened. The second is
    // written with dollar signs, which name the same cell. The drafts must come back unchanged.
    const drafts = [newTemplateField('T', { cell: 'C7' }), newTemplateField('S', { cell: '$C$7' })];
    expect(pickPlace(drafts, undefined, picked)).toEqual({ drafts, activeId: drafts[1]!.id });
  });

  it('takes a field behind a colon for that of the first caption', () => {
    const drafts = [newTemplateField('S', { cell: 'C7', placement: 'colon' })];
    // Offset 0 is in "Tuổi" and offset 9 is where "Giới" begins. The stored field has a colon
    // placement and so stands for the first caption; the second press needs a field of its own,
    // hence another id.
    const opened = [0, 9].map((at) => {
      const field = guessFieldIn('Tuổi: 60 Giới: Nam', at)!;
      return pickPlace(drafts, undefined, { ...field, sheet: 'S', cell: 'C7' }).activeId;
    });
    expect(opened.map((id) => id === drafts[0]!.id)).toEqual([true, false]);
  });

  it('places the open field that has no place, under its own label', () => {
    const open = newTemplateField('S', { label: 'Người nhận' });
    // Comparing the whole draft shows that the cell is all that changes: the label typed earlier
    // wins over the guessed one.
    expect(pickPlace([open], open.id, picked).drafts).toEqual([{ ...open, cell: 'C7' }]);
  });

  it('gives that field the entries of a list', () => {
    const open = newTemplateField('S');
    const list = { type: 'choice' as const, options: ['A', 'B'] };
    const [placed] = pickPlace([open], open.id, { ...picked, ...list }).drafts;
    // Checked after conversion, because a draft keeps the entries of a list as text and only
    // fromFieldDraft turns them into options.
    expect(fromFieldDraft(placed!)).toMatchObject(list);
  });

  it('makes the field of a mark again that was removed beside others', () => {
    // B1 and B2 share a mark that differs only in case, B2 holds two marks, and B4 and B5 repeat
    // one mark in a column.
    const view = sheetPreview({ B1: '{{Tên}}', B2: 'Ông {{tên}}, {{chuc_vu}}', B4: '{{SL}}', B5: '{{SL}}' });
    // more is spread last, so a test can override the defaults of a marked field.
    const mark = (cell: string, token: string, more = {}) =>
      newTemplateField(view.name, { cell, token, label: token, placement: 'placeholder', ...more });
    // Presses a cell as the editor would: the guess is made afresh from the sheet, while the
    // drafts and the open field are handed on from the press before.
    const pick = (drafts: FieldDraft[], cell: string, activeId?: string) =>
      pickPlace(drafts, activeId, { sheet: view.name, cell, ...guessFieldFromCell(view, cell) });
    const kept = [mark('B1', 'Tên'), mark('B4', 'SL', { isRepeated: true })];
    // Two presses on B2 fill in its missing fields one by one. The first mark already has a field
    // in B1, so the new one repeats it through the pattern {Tên} instead of asking again.
    const first = pick(kept, 'B2');
    const second = pick(first.drafts, 'B2');
    expect(second.drafts.slice(2)).toMatchObject([
      { cell: 'B2', token: 'tên', pattern: '{Tên}' },
      { cell: 'B2', token: 'chuc_vu', label: 'Chức danh' },
    ]);
    // With both fields there, presses add nothing. With none open the first one opens, and with
    // the first open the second one follows, so repeated presses reach each field of the cell.
    expect(pick(second.drafts, 'B2')).toEqual({ ...second, activeId: first.activeId });
    expect(pick(second.drafts, 'B2', first.activeId)).toEqual(second);
    // The repeated field in B4 already covers the same mark in B5, so it is opened and no draft is
    // added.
    expect(pick(kept, 'B5')).toEqual({ drafts: kept, activeId: kept[1]!.id });

    // This field has a label and a placement of its own but no place yet; its address is typed by
    // hand next.
    const typed = newTemplateField(view.name, { label: 'Chức vụ', placement: 'after' });
    const opened = { drafts: [...first.drafts, typed], activeId: typed.id };
    // opened is the state from before the typing. Typing "B20" passes through "B2", which holds a
    // mark without a field and turns the draft into a placeholder.
    const placedAt = (drafts: FieldDraft[], cell: string) =>
      withPlace(drafts, cell, opened, { kind: 'grid', ...view });
    const placed = placedAt(opened.drafts, 'B2');
    expect(placed.at(-1)).toMatchObject({ cell: 'B2', placement: 'placeholder', token: 'chuc_vu' });
    // At B20 the earlier placement must return and the token of B2 must go; both can be taken from
    // opened, since the draft itself has already been changed.
    expect(placedAt(placed, 'B20').at(-1)).toMatchObject({ cell: 'B20', placement: 'after', token: '' });
  });

  it('joins the list of its row', () => {
    const listed = newTemplateField('S', { cell: 'A7', isRepeated: true });
    // The open field already has a place and is not moved. C7 lies in the row of the repeated
    // field in A7, so the new field repeats too and takes the column's name, without the part for
    // the row.
    const { drafts, activeId } = pickPlace([listed], listed.id, picked);
    expect(fieldsSchema.parse(drafts.map(fromFieldDraft))[1]).toMatchObject({
      id: activeId,
      label: 'Họ tên',
      isRepeated: true,
    });
  });

  it('gives no two fields of a sheet one name', () => {
    // The names differ only in case, which counts as the same name, so the new field gets the
    // number 2. The draft on the other sheet is not open and stays where it is.
    const [first, other] = [newTemplateField('S', { label: 'họ tên (dòng 1)' }), newTemplateField('T')];
    const { drafts } = pickPlace([{ ...first, cell: 'C6' }, other], undefined, picked);
    expect(drafts.at(-1)!.label).toBe('Họ tên (dòng 1) 2');
  });
});

/** What gives way to "@" when each part of a text is pressed, and for days whether they are the paper's own. */
function pressed(text: string): string[] {
  // One entry results for each part that can be pressed, in the order of pressStarts.
  return pressStarts(text).map((at) => {
    const guess = guessFieldIn(text, at);
    if (!guess) return 'nothing';
    // The guess goes through a draft and back, so the range is computed from a field as the
    // contract has it and not from the raw proposal.
    const field = fromFieldDraft(newTemplateField('S', guess));
    const { start, end } = insertionRange(field, text, 'x');
    // The order of the tests matters: a day of the paper itself is also of type dateTime, so its
    // source has to be asked first.
    const kind = field.source === 'documentDate' ? 'own: ' : field.type === 'dateTime' ? 'day: ' : '';
    // Everything between start and end gives way to "@". For "Số: 048, cấp ngày: 10/5/2021" the
    // first press yields "Số: @, cấp ngày: 10/5/2021", which shows that the second caption
    // survives.
    return `${kind}${text.slice(0, start)}@${text.slice(end)}`;
  });
}

// Many rows differ from a neighbour in one detail. A day after a town is the paper's own, but a
// day after a meeting room is an ordinary one. Two captions in capitals with one space between
// them cannot be parted, so the first press gives "nothing"; a wide gap parts even lower-case
// ones. A value whose sentence goes on behind it also gives "nothing". A comma within a number
// ends no value, as in "3,66", while one before a new caption does.
it.each<[text: string, ...filled: string[]]>([
  ['Thời gian: 8 giờ 00, Chủ nhật, ngày 11 tháng 10 năm 2026', 'Thời gian: @'],
  ['Ngày vào công ty: Ngày 01 tháng 06 năm 2021', 'Ngày vào công ty: @'],
  ['Vào Đảng ngày 03 tháng 02 năm 2010', 'day: Vào Đảng @'],
  ['Họp lúc 14 giờ 00, ngày 8 tháng 10 năm 2026, tại kho', 'Họp lúc @, tại kho', 'nothing'],
  ['Họp tại Hội trường A, ngày 15 tháng 10 năm 2026.', 'nothing', 'day: Họp tại Hội trường A, @.'],
  [
    'Xin quý khách trả tiền trước ngày 5/11/2026. Cô Sương',
    'day: Xin quý khách trả tiền trước ngày@. Cô Sương',
    'nothing',
  ],
  ['Hà Nội, ngày … tháng … năm 20…', 'own: Hà Nội, @'],
  ['Lập tại Hòa Minh, ngày 5 tháng 3 năm 2026', 'own: Lập tại Hòa Minh, @'],
  ['Hà Nội, ngày 15/10/2026', 'own: Hà Nội, ngày@'],
  ['Ngày tháng năm sinh:', 'Ngày tháng năm sinh:@'],
  ['Tên: …… Sinh ngày … tháng … năm …', 'Tên: @ Sinh ngày … tháng … năm …', 'day: Tên: …… Sinh ngày@'],
  [
    'Tên: Lê Lựu, sinh ngày 12 tháng 3 năm 1991',
    'Tên: @, sinh ngày 12 tháng 3 năm 1991',
    'day: Tên: Lê Lựu, sinh ngày@',
  ],
  [
    'Từ ngày 3 tháng 2 năm 2026 đến ngày 6 tháng 2 năm 2026.',
    'day: Từ ngày@ đến ngày 6 tháng 2 năm 2026.',
    'day: Từ ngày 3 tháng 2 năm 2026 đến ngày@.',
  ],
  ['Số: 048, cấp ngày: 10/5/2021', 'Số: @, cấp ngày: 10/5/2021', 'Số: 048, cấp ngày: @'],
  ['Hệ số: 3,66; phụ cấp: 0,3', 'Hệ số: @; phụ cấp: 0,3', 'Hệ số: 3,66; phụ cấp: @'],
  ['Phí: 5.000 đồng (Bằng chữ: Năm nghìn)', 'Phí: @ (Bằng chữ: Năm nghìn)', 'Phí: 5.000 đồng (Bằng chữ: @)'],
  [
    'Trong khi nghỉ, việc của tôi được bàn giao lại cho: An',
    'Trong khi nghỉ, việc của tôi được bàn giao lại cho: @',
  ],
  ['Tên: Lê Thị Hằng……', 'Tên: @'],
  ['Gửi: Công ty……', 'Gửi: Công ty@'],
  [
    '1. Ông Phó Trọng - Chức vụ: Trưởng ban',
    '1. Ông @ - Chức vụ: Trưởng ban',
    '1. Ông Phó Trọng - Chức vụ: @',
  ],
  ['Bà Sao\tChức vụ: Giám đốc', 'Bà @\tChức vụ: Giám đốc', 'Bà Sao\tChức vụ: @'],
  ['1. Giấy A4     Số lượng: 5', '1. @     Số lượng: 5', '1. Giấy A4     Số lượng: @'],
  ['Giấy A4\tSố lượng: 5', 'nothing', 'Giấy A4\tSố lượng: @'],
  ['1. Họ tên\t: Lê An', '1. Họ tên\t: @'],
  [
    'Tên: Lê Nam Số CCCD: 048 ĐT: 09',
    'Tên: @ Số CCCD: 048 ĐT: 09',
    'Tên: Lê Nam Số CCCD: @ ĐT: 09',
    'Tên: Lê Nam Số CCCD: 048 ĐT: @',
  ],
  ['Tên: Lê Nam sinh năm: 1990', 'Tên: @ sinh năm: 1990', 'Tên: Lê Nam sinh năm: @'],
  ['Tên: Lê Văn Tường, SĐT: 0903', 'Tên: @, SĐT: 0903', 'Tên: Lê Văn Tường, SĐT: @'],
  ['GỬI: LỚP SƠN CA  ĐẠI DIỆN: AN', 'GỬI: @  ĐẠI DIỆN: AN', 'GỬI: LỚP SƠN CA  ĐẠI DIỆN: @'],
  [
    'Tên: Lê Nam, hiện giữ chức vụ: Thủ kho',
    'Tên: @, hiện giữ chức vụ: Thủ kho',
    'Tên: Lê Nam, hiện giữ chức vụ: @',
  ],
  [
    'Tên: Lê Nam, ngày tháng năm sinh: 1990',
    'Tên: @, ngày tháng năm sinh: 1990',
    'Tên: Lê Nam, ngày tháng năm sinh: @',
  ],
  ['Tên: Lê Thị Hiện ngụ tại: Huế', 'Tên: @ ngụ tại: Huế', 'Tên: Lê Thị Hiện ngụ tại: @'],
  ['Giao: hồ sơ, sổ quỹ, người nhận: An', 'Giao: @, người nhận: An', 'Giao: hồ sơ, sổ quỹ, người nhận: @'],
  ['Uống: 2 lần, sáng: 1 viên', 'Uống: @, sáng: 1 viên', 'Uống: 2 lần, sáng: @'],
  ['Học: Anh văn B, nghe: tốt', 'Học: @, nghe: tốt', 'Học: Anh văn B, nghe: @'],
  ['Tên: Lê Nam quen gọi: Tí', 'Tên: @ quen gọi: Tí', 'Tên: Lê Nam quen gọi: @'],
  ['Khách: Trần Đăng Khoa SĐT: 09', 'Khách: @ SĐT: 09', 'Khách: Trần Đăng Khoa SĐT: @'],
  ['Học lực: Giỏi Hạnh kiểm: Tốt', 'Học lực: @ Hạnh kiểm: Tốt', 'Học lực: Giỏi Hạnh kiểm: @'],
  ['Tên: An Giới Tính: Nam', 'Tên: @ Giới Tính: Nam', 'Tên: An Giới Tính: @'],
  ['TÊN: LÊ AN BÍ DANH: BA', 'nothing', 'TÊN: LÊ AN BÍ DANH: @'],
  ['tên: Lê An      bí danh: Ba', 'tên: @      bí danh: Ba', 'tên: Lê An      bí danh: @'],
  ['việc: Kế toán sở thích: Hát', 'nothing', 'việc: Kế toán sở thích: @'],
  ['Sinh: 12/5/1990 thường gọi: Tí', 'Sinh: @ thường gọi: Tí', 'Sinh: 12/5/1990 thường gọi: @'],
  ['Cha: Ba; Nơi Làm Việc: Huế', 'Cha: @; Nơi Làm Việc: Huế', 'Cha: Ba; Nơi Làm Việc: @'],
  [
    'Tên: Lê An Chức vụ, đơn vị công tác: Kho',
    'Tên: @ Chức vụ, đơn vị công tác: Kho',
    'Tên: Lê An Chức vụ, đơn vị công tác: @',
  ],
  ['Tên: Lê Văn An ...... Lớp: 5A ......', 'Tên: @ Lớp: 5A ......', 'Tên: Lê Văn An ...... Lớp: 5A @'],
  ['1. Ông Lê An - Trưởng ban;', '1. Ông @ - Trưởng ban;', '1. Ông Lê An - @;'],
  ['Năm học 2025 - 2026', 'Năm học @'],
  ['BẢNG LƯƠNG THÁNG 10 NĂM 2025', 'BẢNG LƯƠNG THÁNG @'],
  ['Xin nghỉ 3 ngày, từ ngày 5/1/2027', 'nothing', 'day: Xin nghỉ 3 ngày, từ ngày@'],
  ['Số: 4/HĐ, BÊN MUA (BÊN B): CÔNG TY AN', 'nothing', 'Số: 4/HĐ, BÊN MUA (BÊN B): @'],
  ['Xin nghỉ 3 ngày, lý do: Việc nhà', 'nothing', 'Xin nghỉ 3 ngày, lý do: @'],
  [
    'Hôm nay, ngày 5/1/2027, tại Huế, chúng tôi gồm:',
    'own: Hôm nay, ngày@, tại Huế, chúng tôi gồm:',
    'nothing',
    'Hôm nay, ngày 5/1/2027, tại Huế, chúng tôi gồm:@',
  ],
  [
    'Nhà: 45 Lê Lợi, TP. Huế Điện thoại: 0903',
    'Nhà: @ Điện thoại: 0903',
    'Nhà: 45 Lê Lợi, TP. Huế Điện thoại: @',
  ],
  ['Bệnh: Viêm họng, sốt Mã bệnh: J20', 'Bệnh: @ Mã bệnh: J20', 'Bệnh: Viêm họng, sốt Mã bệnh: @'],
  ['Dị ứng: tôm, cua Nhóm lớp: Mầm', 'Dị ứng: @ Nhóm lớp: Mầm', 'Dị ứng: tôm, cua Nhóm lớp: @'],
  [
    'Theo Hợp đồng số 112/HĐMB ngày 05/10/2026',
    'Theo Hợp đồng số @ ngày 05/10/2026',
    'day: Theo Hợp đồng số 112/HĐMB ngày@',
  ],
  [
    'Sinh ngày: 17 tháng 5 năm 1998 tại: Huế',
    'Sinh ngày: @ tại: Huế',
    'Sinh ngày: 17 tháng 5 năm 1998 tại: @',
  ],
  ['Tên: Lê Nam ☐ Nam ☐ Nữ', 'Tên: @ ☐ Nam ☐ Nữ', 'nothing'],
  ['Số: 12/GM-UBND    Độc lập - Tự do', 'Số: @    Độc lập - Tự do', 'nothing'],
  [
    'Hôm nay, vào lúc 9 giờ 30 phút, ngày 18 tháng 11 năm 2026',
    'Hôm nay, vào lúc @, ngày 18 tháng 11 năm 2026',
    'own: Hôm nay, vào lúc 9 giờ 30 phút, ngày@',
  ],
  ['Số: 15/HĐ ngày 05/10/2026', 'Số: @ ngày 05/10/2026', 'day: Số: 15/HĐ ngày@'],
  ['1. Tên: Lê Nam 2. Giới: Nam', '1. Tên: @ 2. Giới: Nam', '1. Tên: Lê Nam 2. Giới: @'],
  ['Tổ: 5. Ấp: 3', 'Tổ: @. Ấp: 3', 'Tổ: 5. Ấp: @'],
  ['Kính gửi: (1)……', 'Kính gửi: (1)@'],
  ['- Bà: Sao   Chức vụ: Giám đốc', '- Bà: @   Chức vụ: Giám đốc', '- Bà: Sao   Chức vụ: @'],
  [
    'Cha: Ba, sinh: 79, mẹ: Tư, sinh: 83',
    'Cha: @, sinh: 79, mẹ: Tư, sinh: 83',
    'Cha: Ba, sinh: @, mẹ: Tư, sinh: 83',
    'Cha: Ba, sinh: 79, mẹ: @, sinh: 83',
    'Cha: Ba, sinh: 79, mẹ: Tư, sinh: @',
  ],
  ['Nhóm máu: O+', 'Nhóm máu: @'],
  ['Cho ông Lê An, chức vụ: Thủ kho', 'nothing', 'Cho ông Lê An, chức vụ: @'],
  ['Cho ông Lê An, chức vụ: Thủ kho, được nghỉ từ mai.', 'nothing', 'nothing'],
  ['Quyết định này có hiệu lực kể từ ngày ký.', 'nothing', 'nothing'],
  ['Tên: Lê An hạng GPLX: B2', 'Tên: @ hạng GPLX: B2', 'Tên: Lê An hạng GPLX: @'],
  ['Cọc: 20 triệu còn lại: 9', 'nothing', 'Cọc: 20 triệu còn lại: @'],
  ['A: Công ty Thiết bị y tế MST: 03', 'A: @ MST: 03', 'A: Công ty Thiết bị y tế MST: @'],
  [
    'A: Lê An Tên cơ quan, địa chỉ: Huế',
    'A: @ Tên cơ quan, địa chỉ: Huế',
    'A: Lê An Tên cơ quan, địa chỉ: @',
  ],
  ['Tên: Lê Cát Tường lớp: 5A', 'Tên: @ lớp: 5A', 'Tên: Lê Cát Tường lớp: @'],
  ['Tên: Lê An Độ tuổi: 5', 'Tên: @ Độ tuổi: 5', 'Tên: Lê An Độ tuổi: @'],
  ['Ở: Huế Chủ TK: LE AN', 'Ở: @ Chủ TK: LE AN', 'Ở: Huế Chủ TK: @'],
])('a press on "%s" takes what was pressed, and no word of the form', (text, ...filled) => {
  // Whole lists are compared, so a press position too many or too few fails as well as a wrong
  // range.
  expect(pressed(text)).toEqual(filled);
});

// Only the last caption before the blank counts: units such as "đồng" and a leading bracket go.
// Commas within one caption stay, as in "Ngày, tháng, năm sinh". When words follow a filled value,
// as in "3,66 hưởng từ", the label starts behind the colon and the decimal comma does not split
// it.
it.each([
  ['Ngày, tháng, năm sinh: ', 'Ngày, tháng, năm sinh'],
  ['   Họ, chữ đệm và tên ', 'Họ, chữ đệm và tên'],
  [' đồng, bằng chữ: ', 'bằng chữ'],
  [' đồng/tháng (Bằng chữ: ', 'Bằng chữ'],
  [' phút, ngày ', 'ngày'],
  ['Địa chỉ: tổ 5, khu phố ', 'khu phố'],
  ['Số CCCD: 084094002233 cấp tại ', '084094002233 cấp tại'],
  ['Hệ số lương: 3,66 hưởng từ ', '3,66 hưởng từ'],
  ['Tôi là An, hiện ở ', 'hiện ở'],
])('a blank behind "%s" is called "%s"', (before, label) => {
  expect(guessFieldFromText({ kind: 'blank', text: `${before}……`, before }).label).toBe(label);
});

/** What each cell of a Word table is called. Bold texts begin with "*", "2>" spans columns, and " / " parts paragraphs. */
function captionsIn(lines: readonly string[]): string[] {
  // The look shared by all paragraphs; bold is set for each of them, as the only difference the
  // captions can be judged by.
  const look = { name: 'Arial', size: 12, italic: false, underline: false, color: '000000' };
  // Filled while the cells are built, so it must not be read before flatMap has finished. Numbers
  // start at 1 and run through the whole table.
  const paragraphs: ParagraphPlace[] = [];
  const cells = lines.flatMap((line, row) => {
    // The next free column of this row. In "Địa chỉ|3>12 Lê Lợi" the cells start at columns 1 and
    // 2, and the span of 3 moves end on to 5.
    let end = 1;
    return line.split('|').map((cell): TableCellPlace => {
      // The pattern accepts any single line, so the result is never null. Without a digit and ">"
      // the span is 1.
      const [, span = '1', words = ''] = /^(?:(\d)>)?(.*)$/.exec(cell.trim())!;
      // The slash needs a space on both sides, so "12/03/1990" stays one paragraph. An empty cell
      // still yields one empty paragraph and therefore one caption in the result.
      const numbers = words.split(' / ').map((text) => {
        const number = paragraphs.length + 1;
        const bold = text.startsWith('*');
        paragraphs.push({ number, text: text.replace('*', ''), look: { ...look, bold, align: 'left' } });
        return number;
      });
      const column = end;
      end += Number(span);
      // Position and size are the same for every cell here, so only row, column and span tell
      // where a cell stands.
      return {
        ...{ table: 1, row: row + 1, column, rowSpan: 1, columnSpan: Number(span), paragraphs: numbers },
        ...{ vertical: 'top', fill: null, page: 0, x: 0, y: 0, width: 50, height: 20 },
      };
    });
  });
  // There is one result per paragraph, not per cell: "Tên: / Lớp:" adds two entries.
  return paragraphs.map(({ number }) => captionInTable(number, { cells, paragraphs }));
}

// Captions are listed in reading order, with an empty string for whatever is itself a caption or
// has none. Bold alone decides nothing: it marks the values in one table and the captions in
// another. In the price list the last amount is called "Tổng cộng", so the label in its own row
// wins over the column's heading. Names under the titles of people who sign get no caption, nor do
// values without any heading.
it.each<[table: string, lines: string[], captions: string[]]>([
  [
    'pairs',
    ['Họ và tên|Đỗ Minh Trí|Ngày sinh|12/03/1990', 'Địa chỉ|3>12 Lê Lợi'],
    ['', 'Họ và tên', '', 'Ngày sinh', '', 'Địa chỉ'],
  ],
  ['pairs with bold values', ['2>*PHIẾU DỰ THI', 'Lớp|*5A', 'Họ tên|*LÊ AN'], ['', '', 'Lớp', '', 'Họ tên']],
  ['bold captions', ['*Lớp|5A|*Môn|Toán'], ['', 'Lớp', '', 'Môn']],
  ['colons of their own', ['Lớp|:|5A', 'Môn|: Toán'], ['', '', 'Lớp', '', 'Môn']],
  ['several lines in a cell', ['Tên: / Lớp:|Lê An / 5A'], ['', '', 'Tên:', 'Lớp:']],
  [
    'a price list',
    ['STT|Tên hàng|Giá', '1|Bút bi|3.000', '2>Tổng cộng|3.000'],
    ['', '', '', 'STT', 'Tên hàng', 'Giá', '', 'Tổng cộng'],
  ],
  ['a timetable', ['*Ngày|*Nội dung', '12/10/2026|Họp giao ban'], ['', '', 'Ngày', 'Nội dung']],
  [
    'people without numbers',
    ['*Họ tên|*Chức vụ|*Ghi chú', 'Lê An|Kế toán|'],
    ['', '', '', 'Họ tên', 'Chức vụ', 'Ghi chú'],
  ],
  [
    'people who sign',
    ['*Người lập|*Kế toán|*Giám đốc', '(Ký)|(Ký)|(Ký)', 'Lê An|ThS. Hồ Ba|Đại tá Võ Tư'],
    Array(9).fill(''),
  ],
  ['who gets the paper', ['*Nơi nhận:|*GIÁM ĐỐC', '- Như trên;|Lê An'], ['', '', '', '']],
  ['values alone', ['Lê Văn An|Kế toán', 'Trần Thị Ba|Thủ kho'], ['', '', '', '']],
])('calls the values in a Word table with %s as people would', (_, lines, captions) => {
  expect(captionsIn(lines)).toEqual(captions);
});

it('takes a sentence in a table or beside a label for what an earlier paper says, and no other', () => {
  const text = 'Em rất ngoan và học tốt các môn.';
  // The same sentence stands in six places: under a heading, in the first column of the table,
  // merged across it, alone, beside a label and below one.
  const grid = sheetPreview({
    ...{ A1: 'Tên', B1: 'Nhận xét', A2: 'An', B2: text },
    ...{ A3: text, 'A4:B4': text, A6: text, A8: 'Ý kiến:', B8: text, A9: 'Đề nghị:', A10: text },
  });
  // Keeps the cells whose sentence belongs to the form. B2, A3, B8 and A10 drop out as answers
  // from an earlier paper; the merged row, listed by its first cell, and the free-standing line
  // remain.
  const alone = grid.cells.filter((cell) => isSentenceOfForm(grid, cell)).map(({ ref }) => ref);
  expect(alone).toEqual(['A4', 'A6']);
});

it('names the parts of a day by the words before it', () => {
  // The text stays the same and only the words before the blank grow. The slashes and dots between
  // day, month and year must not become a label, so all three parts are called "sinh ngày".
  const text = 'Tôi là …, sinh ngày …/…/……';
  const labels = ['Tôi là ', ', sinh ngày ', ', sinh ngày …/', ', sinh ngày …/…/'].map(
    (before) => guessFieldFromText({ kind: 'blank', text, before }).label,
  );
  expect(labels).toEqual(['Tôi là', 'sinh ngày', 'sinh ngày', 'sinh ngày']);
});

it('offers no prompt again that a field on its whole paragraph fills', () => {
  const text = 'Tên: Bấm  Lớp: Bấm';
  // One paragraph with two prompts: the first target is the paragraph itself, the others are
  // blanks inside it.
  const targets = ['P1', 'P1.1', 'P1.2'].map((address, index) => ({
    ...{ address, text, before: '', page: 0, rects: [] },
    ...(index === 0 ? { kind: 'paragraph' as const } : { kind: 'blank' as const, field: {} }),
  }));
  // A colon placement on the whole paragraph fills what follows its first colon, which is the
  // prompt P1.1. Only P1.2 is left to offer.
  const fields = [newField({ id: '1', sheet: 'Word', cell: 'P1', placement: 'colon' })];
  expect(unboundBlanks(targets, fields)).toEqual([targets[2]]);
});

it('adds blanks under labels of their own, as long as a label and the list have room', () => {
  // Exactly as long as a label may be, so a number fits only if the label gives up some letters.
  const long = 'x'.repeat(80);
  // With 196 fields there is room for four more up to 200, so the fifth blank, "thừa", is left
  // out.
  const drafts = Array.from({ length: 196 }, () => newTemplateField('Word', { label: 'nội dung' }));
  const blanks = ['', '', long, long, 'thừa'].map((label) => ({
    sheet: 'Word',
    cell: 'P1.1',
    label,
    placement: 'replace' as const,
  }));
  // Only the new fields are returned. Blanks without a label fall back to "Nội dung", which is
  // taken in another case, so they count on from 2. The repeated long label loses two letters to
  // make room for " 2" and stays at 80.
  expect(fieldsForBlanks(drafts, blanks).map(({ label }) => label)).toEqual([
    'Nội dung 2',
    'Nội dung 3',
    long,
    `${long.slice(2)} 2`,
  ]);
});

it('renames a field also in the patterns that name it, whatever its name is on the way', () => {
  const mark = { placement: 'placeholder', source: 'pattern' } as const;
  // The third pattern names the field in lower case and next to another mark: the first must be
  // found regardless of case, the second left alone.
  const [day, other, ...patterns] = [
    newTemplateField('S', { label: 'Ngày ký' }),
    newTemplateField('S', { label: 'Ngày' }),
    newTemplateField('S', { ...mark, pattern: '{Ngày ký}' }),
    newTemplateField('S', { ...mark, pattern: '{Ngày}' }),
    newTemplateField('S', { ...mark, pattern: 'Số {số} ngày {ngày ký}' }),
  ];
  const before = [day!, other!, ...patterns];
  // The states of the input while someone types. On the way the name equals that of the other
  // field and is empty once, moments when the patterns can no longer tell which field they mean.
  const typed = ['Ngày k', 'Ngày', '', 'N', 'Ngày trình '];
  // Each step starts from the drafts of the step before, but also gets those from when the field
  // was opened. Only with these can {Ngày} of the other field be told from a pattern that followed
  // the renaming.
  const renamed = typed.reduce(
    (drafts, label) => withLabel(drafts, label, { drafts: before, activeId: day!.id }),
    before,
  );
  // The space at the end of the typed name does not reach the patterns.
  expect(renamed.slice(2).map(({ pattern }) => pattern)).toEqual([
    '{Ngày trình}',
    '{Ngày}',
    'Số {số} ngày {Ngày trình}',
  ]);
});

it('asks for the next place of a mark whose first one loses its field', () => {
  const mark = (properties: Partial<FieldDraft>) =>
    newTemplateField('S', { placement: 'placeholder', token: 'Công ty', ...properties });
  // Both later places copy the first one through its label, so removing that field alone would
  // leave their patterns naming nothing.
  const repeat = { source: 'pattern', pattern: '{Bên A}' } as const;
  const drafts = [
    mark({ cell: 'B1', label: 'Bên A', isRequired: true }),
    mark({ cell: 'B5', label: 'Công ty (2)', ...repeat }),
    mark({ cell: 'B9', label: 'Công ty (3)', ...repeat }),
  ];
  const { id } = drafts[1]!;
  // The second place takes over all properties of the removed field, including its label and that
  // it is required, but keeps its own id and cell. The third draft needs no change, because {Bên
  // A} still names a field.
  expect(withoutField(drafts, drafts[0]!)).toEqual([{ ...drafts[0], id, cell: 'B5' }, drafts[2]]);
});

it('makes of whatever is typed a field that the contract takes', () => {
  // 254 lines that break each rule once: outer spaces, an empty line, a duplicate after trimming,
  // an entry that is too long, and too many entries.
  const lines = [' a ', '', 'a', 'y'.repeat(250), ...Array.from({ length: 250 }, (_, line) => `${line}`)];
  const draft = { ...newTemplateField('S', { cell: 'P0', label: ' Tên ' }), optionText: lines.join('\n') };
  // Parsing is part of the test: it throws if the converted field breaks the contract.
  const [field] = fieldsSchema.parse([fromFieldDraft(draft)]);
  expect(field).toMatchObject({ cell: '', label: 'Tên' });
  // What remains is "a", the long entry cut to 200 letters, and the numbers from 0 to 197, which
  // makes 200 options. Had the duplicate or the empty line been counted, "0" would not be third.
  expect([field!.options.length, ...field!.options.slice(0, 3)]).toEqual([200, 'a', 'y'.repeat(200), '0']);
});
