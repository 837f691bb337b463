/*
 * Checks how one pasted table cell becomes the value of a field, which depends on the type of the
 * field, the parts of its time and, for text, its label. Text that cannot be read comes back
 * trimmed but otherwise unchanged, so that nothing the user pasted is lost.
 */
import { expect, it } from 'vitest';
import { DEFAULT_TIME, type TimePart } from './moments';
import { newField, type TemplateField } from './template-fields';
import { normalizeBatchValue } from './template-forms';

const moment = (...parts: TimePart[]) => ({ type: 'dateTime', time: { ...DEFAULT_TIME, parts } }) as const;
const DATE = moment('day', 'month', 'year');
const BOTH = moment('day', 'month', 'year', 'hour', 'minute');
const CLOCK = moment('hour', 'minute');
const CHOICE = { type: 'choice', options: ['Hà Nội', 'Huế'] } as const;

// Choices ignore case but not accents, so "ha noi" stays as typed. Days come before months unless
// that gives no date: 3/25/2026 is 25 March. Of two-digit years, 31 becomes 2031 and 68 becomes
// 1968. A field with date and clock gets 00:00 where the clock is missing.
it.each<[Partial<TemplateField> | object, string, string]>([
  [{ type: 'checkbox' }, ' Có ', 'true'],
  [{ type: 'checkbox' }, '0', ''],
  [CHOICE, 'HÀ NỘI', 'Hà Nội'],
  [CHOICE, 'ha noi', 'ha noi'],
  [DATE, '5/1/2026', '2026-01-05'],
  [DATE, '05.1-2026', '2026-01-05'],
  [DATE, '2026-1-5', '2026-01-05'],
  [DATE, '5/3/26', '2026-03-05'],
  [DATE, '31/12/31', '2031-12-31'],
  [DATE, '5/3/68', '1968-03-05'],
  [DATE, '3/25/2026', '2026-03-25'],
  [DATE, '5/3', '5/3'],
  [DATE, '31/02/2026', '31/02/2026'],
  [DATE, '1/2/20261', '1/2/20261'],
  [DATE, 'ngày 5/1/2026', 'ngày 5/1/2026'],
  [BOTH, '05/01/2026 9h30', '2026-01-05T09:30'],
  [BOTH, '2026-01-05T09:30', '2026-01-05T09:30'],
  [BOTH, '05/01/2026', '2026-01-05T00:00'],
  [CLOCK, '14:05:09', '14:05:09'],
  [CLOCK, '05/01/2026 9 Giờ 05', '09:05'],
  [CLOCK, '25:00', '25:00'],
  [CLOCK, '7h', '07:00'],
  [CLOCK, '7g30', '07:30'],
  [CLOCK, "7h30'", '07:30'],
  [CLOCK, '8 giờ 15 phút tối', '20:15'],
  [CLOCK, '2:30 PM', '14:30'],
  [CLOCK, '02:30:15 CH', '14:30:15'],
  [CLOCK, '12:05 SA', '00:05'],
  [CLOCK, '12:05 PM', '12:05'],
  [CLOCK, '14:30 PM', '14:30'],
  [CLOCK, '12:345', '12:345'],
  [{ type: 'money' }, ' 1.000 ', '1.000'],
])('a pasted value: %j reads "%s" as "%s"', (properties, text, expected) => {
  // newField does not run the schema, so an empty id will do.
  expect(normalizeBatchValue(newField({ id: '', sheet: 'S', ...properties }), text)).toBe(expected);
});

// Spreadsheets drop leading zeros. A telephone label gives nine digits one zero back, while an
// identity card is padded to twelve: 1088001122 becomes 001088001122. The label must begin with
// such a word, which leaves "Tiền điện thoại" alone, and one that also allows a tax number is left
// as it is.
it.each([
  ['Điện thoại bố', '912000111', '0912000111'],
  ['Di động', '912,000,111', '0912000111'],
  ['SĐT', '2438250000', '02438250000'],
  ['Sdt', '1900561292', '1900561292'],
  ['Tiền điện thoại', '912000111', '912000111'],
  ['Số tài khoản', '912000111', '912000111'],
  ['Số CMND/CCCD', '40188001122', '040188001122'],
  ['Căn cước công dân', '1088001122', '001088001122'],
  ['CCCD', '187654321', '187654321'],
  ['CCCD/MST', '8012345678', '8012345678'],
  ['Số CCCD/ĐKKD', '2900123456', '2900123456'],
  ['Số CCCD/Hộ chiếu', '1085012345', '001085012345'],
  ['CCCD, SĐT', '0912000111', '0912000111'],
  ['Ngày cấp CCCD', '1088001122', '1088001122'],
])('gives the field "%s" for the number %s the text "%s"', (label, text, expected) => {
  expect(normalizeBatchValue(newField({ id: '', sheet: 'S', label }), text)).toBe(expected);
});
