/*
 * Pins down the Vietnamese sentences that reports use for a period, for one event of the log and
 * for the standing of one piece of work. The builders from `test-reports` fill in whatever a case
 * leaves out, so each row names just the fields that matter to it. Whole lists are compared, which
 * makes the order of the lines and the absence of a line part of what is checked. The expected day
 * counts rest on a report made on 10 March 2026.
 */
import { expect, it } from 'vitest';
import type {
  PeriodSummary,
  ReportWorkItem,
  TaskReport,
  WorkLogEntry,
} from '../../../shared/records/reports';
import { uiTexts } from '../../texts/ui-texts';
import { type AssessmentLine, activityLine, summaryLines, taskAssessment } from './report-sentences';
import { at, doneOn, periodReportOf, stepOf, summaryOf, taskReportOf, workOf } from './test-reports';

/**
 * `done` and `completed` are read separately: the first goes into "2/3", the second into the
 * comparison with the previous period. The rate of 2/3 is shown as 67%.
 */
const DONE = { counted: 3, done: 2, completed: 2, completionRate: 2 / 3 };
const TWO_OF_THREE = 'Hoàn thành 2/3 công việc trong kỳ, đạt 67%.';
const ON_TIME = 'Không có việc nào trễ hạn.';

// A previous period without completed work or focus time is not compared with, and an equal one
// adds no line. A single millisecond of focus is enough to make it count, giving 2 - 0 = 2 more.
// In the last case 2 - 5 = -3 becomes "3 fewer", and the late work replaces the on-time line.
it.each<[PeriodSummary, PeriodSummary | null, string[]]>([
  [summaryOf(), null, ['Không có công việc nào trong kỳ.']],
  [summaryOf({ tasks: DONE }), summaryOf(), [TWO_OF_THREE, ON_TIME]],
  [summaryOf({ tasks: DONE }), summaryOf({ tasks: DONE }), [TWO_OF_THREE, ON_TIME]],
  [
    summaryOf({ tasks: DONE }),
    summaryOf({ focus: { ms: 1 } }),
    [TWO_OF_THREE, ON_TIME, 'Hoàn thành nhiều hơn kỳ trước 2 việc.'],
  ],
  [
    summaryOf({
      tasks: { ...DONE, late: 2, overdue: 1 },
      focus: { ms: 5_400_000, sessions: 4 },
      documents: { created: 0, submitted: 2, completed: 1 },
    }),
    summaryOf({ tasks: { completed: 5 } }),
    [
      TWO_OF_THREE,
      '2 việc xong trễ hạn, 1 việc đang quá hạn.',
      'Tập trung 1 giờ 30 phút trong 4 phiên.',
      'Giấy tờ: lập 0, trình 2, xong 1.',
      'Hoàn thành ít hơn kỳ trước 3 việc.',
    ],
  ],
])('sums up a period (%#)', (current, previous, lines) => {
  expect(summaryLines(periodReportOf([], { current, previous }))).toEqual(lines);
});

it('says why more is listed than counted', () => {
  // Two items are listed and one is counted, so 2 - 1 = 1 is reported as running.
  const items = [workOf('A', doneOn('2026-03-10')), workOf('B', { startDate: '2026-03-20' })];
  const current = summaryOf({ tasks: { counted: 1, done: 1, completed: 1, completionRate: 1 } });
  expect(summaryLines(periodReportOf(items, { current }))).toEqual([
    'Hoàn thành 1/1 công việc trong kỳ, đạt 100%.',
    `Việc dài hạn đang chạy: 1. ${uiTexts.dashboard.runningRule}`,
    ON_TIME,
  ]);
});

const ENTRY = { at: at('2026-03-10T09:05'), title: 'Tờ trình', workspaceName: 'Cá nhân' };

// The focus entry spans 30 minutes, 09:05 to 09:35, but its duration is the 25 minutes of
// `focusedMs`. The same `draft` is translated for a `status` change and left as it stands for a
// `custom_status`.
it.each<[WorkLogEntry, string[]]>([
  [
    {
      ...ENTRY,
      kind: 'focus',
      title: null,
      parentTitle: null,
      until: ENTRY.at + 1_800_000,
      focusedMs: 1_500_000,
    },
    ['09:05 – 09:35', 'Làm việc tập trung', 'Không gắn công việc', '25 phút'],
  ],
  [{ ...ENTRY, kind: 'done', parentTitle: 'Mua sắm' }, ['09:05', 'Hoàn thành', 'Mua sắm › Tờ trình', '']],
  [
    { ...ENTRY, kind: 'document', action: 'created', newValue: 'draft' },
    ['09:05', 'Lập giấy tờ', 'Tờ trình', ''],
  ],
  [
    { ...ENTRY, kind: 'document', action: 'status', newValue: 'draft' },
    ['09:05', 'Giấy tờ đổi trạng thái', 'Tờ trình → Nháp', ''],
  ],
  [
    { ...ENTRY, kind: 'document', action: 'custom_status', newValue: 'draft' },
    ['09:05', 'Giấy tờ đổi trạng thái', 'Tờ trình → draft', ''],
  ],
])('describes an event (%#)', (entry, texts) => {
  const { time, kind, text, duration } = activityLine(entry);
  expect([time, kind, text, duration]).toEqual(texts);
});

const NOT_WORKED: AssessmentLine = ['Chưa có phiên tập trung nào được ghi.', 'quiet'];
/**
 * Both ends included, the plan covers 20 days; 9 of them gone makes the expected 45%. With 20%
 * done, the missing 25 points of 20 days are the 5 days behind.
 */
const BEGUN = { statusCategory: 'in_progress', startDate: '2026-03-01', dueDate: '2026-03-20' } as const;

// Work past its deadline and work of unknown progress get no pace line. Step B was due earlier on
// the day of the report, so it is late by zero days and is named without a number. Finished work
// without focus time gets no remark about that.
it.each<[string, Partial<ReportWorkItem>, AssessmentLine[]]>([
  [
    'past its hour today',
    { ...BEGUN, dueDate: '2026-03-10', dueTime: '08:00' },
    [['Đã quá giờ hạn của hôm nay.', 'bad'], NOT_WORKED],
  ],
  [
    'behind',
    { ...BEGUN, progress: 0.2 },
    [
      ['Còn 10 ngày đến hạn.', undefined],
      ['Chậm so với kế hoạch khoảng 5 ngày: đã làm 20%, thời gian đã qua 45%.', 'bad'],
      NOT_WORKED,
    ],
  ],
  [
    'keeping up',
    { ...BEGUN, progress: 0.5, focusMs: 600_000, sessions: 1 },
    [
      ['Còn 10 ngày đến hạn.', undefined],
      ['Kịp tiến độ: đã làm 50%, thời gian đã qua 45%.', 'good'],
      ['Đã làm 10 phút trong 1 phiên tập trung.'],
    ],
  ],
  ['of unknown progress', { ...BEGUN, progress: null }, [['Còn 10 ngày đến hạn.', undefined], NOT_WORKED]],
  [
    'not begun',
    { startDate: '2026-03-05' },
    [
      ['Chưa đặt hạn nên chưa xác định được mức chậm.', 'quiet'],
      ['Chưa bắt đầu, muộn 5 ngày so với ngày bắt đầu.', 'bad'],
      NOT_WORKED,
    ],
  ],
  [
    'done, with late steps',
    {
      ...doneOn('2026-03-09'),
      subtasks: [
        stepOf('A', { dueDate: '2026-03-07' }),
        stepOf('B', { dueDate: '2026-03-10', dueTime: '09:00' }),
        stepOf('C', { dueDate: '2026-03-07', ...doneOn('2026-03-08') }),
      ],
    },
    [
      ['Đã hoàn thành.', 'good'],
      ['2 việc con đang trễ hạn: A (3 ngày); B.', 'bad'],
      ['1 việc con xong trễ hạn: C (1 ngày).', 'bad'],
      ['Đã xong 1/3 việc con.'],
    ],
  ],
])('assesses work that is %s', (_, work, lines) => {
  expect(taskAssessment(taskReportOf(workOf('Việc', work)))).toEqual(lines);
});

it('counts the moves of the work’s own due date, not those of its steps', () => {
  const move = (oldValue: string, newValue: string, stepTitle: string | null = null) =>
    ({ at: 0, action: 'due', oldValue, newValue, stepTitle }) satisfies TaskReport['changes'][number];
  // The work is done and has no steps, so the line about moved dates comes directly after the
  // deadline line, at index 1.
  const lineOf = (dueDate: string, changes: TaskReport['changes']) =>
    taskAssessment(taskReportOf(workOf('Việc', { dueDate, ...doneOn('2026-03-01') }), { changes }))[1];
  const later = move('2026-03-05', '2026-03-08 10:00');

  // The move that carries a step title is left out, so one move of three days remains.
  expect(lineOf('2026-03-08', [move('2026-01-01', '2026-02-01', 'Bước'), later])).toEqual([
    'Đã đổi hạn 1 lần, từ 05/03/2026 sang 08/03/2026 (lùi 3 ngày).',
    'bad',
  ]);
  // Moved away and back again: both moves are counted, but the net shift is zero, which drops the
  // days and the bad tone.
  expect(lineOf('2026-03-05', [later, move('2026-03-08 10:00', '2026-03-05')])).toEqual([
    'Đã đổi hạn 2 lần, từ 05/03/2026 sang 05/03/2026.',
  ]);
});
