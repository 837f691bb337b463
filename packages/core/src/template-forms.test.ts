import { expect, it } from 'vitest';
import { DEFAULT_TIME, type TimePart } from './moments';
import { newField, type TemplateField } from './template-fields';
import { headerColumns, normalizeBatchValue } from './template-forms';

const moment = (...parts: TimePart[]) => ({ type: 'dateTime', time: { ...DEFAULT_TIME, parts } }) as const;
const DATE = moment('day', 'month', 'year');
const BOTH = moment('day', 'month', 'year', 'hour', 'minute');
const CLOCK = moment('hour', 'minute');
const CHOICE = { type: 'choice', options: ['Hà Nội', 'Huế'] } as const;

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
  expect(normalizeBatchValue(newField({ id: '', sheet: 'S', ...properties }), text)).toBe(expected);
});

it('matches headings whatever marks they carry', () => {
  const columns = headerColumns(['STT', 'HỌ và  tên: *', 'Họ và tên'], ['Họ và tên', 'Số', 'STT']);
  expect([...columns]).toEqual([
    ['Họ và tên', 1],
    ['STT', 0],
  ]);
});
