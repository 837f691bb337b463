/*
 * Follows marks from the text of a template to its fields: placeholdersIn finds them, `describe`
 * guesses label and kind from the token, and fieldsFromPlaceholders decides which marks ask for a
 * value and which repeat an earlier one as a pattern. That decision depends on sheet, row,
 * neighbouring cells and the order of the places, so the cell names in the samples matter.
 * Vitest's own `describe` is imported as `group` because the tested module exports that name.
 */
import { expect, describe as group, it } from 'vitest';
import { describe, fieldsFromPlaceholders, placeholdersIn, uniqueLabel } from './placeholders';
import { fieldsSchema } from './template-fields';

group('marks in template files', () => {
  it('are found exactly as written', () => {
    const text = '{{a}} {{ b }} {{}} {{c\nd}} {{a}}';
    expect(placeholdersIn(text).map(({ token }) => token)).toEqual(['a', ' b ', 'a']);
    // The first mark takes 0 to 4 and a space 5, so this one starts at 6; its seven characters,
    // braces included, make the exclusive end 13.
    expect(placeholdersIn(text)[1]).toEqual({ token: ' b ', start: 6, end: 13 });
  });

  // A token without accents is tested against patterns stripped of theirs, so HoTen, folded to
  // "hoten", finds "họtên". "Sở" has an accent and must match exactly, which keeps it from being
  // taken for "số".
  it.each([
    ['HoTen', { label: 'Họ và tên', source: 'displayName' }],
    ['ho_ten', { label: 'Họ và tên', source: 'displayName' }],
    ['họ tên', { label: 'Họ và tên', source: 'displayName' }],
    ['so_tien_tam_ung', { label: 'So tien tam ung', type: 'money' }],
    ['ngày_ký', { label: 'Ngày ký', type: 'dateTime' }],
    ['employeeCode', { label: 'Employee code', type: 'text' }],
    ['Mã QR Đơn', { label: 'Mã QR Đơn', type: 'text' }],
    ['Sở', { label: 'Sở', type: 'text' }],
  ])('tell what %s is about', (token, expected) => {
    expect(describe(token)).toEqual(expected);
  });

  // A kind for amounts or days refuses or rewrites whatever else is written there.
  it.each([
    ['money', 'Số tiền nộp, Tổng tiền, tong_tien, Thành tiền, thanhTien, Đơn giá nhập, Giá thuê, unit_price'],
    ['number', 'Số lượng, soLuong, quantity'],
    [
      'dateTime',
      'Ngày sinh, ngay_cap, Ngày tháng năm sinh, Từ ngày, den_ngay, Thời gian, startDate, date_of_birth',
    ],
    [
      'text',
      'Giám đốc, Người giao, Đánh giá, danh_gia, Gia đình, Phương tiện, Tiền sử bệnh, Tiến độ, tien_do',
    ],
    [
      'text',
      'Số giấy phép, Số tài khoản, Hạn báo giá, Số tiền bằng chữ, soTienBangChu, Tổng tiền (viết bằng chữ)',
    ],
    [
      'text',
      'Ngày, ngay_cong, Ngày phép còn lại, Số ngày, Ngày và nơi cấp, Từ ngày đến ngày, Thời gian bảo hành',
    ],
    ['text', 'Ngày ăn, Ngày giường, ngay_truc'],
    ['multiline', 'ghi_chu, GHI-CHU, Ghi chu, Ghi chú'],
    ['text', 'country, account_no, candidate, last_update, start_time, amount_in_words'],
  ])('ask for a %s only where no other text can be meant: %s', (type, tokens) => {
    // The first matching kind wins: "Số tiền bằng chữ" begins like an amount, but the rule for
    // "chữ" stands before the one for money.
    for (const token of tokens.split(', ')) expect([token, describe(token).type]).toEqual([token, type]);
  });

  it('are told apart by their accents, but not by the place of a tone mark', () => {
    const tokens = [
      'Tiền thuê',
      'Tiền thuế',
      'tien_thue',
      'khach',
      'Khách',
      'Số hoá đơn',
      'Số hóa đơn',
      'Hủy',
      'Huỷ',
    ];
    const places = [...tokens, 'Khách'.normalize('NFD')].map((token) => ({ sheet: 'A', cell: 'B1', token }));
    const fields = fieldsFromPlaceholders(places, () => crypto.randomUUID());
    // A pattern names the label of the first mark in its spelling: "Số hóa đơn" folds to the same
    // name as "Số hoá đơn" and so gives {Số hoá đơn}.
    expect(fields.map(({ label, pattern }) => pattern ?? label)).toEqual([
      ...['Tiền thuê', 'Tiền thuế', 'Tien thue', 'Khach', 'Khách'],
      ...['Số hoá đơn', '{Số hoá đơn}', 'Hủy', '{Hủy}', '{Khách}'],
    ]);
  });

  it('become fields, a repeated one showing what the first is given', () => {
    // Sheet B asks for the name again, since marks are remembered per sheet. "reason" and "lydo"
    // share a label but not a folded name, so both ask; dots fold to nothing and are never
    // repeated.
    const places = [
      ['A', 'name'],
      ['A', 'Name'],
      ['B', 'name'],
      ['B', 'reason'],
      ['B', 'lydo'],
      ['B', '....'],
      ['B', '..'],
    ].map(([sheet = '', token = ''], index) => ({ sheet, token, cell: `C${index + 1}` }));
    // The schema fills in the source and pattern that were left out, hence 'none' and '' below.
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

  it('ask anew in each line of a table, but once within it', () => {
    const mark = (token: string, line?: number) => ({ sheet: 'Word', cell: 'P1', token, line });
    const places = [mark('ho_ten'), mark('Số'), mark('ho_ten', 1), mark('SL', 1), mark('SL', 1)];
    const fields = fieldsFromPlaceholders([...places, mark('ho_ten', 2), mark('Số', 2)], () => '');
    expect(fields.map(({ label, source, pattern }) => [label, source ?? pattern])).toEqual([
      ...[
        ['Họ và tên', 'displayName'],
        ['Số / ký hiệu', 'documentNumber'],
      ],
      ...[
        ['Họ và tên (2)', 'none'],
        ['Sl', 'none'],
        ['Sl (2)', 'pattern'],
      ],
      ...[
        ['Họ và tên (3)', 'none'],
        ['Số / ký hiệu (2)', 'none'],
      ],
    ]);
  });

  it('repeat in the lines of a list only what stands beside them', () => {
    const places = ['A1', 'A3', 'C3'].map((cell) => ({ sheet: 'A', cell, token: 'SL' }));
    // Only C3 is marked as a list line. Next to A1 it asks anew, as it looks for earlier marks in
    // its own row alone; after A3, in the same row, it repeats.
    const lines = places.map((place, index) => ({ ...place, isRepeated: index === 2 }));
    const fields = fieldsFromPlaceholders([places[0]!, ...lines.slice(2)], () => '');
    expect(fields.map(({ source }) => source)).toEqual([undefined, 'none']);
    expect(fieldsFromPlaceholders(lines.slice(1), () => '')[1]).toMatchObject({ pattern: '{Sl}' });
  });

  it('ask anew in the columns of a second list, but not in a second copy of the first', () => {
    // In row 6 "sl" has a new mark, nhan_cong, to its left, so it asks anew. In row 9 vat_tu is
    // already known from row 3, and "sl" repeats the first label, not "Sl (2)". In row 12 the new
    // mark stands to the right of vat_tu, which does not count.
    const rows = {
      ...{ 3: ['vat_tu', 'sl', 'gia'], 6: ['nhan_cong', 'sl', 'gia'], 9: ['vat_tu', 'sl', 'gia'] },
      12: ['vat_tu', 'nguoi_nhan'],
    };
    const places = Object.entries(rows).flatMap(([row, tokens]) =>
      tokens.map((token, index) => ({ sheet: 'A', cell: 'BCD'[index] + row, token })),
    );
    const fields = fieldsFromPlaceholders(places, () => '');
    expect(fields.map(({ label, pattern }) => pattern ?? label)).toEqual([
      ...['Vat tu', 'Sl', 'Gia', 'Nhan cong', 'Sl (2)', 'Gia (2)'],
      ...['{Vat tu}', '{Sl}', '{Gia}', '{Vat tu}', 'Nguoi nhan'],
    ]);
  });

  it('never get a label that is too long', () => {
    const taken = new Set<string>();
    // All calls share `taken`, so the counter climbs to 120. Up to 99 the label is cut to 75
    // characters; " (100)" takes six, so only 74 remain and the whole stays at 80.
    const labels = Array.from({ length: 120 }, () => uniqueLabel('Đ'.repeat(80), taken));
    expect(new Set(labels).size).toBe(120);
    expect(Math.max(...labels.map((label) => label.length))).toBe(80);
    expect(labels[1]).toBe(`${'Đ'.repeat(75)} (2)`);
  });
});
