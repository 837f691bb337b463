/*
 * Checks how values typed into fields land in Vietnamese forms, by comparing the whole text before
 * and after. Two small helpers do the splicing: one starts from a field and has its place looked
 * up, the other starts from a blank that has already been found. Tables of rows feed them, each
 * row holding a text, what is typed and the text expected. One of these tables serves twice, since
 * the check for lost letters crosses its texts with its typed values. The remaining checks cover
 * which texts count as sentences and how much processor time very long texts take.
 */
import { expect, it } from 'vitest';
import { insertionRange, writtenInto } from './insertion';
import { DEFAULT_TIME } from './moments';
import { blanksIn, isSentence, namesOf, placesIn, pressStarts } from './placement';
import { newField, type TemplateField } from './template-fields';

/**
 * A date field that writes its day in words, which makes only the date phrase give way: "Hà Nội,
 * ngày ... tháng … năm 20__" keeps "Hà Nội, ". The last row of the first table is a dateTime field
 * without this style, and there the whole line is replaced. The const assertion keeps the literal
 * types, so that the object can stand among partial fields.
 */
const WORDS = { type: 'dateTime', time: { ...DEFAULT_TIME, dateStyle: 'words' } } as const;

/**
 * Puts a value into a text the way a field would and gives back the full line. Both slices are cut
 * from the untouched text, so `start` and `end` have to be offsets into it as it was stored,
 * accents included. Comparing the joined line leaves open which piece supplies a space or a shared
 * word, and only the outcome is fixed.
 */
function written(field: TemplateField, text: string, entered: string): string {
  const { start, end, gap, value, trailer } = insertionRange(field, text, entered);
  return [text.slice(0, start), gap, value, trailer, text.slice(end)].join('');
}

// Rows hold the field's properties, the text, and the text once "An" is entered. A number at the
// end of a token counts places of the same caption: "- Cháu:2" loses its dash and its 2, and the
// second "Cháu:" gets the value while the first keeps "A". Where a colon field finds no colon, as
// in "Số 12", everything gives way. The decomposed rows expect decomposed text back, so offsets
// found in the composed form must be mapped to the stored one.
it.each<[Partial<TemplateField>, string, string]>([
  [{ placement: 'after' }, 'Họ tên:', 'Họ tên: An'],
  [{ placement: 'after' }, 'Họ tên: ', 'Họ tên: An'],
  [{ placement: 'after' }, 'Mời họp.', 'Mời họp. An'],
  [{ placement: 'after' }, '', 'An'],
  [{ placement: 'colon' }, 'Số: 12', 'Số: An'],
  [{ placement: 'colon' }, 'Số:12: 13', 'Số: An'],
  [{ placement: 'colon' }, 'Số 12', 'An'],
  [{ placement: 'colon' }, 'Khoản 1: Giá trị hợp đồng: 12', 'Khoản 1: Giá trị hợp đồng: An'],
  [{ placement: 'colon', token: '- Cháu:2' }, 'Con:\n- Cháu: A\n- Cháu: B', 'Con:\n- Cháu: A\n- Cháu: An'],
  [{ placement: 'colon', token: 'Tên:' }, 'Tên: Lê Nam Bảo hành: 5', 'Tên: An Bảo hành: 5'],
  [
    { placement: 'colon', token: 'ngày:' },
    'Sinh ngày: 1 tên: Võ Hải Long ký ngày: 2',
    'Sinh ngày: 1 tên: Võ Hải Long ký ngày: An',
  ],
  // Stored when these had places
  [{ placement: 'colon', token: 'tuổi:' }, 'tuổi: 6 mạch: 78 lần áp: 9', 'tuổi: An mạch: 78 lần áp: 9'],
  [
    { placement: 'colon', token: 'nghề:' },
    'nghề: Kế toán trưởng trình độ: Đại học',
    'nghề: An trình độ: Đại học',
  ],
  [{ type: 'checkbox' }, '❑ Tiền mặt', 'An Tiền mặt'],
  [{ placement: 'placeholder', token: 'họ tên' }, 'Gửi {{họ tên}}.', 'Gửi An.'],
  [{ placement: 'placeholder', token: 'họ tên' }, 'Gửi ông', 'Gửi ông An'],
  [{}, 'Họ tên', 'An'],
  [{}, 'V/v mua máy', 'V/v An'],
  [{}, 'Về việc mua máy'.normalize('NFD'), 'Về việc An'.normalize('NFD')],
  [{ isRepeated: true }, 'V/v mua máy', 'An'],
  // Stored when this was one value
  [{ placement: 'colon' }, 'Điều 5: Hợp đồng có hiệu lực đến hết ngày 5/3/2026.', 'Điều 5: An'],
  [WORDS, 'Hà Nội, ngày ... tháng … năm 20__', 'Hà Nội, An'],
  [WORDS, 'NGÀY 05 tháng 01 năm 2026 (sửa)', 'An (sửa)'],
  [WORDS, `Huế, ${'ngày .. tháng .. năm ..'.normalize('NFD')}`, 'Huế, An'],
  [WORDS, 'Ngày ký', 'An'],
  [{ type: 'dateTime' }, 'Hà Nội, ngày ... tháng ... năm ...', 'An'],
])('%j turns "%s" into "%s"', (properties, text, expected) => {
  // The row's properties are spread last, so they win over the fixed ones.
  const field = newField({ id: '', sheet: 'S', ...properties });
  expect(written(field, text, 'An')).toBe(expected);
  // With nothing entered no gap may be added, or clearing the field behind "Họ tên:" would leave a
  // stray space at the end of the line.
  expect(insertionRange(field, text, '').gap).toBe('');
});

// These fields have no token, so the place follows from the signs of the text alone. Several
// blanks give way together only when the value spans them: "2025 - 2026" fills both halves of
// "20.. - 20..", but a phone number with dashes fills just the first blank of "…… - ……". An empty
// value leaves unticked boxes for a pen, whereas boxes of which one is ticked are an earlier
// answer and go.
it.each([
  ['Số tiền: ……đồng', '500.000', 'Số tiền: 500.000 đồng'],
  ['Số tiền: …… đồng/tháng', '500.000 đồng', 'Số tiền: 500.000 đồng/tháng'],
  ['(Bằng chữ: …… đồng.)', 'một triệu đồng chẵn', '(Bằng chữ: một triệu đồng chẵn.)'],
  ['Số: …/QĐ-UBND', '12/QĐ-UBND', 'Số: 12/QĐ-UBND'],
  ['Số:      /QĐ', '12', 'Số: 12/QĐ'],
  ['Họ tên: …… Lớp: ……', 'An', 'Họ tên: An Lớp: ……'],
  ['Họ tên mẹ:      Lớp:     ', 'An', 'Họ tên mẹ: An  Lớp:     '],
  ['Họ tên: Ba     Lớp: 5A', 'An', 'Họ tên: An     Lớp: 5A'],
  ['Họ tên: Ba    tuổi ……', 'An', 'Họ tên: An    tuổi ……'],
  ['In: …… 2 mặt', '12', 'In: 12 2 mặt'],
  ['Nghề: …… sinh năm 1990', 'học sinh', 'Nghề: học sinh sinh năm 1990'],
  ['Ghi chú: xem mặt sau...', 'An', 'Ghi chú: An'],
  ['Ngày sinh: ../../....', '05/03/1990', 'Ngày sinh: 05/03/1990'],
  ['Lúc: … giờ … phút, ngày …/…/20…', '8h30 ngày 5/3/2026', 'Lúc: 8h30 ngày 5/3/2026'],
  ['Lúc 8:00 ngày ……', '5/3', 'Lúc 8:00 ngày 5/3'],
  ['Tổng cộng …… đồng', '5.000', 'Tổng cộng 5.000 đồng'],
  ['Huyết áp: ……/…… mmHg', '120/80', 'Huyết áp: 120/80 mmHg'],
  ['Từ: .../.... - .../.... (nếu có)', '9/2014 - 5/2018', 'Từ: 9/2014 - 5/2018 (nếu có)'],
  ['Nghỉ: …/…/2026', '03/5', 'Nghỉ: 03/5/2026'],
  ['Số thẻ: |__|__|__| (nếu có)', 'GD479', 'Số thẻ: GD479 (nếu có)'],
  ['Vì: ……. Em xin hứa sẽ sửa.', 'đi muộn', 'Vì: đi muộn. Em xin hứa sẽ sửa.'],
  ['(Bằng chữ: Hai triệu (chẵn).)', 'Ba triệu', '(Bằng chữ: Ba triệu)'],
  ['(Viết bằng chữ: Hai triệu đồng).', 'Ba triệu', '(Viết bằng chữ: Ba triệu).'],
  ['Bên A: ……. Đại diện bởi: ……', 'An', 'Bên A: An Đại diện bởi: ……'],
  ['ĐT: …… - ……', '0905-123-456', 'ĐT: 0905-123-456 - ……'],
  ['Khóa: 20.. - 20..', '2025 - 2026', 'Khóa: 2025 - 2026'],
  ['Từ: ..h.. đến ..h..', '8h30', 'Từ: 8h30 đến ..h..'],
  ['Email: ……@……', 'an-le@vidu.vn', 'Email: an-le@vidu.vn'],
  ['Gửi: Công ty ……', 'Công ty An Phát', 'Gửi: Công ty An Phát'],
  ['Kỳ: Quý ……/2026', 'quý II', 'Kỳ: Quý II/2026'],
  ['Về việc: “……”', '“mua máy”', 'Về việc: “mua máy”'],
  ['Ở: ____; sinh năm 1990', 'Số 5, Huế; ', 'Ở: Số 5, Huế; sinh năm 1990'],
  ['Phí: [...] đồng', '5.000', 'Phí: 5.000 đồng'],
  ['Liên hệ: Cô Thúy - ĐT: 0903', 'Cô Hà - ĐT: 0912', 'Liên hệ: Cô Hà - ĐT: 0912'],
  ['Bà: Hoa, CCCD số: 042, ở: Huế', 'Sen, CCCD số: 079', 'Bà: Sen, CCCD số: 079'],
  ['Gửi: Sở A\nSở B, Lưu: VT', 'Sở C', 'Gửi: Sở C\nSở B, Lưu: VT'],
  ['Tiền: 5 đ (Bằng chữ: Năm đồng)', '6 đ (Bằng chữ: Sáu đồng)', 'Tiền: 6 đ (Bằng chữ: Sáu đồng)'],
  ['Mắt: - Không kính: mắt phải: …… mắt trái: ……', '9/10', 'Mắt: - Không kính: mắt phải: 9/10 mắt trái: ……'],
  ['Kết luận: □ Đạt  □ Không đạt', '', 'Kết luận: □ Đạt  □ Không đạt'],
  ['Kết luận: ☑ Đạt  □ Không đạt', '', 'Kết luận: '],
  ['Giới: Nam □  Nữ □   Tuổi: ……', '28', 'Giới: Nam □  Nữ □   Tuổi: 28'],
  ['Hôm nay, tại ……, chúng tôi gồm:', 'Huế', 'Hôm nay, tại Huế, chúng tôi gồm:'],
  ['Bên A: Công ty Minh An, đại diện bởi ông:', 'Ba', 'Bên A: Công ty Minh An, đại diện bởi ông: Ba'],
  ['Xem tại https://hoadon.vn, mã tra cứu:', 'K7', 'Xem tại https://hoadon.vn, mã tra cứu: K7'],
])('behind its label "%s" takes %s and keeps the words around it', (text, value, expected) => {
  expect(written(newField({ id: '', sheet: 'S', placement: 'colon' }), text, value)).toBe(expected);
});

/** Where the blank ends, what is written once, what of the form gives way, and spaces. */
const TYPED = [
  // Where the blank ends
  ['1. ……', '02 máy', '1. 02 máy'],
  ['TP.……', 'Huế', 'TP.Huế'],
  ['Để ở……. Bên B đồng ý', 'cho thuê', 'Để ở cho thuê. Bên B đồng ý'],
  ['hết ngày ……./.', '5/3', 'hết ngày 5/3./.'],
  // What the form says before it is written once
  ['là công ty ……', 'Công ty An Phát', 'là công ty An Phát'],
  ['quận ……', 'Quận 1', 'quận 1'],
  ['giao ông ……', 'ông An', 'giao ông An'],
  ['thi công ……', 'công trình Nhà văn hóa', 'thi công công trình Nhà văn hóa'],
  ['Khoa ……', 'Khoa học máy tính', 'Khoa Khoa học máy tính'],
  ['THI CÔNG ……', 'CÔNG TRÌNH CẦU', 'THI CÔNG CÔNG TRÌNH CẦU'],
  ['xã ……', 'Xã Đàn', 'xã Xã Đàn'],
  ['Gửi: UBND ……', 'UBND xã Tân Phú', 'Gửi: UBND xã Tân Phú'],
  ['Số: PT……', 'PT0315', 'Số: PT0315'],
  ['TP.……', 'TP.HCM', 'TP.HCM'],
  ['Năm 20……', '26', 'Năm 2026'],
  ['Năm 202……', '26', 'Năm 2026'],
  ['Năm 202……', '6', 'Năm 2026'],
  ['Năm 20……', '2026-2027', 'Năm 2026-2027'],
  ['năm 20 ……', '2026', 'năm 2026'],
  ['Sinh năm 19……', '2003', 'Sinh năm 2003'],
  ['ĐT: 09……', '0912 345 678', 'ĐT: 0912 345 678'],
  ['ĐT: 09……', '0382 123 456', 'ĐT: 0382 123 456'],
  ['ĐT: 0236……', '0236 3888 999', 'ĐT: 0236 3888 999'],
  ['V/v “……”', '“mua”', 'V/v “mua”'],
  // The other blanks of one whole value give way
  ['ngày …/…/20… tại', '12-5-2026', 'ngày 12-5-2026 tại'],
  ['ngày …-…-… tại', '12/5/2026', 'ngày 12/5/2026 tại'],
  ['ngày … tháng … năm 20… tại', '12/5/2026', 'ngày 12/5/2026 tại'],
  ['ngày … tháng 5 năm 2026', '12/5', 'ngày 12/5 năm 2026'],
  ['lớp …… tháng 10 năm 2026', '6/1', 'lớp 6/1 tháng 10 năm 2026'],
  ['Tháng … năm …', '5/2026', 'Tháng 5/2026'],
  ['Số …/TTr-… ngày …', '12/TTr-PNV', 'Số 12/TTr-PNV ngày …'],
  ['cột …x… mm', '200 x 300', 'cột 200 x 300 mm'],
  ['cao …m…', '1m65', 'cao 1m65'],
  ['ĐT: …… - ……', '0905-123-456', 'ĐT: 0905-123-456 - ……'],
  ['lúc … giờ … phút, ngày …/…', '8h30 ngày 5/3', 'lúc 8h30 ngày 5/3'],
  ['lúc ……: ……', '8h30', 'lúc 8h30: ……'],
  ['Tôi là ......(1)......, sinh', 'An', 'Tôi là An, sinh'],
  ['gồm (1) …… (2) ……', 'An', 'gồm (1) An (2) ……'],
  // What the form says behind it
  ['Nghỉ …… ngày, từ', '2 ngày', 'Nghỉ 2 ngày, từ'],
  ['Nghỉ …… ngày 12/5', '2 ngày', 'Nghỉ 2 ngày ngày 12/5'],
  ['Nghỉ …… ngày. Lý do: ……', '3 ngày', 'Nghỉ 3 ngày. Lý do: ……'],
  ['Số ngày: …… Ngày bắt đầu: ……', '3 ngày', 'Số ngày: 3 ngày Ngày bắt đầu: ……'],
  ['Giờ đi: ……  Giờ về: ……', '8h30', 'Giờ đi: 8h30  Giờ về: ……'],
  ['rộng ……m²', '5 m2', 'rộng 5 m2'],
  ['trước …… giờ', '17h', 'trước 17h'],
  ['…… đồng', 'Ba triệu đồng', 'Ba triệu đồng'],
  ['…… đồng/ngày', '5.000đ', '5.000đ/ngày'],
  ['Phí: …….000 đồng', '500', 'Phí: 500.000 đồng'],
  ['Phí: .....000đ', '1.500', 'Phí: 1.500.000đ'],
  ['Phí: …….000 đồng', '500.000 đồng', 'Phí: 500.000 đồng'],
  ['Phí: …… 000 đồng', '500.000', 'Phí: 500.000 đồng'],
  ['…… đồng chẵn', 'Ba triệu đồng chẵn', 'Ba triệu đồng chẵn'],
  ['Ủng hộ …… đồng bào', '5.000 đồng', 'Ủng hộ 5.000 đồng đồng bào'],
  ['Số …/QĐ-UBND', '12/QĐ-UBND', 'Số 12/QĐ-UBND'],
  ['Vì ……, nên', 'ốm,', 'Vì ốm, nên'],
  // Spaces
  ['Tên:……Tuổi:', 'An', 'Tên: An Tuổi:'],
  ['Số: PT……', '0315', 'Số: PT0315'],
  ['Lớp K…… ngành', '45', 'Lớp K45 ngành'],
  ['Bên A……%', '50', 'Bên A 50%'],
  ['MST……', '0312345678', 'MST 0312345678'],
  ['lớp ……A', '9', 'lớp 9A'],
];

/**
 * Fills one blank without looking up a field. Unless a blank is passed, the first of the text is
 * taken, so each text used that way needs at least one.
 */
function filled(text: string, typed: string, blank = blanksIn(text)[0]!): string {
  // The range that comes back can be wider than the blank. In "Sinh năm 19……" with "2003" the
  // printed 19 has to go as well, so `start` lies before the dots. The slices below must therefore
  // use the returned offsets and not those of `blank`.
  const { start, end, gap, value, trailer } = writtenInto(text, blank, typed);
  return text.slice(0, start) + gap + value + trailer + text.slice(end);
}

// A row added to this table also joins the check for lost letters further down, where its text
// meets all the typed values and its typed value meets all the texts.
it.each(TYPED)('"%s" with "%s" is "%s"', (text, typed, expected) => {
  expect(filled(text, typed)).toBe(expected);
});

it.each([
  ['Số tiền: 5.000.000 đồng', '6.000.000', 'Số tiền: 6.000.000 đồng'],
  ['Giá: 3 tỷ', '4.000.000.000', 'Giá: 4.000.000.000'],
  ['Mạch: 78 lần/phút; Cao: 160 cm', '80', 'Mạch: 80 lần/phút; Cao: 160 cm'],
  ['Huyết áp: 120/80 mmHg', '130/85', 'Huyết áp: 130/85 mmHg'],
  ['Số: 38/GM-THKĐ', '41', 'Số: 41/GM-THKĐ'],
  ['Số: 38/2026/GM-THKĐ', '01/2027', 'Số: 01/2027/GM-THKĐ'],
  ['Số: 38/2026/GM-THKĐ', '01', 'Số: 01/2026/GM-THKĐ'],
  ['Nhiệt độ: 37 độ C', '38', 'Nhiệt độ: 38 độ C'],
  ['Lớp: 7B', '8', 'Lớp: 8'],
  ['Số CCCD: 048 cấp ngày 10/05/2021 tại Huế', '079', 'Số CCCD: 079 cấp ngày 10/05/2021 tại Huế'],
  [
    'Số CCCD: 048 cấp ngày 10/05/2021 tại Huế',
    '079 cấp ngày 1/2/2022 tại Vinh',
    'Số CCCD: 079 cấp ngày 1/2/2022 tại Vinh',
  ],
  ['ĐT: 0903 123 456', '0912345678', 'ĐT: 0912345678'],
  ['STK: 0071001234567 VCB', '190123456789', 'STK: 190123456789'],
  ['Điều 2: Giá trị hợp đồng: 48 đồng', '12', 'Điều 2: Giá trị hợp đồng: 12 đồng'],
  ['Đợt 1: Đạt Ngày: 05/3', 'Hỏng', 'Đợt 1: Hỏng Ngày: 05/3'],
  ['Tên: Lê Văn An Thôn, xóm: Đoài', 'Hoa', 'Tên: Hoa Thôn, xóm: Đoài'],
  ['Ở: Phòng Kế toán, điện thoại: 0903', 'Kho', 'Ở: Kho, điện thoại: 0903'],
  ['Hạn: Lâu dài, Phía Đông: giáp đường', 'Hết năm', 'Hạn: Hết năm, Phía Đông: giáp đường'],
  ['Bên B: Công ty Hải Long kho: Số 2', 'Sen', 'Bên B: Sen kho: Số 2'],
  ['Trường: THCS Liên Bão năm học: 2025', 'Sen', 'Trường: Sen năm học: 2025'],
  ['Tên: Lê Văn An Anh trai: Ba', 'Hoa', 'Tên: Hoa Anh trai: Ba'],
  ['Lương: 8.000.000 đồng/tháng', '9.000.000 đồng', 'Lương: 9.000.000 đồng/tháng'],
  ['Phí: 85.000 đồng (đã gồm thuế 8%)', '90.000', 'Phí: 90.000 đồng (đã gồm thuế 8%)'],
  ['Nghỉ: 3 ngày (từ 5/1 đến 7/1)', '2', 'Nghỉ: 2 ngày'],
  ['Dự: 5 người (chị Hoa)', '6', 'Dự: 6 người'],
  ['Phí: 5.000 đồng/kg (đã gồm thuế)', '6.000 đồng', 'Phí: 6.000 đồng/kg (đã gồm thuế)'],
  ['Tạm ứng (Bằng chữ: Năm đồng), trả trước Tết', 'Sáu đồng', 'Tạm ứng (Bằng chữ: Sáu đồng), trả trước Tết'],
  ['Tiền: 500.000 đồng - năm trăm nghìn đồng/lần', '600.000', 'Tiền: 600.000 đồng/lần'],
  [
    'Tiền: 500.000 đồng - mỗi hộ một trăm nghìn đồng',
    '600.000',
    'Tiền: 600.000 đồng - mỗi hộ một trăm nghìn đồng',
  ],
  ['Tiền: 500.000đ\tNăm trăm nghìn đồng', '600.000', 'Tiền: 600.000 đồng'],
  ['Món: Bún bò     Năm mươi nghìn đồng', 'Phở', 'Món: Phở     Năm mươi nghìn đồng'],
  ['Thời hạn: 12 (mười hai) tháng', '24', 'Thời hạn: 24 tháng'],
  ['Bảo hành: 12 tháng kể từ ngày giao hàng', '24 tháng', 'Bảo hành: 24 tháng kể từ ngày giao hàng'],
  ['Hạn: 12 tháng, đến ngày 05/7/2027', '24', 'Hạn: 24 tháng'],
  ['Vay: 8 triệu (Hợp đồng số 45/2025/HĐTD)', '9 triệu', 'Vay: 9 triệu (Hợp đồng số 45/2025/HĐTD)'],
  ['BẢNG LƯƠNG THÁNG 2/2026', '3', 'BẢNG LƯƠNG THÁNG 3/2026'],
  ['Lương: 8.000.000 đồng/tháng (tám triệu đồng)', '9.000.000', 'Lương: 9.000.000 đồng/tháng'],
  ['Số bản: 02 bản / hai bản', '3', 'Số bản: 3 bản'],
  ['Nơi nhận:\n- Như Điều 3;\n- Lưu: VT', '', 'Nơi nhận:\n\n- Lưu: VT'],
  ['Tiền: 500.000 đồng......', '600.000', 'Tiền: 600.000 đồng'],
  ['Vắng: 01 (đ/c Lê Văn Sơn, có lý do)', '0', 'Vắng: 0'],
  ['Cọc: 5 triệu (anh Nam, có biên nhận)', '6', 'Cọc: 6 triệu (anh Nam, có biên nhận)'],
  ['Lớp: 6A SĐT học lực: Khá', '7B', 'Lớp: 7B SĐT học lực: Khá'],
  ['Quỹ: 50.000 đồng (nộp cho cô Hoa)', '60.000', 'Quỹ: 60.000 đồng (nộp cho cô Hoa)'],
  ['Hạn: trước ngày 15/11/2026. Nộp tại phòng 2.', '30/11', 'Hạn: 30/11. Nộp tại phòng 2.'],
  ['Hạn: trước ngày 15/11/2026. Nộp tại phòng 2.', '30/11. Nộp tại kho.', 'Hạn: 30/11. Nộp tại kho.'],
  ['Lý do: Con ốm. Kính mong cô cho phép.', 'Về quê', 'Lý do: Về quê. Kính mong cô cho phép.'],
  ['Lý do: Con ốm. Kính mong cô cho phép.', '', 'Lý do: Kính mong cô cho phép.'],
  ['Nhận xét: Chăm ngoan. Cần học thêm Toán.', 'Tiến bộ', 'Nhận xét: Tiến bộ'],
  [
    'Điều 5: Hợp đồng có hiệu lực đến hết ngày 5/3/2026.',
    '6/4/2027',
    'Điều 5: Hợp đồng có hiệu lực đến hết ngày 6/4/2027.',
  ],
  ['Số: 15/SNV-VP\nV/v mua máy', '16/SNV-VP', 'Số: 16/SNV-VP\nV/v mua máy'],
  ['7h30: Chào cờ', '8h00: Họp', '8h00: Họp'],
  ['Thứ hai: Chào cờ', 'Thứ ba: Họp', 'Thứ ba: Họp'],
  ['Thứ hai: Chào cờ', '8h00: Họp', 'Thứ hai: 8h00: Họp'],
])('of "%s" only the first value gives way to "%s"', (text, value, expected) => {
  // Takes the name a new field on the first place would be stored with, so naming a place and
  // finding it again are tested together. The name can be empty: in "Giá: 3 tỷ" the value runs to
  // the end of the line, and no caption is needed to tell where it stops. In "Mạch: 78 lần/phút;
  // Cao: 160 cm" it is "Mạch:", since a field without a caption would read on over the height.
  const [token] = namesOf(text, placesIn(text)[0]!);
  expect(written(newField({ id: '', sheet: 'S', placement: 'colon', token }), text, value)).toBe(expected);
});

// The first two have at most four words in small letters and no closing sign, so they are values
// themselves. The other two count as sentences for their form alone, one for its list number and
// one for its final comma.
it.each([
  ['Ông Lê An', false],
  ['V/v mua máy', false],
  ['1. Ông Lê An - Giám đốc', true],
  ['Dear Ms. Hoa,', true],
])('whether a value would take words of the paper away in "%s": %s', (text, expected) => {
  expect(isSentence(text)).toBe(expected);
});

// Guards against patterns whose time grows faster than the text. Several of them look far back or
// ahead, and a change that drops a limit such as `MAX_BEFORE` can pass all other tests and still
// fail here.
it('reads long texts in time', () => {
  // Each unit repeats one thing the patterns look for or must pass over: colons, captions, written
  // and open days, dots, full stops, boxes, bare letters and figures. An unbroken run of one kind
  // is where reading on from each position costs most.
  const units = [
    'a:',
    'Tên: An, ',
    'ngày 5 tháng 3 năm 2026 ',
    'ngày … tháng … năm … ',
    '…',
    '. ',
    'Á',
    ': □ a',
    'A',
    '5',
    '8 giờ ',
  ];
  // `repeat` rounds a fraction down, so the nine characters of "Tên: An, " are repeated 14,222
  // times and make 127,998. The two texts after these are much shorter, because a long gap or a
  // long sentence can make a pattern try many ways of matching before it gives up.
  const texts = [
    ...units.map((unit) => unit.repeat(128_000 / unit.length)),
    `STK: 5${' '.repeat(1000)}---`,
    `Điều 5: Bên B ${'bàn giao đủ hàng '.repeat(100)}`,
  ];
  // Taken after the texts are built, so that building them isn't counted.
  const start = process.cpuUsage();
  // Most of the texts don't contain this caption, which makes the search by name run through all
  // its fallbacks down to the end of the text.
  const field = newField({ id: '', sheet: 'S', placement: 'colon', token: 'Tên:' });
  for (const text of texts) {
    // The results are dropped, as only the time matters. Both ways into the places are run:
    // finding where presses change their meaning, and writing a value.
    pressStarts(text);
    written(field, text, '5 đồng');
  }
  // Microseconds of its own work, to which a busy machine adds none: one second. Reading on from each word takes a minute.
  expect(process.cpuUsage(start).user).toBeLessThan(10_000_000);
});

// The opening words of a subject stay when only the rest is typed and aren't doubled when they are
// typed too. Clearing the field takes them along, as "V/v" with nothing behind it says nothing.
it.each([
  ['V/v mua máy', 'V/v sửa xe', 'V/v sửa xe'],
  ['Về việc mua máy', 'sửa xe', 'Về việc sửa xe'],
  ['V/v mua máy', '', ''],
])('of the subject "%s" with "%s" becomes "%s"', (text, value, expected) => {
  expect(written(newField({ id: '', sheet: 'S' }), text, value)).toBe(expected);
});

// A slash either parts the pieces of one day or the answers to several captions. Under "Ngày
// sinh:" the whole day fills all three blanks although only the last was chosen. Under "Số
// CCCD/Ngày cấp:" the first blank belongs to the number and must stay open.
it.each([
  ['Ngày sinh: ..../..../........', 'Ngày sinh: 12/05/1990'],
  ['Ngày/tháng/năm sinh: …/…/20…', 'Ngày/tháng/năm sinh: 12/05/1990'],
  ['Số CCCD/Ngày cấp: ……/……', 'Số CCCD/Ngày cấp: ……/12/05/1990'],
  ['Số CCCD/Ngày cấp/Nơi cấp: ……/……/……', 'Số CCCD/Ngày cấp/Nơi cấp: ……/……/12/05/1990'],
])('a whole day in the last blank of "%s" gives "%s"', (text, expected) => {
  expect(filled(text, '12/05/1990', blanksIn(text).at(-1))).toBe(expected);
});

// Crosses each blank of each text in the table with each typed value, including pairs that make no
// sense. Whatever the rules for shared words, units and neighbouring blanks decide, the typed
// letters must still stand in the line, unbroken and in order.
it('loses no typed letter, whatever is typed into whatever blank', () => {
  // Case and white space are left out of the comparison because the form may decide both: "Quận 1"
  // typed behind "quận" gives "quận 1", which loses nothing.
  const letters = (text: string) => text.toLowerCase().replace(/\s/g, '');
  // Collects the failing pairs of typed value and resulting line, so that a failure lists them all
  // at once instead of stopping at the first.
  const lost = TYPED.flatMap(([text]) =>
    blanksIn(text!).flatMap((blank) =>
      TYPED.map(([, typed]) => [typed!, filled(text!, typed!, blank)]).filter(
        ([typed, whole]) => !letters(whole!).includes(letters(typed!)),
      ),
    ),
  );
  expect(lost).toEqual([]);
});

it('writes a day in words with the capitals of its line', () => {
  const field = newField({ id: '', sheet: 'S', ...WORDS });
  const day = 'ngày 05 tháng 3 năm 2026';
  // The printed "Ngày" keeps its capital though the day comes in small letters, and a space is put
  // before "tại", which touched the dots.
  expect(written(field, 'Ngày … tháng … năm …tại Huế', day)).toBe('Ngày 05 tháng 3 năm 2026 tại Huế');
  // A line in capitals turns the whole day into capitals, and the line break behind the blanks
  // stays.
  expect(written(field, 'HUẾ, NGÀY .. THÁNG .. NĂM ..\n', day)).toBe('HUẾ, NGÀY 05 THÁNG 3 NĂM 2026\n');
});

// The same rule of writing shared words once holds for marks in braces, where the extent of the
// place is certain. The last row is its limit: "đồng" in "đồng thời" begins another word, so the
// unit typed before it is kept.
it.each([
  ['Thuế: {{x}}%', '8%', 'Thuế: 8%'],
  ['Gửi Công ty {{x}}, Huế', 'Công ty An Phát', 'Gửi Công ty An Phát, Huế'],
  ['Lý do: {{x}}.', 'Về quê.', 'Lý do: Về quê.'],
  ['({{x}} đồng)', 'Một triệu đồng chẵn', '(Một triệu đồng chẵn)'],
  ['Số: {{x}}/QĐ-UBND', '12/QĐ-UBND', 'Số: 12/QĐ-UBND'],
  ['Lãi {{x}}%', '5 - 7%', 'Lãi 5 - 7%'],
  ['Trả {{x}} đồng thời ký', '5.000 đồng', 'Trả 5.000 đồng đồng thời ký'],
])('a mark in "%s" takes %s', (text, value, expected) => {
  const field = newField({ id: '', sheet: 'S', placement: 'placeholder', token: 'x' });
  expect(written(field, text, value)).toBe(expected);
});
