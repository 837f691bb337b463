/*
 * Checks the joined dictionary: error codes must have an entry, and texts built from values must
 * read correctly at their edge cases.
 */
import { ErrorCode } from '@qor/core/errors';
import { describe, expect, it } from 'vitest';
import { uiTexts } from './ui-texts';

const { backup, focus, report, taskReport, template } = uiTexts;

describe('the text dictionary', () => {
  it('has a sentence for every error code', () => {
    // Further keys are allowed; only a code without an entry fails.
    expect(Object.keys(uiTexts.errors)).toEqual(expect.arrayContaining(Object.values(ErrorCode)));
  });

  // Each first item is already the finished text, because the calls run while the table is built.
  // The cases favour turning points: 72 hours become 3 days, and cycle 4 of 4 starts again at 1.
  it.each([
    [backup.hours(12), '12 giờ'],
    [backup.hours(72), '3 ngày'],
    [focus.cycles(4, 4), 'Phiên 1 / 4'],
    [focus.cycles(5, 4), 'Phiên 2 / 4'],
    [report.summary.late(2, 0), '2 việc xong trễ hạn.'],
    [report.summary.late(2, 1), '2 việc xong trễ hạn, 1 việc đang quá hạn.'],
    [taskReport.lines.moved(2, '01/03', '04/03', 3), 'Đã đổi hạn 2 lần, từ 01/03 sang 04/03 (lùi 3 ngày).'],
    [
      taskReport.lines.moved(1, '04/03', '01/03', -3),
      'Đã đổi hạn 1 lần, từ 04/03 sang 01/03 (sớm hơn 3 ngày).',
    ],
    [taskReport.lines.moved(2, '01/03', '01/03', 0), 'Đã đổi hạn 2 lần, từ 01/03 sang 01/03.'],
    [taskReport.delays.finished(null), 'Đã xong'],
    [taskReport.delays.finished(0), 'Xong đúng hạn'],
    [template.batch.progress(0, 5), 'Đang tạo 1/5…'],
    [uiTexts.devices.codeOf('402913'), 'Mã kết nối 4 0 2 9 1 3'],
    [uiTexts.about.copyValue('Email hỗ trợ'), 'Sao chép email hỗ trợ'],
  ])('%s', (text, expected) => {
    expect(text).toBe(expected);
  });
});
