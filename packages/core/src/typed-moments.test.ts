/*
 * Checks how typed days are read, under a faked clock because two-digit and missing years depend
 * on today. The tables go from plain fields to days of a given kind, then to kinds that
 * `dayKindOf` takes from a caption. The last one checks which pairs of captions form a span.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { parseDateKey } from './dates';
import { areSpan, type DayKind, dayKindOf, lacksYear, readTypedDay } from './typed-moments';

// Months count from zero, so today is 27 December 2026 unless a test moves the clock.
beforeEach(() => void vi.useFakeTimers({ now: new Date(2026, 11, 27) }));
afterEach(() => void vi.useRealTimers());

// Days that don't exist give null, and so does "29/2", as neither 2026 nor 2027 has one. Anything
// behind the day, such as a time or a note, also gives null instead of being cut off.
it.each([
  ['1/12/2026', '2026-12-01'],
  ['05/01/27', '2027-01-05'],
  ['5.1.27', '2027-01-05'],
  [' 05-01-2027 ', '2027-01-05'],
  ['2027-01-05', '2027-01-05'],
  ['05012027', '2027-01-05'],
  ['050127', '2027-01-05'],
  ['29/12', '2026-12-29'],
  ['3/8/85', '1985-08-03'],
  ['28/12/41', null],
  ['29/2', null],
  ['31/2/2027', null],
  ['5/13/2027', null],
  ['5/1/0027', null],
  ['5/1/202', null],
  ['5/1/2027 8:00', null],
  ['5/1/2027 (gia hạn)', null],
  ['5', null],
  ['', null],
])('reads "%s" in a field for days as %s', (text, day) => {
  expect(readTypedDay(text)).toBe(day);
});

// The kind decides the missing year. On 28 December 2026 "5/1" is 2027-01-05 as a deadline,
// 2026-01-05 as something finished, and null for a document. An earliest day can move the result:
// "30/6" as an end becomes 2027-06-30 when nothing before 2026-07-01 fits.
it.each<[today: string, text: string, kind: DayKind, day: string | null, earliest?: string]>([
  ['2026-06-15', '30/4', 'deadline', null],
  ['2026-03-05', '28/2', 'deadline', '2026-02-28'],
  ['2026-01-05', '30/12', 'deadline', null],
  ['2026-12-28', '5/1', 'deadline', '2027-01-05'],
  ['2026-12-28', '5/1', 'document', null],
  ['2026-12-28', '5/1', 'finished', '2026-01-05'],
  ['2026-01-12', '15/12', 'document', '2025-12-15'],
  ['2026-12-28', '5/1', 'start', '2027-01-05'],
  ['2026-12-28', '1/2', 'other', null],
  ['2026-12-28', '27/12', 'reminder', null],
  ['2026-12-28', '1/12', 'reminder', '2027-12-01'],
  ['2026-07-01', '30/6', 'end', '2027-06-30', '2026-07-01'],
  ['2026-12-29', '23/12', 'end', '2026-12-23', '2026-12-21'],
  ['2026-12-29', '31/12', 'end', null],
  ['2026-07-06', '30/6', 'expiry', '2026-06-30', '2024-05-20'],
  ['2026-12-29', '31/12', 'expiry', null, '2026-12-29'],
  ['2027-12-20', '29/2', 'deadline', '2028-02-29'],
])('reads on %s the day "%s" of the kind "%s" as %s', (today, text, kind, day, earliest) => {
  // Replaces the day set before each test, so that every row has its own today.
  vi.setSystemTime(parseDateKey(today));
  expect(readTypedDay(text, earliest, kind)).toBe(day);
  expect(lacksYear(text)).toBe(true);
});

// "sinh" means a birth only in some captions: "Ngày sinh của bố" puts 47 in 1947, while "Sinh
// viên" and "sinh hoạt" keep 27 in 2027.
it.each([
  ['Ngày đáo hạn', '28/12/41', '2041-12-28'],
  ['Ngày sinh của bố', '12/4/47', '1947-04-12'],
  ['Sinh viên thực tập đến ngày', '30/4/27', '2027-04-30'],
  ['Ngày sinh hoạt', '30/4/27', '2027-04-30'],
  ['Ngày sinh viên nộp báo cáo', '15/1/27', '2027-01-15'],
  ['Ngay hop phu huynh hoc sinh nam hoc moi', '15/1/27', '2027-01-15'],
  ['Ngaysinh', '15/1/27', '1927-01-15'],
  ['Ngày vào Đảng', '3/2/76', '1976-02-03'],
  ['Hạn nộp', '5/1/20', null],
  ['Nghỉ đến ngày', '20/12', null],
  ['Ngày có hiệu lực', '1/12', '2026-12-01'],
  ['Ngày hàn', '1/12', '2026-12-01'],
  ['Ngày hết hạn thuê vật tư', '1/12', null],
])('reads in the place "%s" the day "%s" as %s', (caption, text, day) => {
  expect(readTypedDay(text, undefined, dayKindOf(caption))).toBe(day);
});

// Both captions have to fit: "Đến ngày" ends no span behind "Ngày ký", and the "đến" in "Ngày công
// văn đến" ends none behind "Từ ngày".
it.each([
  ['Bắt đầu làm việc từ ngày', 'Hạn nộp hồ sơ', false],
  ['Từ ngày', 'Ngày công văn đến', false],
  ['Từ ngày', 'Đến hết ngày', true],
  ['Có hiệu lực từ', 'Có giá trị đến', true],
  ['Ngày ký', 'Đến ngày', false],
])('behind "%s" says of "%s" whether it ends a span: %s', (first, last, expected) => {
  expect(areSpan(first, last)).toBe(expected);
});
