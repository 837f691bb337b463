/*
 * Turns loaded task reports into plain descriptions of spreadsheet sheets: columns, rows, figures
 * and charts, without writing any workbook itself. There are two entrances. progressSheets gives
 * one task a progress sheet and a log, and puts an overview in front when there are several;
 * taskTableSheet puts the steps of all chosen tasks into one table with a filter. Rows are matched
 * to columns by position, so the column lists and the functions that build the rows must be
 * changed together. Lateness is measured at the time the report was created, not at the current
 * clock, so all the sheets of one report agree.
 */
import { type DeadlineState, daysOpen, deadlineState, scheduleProgress } from '@qor/core/deadlines';
import { formatTime } from '@qor/core/formats';
import { MAX_CELL_LENGTH, MAX_TABLE_ROWS } from '@qor/core/limits';
import type {
  TableBlock,
  TableCell,
  TableChart,
  TableColumn,
  TableFigure,
  TableRow,
  TableSheet,
} from '@qor/core/tables';
import { cutText } from '@qor/core/text';
import type { ReportStep, ReportWork, TaskReport } from '../../../shared/records/reports';
import { uiTexts } from '../../texts/ui-texts';
import { documentStatusLabel } from '../documents/document-status';
import { formatDuration } from '../shared/amounts';
import { describeTaskChange } from '../shared/history-texts';
import { doughnutChart } from './period-sheets';
import {
  bulletText,
  column,
  cutCellText,
  dayOfInstant,
  dayText,
  delayText,
  instantText,
  isDone,
  type MetaLines,
  metaText,
  percentOrDash,
  rowsByDay,
  rowsOrEmpty,
  taskDateTexts,
  taskStateText,
  timeSpanText,
  tonedCell,
  workedText,
} from './report-format';
import { taskAssessment } from './report-sentences';
import { stepRowsOrWork } from './report-values';

/** The sheets about chosen pieces of work: how each stands, what happened to it, and all their steps in one table. */

const texts = uiTexts.taskReport;
const headers = texts.columns;

/**
 * Bounds the height of the notes section; lines beyond it are dropped.
 */
const MAX_NOTE_LINES = 50;
const MAX_SHEET_NAME = 100;

/** The slices of the doughnut of steps, in their order. */
const STEP_STATE_COLORS = [
  ['onTime', '1BAF7A'],
  ['finishedLate', 'EDA100'],
  ['late', 'D03B3B'],
  ['open', '2A6FD6'],
] as const;

const FACT_COLUMNS = [column(headers.fact, 28), column(headers.value, 62)];

/**
 * Nine columns in the order of the cells in stepTableRows. The dates here are ready texts, so
 * these columns have no date type.
 */
const STEP_COLUMNS = [
  column(headers.number, 6, 'number'),
  column(headers.step, 36),
  column(headers.status, 18),
  column(headers.start, 15),
  column(headers.due, 18),
  column(headers.done, 20),
  column(headers.delay, 22),
  column(headers.worked, 18),
  column(headers.notes, 36),
];

/**
 * Changes and focus sessions share these four columns; a change leaves the duration empty.
 */
const LOG_COLUMNS = [
  column(headers.hour, 18),
  column(headers.change, 70),
  column(headers.step, 36),
  column(headers.duration, 18),
];

const DOCUMENT_COLUMNS = [
  column(headers.document, 50),
  column(headers.documentNumber, 20),
  column(headers.status, 20),
  column(headers.documentDate, 18),
  column(headers.step, 36),
];

/**
 * Ten columns in the order of the cells in overviewRow. Start and due take the raw day keys, hence
 * the date type, unlike in the table of steps.
 */
const OVERVIEW_COLUMNS = [
  column(texts.overview.columns.number, 6, 'number'),
  column(texts.overview.columns.work, 38),
  column(texts.overview.columns.workspace, 20),
  column(texts.overview.columns.status, 18),
  column(texts.overview.columns.start, 15, 'date'),
  column(texts.overview.columns.due, 15, 'date'),
  column(texts.overview.columns.progress, 12, 'progress'),
  column(texts.overview.columns.steps, 12),
  column(texts.overview.columns.delay, 20),
  column(texts.overview.columns.assessment, 50),
];

const statusCell = (task: ReportStep) => tonedCell(task.statusName, isDone(task) && 'good');
/**
 * Without meta lines there is no block at all, rather than an empty one at the top of the sheet.
 */
const metaBlocks = (meta: MetaLines): TableBlock[] => (meta.length > 0 ? [{ text: [metaText(meta)] }] : []);

function delayCell(task: ReportStep, now: number): TableCell {
  const { text, tone } = delayText(task, now);
  return tonedCell(text, tone);
}

/**
 * The createdAt taken here belongs to the report and serves as "now". The time at which the task
 * was created is task.createdAt, a different value.
 */
function taskFigures({ task, createdAt }: TaskReport): TableFigure[] {
  const { figures } = texts;
  return [
    { label: figures.status, value: taskStateText(task) },
    { label: figures.progress, value: percentOrDash(task.progress) },
    { label: figures.elapsed, value: percentOrDash(scheduleProgress(task, createdAt)?.elapsed ?? null) },
    { label: figures.delay, value: delayText(task, createdAt).text },
    { label: figures.worked, value: formatDuration(task.focusMs) },
  ];
}

/**
 * Folds five deadline states into four slices: waiting and undated steps both count as open. Steps
 * that are finished, late and undated give onTime 1, late 1, open 1 and finishedLate 0.
 */
function stepStateCounts({ subtasks }: ReportWork, now: number) {
  const states = subtasks.map((step) => deadlineState(step, now).state);
  const count = (...wanted: DeadlineState[]) => states.filter((state) => wanted.includes(state)).length;
  return {
    onTime: count('finished'),
    finishedLate: count('finishedLate'),
    late: count('late'),
    open: count('waiting', 'undated'),
  };
}

function stepChart({ task, createdAt }: TaskReport): TableChart[] {
  // A task without steps gets no chart, since all its slices would be zero.
  if (task.subtasks.length === 0) return [];
  const counts = stepStateCounts(task, createdAt);
  const slices = STEP_STATE_COLORS.map(([state, color]) => ({
    name: texts.states[state],
    value: counts[state],
    color,
  }));
  return [doughnutChart(texts.chart, slices)];
}

function taskFacts({ task, createdAt }: TaskReport): TableRow[] {
  const { facts } = texts;
  const { start, due, done } = taskDateTexts(task);
  const rows: TableCell[][] = [
    [facts.workspace, task.workspaceName],
    [facts.parent, task.parentTitle],
    [facts.priority, uiTexts.task.priorities[task.priority] ?? null],
    [facts.created, instantText(task.createdAt)],
    [facts.start, start],
    [facts.due, due || texts.noDue],
    [facts.done, done],
    [facts.delay, delayCell(task, createdAt)],
  ];
  // Drops facts without a value, such as the parent of a task that has none. A missing due date
  // stays in the list, because it has been replaced by a text above.
  return rows.filter(([, value]) => value);
}

function stepTableRows({ task, createdAt }: TaskReport): TableRow[] {
  // Cuts the list before the rows are built, so that the table stays within its limit. The numbers
  // start at 1.
  return task.subtasks.slice(0, MAX_TABLE_ROWS).map((step, index) => {
    const { start, due, done } = taskDateTexts(step);
    const rest = [delayCell(step, createdAt), workedText(step.focusMs), cutCellText(step.notes)];
    return [index + 1, step.title, statusCell(step), start, due, done, ...rest];
  });
}

/**
 * Shortens the text first and splits it afterwards, at both Windows and Unix line ends. The second
 * argument of split discards the lines past the limit; it doesn't join them to the last one.
 */
const noteLines = (notes: string) => cutText(notes, MAX_CELL_LENGTH).split(/\r?\n/, MAX_NOTE_LINES);

function taskProgressSheet(report: TaskReport, meta: MetaLines): TableSheet {
  const { sections } = texts;
  const { title, notes } = report.task;
  const blocks: TableBlock[] = [
    ...metaBlocks(meta),
    { figures: taskFigures(report), charts: stepChart(report) },
    { title: sections.assessment, text: taskAssessment(report).map(([text]) => bulletText(text)) },
    { title: sections.facts, columns: FACT_COLUMNS, rows: taskFacts(report) },
    { title: sections.steps, columns: STEP_COLUMNS, rows: rowsOrEmpty(stepTableRows(report), texts.noSteps) },
  ];
  // The notes come last, and only if there are some, so that no heading stands over nothing.
  if (notes) blocks.push({ title: sections.notes, text: noteLines(notes) });
  return { name: texts.sheets.progress, title: texts.heading, note: title, isLandscape: true, blocks };
}

/**
 * Brings changes and sessions into one shape, a time with its cells, so that they can be sorted
 * together and then grouped by day. A session is placed by its start, even if it ends after a
 * later change.
 */
function taskLogRows({ changes, sessions }: TaskReport): TableRow[] {
  const changeRows = changes.map((change) => ({
    at: change.at,
    cells: [formatTime(change.at), cutCellText(describeTaskChange(change)), change.stepTitle ?? '', ''],
  }));
  const sessionRows = sessions.map(({ at, until, stepTitle, focusedMs }) => ({
    at,
    cells: [
      timeSpanText(at, until),
      tonedCell(texts.focused, 'good'),
      stepTitle ?? '',
      formatDuration(focusedMs),
    ],
  }));
  // The sort is stable: at equal times, changes stay in front of sessions, and each kind keeps its
  // own order.
  const oldestFirst = [...changeRows, ...sessionRows].sort((one, other) => one.at - other.at);
  return rowsByDay(oldestFirst, ({ cells }) => cells);
}

function taskLogSheet(report: TaskReport): TableSheet {
  // The notice stands above the table, so a reader learns that the log is incomplete before
  // reading it.
  const text = report.isTruncated ? [texts.truncated] : [];
  const blocks: TableBlock[] = [
    { text, columns: LOG_COLUMNS, rows: rowsOrEmpty(taskLogRows(report), texts.noLog) },
  ];
  const rows = report.documents.map((document) => [
    document.title,
    document.number,
    documentStatusLabel(document),
    dayText(document.documentDate),
    document.stepTitle ?? '',
  ]);
  // An empty log still gets a table with a line that says so, but a task without documents gets no
  // such section.
  if (rows.length > 0) blocks.push({ title: texts.sections.documents, columns: DOCUMENT_COLUMNS, rows });
  return { name: texts.sheets.log, title: texts.sheets.log, isLandscape: true, blocks };
}

function overviewRow(report: TaskReport, index: number): TableRow {
  const { task, createdAt } = report;
  const { subtasks } = task;
  // The line on the deadline has a column of its own.
  const remarks = taskAssessment(report).slice(1, 4);
  // The code and title are joined only where both exist, so a task without a code has no stray
  // dash. Three finished steps out of five read "3/5", and a task without steps has an empty cell
  // there. At most three remarks are put in the last cell, one per line.
  return [
    index + 1,
    [task.code, task.title].filter(Boolean).join(' - '),
    task.workspaceName,
    statusCell(task),
    task.startDate,
    task.dueDate,
    task.progress,
    subtasks.length > 0 ? `${subtasks.filter(isDone).length}/${subtasks.length}` : '',
    delayCell(task, createdAt),
    cutCellText(remarks.map(([text]) => text).join('\n')),
  ];
}

/**
 * Carries the meta lines for the whole workbook; the task sheets behind it are built without them.
 */
function tasksOverviewSheet(reports: readonly TaskReport[], meta: MetaLines): TableSheet {
  return {
    name: texts.overview.sheet,
    title: texts.overview.heading,
    note: texts.workCount(reports.length),
    isLandscape: true,
    blocks: [...metaBlocks(meta), { columns: OVERVIEW_COLUMNS, rows: reports.map(overviewRow) }],
  };
}

/** One piece of work comes with its log; several come behind an overview. */
export function progressSheets(reports: readonly TaskReport[], meta: MetaLines): TableSheet[] {
  if (reports.length === 1) return [taskProgressSheet(reports[0]!, meta), taskLogSheet(reports[0]!)];
  // The number in front tells tasks with equal titles apart, and as it comes first it survives the
  // cut of a long title.
  const sheets = reports.map((report, index) => ({
    ...taskProgressSheet(report, []),
    name: cutText(`${index + 1}. ${report.task.title}`, MAX_SHEET_NAME),
  }));
  return [tasksOverviewSheet(reports, meta), ...sheets];
}

type StepRow = ReturnType<typeof stepRowsOrWork>[number];
/**
 * Pairs a header with the function that reads its cell. Some columns depend on the data, and the
 * pairs keep headers and cells in step whichever columns are present.
 */
type TrackedColumn = readonly [column: TableColumn, cellOf: (row: StepRow) => TableCell];

function classificationColumn(name: string): TrackedColumn {
  const optionOf = ({ classifications }: ReportStep) =>
    classifications.find((one) => one.name === name)?.value;
  // A step's own value comes first, then that of the work it belongs to, and otherwise the cell is
  // empty.
  return [column(name, 18), ({ item, work }) => optionOf(item) ?? optionOf(work) ?? ''];
}

function trackedColumns(tasks: readonly ReportStep[], now: number): TrackedColumn[] {
  const { columns } = texts.table;
  // Each classification name becomes one column, however many tasks carry it, in the order in
  // which the names first appear.
  const names = new Set(tasks.flatMap(({ classifications }) => classifications.map(({ name }) => name)));
  const middle: TrackedColumn[] = [
    ...[...names].map(classificationColumn),
    [column(columns.work, 34), ({ work }) => work.title],
    [column(columns.step, 40), ({ item }) => item.title],
    [column(columns.start, 15, 'date'), ({ item }) => item.startDate ?? ''],
    [column(columns.due, 15, 'date'), ({ item }) => item.dueDate ?? ''],
    [column(columns.done, 16, 'date'), ({ item }) => dayOfInstant(item.completedAt)],
    [column(columns.status, 16), ({ item }) => statusCell(item)],
    [column(columns.openDays, 12, 'number'), ({ item }) => daysOpen(item, now)],
    [column(columns.delay, 20), ({ item }) => delayCell(item, now)],
    [column(columns.notes, 40), ({ item }) => cutCellText(item.notes)],
  ];
  // If none of the chosen tasks has a code, both the code column and the key column are left out,
  // as the key is built from the code.
  if (!tasks.some(({ code }) => code)) return middle;
  // By the key another workbook can look a step up.
  const keyOf = ({ work, step }: StepRow) => work.code && [work.code, step].filter(Boolean).join('|');
  // A row whose work has code A1 and whose step is 2 gets the key "A1|2"; without a step the key
  // is "A1", and without a code the cell has no key.
  return [[column(columns.code, 22), ({ work }) => work.code], ...middle, [column(columns.key, 32), keyOf]];
}

/** Every step of the chosen work in one table that can be filtered. */
export function taskTableSheet(reports: readonly TaskReport[], meta: MetaLines): TableSheet[] {
  const tasks = reports.map(({ task }) => task);
  const tracked = trackedColumns(tasks, reports[0]!.createdAt);
  // The limit applies to the rows of all tasks together, so the steps of the last tasks are the
  // first to be cut.
  const steps = tasks.flatMap(stepRowsOrWork).slice(0, MAX_TABLE_ROWS);
  const block = {
    columns: tracked.map(([header]) => header),
    rows: steps.map((step) => tracked.map(([, cellOf]) => cellOf(step))),
    isFiltered: true,
  };
  // A single task is named by its title, several by their number.
  const note = metaText(meta, tasks.length === 1 ? tasks[0]!.title : texts.workCount(tasks.length));
  return [{ name: texts.table.sheet, title: texts.table.heading, note, isLandscape: true, blocks: [block] }];
}
