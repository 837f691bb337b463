/*
 * Turns a period report, or a set of tasks chosen by hand, into the texts that fill a template:
 * one set of shared values and one set per table row. Tasks are first made into `ReportItem` rows,
 * in the period's case after filtering and sorting, and `rowsOf` then cuts them to the row limit
 * and has `taskRowValues` write the texts. Times booked to steps are part of their work's time, so
 * rows that show both subtract one from the other. Lateness is measured against a single moment
 * per report, passed down as `now`.
 */
import type { Profile } from '@qor/core/account';
import { dayOf } from '@qor/core/dates';
import { daysOpen, deadlineState } from '@qor/core/deadlines';
import { formatDay, minutesOf } from '@qor/core/formats';
import { sum } from '@qor/core/numbers';
import { toldAt } from '@qor/core/periods';
import {
  MAX_REPORT_ROWS,
  REPORT_TEXT_LIMIT,
  type ReportField,
  type ReportFieldValues,
  type ReportFilter,
  type ReportSort,
  type ReportState,
} from '@qor/core/report-files';
import { bulletList, type ReportSource, reportValueKey } from '@qor/core/report-sources';
import { fillPattern } from '@qor/core/source-context';
import { tokenKey } from '@qor/core/template-patterns';
import { cutText, matchesSearch } from '@qor/core/text';
import type { PeriodReport, ReportStep, ReportWork, TaskReport } from '../../../shared/records/reports';
import { uiTexts } from '../../texts/ui-texts';
import { formatDuration, formatPercent } from '../shared/amounts';
import { dayOfInstant, delayText, isDone, isFinishedLate, isLateNow, workedText } from './report-format';
import { summaryLines, taskAssessment } from './report-sentences';

/** The values that fill a report template of the user's. All of them travel as texts, figures too. */
export interface ReportValues {
  values: ReportFieldValues;
  /** One for each line of the template's table. */
  rows: ReportFieldValues[];
  /**
   * True if rows were cut here or, for a period, if the report's work list already came in cut.
   */
  isTruncated: boolean;
}

type Fields = readonly Pick<ReportField, 'source' | 'detail'>[];
/**
 * The parent's title is optional, so code that uses it falls back to the work's own title.
 */
type Work = ReportWork & { parentTitle?: string | null };

/** What one row is about: a piece of work itself, or one of its steps with the step's label. */
interface ReportItem {
  /**
   * In the row of the work itself this must be the very same object as `work`, because
   * `taskRowValues` tells the two kinds apart by identity. Whoever copies the work, as
   * `withOwnTime` does, has to put the copy in both places.
   */
  item: Work | ReportStep;
  work: Work;
  /**
   * Empty for the row of the work itself.
   */
  step: string;
  /** Steps that stand under the row of their work have none. */
  number?: number;
}

/**
 * The position in this list is the rank when sorting by state.
 */
const REPORT_STATE_ORDER: readonly ReportState[] = ['overdue', 'in_progress', 'todo', 'done'];
/**
 * Finds a label that the title itself starts with: "BƯỚC 7 - Lập dự toán" gives "BƯỚC 7". A number
 * is required.
 */
const OWN_STEP_LABEL = /^bước\s*\d+/iu;
/**
 * Compared as text it comes after ordinary four-digit years, which puts undated work at the end.
 */
const NO_DATE = '9999';

/**
 * An unknown share becomes an empty text, while 0 is still formatted as a percentage.
 */
const percentText = (share: number | null) => (share === null ? '' : formatPercent(share));
const datedDelayText = (task: ReportStep, now: number) => (task.dueDate ? delayText(task, now).text : '');

/** One value that is too long would get the whole report refused. */
function withinLimit(values: ReportFieldValues): ReportFieldValues {
  // Changes the object it is given and returns the same one, so callers pass a freshly built one.
  for (const [key, value] of Object.entries(values)) {
    if (value.length > REPORT_TEXT_LIMIT) values[key] = cutText(value, REPORT_TEXT_LIMIT);
  }
  return values;
}

/** The values of sources that take a detail. Each exists only where a field asks for it. */
function detailValues(
  fields: Fields,
  sources: Partial<Record<ReportSource, (detail: string) => string>>,
): ReportFieldValues {
  // Fields whose source is not among `sources` are dropped, which lets rows and shared values each
  // pick theirs from the same list. A field asked for twice ends as one entry, as both have the
  // same key.
  const entries = fields.flatMap((field) => {
    const textOf = sources[field.source];
    return textOf ? [[reportValueKey(field), textOf(field.detail)]] : [];
  });
  return Object.fromEntries(entries);
}

/**
 * Normalizing first lets a title with decomposed accents match the pattern. Otherwise the label
 * comes from the position among the steps handed in: index 1 gives "Bước 02". Where finished steps
 * were filtered out before, they do not count.
 */
function stepLabel({ title }: ReportStep, index: number): string {
  return OWN_STEP_LABEL.exec(title.normalize('NFC'))?.[0] ?? uiTexts.report.step(index + 1);
}

function stepRows(work: Work): ReportItem[] {
  return work.subtasks.map((item, index) => ({ item, work, step: stepLabel(item, index) }));
}

/**
 * Work with steps is represented by them alone, so that it is not counted beside its own steps.
 * Work without any stands for itself.
 */
export function stepRowsOrWork(work: Work): ReportItem[] {
  return work.subtasks.length > 0 ? stepRows(work) : [{ item: work, work, step: '' }];
}

function numbered(rows: readonly ReportItem[]): ReportItem[] {
  return rows.map((row, index) => ({ ...row, number: index + 1 }));
}

/** The work without the time of the steps that have rows of their own, so that a column of times adds up. */
function withOwnTime(work: Work): Work {
  // A work's time includes that of its steps: 60 minutes with steps of 30 and 10 leave 20. Only
  // the steps still in the list are subtracted, so the time of a finished step that was filtered
  // out stays with the work and is not lost.
  return { ...work, focusMs: work.focusMs - sum(work.subtasks.map(({ focusMs }) => focusMs)) };
}

const TIME_SOURCES: ReadonlySet<ReportSource> = new Set(['task.worked', 'task.workedMinutes']);

/** A row for each step. Where times are asked for, those booked to the work itself have a row before its steps. */
function stepRowsWithTimes(tasks: readonly Work[], fields: Fields): ReportItem[] {
  // Without a time column the work's extra row would have nothing to add, so it is left out.
  const hasTimes = fields.some(({ source }) => TIME_SOURCES.has(source));
  const rows = tasks.flatMap((task) => {
    const work = withOwnTime(task);
    // Work without steps needs no extra row, since `stepRowsOrWork` already returns it with its
    // full time.
    const hasOwnRow = hasTimes && task.subtasks.length > 0 && work.focusMs > 0;
    return [...(hasOwnRow ? [{ item: work, work, step: '' }] : []), ...stepRowsOrWork(task)];
  });
  // Numbers are given after all rows are joined, so the extra rows for a work's own time count as
  // well.
  return numbered(rows);
}

/** The first of the tasks that has an option in that classification decides. */
function classificationValue(tasks: readonly ReportStep[], name: string): string {
  // Names are compared by their token keys, so "KÊNH" and "kênh" are the same. Callers put the
  // step before its work to let the step decide. An option found with an empty value still wins.
  const options = tasks.flatMap(({ classifications }) => classifications);
  return options.find((option) => tokenKey(option.name) === tokenKey(name))?.value ?? '';
}

/** Later entries win: a step's classification over its work's, and the fixed names over both. */
function taskTextTokens({ item, work, step, number }: ReportItem): Map<string, string> {
  // The fixed names below have to be spelled the way `tokenKey` returns them. Otherwise a
  // classification with the same name, such as "Mã", would sit beside the fixed entry instead of
  // being replaced.
  const options = [...work.classifications, ...item.classifications];
  return new Map([
    ...options.map(({ name, value }) => [tokenKey(name), value] as const),
    ['mã', item.code || work.code || work.title],
    ['công việc', item.title],
    ['công việc lớn', work.title],
    ['bước', step],
    ['số', String(number ?? '')],
    ['trạng thái', item.statusName],
  ]);
}

/**
 * The presence of a `progress` field tells work from a step. A step has no share of its own, so it
 * is either 100% or empty.
 */
function progressText(item: ReportItem['item']): string {
  if ('progress' in item) return percentText(item.progress);
  return isDone(item) ? formatPercent(1) : '';
}

/**
 * Three outcomes: empty where there is no count of days, "0" where the task is not late, and the
 * count otherwise. Due on the 8th and still open on the 10th gives "2".
 */
function lateDaysText(task: ReportStep, now: number): string {
  const { days } = deadlineState(task, now);
  if (days === null) return '';
  return isLateNow(task, now) || isFinishedLate(task, now) ? String(days) : '0';
}

function taskRowValues(row: ReportItem, { now, fields }: { now: number; fields: Fields }): ReportFieldValues {
  const { item, work, step, number } = row;
  // Relies on the row builders using one object for both; an equal copy would make the work look
  // like a step and lose its priority and its list of steps.
  const isWork = item === work;
  const steps = isWork ? work.subtasks.map(({ title }) => title) : [];
  // A row without a number stands under its work, so its title gets a dash. The detail values are
  // spread inside the call so that long patterns and step lists are cut too.
  return withinLimit({
    'task.number': String(number ?? ''),
    'task.code': item.code || work.code,
    'task.title': number === undefined ? `- ${item.title}` : item.title,
    'task.parent': (isWork && work.parentTitle) || work.title,
    'task.step': step,
    'task.subtasks': steps.map((title) => `- ${title}`).join('\n'),
    'task.status': item.statusName,
    'task.progress': progressText(item),
    'task.priority': isWork && work.priority > 0 ? uiTexts.task.priorities[work.priority]! : '',
    'task.start': item.startDate ?? '',
    'task.due': item.dueDate ?? '',
    'task.dueTime': item.dueTime ?? '',
    'task.done': dayOfInstant(item.completedAt),
    'task.openDays': String(daysOpen(item, now)),
    'task.lateDays': lateDaysText(item, now),
    'task.delay': datedDelayText(item, now),
    'task.worked': workedText(item.focusMs),
    'task.workedMinutes': item.focusMs > 0 ? String(minutesOf(item.focusMs)) : '',
    'task.workspace': work.workspaceName,
    'task.notes': item.notes,
    ...detailValues(fields, {
      'task.classification': (name) => classificationValue([item, work], name),
      'task.text': (pattern) => fillPattern(pattern, taskTextTokens(row), {}),
      'task.withSubtasks': (bullet) => bulletList(item.title, steps, bullet),
    }),
  });
}

/**
 * Cuts before writing the texts, so no work goes into rows that are dropped. Exactly the limit is
 * not truncated; 2001 items against a limit of 2000 give 2000 rows and `true`.
 */
function rowsOf(items: readonly ReportItem[], now: number, fields: Fields): Omit<ReportValues, 'values'> {
  return {
    rows: items.slice(0, MAX_REPORT_ROWS).map((row) => taskRowValues(row, { now, fields })),
    isTruncated: items.length > MAX_REPORT_ROWS,
  };
}

function profileValues({ displayName, jobTitle, department, organization }: Profile): ReportFieldValues {
  return {
    'report.displayName': displayName,
    'report.jobTitle': jobTitle,
    'report.department': department,
    'report.organization': organization,
  };
}

/**
 * Being overdue outranks the category, so overdue work in progress does not match a filter for
 * work in progress alone.
 */
const reportState = ({ isOverdue, statusCategory }: Work): ReportState =>
  isOverdue ? 'overdue' : statusCategory;

/**
 * No state chosen means that no work passes. A match in a step's title keeps the whole piece of
 * work with its other steps, not just that step.
 */
function matchesReportFilter(task: Work, { states, text }: ReportFilter): boolean {
  if (!states.includes(reportState(task))) return false;
  return (
    !text ||
    matchesSearch(text, [task.title, task.code, task.notes, ...task.subtasks.map(({ title }) => title)])
  );
}

const byDay = (one: string | null, other: string | null) =>
  (one ?? NO_DATE).localeCompare(other ?? NO_DATE, 'en');
const stateRank = (task: Work) => REPORT_STATE_ORDER.indexOf(reportState(task));

/**
 * `report` calls all work equal, and as sorting is stable the report's order stays. With
 * `numeric`, a title ending in 2 comes before one ending in 10.
 */
const SORTS: Readonly<Record<ReportSort, (one: Work, other: Work) => number>> = Object.freeze({
  report: () => 0,
  due: (one, other) => byDay(one.dueDate, other.dueDate),
  start: (one, other) => byDay(one.startDate, other.startDate),
  title: (one, other) => one.title.localeCompare(other.title, 'vi', { numeric: true }),
  state: (one, other) => stateRank(one) - stateRank(other),
});

function filterReportTasks(tasks: readonly Work[], filter: ReportFilter): Work[] {
  // `filter` returns a new array, so sorting it leaves the report's own list untouched. Matching
  // runs before finished steps are removed, so a text found just in a finished step still keeps
  // its work.
  const kept = tasks.filter((task) => matchesReportFilter(task, filter)).sort(SORTS[filter.sort]);
  if (!filter.hidesDoneSteps) return kept;
  return kept.map((task) => ({ ...task, subtasks: task.subtasks.filter((step) => !isDone(step)) }));
}

/**
 * `stepsOnly` takes precedence over `includesSubtasks`. In the other two layouts the numbers count
 * pieces of work, and the steps beneath them have none.
 */
function reportRows(
  tasks: readonly Work[],
  { stepsOnly, includesSubtasks }: ReportFilter,
  fields: Fields,
): ReportItem[] {
  if (stepsOnly) return stepRowsWithTimes(tasks, fields);
  return tasks.flatMap((task, index) => {
    // The work gives up its steps' time only when those steps get rows; otherwise its one row
    // shows the full time.
    const work = includesSubtasks ? withOwnTime(task) : task;
    return [{ item: work, work, step: '', number: index + 1 }, ...(includesSubtasks ? stepRows(work) : [])];
  });
}

/** `scope` names the workspaces that the report is about. */
export function periodReportValues(
  report: PeriodReport,
  options: { profile: Profile; scope: string; filter: ReportFilter; fields?: Fields },
): ReportValues {
  const { profile, scope, filter, fields = [] } = options;
  const { from, to, createdAt, work, current } = report;
  const { tasks, focus, documents } = current;
  // The filter shapes the rows alone; the totals below come from the report's own figures and stay
  // the same whatever is filtered. `toldAt` sets the day for lateness, which for a period that is
  // over is its end rather than the day the report was made.
  const { rows, isTruncated } = rowsOf(
    reportRows(filterReportTasks(work.items, filter), filter, fields),
    toldAt(report, createdAt),
    fields,
  );
  const values = {
    'report.period': uiTexts.report.subtitle(formatDay(from), formatDay(to)),
    'report.from': from,
    'report.to': to,
    'report.createdAt': dayOf(createdAt),
    'report.scope': scope,
    ...profileValues(profile),
    'report.counted': String(tasks.counted),
    'report.done': String(tasks.done),
    'report.inProgress': String(tasks.inProgress),
    'report.todo': String(tasks.todo),
    'report.overdue': String(tasks.overdue),
    'report.rate': percentText(tasks.completionRate),
    'report.focus': formatDuration(focus.ms),
    'report.documents': String(documents.created),
    'report.summary': summaryLines(report).join('\n'),
  };
  return { values, rows, isTruncated: isTruncated || work.isTruncated };
}

/**
 * Drops `null` and empty texts. Days written year first sort correctly as plain text.
 */
const sortedDays = (days: readonly (string | null)[]) =>
  days.filter((day): day is string => Boolean(day)).sort();
const earliestDate = (days: readonly (string | null)[]) => sortedDays(days).at(0) ?? '';
const latestDate = (days: readonly (string | null)[]) => sortedDays(days).at(-1) ?? '';
const dateOrEllipsis = (day: string) => (day ? formatDay(day) : '…');
/**
 * Empty texts are skipped and repeats appear once, where they first occurred: two tasks in "Cá
 * nhân" and one in "Công ty" give "Cá nhân; Công ty".
 */
const distinctJoined = (texts: readonly string[]) => [...new Set(texts.filter(Boolean))].join('; ');

/** What the chosen pieces of work have to say together. */
function workValues(tasks: readonly Work[], now: number, fields: Fields) {
  const list = (textOf: (task: Work) => string) => distinctJoined(tasks.map(textOf));
  // Unknown progress vanishes here, while 0 is kept and lowers the average. Shares of 0.5, 1 and
  // `null` give 75%.
  const known = tasks.flatMap(({ progress }) => progress ?? []);
  // Open work yields an empty text, and a single one is enough to leave `work.done` empty below.
  // Otherwise the latest day counts.
  const doneDays = tasks.map(({ completedAt }) => dayOfInstant(completedAt));
  return {
    'work.title': list(({ title }) => title),
    'work.code': list(({ code }) => code),
    'work.status': list(({ statusName }) => statusName),
    'work.notes': list(({ notes }) => notes),
    'work.progress': percentText(known.length > 0 ? sum(known) / known.length : null),
    'work.start': earliestDate(tasks.map(({ startDate }) => startDate)),
    'work.due': latestDate(tasks.map(({ dueDate }) => dueDate)),
    'work.done': doneDays.every(Boolean) ? latestDate(doneDays) : '',
    'work.delay': list((task) => datedDelayText(task, now)),
    ...detailValues(fields, {
      'work.classification': (name) => list((task) => classificationValue([task], name)),
    }),
  };
}

/**
 * A single task gets all lines of its assessment. With several, each is reduced to its first line,
 * with the title in front to tell them apart.
 */
function assessmentText(reports: readonly TaskReport[]): string {
  const texts =
    reports.length === 1
      ? taskAssessment(reports[0]!).map(([text]) => text)
      : reports.map((report) => `${report.task.title}: ${taskAssessment(report)[0][0]}`);
  return texts.join('\n');
}

/** `reports` holds at least one, in the order in which the user chose the work. */
export function taskReportValues(
  reports: readonly TaskReport[],
  { profile, fields = [] }: { profile: Profile; fields?: Fields },
): ReportValues {
  // One moment for all tasks, taken from the first report, so that their delays can be compared.
  const now = reports[0]!.createdAt;
  const tasks = reports.map(({ task }) => task);
  const items = tasks.flatMap(stepRowsOrWork);
  // Lateness is worked out here because steps are counted too, and each item gets one state: a
  // late one counts as overdue and not also as in progress or to do.
  const states = items.map(
    ({ item }): ReportState => (isLateNow(item, now) ? 'overdue' : item.statusCategory),
  );
  const count = (wanted: ReportState) => String(states.filter((state) => state === wanted).length);
  // Has to come before the shared values, which take the period and the rate from it.
  const work = workValues(tasks, now, fields);
  const [from, to] = [work['work.start'], work['work.due']];

  // The rate is the average progress of the tasks, not the share of items done. The focus time
  // adds up the tasks alone, since their times already include those of the steps.
  const values = withinLimit({
    'report.period': from || to ? uiTexts.report.subtitle(dateOrEllipsis(from), dateOrEllipsis(to)) : '',
    'report.from': from,
    'report.to': to,
    'report.createdAt': dayOf(now),
    'report.scope': distinctJoined(tasks.map(({ workspaceName }) => workspaceName)),
    ...profileValues(profile),
    'report.counted': String(items.length),
    'report.done': count('done'),
    'report.inProgress': count('in_progress'),
    'report.todo': count('todo'),
    'report.overdue': count('overdue'),
    'report.rate': work['work.progress'],
    'report.focus': formatDuration(sum(tasks.map(({ focusMs }) => focusMs))),
    'report.documents': String(sum(reports.map(({ documents }) => documents.length))),
    'report.summary': assessmentText(reports),
    ...work,
  });
  // With a time column these rows can outnumber `report.counted`, because a work's own time may
  // have a row that is not counted as an item.
  return { values, ...rowsOf(stepRowsWithTimes(tasks, fields), now, fields) };
}
