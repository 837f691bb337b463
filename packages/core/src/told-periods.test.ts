/*
 * Checks how Vietnamese period phrases are recognised and rewritten. `tellsOtherPeriod` runs
 * against a month, a longer winter span and a week, because weeks and missing years are read
 * relative to the report's period. `periodChanges` runs through the helper `retold`, which applies
 * the returned changes so that whole texts can be compared. The last test bounds the time both
 * take on long repetitive texts.
 */
import { expect, it } from 'vitest';
import { periodChanges, tellsOtherPeriod } from './told-periods';

const DECEMBER = { from: '2027-12-01', to: '2027-12-31' };

// Without a year or month the nearest reading wins: "Tuần 4" counted from 4 December is 21 days
// on, the 25th, so it lies inside the period. A later month counts only in a title that tells of
// nothing else, hence true for January 2028 alone and false beside "THÁNG 12".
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
  // October 2027 ended before 29 November. February is read as the nearest one, in 2028, and a
  // later month outside a report title passes as a plan.
  const told = ['Tháng 10', 'Tháng 11', 'Tháng 1', 'PHƯƠNG HƯỚNG THÁNG 2'].filter((text) =>
    tellsOtherPeriod(text, winter),
  );
  expect(told).toEqual(['Tháng 10']);
});

const WEEK = { from: '2027-12-20', to: '2027-12-26' };

// "TUẦN 3 THÁNG 12" counts from 4 December: 14 days on is the 18th, in the week of the 13th to the
// 19th, which is over before the 20th. Week 4 is the period itself.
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

// A span is judged by its last day alone, so 27/12 never counts as an earlier day. 02/01 takes the
// nearest year, 2028, which lies inside the first two periods and one day before the third.
it('knows the span that begins in the old year', () => {
  const span = 'Từ 27/12 đến 02/01';
  expect(tellsOtherPeriod(span, { from: '2027-12-27', to: '2028-01-02' })).toBe(false);
  expect(tellsOtherPeriod(span, { from: '2028-01-01', to: '2028-01-31' })).toBe(false);
  expect(tellsOtherPeriod(span, { from: '2028-01-03', to: '2028-01-09' })).toBe(true);
});

const day = (key: string) => key.split('-').reverse().join('/');

function retold(text: string, from: string, to: string): string {
  const changes = periodChanges(text, `Từ ngày ${day(from)} đến ngày ${day(to)}`, { from, to });
  // Each change holds positions in the unchanged text, in ascending order. Applied from the right,
  // none shifts the places of those still to come.
  return changes.reduceRight(
    (left, change) => left.slice(0, change.start) + change.text + left.slice(change.end),
    text,
  );
}

// The first month told becomes January and one that follows it becomes February: 11 and 12 turn
// into 01 and 02. The number keeps its width, so 9 becomes 1. A quarter can't say a single month
// and gets the full words instead. Lists such as "THÁNG 10, 11" stay as they are.
it.each([
  ['BÁO CÁO CÔNG VIỆC THÁNG 12 NĂM 2026', 'BÁO CÁO CÔNG VIỆC THÁNG 01 NĂM 2027'],
  ['Kỳ báo cáo: Tháng 9/2026 - Nơi nhận: Kho', 'Kỳ báo cáo: Tháng 1/2027 - Nơi nhận: Kho'],
  ['KẾT QUẢ THÁNG 11, PHƯƠNG HƯỚNG THÁNG 12 NĂM 2026', 'KẾT QUẢ THÁNG 01, PHƯƠNG HƯỚNG THÁNG 02 NĂM 2027'],
  ['Tháng 12 (từ ngày 01/12/2026 đến ngày 31/12/2026)', 'Tháng 01 (từ ngày 01/01/2027 đến ngày 31/01/2027)'],
  ['THÁNG 12/2026 SO VỚI THÁNG 12/2025', 'THÁNG 01/2027 SO VỚI THÁNG 12/2025'],
  ['BÁO CÁO QUÝ IV/2026', 'BÁO CÁO TỪ NGÀY 01/01/2027 ĐẾN NGÀY 31/01/2027'],
  ['Báo cáo tổng kết năm 2026', 'Báo cáo tổng kết từ ngày 01/01/2027 đến ngày 31/01/2027'],
  ['THÁNG 10, 11 NĂM 2026', 'THÁNG 10, 11 NĂM 2026'],
  ['THÁNG 11 VÀ 11 THÁNG ĐẦU NĂM 2026', 'THÁNG 11 VÀ 11 THÁNG ĐẦU NĂM 2026'],
  ['BÁO CÁO THỰC HIỆN KẾ HOẠCH NĂM 2026', 'BÁO CÁO THỰC HIỆN KẾ HOẠCH NĂM 2026'],
  ['BÁO CÁO NĂM 2026, PHƯƠNG HƯỚNG NĂM 2027', 'BÁO CÁO NĂM 2026, PHƯƠNG HƯỚNG NĂM 2027'],
  ['Hà Nội, ngày 30 tháng 11 năm 2026', 'Hà Nội, ngày 30 tháng 11 năm 2026'],
  ['TỒN THÁNG 11, KẾT QUẢ THÁNG 12', 'TỒN THÁNG 11, KẾT QUẢ THÁNG 01'],
  ['THÁNG 12: 1500 hồ sơ', 'THÁNG 01: 1500 hồ sơ'],
  ['Cập nhật đến 2026-11-30', 'Cập nhật đến 2026-11-30'],
  ['THÁNG …… NĂM 20…… (theo Kế hoạch quý IV/2026)', 'THÁNG 01 NĂM 2027 (theo Kế hoạch quý IV/2026)'],
  ['Tháng......năm 2026 - Học kỳ: ……', 'Tháng 01 năm 2027 - Học kỳ: ……'],
  ['Nộp trước ngày 5 hằng tháng. Báo cáo tháng 12', 'Nộp trước ngày 5 hằng tháng. Báo cáo tháng 01'],
  ['KẾT QUẢ THÁNG ……, KẾ HOẠCH THÁNG ……', 'KẾT QUẢ THÁNG 01, KẾ HOẠCH THÁNG ……'],
  [
    'Họ tên: …… Kỳ báo cáo:…… (ví dụ: tháng 01/2026)',
    'Họ tên: …… Kỳ báo cáo: Từ ngày 01/01/2027 đến ngày 31/01/2027 (ví dụ: tháng 01/2026)',
  ],
  ['(Từ ngày …/…/20… đến ngày …/…/20…)', '(Từ ngày 01/01/2027 đến ngày 31/01/2027)'],
  ['Huế, ngày … tháng … năm 20…', 'Huế, ngày … tháng … năm 20…'],
  ['THÁNG ..12.. NĂM 2026', 'THÁNG ..12.. NĂM 2026'],
])('says January in "%s"', (text, expected) => {
  expect(retold(text, '2027-01-01', '2027-01-31')).toBe(expected);
  // Decomposed text is longer, so this fails if changes point into the composed form. What is left
  // untouched stays decomposed, hence the composing before the comparison.
  expect(retold(text.normalize('NFD'), '2027-01-01', '2027-01-31').normalize('NFC')).toBe(expected);
});

// A whole quarter is said as a quarter again, but 1 to 15 December is no whole month and takes the
// full words. These also replace a week number, and only the break or bracket behind it remains.
it.each([
  ['BÁO CÁO QUÝ IV/2026', '2027-01-01', '2027-03-31', 'BÁO CÁO QUÝ I/2027'],
  ['BÁO CÁO QUÝ …./……', '2026-10-01', '2026-12-31', 'BÁO CÁO QUÝ IV/2026'],
  ['TUẦN …… (từ …/… đến …/…)', '2026-11-30', '2026-12-06', '(Từ ngày 30/11/2026 đến ngày 06/12/2026)'],
  ['Báo cáo tháng 11', '2026-12-01', '2026-12-15', 'Báo cáo từ ngày 01/12/2026 đến ngày 15/12/2026'],
  [
    'BÁO CÁO THÁNG 11 (từ 01/11 đến 30/11) (theo Kế hoạch quý I/2026)',
    '2026-12-01',
    '2026-12-15',
    'BÁO CÁO (từ ngày 01/12/2026 đến ngày 15/12/2026) (theo Kế hoạch quý I/2026)',
  ],
  [
    'TUẦN 48\n(Từ 23/11 đến 29/11/2026)',
    '2026-11-30',
    '2026-12-06',
    '\n(Từ ngày 30/11/2026 đến ngày 06/12/2026)',
  ],
])('says in "%s" what goes from %s to %s', (text, from, to, expected) => {
  expect(retold(text, from, to)).toBe(expected);
});

it.each(['kỳ ', 'từ ngày 1 ', 'từ …… ', 'Báo cáo năm ', '   ', '…'])(
  'reads a long text of "%s" once',
  (words) => {
    const start = performance.now();
    tellsOtherPeriod(words.repeat(100_000), WEEK);
    // The month in front gives `periodChanges` a period to change; without one it would return
    // early.
    periodChanges(`Tháng 11${words.repeat(10_000)}`, '', WEEK);
    // A tenth of a second, but for a busy machine. Reading on from each word takes minutes.
    expect(performance.now() - start).toBeLessThan(15_000);
  },
  60_000,
);
