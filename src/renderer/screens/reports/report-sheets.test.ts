/*
 * Checks the sheets that reports are exported as: the list of work, the summary with its charts,
 * the log, the progress of single pieces of work and the table of steps. Two pieces of work serve
 * most tests, one late with steps and a code, the other finished without either. `linesOf`
 * flattens a block into strings, so that values, tones and row order can be compared at once. The
 * last test leaves the content aside and passes very large sheets through the schema of the render
 * call.
 */
import { cellOf, cellsOf, type TableBlock, type TableSheet } from '@qor/core/tables';
import { expect, it } from 'vitest';
import { tables } from '../../../shared/contract/tables';
import type { WorkLogEntry } from '../../../shared/records/reports';
import { logSheet, summarySheet, workSheet } from './period-sheets';
import { progressSheets, taskTableSheet } from './task-sheets';
import { at, doneOn, periodReportOf, stepOf, summaryOf, taskReportOf, workOf } from './test-reports';

const META = [
  ['Người báo cáo', 'Ánh'],
  ['Lập lúc', 'hôm nay'],
] as const;
const HEADINGS = { title: 'BÁO CÁO', subtitle: 'Tuần 11', meta: META };

/**
 * Overdue since 8 March, with one step that was finished two days late, on the 6th instead of the
 * 4th, and one without dates. Each step can be told apart by its classification in the table of
 * steps.
 */
const PURCHASE = workOf('Mua sắm', {
  code: 'MS-1',
  progress: 0.5,
  dueDate: '2026-03-08',
  dueTime: '17:00',
  isOverdue: true,
  notes: 'Một\nHai',
  classifications: [{ name: 'Kênh', value: 'Nội bộ' }],
  subtasks: [
    stepOf('Dự toán', {
      startDate: '2026-03-02',
      dueDate: '2026-03-04',
      focusMs: 600_000,
      ...doneOn('2026-03-06'),
    }),
    stepOf('Trình ký', { classifications: [{ name: 'Kênh', value: 'Bưu điện' }] }),
  ],
});
/**
 * Sits in another workspace and has no steps, code or due date, which covers the blank cells and
 * the second group.
 */
const AUDIT = workOf('Đối chiếu', {
  ...doneOn('2026-03-09'),
  progress: 1,
  workspaceId: 'company',
  workspaceName: 'Công ty',
});

/** Each row as one text, with the tones in angle brackets. */
function linesOf({ rows = [] }: TableBlock): string[] {
  // `cellOf` brings plain and toned cells into one shape. A null value prints as nothing, so an
  // empty cell shows as two separators with blanks between them.
  const cellText = ({ value, tone }: ReturnType<typeof cellOf>) => `${value ?? ''}${tone ? `<${tone}>` : ''}`;
  return rows.map((row) => cellsOf(row).map(cellOf).map(cellText).join(' ¦ '));
}

it('lists the work by workspace, numbered through, with its steps under it', () => {
  // `isTruncated` brings the note above the table, which names the number of items present, here
  // 2.
  const report = periodReportOf([], { work: { items: [PURCHASE, AUDIT], isTruncated: true } });
  const [block] = workSheet(report).blocks;
  expect(block!.text).toEqual(['Chỉ hiện 2 mục đầu. Hãy chọn thời gian ngắn hơn để xem đủ.']);
  // The numbers run on across the workspaces, 1 and then 2, while steps have an arrow and no
  // number. A group row is a single cell.
  expect(linesOf(block!)).toEqual([
    'Cá nhân (1 công việc)',
    '1 ¦ Mua sắm ¦ Cần làm (quá hạn)<bad> ¦  ¦ 08/03/2026 17:00 ¦  ¦ 0.5 ¦  ¦ Một\nHai',
    ' ¦ ↳ Dự toán ¦ Xong ¦  ¦ 04/03/2026 ¦ 06/03/2026 16:05 ¦ 1 ¦ 10 phút ¦ ',
    ' ¦ ↳ Trình ký ¦ Cần làm ¦  ¦  ¦  ¦  ¦  ¦ ',
    'Công ty (1 công việc)',
    '2 ¦ Đối chiếu ¦ Xong<good> ¦  ¦  ¦ 09/03/2026 16:05 ¦ 1 ¦  ¦ ',
  ]);
});

it('draws only the charts that have something to show', () => {
  // `created` and `documents` are constant and `focusMs` is zero, so each line can be recognised
  // by its values and the focus chart has nothing to show.
  const point = (key: string, completed: number) => ({
    key,
    completed,
    created: 7,
    documents: 8,
    focusMs: 0,
  });
  const current = summaryOf({ tasks: { counted: 10, done: 1, inProgress: 2, todo: 3, overdue: 4 } });
  const series = { step: 'month' as const, points: [point('2026-01-01', 5), point('2026-02-01', 6)] };
  const { charts } = summarySheet(periodReportOf([], { current, series }), HEADINGS).blocks[1]!;
  // The first array of each chart holds its categories and the others its series, in order:
  // completed, created, documents.
  expect(charts!.map((chart) => [chart.categories, ...chart.series.map(({ values }) => values)])).toEqual([
    [
      ['Hoàn thành', 'Đang làm', 'Chờ', 'Quá hạn'],
      [1, 2, 3, 4],
    ],
    [
      ['01/2026', '02/2026'],
      [5, 6],
      [7, 7],
      [8, 8],
    ],
  ]);

  // Without figures the list of charts is empty rather than missing, and the table keeps one row
  // saying that there is nothing to list.
  const { blocks } = summarySheet(periodReportOf(), HEADINGS);
  expect(blocks[0]!.text).toEqual(['Người báo cáo: Ánh   |   Lập lúc: hôm nay']);
  expect(blocks[1]!.charts).toEqual([]);
  expect(linesOf(blocks[3]!)).toEqual(['Không gian nào cũng chưa có công việc trong thời gian này.']);
});

it('keeps the log in the order in which it comes', () => {
  const entry = (moment: string): WorkLogEntry => ({
    kind: 'done',
    at: at(moment),
    title: 'A',
    parentTitle: null,
    workspaceName: 'B',
  });
  // 00:01 comes before 00:00 on purpose: sorting by time would swap them and fail the test. The
  // first two entries are two minutes apart but fall on different days, so each day gets its own
  // heading.
  const items = ['2026-03-09T23:59', '2026-03-10T00:01', '2026-03-10T00:00'].map(entry);
  const lines = linesOf(logSheet({ log: { items, isTruncated: false } }).blocks[0]!);
  // The patterns accept the hour with or without a leading zero.
  expect(lines).toEqual([
    expect.stringContaining('9 tháng 3'),
    '23:59 ¦ Hoàn thành<good> ¦ A ¦ B ¦ ',
    expect.stringContaining('10 tháng 3'),
    expect.stringMatching(/^0?0:01/),
    expect.stringMatching(/^0?0:00/),
  ]);
});

it('tells of one piece of work how it stands and what happened to it', () => {
  // `oldValue` is null because no date was set before; the log has to spell that out as "Không
  // có".
  const change = { action: 'due', oldValue: null, newValue: '2026-03-08 17:00', stepTitle: null };
  const report = taskReportOf(PURCHASE, {
    changes: [{ ...change, at: at('2026-03-02T14:00') }],
    sessions: [
      { at: at('2026-03-02T10:00'), until: at('2026-03-02T10:15'), focusedMs: 600_000, stepTitle: 'Dự toán' },
    ],
  });
  // A single report gives two sheets, its progress and its log, with no overview in front.
  const [progress, log] = progressSheets([report], META) as [TableSheet, TableSheet];
  const [, head, , facts, steps, notes] = progress.blocks as TableBlock[];

  // The last figure stays at 0 minutes although a session of 10 minutes is listed, as that time
  // belongs to a step.
  expect(head!.figures!.map(({ value }) => value)).toEqual([
    'Cần làm (quá hạn)',
    '50%',
    '100%',
    'Trễ 2 ngày',
    '0 phút',
  ]);
  expect(head!.charts![0]!.series[0]!.values).toEqual([0, 1, 0, 1]);
  expect(linesOf(facts!)).toEqual([
    'Không gian ¦ Cá nhân',
    'Ưu tiên ¦ Không',
    'Tạo lúc ¦ 01/03/2026 08:00',
    'Hạn ¦ 08/03/2026 17:00',
    'So với hạn ¦ Trễ 2 ngày<bad>',
  ]);
  expect(linesOf(steps!)[0]).toBe(
    '1 ¦ Dự toán ¦ Xong<good> ¦ 02/03/2026 ¦ 04/03/2026 ¦ 06/03/2026 16:05 ¦ Xong trễ 2 ngày<bad> ¦ 10 phút ¦ ',
  );
  // The notes are split at the line break into separate paragraphs.
  expect(notes!.text).toEqual(['Một', 'Hai']);
  // `slice(1)` drops the heading of the day. The session and the change come from different lists
  // and are merged by time, 10:00 before 14:00.
  expect(log.blocks.map((block) => linesOf(block).slice(1))).toEqual([
    [
      '10:00 – 10:15 ¦ Làm việc tập trung<good> ¦ Dự toán ¦ 10 phút',
      '14:00 ¦ Hạn: Không có → 08/03/2026 17:00 ¦  ¦ ',
    ],
  ]);
});

it('puts an overview before several pieces of work', () => {
  const sheets = progressSheets([taskReportOf(PURCHASE), taskReportOf(AUDIT)], META);
  expect(sheets.map(({ name }) => name)).toEqual(['Tổng hợp', '1. Mua sắm', '2. Đối chiếu']);
  // The overview writes the due date as its key, 2026-03-08, and puts the assessment into one cell
  // with line breaks. The deadline line is not repeated there, since the delay has its own column.
  expect(linesOf(sheets[0]!.blocks[1]!)[0]).toBe(
    '1 ¦ MS-1 - Mua sắm ¦ Cá nhân ¦ Cần làm ¦  ¦ 2026-03-08 ¦ 0.5 ¦ 1/2 ¦ Trễ 2 ngày<bad> ¦ 1 việc con xong trễ hạn: Dự toán (2 ngày).\nĐã xong 1/2 việc con.\nChưa có phiên tập trung nào được ghi.',
  );
  expect(sheets[2]!.blocks[0]).toMatchObject({ charts: [] });
});

it('tracks every step, with code and key only where some work has a code', () => {
  const blockOf = (...works: (typeof AUDIT)[]) =>
    taskTableSheet(
      works.map((work) => taskReportOf(work)),
      [],
    )[0]!.blocks[0]!;
  // Work without steps is listed as a row of its own, with its title in both columns. The key
  // joins the code to the step number padded to two digits, and it stays blank for work without a
  // code.
  expect(linesOf(blockOf(PURCHASE, AUDIT))).toEqual([
    'MS-1 ¦ Nội bộ ¦ Mua sắm ¦ Dự toán ¦ 2026-03-02 ¦ 2026-03-04 ¦ 2026-03-06 ¦ Xong<good> ¦ 4 ¦ Xong trễ 2 ngày<bad> ¦  ¦ MS-1|Bước 01',
    'MS-1 ¦ Bưu điện ¦ Mua sắm ¦ Trình ký ¦  ¦  ¦  ¦ Cần làm ¦ 9 ¦ Chưa đặt hạn<quiet> ¦  ¦ MS-1|Bước 02',
    ' ¦  ¦ Đối chiếu ¦ Đối chiếu ¦  ¦  ¦ 2026-03-09 ¦ Xong<good> ¦ 8 ¦ Đã xong<good> ¦  ¦ ',
  ]);
  // With no code among the works, the columns for code and key are gone, so the content comes
  // first and the notes last.
  const headers = blockOf(AUDIT).columns!.map(({ header }) => header);
  expect([headers.at(0), headers.at(-1)]).toEqual(['Nội dung', 'Ghi chú']);
});

it('builds sheets that can be sent, however long the lists and texts are', () => {
  // Each emoji takes two UTF-16 units, so the text has a length of 10,000 and a cut may fall in
  // the middle of a character.
  const notes = '😀'.repeat(5000);
  const step = stepOf('x'.repeat(50), { dueDate: '2026-03-01', notes });
  const work = workOf('y'.repeat(300), {
    subtasks: Array(200).fill(step),
    notes: `${'a\n'.repeat(60)}${notes}`,
  });
  const report = taskReportOf(work);
  // The same report is passed twice to get two sheets from one title, and 26 reports of 200 steps
  // make 5,200 rows for the table of steps.
  const sheets = [
    workSheet(periodReportOf([work])),
    ...progressSheets([report], META),
    ...progressSheets([report, report], META),
    ...taskTableSheet(Array(26).fill(report), META),
  ];
  // Comparing the error, not a success flag, makes a failure print which part of the sheets was
  // refused.
  expect(tables.render.safeParse({ sheets }).error).toBeUndefined();
});
