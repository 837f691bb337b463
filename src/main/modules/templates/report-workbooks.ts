import { randomUUID } from 'node:crypto';
import { type CellAddress, cellName, parseCell } from '@qor/core/cells';
import type { DateRange } from '@qor/core/dates';
import { DomainError, ErrorCode } from '@qor/core/errors';
import { insertionRange } from '@qor/core/insertion';
import {
  MAX_REPORT_FIELDS,
  placedAmongWords,
  type ReportField,
  type ReportFieldValues,
  reportFieldProblem,
  reportFieldsOf,
  reportFieldsSchema,
  reportItems,
} from '@qor/core/report-files';
import { isTaskSource } from '@qor/core/report-sources';
import { headingOf, SURE_TOTAL, suggestReportFields, timeUnitOf } from '@qor/core/report-suggestions';
import type { FillItem } from '@qor/core/template-values';
import { periodChanges, tellsOtherPeriod } from '@qor/core/told-periods';
import type { FontMetrics } from '@qor/office/font-metrics';
import { showsDay } from '@qor/office/formula/format-code';
import type { FileWarnings } from '@qor/office/page-model';
import { recalculate } from '@qor/office/xlsx/calculation/calculate';
import { CellReaders } from '@qor/office/xlsx/calculation/cell-readers';
import { storedValue } from '@qor/office/xlsx/calculation/stored-value';
import { SheetEditor } from '@qor/office/xlsx/edit';
import { type FilledWorkbook, fillWorkbookMarked } from '@qor/office/xlsx/fill';
import { describeWorkbook, gridOf } from '@qor/office/xlsx/preview';
import { pageLayout, renderExcel } from '@qor/office/xlsx/printing/render';
import type { Sheet } from '@qor/office/xlsx/sheet';
import { Workbook } from '@qor/office/xlsx/workbook';
import { limited } from '../../office/time-limit';
import { editSheetFile, followFields, inspectWorkbook, pagesWith, previewSheetFile } from './template-engine';

/** All that report templates ask of the office engine; loaded when one is first used. */

export { describeWorkbook, editSheetFile, followFields, previewSheetFile };

interface Tools {
  metrics: FontMetrics;
  now: Date;
}

/** The sheets that people see, and why fields cannot take their values. */
export function findReportProblems(bytes: Uint8Array, fields: readonly ReportField[]) {
  return problemsIn(Workbook.open(bytes), fields);
}

function problemsIn(workbook: Workbook, fields: readonly ReportField[]) {
  const { sheets, problems } = inspectWorkbook(workbook, reportFieldsOf(fields));
  for (const field of fields) {
    const problem = reportFieldProblem(field, fields);
    if (problem) problems[field.id] = problem;
  }
  return { sheets, problems };
}

/** A table that nobody has set up for printing would come out of the printer in strips. */
export function fitWideSheets(original: Uint8Array, { metrics, now }: Tools) {
  const turnedSheets: string[] = [];
  const workbook = Workbook.open(original);
  for (const { name, isHidden, hasPageSetup } of workbook.sheets) {
    if (isHidden || hasPageSetup || pageLayout(workbook, name, { metrics }).across <= 1) continue;
    new SheetEditor(workbook, name).page({ orientation: 'landscape', fit: 'width' });
    turnedSheets.push(name);
  }
  if (turnedSheets.length === 0) return { bytes: original, turnedSheets };
  recalculate(workbook, { now });
  return { bytes: workbook.save(), turnedSheets };
}

const isWork = ({ source }: Pick<ReportField, 'source'>) =>
  source === 'task.title' || source === 'task.parent';

/** "Tháng 2" and "Tháng 3", "Quý I" and "Quý II" */
const FIGURES = /\d+|(?<!\p{L})[IVX]+(?!\p{L})/gu;
const PLAN = /kế hoạch/iu;

/**
 * The fields of the list of work, and of the labels of a cover or summary before it. Of several lists the first that tells
 * the state of its work counts. Others with the same columns may be of other people or months: the first blank one is meant,
 * or else the month that was open when the file was saved.
 */
export function suggestFields(bytes: Uint8Array, now: Date): ReportField[] {
  const workbook = Workbook.open(bytes);
  recalculate(workbook, { now });
  const forms = workbook.sheets
    .filter(({ isHidden }) => !isHidden)
    .map((sheet) => {
      const suggestions = suggestReportFields(gridOf(workbook, sheet.name).cells).slice(0, MAX_REPORT_FIELDS);
      const all = reportFieldsSchema.parse(
        suggestions.map((found) => ({ ...found, id: randomUUID(), sheet: sheet.name })),
      );
      const { problems } = problemsIn(workbook, all);
      const fields = all.filter(({ id }) => !problems[id]);
      const columns = fields.flatMap(({ source }) => (isTaskSource(source) ? source : []));
      // Without the work itself, which may be merged over several rows, its days would stand beside somebody else's.
      const work = fields.find(isWork);
      const isBlank = work !== undefined && !/\p{L}/u.test(sheet.displayText(parseCell(work.cell)!));
      return { sheet, fields, columns: columns.join(' '), work, isBlank };
    });
  const lists = forms.filter(({ work }) => work);
  const list = lists.find(({ columns }) => /status|progress|done/.test(columns)) ?? lists[0];
  const alike = lists.filter(({ columns }) => columns === list?.columns);
  const seriesOf = ({ sheet }: { sheet: Sheet }) => sheet.name.replace(FIGURES, '');
  const months = alike.filter((one) => seriesOf(one) === seriesOf(list!));
  const chosen =
    alike.find(({ isBlank, sheet }) => isBlank && !PLAN.test(sheet.name)) ??
    months.find(({ sheet }) => sheet.isOpen) ??
    months.at(-1);
  const labels = forms
    .slice(0, chosen && forms.indexOf(chosen))
    .flatMap(({ fields, work }) => (work ? [] : [fields.filter(({ source }) => !isTaskSource(source))]))
    .find((fields) => fields.length > 0);
  return [...(chosen?.fields ?? []), ...(labels ?? [])].slice(0, MAX_REPORT_FIELDS);
}

const HOUR_MINUTES = 60;
const HOUR_DIGITS = 2;
const hoursText = (minutes: string) => String(Number((Number(minutes) / HOUR_MINUTES).toFixed(HOUR_DIGITS)));
const clockText = (minutes: string) =>
  `${Math.floor(Number(minutes) / HOUR_MINUTES)}:${String(Number(minutes) % HOUR_MINUTES).padStart(2, '0')}`;
const daysText = (days: string, row: ReportFieldValues) => String(Number(days) + (row['task.done'] ? 1 : 0));

/** The nearest text above a cell that names a unit or is the heading of its column. */
function headingAbove(sheet: Sheet, { row, column }: CellAddress): string {
  for (let above = row - 1; above > 0; above -= 1) {
    const text = sheet.displayText(sheet.anchor({ row: above, column }));
    if (timeUnitOf(text) || headingOf(text)) return text;
  }
  return '';
}

/** Whether the lines of an earlier report have a plain 75 for 75 % in a column. */
function holdsPercents(sheet: Sheet, { row, column }: CellAddress): boolean {
  const { styles } = sheet.workbook;
  for (let line = row; line <= sheet.lastCell().row; line += 1) {
    const address = { row: line, column };
    const value = storedValue(sheet, address);
    // What stands below an empty line, such as a count or the day of signing, is no progress.
    if (value === null) return false;
    const isPlain = !sheet.hasFormula(address) && !styles.formatCode(sheet.styleIndex(address)).includes('%');
    if (!isPlain || typeof value !== 'number' || !(value === 0 || value >= 1)) return false;
    if (value > 1) return true;
  }
  return false;
}

/** How a value is written into its column, which may need another one. `row` has all that is told of the work. */
interface Writing {
  source: ReportField['source'];
  textOf(value: string, row: ReportFieldValues): string;
}

/**
 * How the time of a piece of work is written into its column: as the cells show times, in the unit of the heading, and in
 * minutes where something calculates with it, for a total would add 25 for "25 phút" and 2 for "2 giờ". "Thời gian thực hiện
 * (ngày)" says how many days the work took, and that on which it was finished counts.
 */
function timeWritten(sheet: Sheet, address: CellAddress, readers: CellReaders): Writing | null {
  const { styles } = sheet.workbook;
  const index = sheet.styleIndex(address);
  const isClock = styles.isDate(index) && !showsDay(styles.formatCode(index));
  const use = readers.readingOf(sheet, address);
  if (isClock || use === 'timed') return { source: 'task.workedMinutes', textOf: clockText };
  const unit = timeUnitOf(headingAbove(sheet, address));
  if (unit === 'days') return { source: 'task.openDays', textOf: daysText };
  if (unit === 'hours') return { source: 'task.workedMinutes', textOf: hoursText };
  return unit || use === 'calculated' ? { source: 'task.workedMinutes', textOf: String } : null;
}

/** "Số ngày thực hiện" are the days that work took, not those for which it has been open. */
const TAKEN = /thực hiện|xử lý/iu;

function writingOf(
  { source, sheet: name, cell }: ReportField,
  workbook: Workbook,
  readers: CellReaders,
): Writing | null {
  const [sheet, address] = [workbook.sheet(name)!, parseCell(cell)!];
  switch (source) {
    case 'task.worked':
      return timeWritten(sheet, address, readers);
    case 'task.openDays': {
      const isTaken = TAKEN.test(headingAbove(sheet, address).normalize('NFC'));
      return isTaken ? { source, textOf: daysText } : null;
    }
    case 'task.progress':
      return holdsPercents(sheet, address) ? { source, textOf: (rate) => rate.replace('%', '') } : null;
    default:
      return null;
  }
}

const ENDS_IN_PERIOD = /(?:^|\s)(?:ngày|tháng|tuần|quý|kỳ)\P{L}*$/iu;

/** What stands behind a sum: "Hoàn thành: 29", "Số việc đã xong" | 36, "Tỷ lệ" | 78%. */
const COUNTED =
  /^\P{L}*(?:số (?:lượng )?(?:(?:công )?việc|nhiệm vụ) )?(?:(?:(?:đã|chưa) )?(?:hoàn thành|xong)|đang|trễ|quá hạn|t[ỷỉ] lệ)(?!\p{L})\D*\d/iu;

/** "Tháng 11" and "BC tháng 11-2026", but not "Tháng 11-12". */
const ONE_MONTH = /tháng ?\d+(?:\D+\d{4})?$/iu;

/** A text, and the figure in the next filled cell where it has none itself: "Tổng số việc:" | 4, "Tháng" | 2. */
function withFigure(
  sheet: Sheet,
  address: CellAddress,
  text: string,
  isWritten: (cell: CellAddress) => boolean,
): string {
  if (/\d/.test(text)) return text;
  const beside = sheet
    .cellsIn(address.row)
    .find((cell) => cell.column > address.column && sheet.hasContent(cell));
  if (!beside || sheet.hasFormula(beside) || isWritten(beside)) return text;
  const figure = sheet.displayText(beside).trim();
  return /^\d/.test(figure) ? `${text} ${figure}` : text;
}

/** What tells more periods than a cover or a summary does is a table of them. */
const MOST_TOLD = 3;

/**
 * What a report still says of another period, and its sums that were typed. Sheets without a field may be its cover or its
 * summary, or the reports of other months, which have lists of their own. `besides` are the words that stay around the value
 * of a field.
 */
function textsOfOtherPeriod(
  { workbook, marks }: FilledWorkbook,
  besides: ReadonlyMap<string, string>,
  period: DateRange,
): string[] {
  const nameOf = (sheet: string, address: CellAddress) => `${cellName(address)}!${sheet}`;
  const written = new Map(
    marks.map(({ key, sheet, address }) => [nameOf(sheet, address), besides.get(key) ?? '']),
  );
  const filled = new Set(marks.map(({ sheet }) => sheet));
  const textsIn = (sheet: Sheet): string[] => {
    const isOwn = filled.has(sheet.name);
    // Where each month has a sheet, the others are rightly called after theirs.
    const texts =
      isOwn && ONE_MONTH.test(sheet.name) && tellsOtherPeriod(sheet.name, period)
        ? [`Trang tính ${sheet.name}`]
        : [];
    /** The row of the last sum, or of a typed figure right behind it. */
    let sumRow = Number.NEGATIVE_INFINITY;
    /** Else only what has its figure beside it was surely counted. */
    let isSumTyped = false;
    const isWritten = (address: CellAddress) => written.has(nameOf(sheet.name, address));
    for (const [address] of sheet.cells()) {
      const text = sheet.displayText(address).trim();
      // Most cells of a large workbook are figures.
      if (!/\p{L}|\//u.test(text)) continue;
      const beside = written.get(nameOf(sheet.name, address));
      const isSum = SURE_TOTAL.test(text);
      const isBehindSum = address.row <= sumRow + 1;
      const needsFigure = beside === undefined && (isSum || isBehindSum || ENDS_IN_PERIOD.test(text));
      const whole = needsFigure ? withFigure(sheet, address, text, isWritten) : text;
      const isTyped = isOwn && beside === undefined && /\d/.test(whole) && !sheet.hasFormula(address);
      if (isSum) isSumTyped = isTyped;
      const isCount = isBehindSum && COUNTED.test(whole) && (isSumTyped || whole !== text);
      const isOld = isTyped && (isSum || isCount);
      if (isOld || (isSum && isOwn)) sumRow = address.row;
      if (isOld || tellsOtherPeriod(beside ?? whole, period)) texts.push(whole);
    }
    if (texts.length === 0 || isOwn) return texts;
    const hasWork = suggestReportFields(gridOf(workbook, sheet.name).cells).some(isWork);
    return hasWork || texts.length > MOST_TOLD ? [] : texts;
  };
  return [...new Set(workbook.sheets.filter(({ isHidden }) => !isHidden).flatMap(textsIn))];
}

/** The texts of a form are its author's, and stay; whoever gets the report is told of them. */
function foundIn(
  filled: FilledWorkbook,
  besides: ReadonlyMap<string, string>,
  values: ReportFieldValues,
): FileWarnings {
  const { 'report.from': from, 'report.to': to } = values;
  const otherPeriod = from && to ? textsOfOtherPeriod(filled, besides, { from, to }) : [];
  const { warnings, warningPlaces } = filled.found;
  if (otherPeriod.length === 0) return { warnings, warningPlaces };
  return { warnings: [...warnings, 'otherPeriod'], warningPlaces: { ...warningPlaces, otherPeriod } };
}

/** Of a text that says an earlier period nothing else changes. A field that has its cell for itself takes all other texts. */
function retoldPeriod({ field, value }: FillItem, text: string, values: ReportFieldValues) {
  const { 'report.from': from = '', 'report.to': to = '' } = values;
  const changes = field.label === 'report.period' && value ? periodChanges(text, value, { from, to }) : [];
  const rest = changes.reduceRight(
    (left, { start, end }) => `${left.slice(0, start)}·${left.slice(end)}`,
    text,
  );
  const isMeant = field.placement === 'after' || !/[\p{L}\d]/u.test(rest);
  return changes.length > 0 && isMeant ? { changes, rest } : null;
}

export function fillReport(
  bytes: Uint8Array,
  content: { fields: readonly ReportField[]; values: ReportFieldValues; rows: readonly ReportFieldValues[] },
  tools: Tools,
) {
  const { fields } = content;
  const workbook = Workbook.open(bytes);
  if (fields.length === 0 || Object.keys(problemsIn(workbook, fields).problems).length > 0) {
    throw new DomainError(ErrorCode.TEMPLATE_CELL, 'The report file has unfinished fields');
  }
  const readers = new CellReaders(workbook);
  const writings = new Map(fields.map((field) => [field.id, writingOf(field, workbook, readers)]));
  const written = fields.map((field) => ({
    ...field,
    source: writings.get(field.id)?.source ?? field.source,
  }));
  const besides = new Map<string, string>();
  const items = reportItems(written, content).flatMap((item) => {
    const writing = writings.get(item.field.id);
    if (writing && item.value) {
      return { ...item, value: writing.textOf(item.value, content.rows[item.offset ?? 0] ?? {}) };
    }
    if (item.field.isRepeated) return item;
    const sheet = workbook.sheet(item.field.sheet)!;
    const address = sheet.anchor(parseCell(item.field.cell)!);
    const text = sheet.displayText(address);
    // What the user hasn't told of himself is written by hand.
    if (item.value === '' && /^[\s.…_]+$/.test(text)) return [];
    const isText = typeof storedValue(sheet, address) === 'string';
    const retold = isText ? retoldPeriod(item, text, content.values) : null;
    if (retold) {
      besides.set(`${item.field.id}:${item.offset}`, retold.rest);
      return { ...item, changes: retold.changes };
    }
    const field = placedAmongWords(item.field, text);
    const { start, end } = insertionRange(field, text, item.value);
    besides.set(`${field.id}:${item.offset}`, `${text.slice(0, start)}·${text.slice(end)}`);
    return { ...item, field };
  });
  const filled = fillWorkbookMarked(bytes, items, { ...tools, replacesRows: true });
  const { bytes: made } = filled;
  const found = foundIn(filled, besides, content.values);
  const render = () => pagesWith(found, renderExcel(made, { metrics: tools.metrics }));
  return { bytes: made, found, render: limited(render) };
}
