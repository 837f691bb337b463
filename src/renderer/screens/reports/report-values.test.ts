/*
 * Checks the texts that fill a report template, both for a period and for tasks chosen by hand.
 * Three fixtures carry most cases: overdue work with a finished and an open step, finished work
 * without dates to keep, and work in progress that is due later. The expected day counts fit a
 * present day on the 10th of the fixtures' month, so changing a date in a fixture shifts figures
 * in several tests.
 */
import { DEFAULT_PROFILE } from '@qor/core/account';
import {
  EMPTY_REPORT_CONFIG,
  type ReportField,
  type ReportFilter,
  reportRowsSchema,
  reportValuesSchema,
} from '@qor/core/report-files';
import { detailKind, REPORT_SOURCES, reportValueKey } from '@qor/core/report-sources';
import { expect, it } from 'vitest';
import type { ReportWorkItem } from '../../../shared/records/reports';
import { periodReportValues, taskReportValues } from './report-values';
import { doneOn, periodReportOf, stepOf, taskReportOf, workOf } from './test-reports';

type Field = Pick<ReportField, 'source' | 'detail'>;

const profile = { ...DEFAULT_PROFILE, displayName: 'Trần Thị Ánh' };
/**
 * A source that takes a detail gets one, since the detail is part of its key. The word is the name
 * of a classification that the overdue work has.
 */
const EVERY_FIELD = REPORT_SOURCES.map((source) => ({ source, detail: detailKind(source) ? 'kênh' : '' }));

/**
 * The second classification bears the name of a built-in token, so its value must lose to the
 * work's code. The first step has a label in its title and the second has none; the second also
 * spells its classification in capitals, which must match all the same.
 */
const PURCHASE = workOf('Mua sắm', {
  code: 'MS-1',
  priority: 3,
  progress: 0.5,
  startDate: '2026-03-02',
  dueDate: '2026-03-08',
  isOverdue: true,
  focusMs: 90_000,
  classifications: [
    { name: 'Kênh', value: 'Nội bộ' },
    { name: 'Mã', value: 'never shown' },
  ],
  subtasks: [
    stepOf('BƯỚC 7 - Lập dự toán', { dueDate: '2026-03-04', ...doneOn('2026-03-06') }),
    stepOf('Trình ký', { dueDate: '2026-03-09', classifications: [{ name: 'KÊNH', value: 'Bưu điện' }] }),
  ],
});
const AUDIT = workOf('Đối chiếu', { ...doneOn('2026-03-09'), progress: 1, workspaceName: 'Công ty' });
/**
 * Its progress is `null`, so the average leaves it out instead of counting it as 0.
 */
const MEETING = workOf('Dự họp', { dueDate: '2026-03-12', statusCategory: 'in_progress', progress: null });

/**
 * Lays the given filter settings over the empty configuration, so each case names just what it
 * changes.
 */
function periodValues(items: ReportWorkItem[], filter: Partial<ReportFilter> = {}, fields: Field[] = []) {
  const options = { profile, scope: 'Cá nhân', filter: { ...EMPTY_REPORT_CONFIG.filter, ...filter }, fields };
  return periodReportValues(periodReportOf(items), options);
}

it('has a value for every source that a template can name, and no other', () => {
  const { values, rows } = taskReportValues([taskReportOf(PURCHASE)], { profile, fields: EVERY_FIELD });
  const keys = EVERY_FIELD.map(reportValueKey);
  // The keys of a task report are split between the shared values and the row; together they must
  // cover each field exactly once.
  expect([...Object.keys(values), ...Object.keys(rows[0]!)].sort()).toEqual(keys.sort());
  // A period has no `work.` values, and with no items there are no rows, so the `report.` keys
  // alone remain.
  const ofPeriod = Object.keys(periodValues([], {}, EVERY_FIELD).values);
  expect(ofPeriod.sort()).toEqual(keys.filter((key) => key.startsWith('report.')));
});

it('describes a piece of work and each of its steps', () => {
  // `{họ tên}` is expected to come out empty, whereas the unknown `{lạ}` must stay as written.
  // `{số}` is empty for steps that stand under their work.
  const pattern = '{Mã}/{bước}/{số}/{kênh}{họ tên}/{lạ}';
  const { rows } = periodValues([PURCHASE], { includesSubtasks: true }, [
    { source: 'task.classification', detail: 'kênh' },
    { source: 'task.text', detail: pattern },
    { source: 'task.withSubtasks', detail: '1.' },
  ]);
  // Each array reads work, first step, second step. The first step was due on the 4th and done on
  // the 6th, so 2 days late; the second was due on the 9th and is late by 1. The 90,000 ms are a
  // minute and a half and are expected as 2.
  const expected = {
    'task.number': ['1', '', ''],
    'task.code': ['MS-1', 'MS-1', 'MS-1'],
    'task.title': ['Mua sắm', '- BƯỚC 7 - Lập dự toán', '- Trình ký'],
    'task.parent': ['Mua sắm', 'Mua sắm', 'Mua sắm'],
    'task.step': ['', 'BƯỚC 7', 'Bước 02'],
    'task.subtasks': ['- BƯỚC 7 - Lập dự toán\n- Trình ký', '', ''],
    'task.progress': ['50%', '100%', ''],
    'task.priority': ['Cao', '', ''],
    'task.done': ['', '2026-03-06', ''],
    'task.openDays': ['8', '5', '9'],
    'task.lateDays': ['2', '2', '1'],
    'task.delay': ['Trễ 2 ngày', 'Xong trễ 2 ngày', 'Trễ 1 ngày'],
    'task.workedMinutes': ['2', '', ''],
    'task.classification:kênh': ['Nội bộ', 'Nội bộ', 'Bưu điện'],
    [`task.text:${pattern}`]: [
      'MS-1//1/Nội bộ/{lạ}',
      'MS-1/BƯỚC 7//Nội bộ/{lạ}',
      'MS-1/Bước 02//Bưu điện/{lạ}',
    ],
    'task.withSubtasks:1.': [
      'Mua sắm\n1. BƯỚC 7 - Lập dự toán\n2. Trình ký',
      'BƯỚC 7 - Lập dự toán',
      'Trình ký',
    ],
  };
  // Turns the rows into one column per source, so that a failure shows which source is wrong.
  const columns = Object.keys(expected).map((key) => [key, rows.map((row) => row[key])]);
  expect(Object.fromEntries(columns)).toEqual(expected);
});

// Work without the date sorted by goes last, and ties keep the given order: by start, the two
// undated ones stay as passed in. The text case finds a step's title without its accents or case.
// In the last case the finished step is gone and the open one stands alone.
it.each<[Partial<ReportFilter>, string[]]>([
  [{}, ['1 Đối chiếu', '2 Dự họp', '3 Mua sắm']],
  [{ sort: 'due' }, ['1 Mua sắm', '2 Dự họp', '3 Đối chiếu']],
  [{ sort: 'start' }, ['1 Mua sắm', '2 Đối chiếu', '3 Dự họp']],
  [{ sort: 'title' }, ['1 Dự họp', '2 Đối chiếu', '3 Mua sắm']],
  [{ sort: 'state' }, ['1 Mua sắm', '2 Dự họp', '3 Đối chiếu']],
  [{ states: ['todo', 'done'] }, ['1 Đối chiếu']],
  [{ text: 'trinh KY' }, ['1 Mua sắm']],
  [{ stepsOnly: true, hidesDoneSteps: true }, ['1 Đối chiếu', '2 Dự họp', '3 Trình ký']],
])('chooses and orders the rows by %j', (filter, titles) => {
  const { rows } = periodValues([AUDIT, MEETING, PURCHASE], filter);
  expect(rows.map((row) => `${row['task.number']} ${row['task.title']}`)).toEqual(titles);
});

// The work is due on the 4th and the period ends on the 8th, hence 4 days late, whatever day the
// report is made on.
it('counts the days of a period that is over up to its end', () => {
  const work = workOf('Trễ', { dueDate: '2026-03-04', statusCategory: 'in_progress' });
  const report = periodReportOf([work], { from: '2026-03-02', to: '2026-03-08' });
  const options = { profile, scope: '', filter: EMPTY_REPORT_CONFIG.filter };
  const [row] = periodReportValues(report, options).rows;
  expect(row).toMatchObject({ 'task.lateDays': '4', 'task.delay': 'Trễ 4 ngày', 'task.openDays': '7' });
});

// The work has 60 minutes in all, of which B has 30 and C 10, leaving 20 of its own. When the
// finished B is hidden, its 30 go back to the work, which then shows 50. Each case adds up to 60.
it.each<[Partial<ReportFilter>, string[]]>([
  [{}, ['A 60']],
  [{ includesSubtasks: true }, ['A 20', '- B 30', '- C 10']],
  [{ stepsOnly: true }, ['A 20', 'B 30', 'C 10']],
  [{ stepsOnly: true, hidesDoneSteps: true }, ['A 50', 'C 10']],
])('counts every minute once with the rows by %j', (filter, expected) => {
  const steps = [
    stepOf('B', { focusMs: 30 * 60_000, ...doneOn('2026-03-09') }),
    stepOf('C', { focusMs: 600_000 }),
  ];
  const work = workOf('A', { focusMs: 3_600_000, subtasks: steps });
  const { rows } = periodValues([work], filter, [{ source: 'task.workedMinutes', detail: '' }]);
  expect(rows.map((row) => `${row['task.title']} ${row['task.workedMinutes']}`)).toEqual(expected);
});

it('sums up several pieces of work', () => {
  const reports = [PURCHASE, AUDIT, MEETING].map((work) => taskReportOf(work));
  // Work with steps is counted by its steps: two from the first piece plus the other two pieces
  // make 4. The rate is the mean of 0.5 and 1, with the unknown progress left out. `work.done`
  // stays empty because not all of the work is finished.
  expect(taskReportValues(reports, { profile }).values).toMatchObject({
    'report.period': 'Từ ngày 02/03/2026 đến ngày 12/03/2026',
    'report.scope': 'Cá nhân; Công ty',
    'report.displayName': 'Trần Thị Ánh',
    'report.counted': '4',
    'report.done': '2',
    'report.inProgress': '1',
    'report.todo': '0',
    'report.overdue': '1',
    'report.rate': '75%',
    'report.summary': 'Mua sắm: Đang trễ hạn 2 ngày.\nĐối chiếu: Đã hoàn thành.\nDự họp: Còn 2 ngày đến hạn.',
    'work.code': 'MS-1',
    'work.done': '',
    'work.delay': 'Trễ 2 ngày; Còn 2 ngày',
  });
  // Without a start or due date the period is empty; with just one of them an ellipsis stands for
  // the other.
  const alone = (work: ReportWorkItem) => taskReportValues([taskReportOf(work)], { profile }).values;
  expect(alone(AUDIT)).toMatchObject({ 'report.period': '', 'work.done': '2026-03-09' });
  expect(alone(MEETING)).toMatchObject({
    'report.period': 'Từ ngày … đến ngày 12/03/2026',
    'report.rate': '',
  });
});

// One step more than the 2000 rows expected back, so both kinds of report must cut and say so. The
// joined step titles also make a very long text, which the schemas must still accept.
it('stays within what can be sent, however many steps there are', () => {
  const subtasks = Array.from({ length: 2001 }, (_, index) =>
    stepOf(`Việc con thứ ${index}`, { dueDate: '2026-03-01' }),
  );
  const work = workOf('Dài', { subtasks });
  const answers = [
    periodValues([work], { includesSubtasks: true }, EVERY_FIELD),
    taskReportValues([taskReportOf(work)], { profile, fields: EVERY_FIELD }),
  ];
  for (const { values, rows, isTruncated } of answers) {
    expect([reportValuesSchema.safeParse(values).error, reportRowsSchema.safeParse(rows).error]).toEqual([
      undefined,
      undefined,
    ]);
    expect([rows.length, isTruncated]).toEqual([2000, true]);
  }
});
