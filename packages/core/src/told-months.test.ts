/*
 * Checks which months named in a text count as lying outside a period.
 */
import { expect, it } from 'vitest';
import { tellsOtherMonth } from './told-months';

const DECEMBER = { from: '2027-12-01', to: '2027-12-31' };

it.each([
  ['BÁO CÁO CÔNG VIỆC THÁNG 11 NĂM 2027', true],
  ['Kỳ báo cáo: Tháng 11/2027', true],
  ['Kỳ: 11/2027', true],
  ['(Từ ngày 01/11/2027 đến ngày 30/11/2027)', true],
  ['Tháng 12/2026', true],
  ['BÁO CÁO CÔNG VIỆC THÁNG 12', false],
  ['Từ 01/12 đến 31/12/2027', false],
  ['Căn cứ Nghị định số 30/2020/NĐ-CP ngày 05 tháng 3 năm 2020', false],
  ['Lương tháng 13, trả trong 6 tháng đầu năm', false],
])('"%s" tells of another month than December: %s', (text, expected) => {
  expect(tellsOtherMonth(text, DECEMBER)).toBe(expected);
});

// "Tháng 1" has no year, so it is tried as 2027-01 and 2028-01. The second lies within 2027-11 to
// 2028-01, which is enough for false; February misses in both years.
it('knows every month of a longer period', () => {
  const winter = { from: '2027-11-29', to: '2028-01-02' };
  expect(['Tháng 11', 'Tháng 1', 'Tháng 2'].map((text) => tellsOtherMonth(text, winter))).toEqual([
    false,
    false,
    true,
  ]);
});
