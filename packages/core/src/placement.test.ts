import { expect, it } from 'vitest';
import { DEFAULT_TIME } from './moments';
import { insertionRange } from './placement';
import { newField, type TemplateField } from './template-fields';

const WORDS = { type: 'dateTime', time: { ...DEFAULT_TIME, dateStyle: 'words' } } as const;

function written(field: TemplateField, text: string, entered: string): string {
  const { start, end, gap, value, trailer } = insertionRange(field, text, entered);
  return [text.slice(0, start), gap, value, trailer, text.slice(end)].join('');
}

it.each<[Partial<TemplateField>, string, string]>([
  [{ placement: 'after' }, 'Họ tên:', 'Họ tên: An'],
  [{ placement: 'after' }, 'Họ tên: ', 'Họ tên: An'],
  [{ placement: 'after' }, '', 'An'],
  [{ placement: 'colon' }, 'Số: 12', 'Số: An'],
  [{ placement: 'colon' }, 'Số:12: 13', 'Số: An'],
  [{ placement: 'colon' }, 'Số 12', 'An'],
  [{ type: 'checkbox' }, '□ Tiền mặt', 'An Tiền mặt'],
  [{ placement: 'placeholder', token: 'họ tên' }, 'Gửi {{họ tên}}.', 'Gửi An.'],
  [{ placement: 'placeholder', token: 'họ tên' }, 'Gửi ông', 'Gửi ông An'],
  [{}, 'Họ tên', 'An'],
  [WORDS, 'Hà Nội, ngày ... tháng … năm 20__', 'Hà Nội, An'],
  [WORDS, 'NGÀY 05 tháng 01 năm 2026 (sửa)', 'An (sửa)'],
  [WORDS, `Huế, ${'ngày .. tháng .. năm ..'.normalize('NFD')}`, 'Huế, An'],
  [WORDS, 'Ngày ký', 'An'],
  [{ type: 'dateTime' }, 'Hà Nội, ngày ... tháng ... năm ...', 'An'],
])('%j turns "%s" into "%s"', (properties, text, expected) => {
  const field = newField({ id: '', sheet: 'S', ...properties });
  expect(written(field, text, 'An')).toBe(expected);
  expect(insertionRange(field, text, '').gap).toBe('');
});

it.each([
  ['Số tiền: ……đồng', '500.000', 'Số tiền: 500.000 đồng'],
  ['Số tiền: …… đồng/tháng', '500.000 đồng', 'Số tiền: 500.000 đồng/tháng'],
  ['(Bằng chữ: …… đồng.)', 'một triệu đồng chẵn', '(Bằng chữ: một triệu đồng chẵn.)'],
  ['Số: …/QĐ-UBND', '12/QĐ-UBND', 'Số: 12/QĐ-UBND'],
  ['Số:      /QĐ', '12', 'Số: 12/QĐ'],
  ['Họ tên: …… Lớp: ……', 'An', 'Họ tên: An Lớp: ……'],
  ['Họ tên mẹ:      Lớp:     ', 'An', 'Họ tên mẹ: An  Lớp:     '],
  ['Họ tên: Ba     Lớp: 5A', 'An', 'Họ tên: An     Lớp: 5A'],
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
  ['Bên A: ……. Đại diện bởi: ……', 'An', 'Bên A: An Đại diện bởi: ……'],
  ['ĐT: …… - ……', '0905-123-456', 'ĐT: 0905-123-456 - ……'],
  ['Khóa: 20.. - 20..', '2025 - 2026', 'Khóa: 2025 - 2026'],
  ['Từ: ..h.. đến ..h..', '8h30', 'Từ: 8h30 đến ..h..'],
  ['Email: ……@……', 'an-le@vidu.vn', 'Email: an-le@vidu.vn'],
  ['Gửi: Công ty ……', 'Công ty An Phát', 'Gửi: Công ty An Phát'],
  ['Kỳ: Quý ……/2026', 'quý II', 'Kỳ: Quý II/2026'],
  ['Về việc: “……”', '“mua máy”', 'Về việc: “mua máy”'],
  ['Số tiền: …… đồng', '5.000đ', 'Số tiền: 5.000 đồng'],
  ['Ở: ____; sinh năm 1990', 'Số 5, Huế; ', 'Ở: Số 5, Huế; sinh năm 1990'],
  ['Phí: [...] đồng', '5.000', 'Phí: 5.000 đồng'],
  ['Mắt: - Không kính: mắt phải: …… mắt trái: ……', '9/10', 'Mắt: - Không kính: mắt phải: 9/10 mắt trái: ……'],
  ['Giới: Nam □  Nữ □   Tuổi: ……', '28', 'Giới: Nam □  Nữ □   Tuổi: 28'],
  ['Hôm nay, tại ……, chúng tôi gồm:', 'Huế', 'Hôm nay, tại Huế, chúng tôi gồm:'],
  ['Bên A: Công ty Minh An, đại diện bởi ông:', 'Ba', 'Bên A: Công ty Minh An, đại diện bởi ông: Ba'],
  ['Xem tại https://hoadon.vn, mã tra cứu:', 'K7', 'Xem tại https://hoadon.vn, mã tra cứu: K7'],
])('behind its label "%s" takes %s and keeps the words around it', (text, value, expected) => {
  expect(written(newField({ id: '', sheet: 'S', placement: 'colon' }), text, value)).toBe(expected);
});

it('writes a day in words with the capitals of its line', () => {
  const field = newField({ id: '', sheet: 'S', ...WORDS });
  const day = 'ngày 05 tháng 3 năm 2026';
  expect(written(field, 'Ngày … tháng … năm …tại Huế', day)).toBe('Ngày 05 tháng 3 năm 2026 tại Huế');
  expect(written(field, 'HUẾ, NGÀY .. THÁNG .. NĂM ..\n', day)).toBe('HUẾ, NGÀY 05 THÁNG 3 NĂM 2026\n');
});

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
