import { expect, it } from 'vitest';
import { tellsOtherPeriod } from './told-periods';

const DECEMBER = { from: '2027-12-01', to: '2027-12-31' };

it.each([
  ['BÁO CÁO CÔNG VIỆC THÁNG 11 NĂM 2027', true],
  ['Kỳ báo cáo: Tháng 11/2027', true],
  ['Kỳ: 11/2027', true],
  ['(Từ ngày 01/11/2027 đến ngày 30/11/2027)', true],
  ['Đến ngày: 30/11/2027', true],
  ['Ngày lập: 30/11/2027', true],
  ['Ngày lập: 03/01/2028', false],
  ['Cần Thơ, 30/11/2027', true],
  ['Ngày 30/11/2027', true],
  ['Lập ngày 30/11/2027', true],
  ['Sửa xe, xong 30/11/2027', false],
  ['Tháng báo cáo: 11/2027', true],
  ['Tháng 12/2026', true],
  ['BÁO CÁO CÔNG VIỆC THÁNG 12', false],
  ['BÁO CÁO CÔNG VIỆC THÁNG 1 NĂM 2028', true],
  ['BÁO CÁO THÁNG 12, PHƯƠNG HƯỚNG THÁNG 1', false],
  ['Từ 01/12 đến 31/12/2027', false],
  ['Căn cứ Nghị định số 30/2020/NĐ-CP ngày 05 tháng 3 năm 2020', false],
  ['Lương tháng 13, trả trong 6 tháng đầu năm', false],
  ['Báo cáo định kỳ theo Nghị định 09/2019/NĐ-CP; kỳ 2 theo Nghị định 11/2020/NĐ-CP', false],
  ['QUÝ III', true],
  ['Quí 3/2027', true],
  ['Quý 4/2027', false],
  ['Quý IV năm 2026', true],
  ['TUẦN 47', true],
  ['Tuần 50', false],
  ['Tuần 4', false],
  ['Làm việc tuần 40 giờ', false],
  ['TUẦN 23/11 - 29/11', true],
  ['Tuần từ 27/11 đến 03/12', false],
  ['BÁO CÁO NĂM 2026', true],
  ['Năm 2026', true],
  ['Năm học 2025-2026', false],
  ['Báo cáo công việc ngày 30/11', true],
  ['Báo cáo tổng kết năm 2026', true],
  ['Căn cứ Luật Đất đai năm 2024', false],
])('"%s" tells of another month than December: %s', (text, expected) => {
  expect(tellsOtherPeriod(text, DECEMBER)).toBe(expected);
});

it('knows every month of a longer period, and none that is still to come', () => {
  const winter = { from: '2027-11-29', to: '2028-01-02' };
  const told = ['Tháng 10', 'Tháng 11', 'Tháng 1', 'PHƯƠNG HƯỚNG THÁNG 2'].filter((text) =>
    tellsOtherPeriod(text, winter),
  );
  expect(told).toEqual(['Tháng 10']);
});

const WEEK = { from: '2027-12-20', to: '2027-12-26' };

it.each([
  ['Từ ngày 13/12 đến ngày 19/12', true],
  ['(13/12/2027 – 19/12/2027)', true],
  ['Tuần 13-19/12', true],
  ['Từ ngày 20 đến ngày 26 tháng 12 năm 2027', false],
  ['TUẦN 50 NĂM 2027', true],
  ['Tuần 51/2027', false],
  ['TUẦN 3 THÁNG 12', true],
  ['TUẦN 4 THÁNG 12', false],
  ['Tháng 12', false],
])('"%s" tells of another week: %s', (text, expected) => {
  expect(tellsOtherPeriod(text, WEEK)).toBe(expected);
});

it('knows the span that begins in the old year', () => {
  const span = 'Từ 27/12 đến 02/01';
  expect(tellsOtherPeriod(span, { from: '2027-12-27', to: '2028-01-02' })).toBe(false);
  expect(tellsOtherPeriod(span, { from: '2028-01-01', to: '2028-01-31' })).toBe(false);
  expect(tellsOtherPeriod(span, { from: '2028-01-03', to: '2028-01-09' })).toBe(true);
});

it.each(['kỳ ', 'từ ngày 1 ', 'Báo cáo năm '])(
  'reads a long text of "%s" once',
  (words) => {
    const start = performance.now();
    tellsOtherPeriod(words.repeat(100_000), WEEK);
    // A tenth of a second, but for a busy machine. Reading on from each word takes minutes.
    expect(performance.now() - start).toBeLessThan(15_000);
  },
  60_000,
);
