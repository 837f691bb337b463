/*
 * Turns a period report into plain descriptions of table sheets: a summary with figures and
 * charts, a list of work, and a log. Each sheet pairs a fixed list of columns with rows whose
 * cells must follow the same order, since cells carry no column names. The row helpers fetch
 * wording, tones and dates from the shared report formatting, and empty lists pass through
 * `rowsOrEmpty` with a text for that case. Work and log also carry a note when their items were
 * cut off.
 */
import type { TableChart, TableFigure, TableRow, TableSheet, TableTone } from '@qor/core/tables';
import type {
  PeriodReport,
  PeriodSummary,
  ReportStep,
  ReportWork,
  ReportWorkItem,
  WorkLog,
} from '../../../shared/records/reports';
import { uiTexts } from '../../texts/ui-texts';
import { formatDuration } from '../shared/amounts';
import { trendAxisLabel } from '../shared/trend-labels';
import {
  bulletText,
  column,
  cutCellText,
  groupByWorkspace,
  groupRow,
  isDone,
  type MetaLines,
  metaText,
  percentOrDash,
  rowsByDay,
  rowsOrEmpty,
  taskDateTexts,
  taskStateText,
  tonedCell,
  workedText,
} from './report-format';
import { activityLine, summaryLines } from './report-sentences';

/** The sheets of a period: its summary, its work and its log. */

const texts = uiTexts.report;
const headers = texts.columns;

/** The slices of the doughnut in their order, each with its count and its colour in a workbook. */
export const STATE_CHART_COLORS = [
  ['done', 'done', '1BAF7A'],
  ['in_progress', 'inProgress', '2A6FD6'],
  ['todo', 'todo', 'EDA100'],
  ['overdue', 'overdue', 'D03B3B'],
] as const;

/**
 * The first entry names both the field of a trend point and its text in `texts.measures`, so a new
 * measure needs both.
 */
export const TREND_MEASURES = [
  ['completed', '1A8F64'],
  ['created', '2A6FD6'],
  ['documents', 'B4531F'],
] as const;

/**
 * `summarySheet` fills these by position: name, counted, done, overdue, completion rate. A column
 * moved here must move there too.
 */
const WORKSPACE_TABLE_COLUMNS = [
  column(headers.workspace, 32),
  column(headers.counted, 22, 'number'),
  column(headers.finished, 22, 'number'),
  column(headers.overdue, 22, 'number'),
  column(headers.rate, 22, 'progress'),
];

/**
 * Shared by `workRow` and `stepRow`, which both return nine cells in this order; a new column
 * needs a cell in each.
 */
const WORK_COLUMNS = [
  column(headers.number, 6, 'number'),
  column(headers.task, 36),
  column(headers.status, 21),
  column(headers.start, 15),
  column(headers.due, 20),
  column(headers.done, 20),
  column(headers.progress, 12, 'progress'),
  column(headers.worked, 18),
  column(headers.notes, 42),
];

const LOG_COLUMNS = [
  column(headers.hour, 16),
  column(headers.event, 25),
  column(headers.content, 60),
  column(headers.workspace, 24),
  column(headers.duration, 17),
];

/**
 * The values are finished text, not numbers: 3 done of 5 counted becomes "3/5".
 */
function periodFigures({ tasks, focus, documents }: PeriodSummary): TableFigure[] {
  return [
    { label: texts.figures.done, value: `${tasks.done}/${tasks.counted}` },
    { label: texts.figures.rate, value: percentOrDash(tasks.completionRate) },
    { label: texts.figures.overdue, value: String(tasks.overdue) },
    { label: texts.figures.focus, value: formatDuration(focus.ms) },
    { label: texts.figures.documents, value: String(documents.created) },
  ];
}

/**
 * Needs at least one slice, as the colour of the series is read from the first. Names, values and
 * colours come from the same array and so keep matching positions.
 */
export function doughnutChart(
  title: string,
  slices: readonly { name: string; value: number; color: string }[],
): TableChart {
  return {
    kind: 'doughnut',
    title,
    categories: slices.map(({ name }) => name),
    series: [{ name: title, values: slices.map(({ value }) => value), color: slices[0]!.color }],
    colors: slices.map(({ color }) => color),
  };
}

/**
 * Returns none, one or two charts. Without counted tasks the doughnut would have nothing to
 * divide, and a single point makes no line, so each is left out in that case.
 */
function summaryCharts({ current: { tasks }, series: { step, points } }: PeriodReport): TableChart[] {
  const charts: TableChart[] = [];
  if (tasks.counted > 0) {
    // Each entry holds the key of the state's name, the key of its count and its colour; the two
    // keys differ for `in_progress` and `inProgress`.
    const slices = STATE_CHART_COLORS.map(([state, count, color]) => ({
      name: uiTexts.task.states[state],
      value: tasks[count],
      color,
    }));
    charts.push(doughnutChart(texts.charts.states, slices));
  }
  if (points.length > 1) {
    const categories = points.map(({ key }) => trendAxisLabel(step, key));
    const series = TREND_MEASURES.map(([measure, color]) => ({
      name: texts.measures[measure],
      values: points.map((point) => point[measure]),
      color,
    }));
    charts.push({ kind: 'lines', title: texts.charts.lines, categories, series });
  }
  return charts;
}

export function summarySheet(
  report: PeriodReport,
  { title, subtitle, meta }: { title: string; subtitle: string; meta: MetaLines },
): TableSheet {
  // Workspaces without counted tasks are dropped first, so a report in which none has any shows
  // the text for no workspaces. The tones are tied to counts above zero, which leaves a plain 0
  // unmarked.
  const workspaces = report.workspaces
    .filter(({ counted }) => counted > 0)
    .map(({ name, counted, done, overdue, completionRate }) => [
      name,
      counted,
      tonedCell(done, done > 0 && 'good'),
      tonedCell(overdue, overdue > 0 && 'bad'),
      completionRate,
    ]);
  return {
    name: texts.sheets.summary,
    title,
    note: subtitle,
    isLandscape: true,
    blocks: [
      { text: [metaText(meta)] },
      { figures: periodFigures(report.current), charts: summaryCharts(report) },
      { title: texts.sections.summary, text: summaryLines(report).map(bulletText) },
      {
        title: texts.sections.workspaces,
        columns: WORKSPACE_TABLE_COLUMNS,
        rows: rowsOrEmpty(workspaces, texts.noWorkspaces),
      },
    ],
  };
}

/**
 * Overdue is asked first and wins over done. A task that is neither yields false, which stands for
 * no tone.
 */
function taskTone(task: ReportWork): TableTone | false {
  return task.isOverdue ? 'bad' : isDone(task) && 'good';
}

function workRow(task: ReportWork, number: number): TableRow {
  const { start, due, done } = taskDateTexts(task);
  const status = tonedCell(taskStateText(task), taskTone(task));
  const { title, progress, focusMs, notes } = task;
  return [number, title, status, start, due, done, progress, workedText(focusMs), cutCellText(notes)];
}

/**
 * The number and start cells stay blank to keep the remaining cells under their columns. A step
 * has no partial progress here: it is 1 when done and null otherwise, so an open step does not
 * read as a measured zero.
 */
function stepRow(step: ReportStep): TableRow {
  const { due, done } = taskDateTexts(step);
  const progress = isDone(step) ? 1 : null;
  const { title, statusName, focusMs, notes } = step;
  const cells = [
    '',
    `↳ ${title}`,
    statusName,
    '',
    due,
    done,
    progress,
    workedText(focusMs),
    cutCellText(notes),
  ];
  return { kind: 'sub', cells };
}

/**
 * The numbering runs on across workspaces: groups of 2 and 3 tasks get 1 to 2 and 3 to 5. Group
 * rows and steps take no number. The rows must be built in display order, because the counter
 * rises as each task is mapped.
 */
function workRows(work: readonly ReportWorkItem[]): TableRow[] {
  let number = 0;
  return groupByWorkspace(work).flatMap(({ name, items }) => [
    groupRow(`${name} (${texts.workCount(items.length)})`),
    ...items.flatMap((task) => [workRow(task, ++number), ...task.subtasks.map(stepRow)]),
  ]);
}

/**
 * Tells how many items are in the sheet, not how many there were before the cut. A complete list
 * gives an empty array and so no line.
 */
const truncatedNote = ({ items, isTruncated }: { items: readonly unknown[]; isTruncated: boolean }) =>
  isTruncated ? [texts.truncated(items.length)] : [];

export function workSheet({ work }: PeriodReport): TableSheet {
  const rows = rowsOrEmpty(workRows(work.items), texts.noWork);
  const blocks = [{ text: truncatedNote(work), columns: WORK_COLUMNS, rows }];
  return { name: texts.sheets.work, title: texts.sheets.work, isLandscape: true, blocks };
}

/** The entries stay in the order in which they are given. */
export function logSheet({ log }: { log: Pick<WorkLog, 'items' | 'isTruncated'> }): TableSheet {
  // The callback makes the cells of one entry, while `rowsByDay` arranges the results by day. A
  // missing workspace name becomes a blank cell so that the duration stays in the last column.
  const rows = rowsByDay(log.items, (entry) => {
    const { time, kind, text, duration } = activityLine(entry);
    return [
      time,
      tonedCell(kind, entry.kind === 'done' && 'good'),
      text,
      entry.workspaceName ?? '',
      duration,
    ];
  });
  const blocks = [{ text: truncatedNote(log), columns: LOG_COLUMNS, rows: rowsOrEmpty(rows, texts.noLog) }];
  return { name: texts.sheets.log, title: texts.sheets.log, isLandscape: true, blocks };
}
