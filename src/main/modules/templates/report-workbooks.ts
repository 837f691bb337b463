import { randomUUID } from 'node:crypto';
import { parseCell } from '@qor/core/cells';
import { DomainError, ErrorCode } from '@qor/core/errors';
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
import { suggestReportFields } from '@qor/core/report-suggestions';
import type { FontMetrics } from '@qor/office/font-metrics';
import { recalculate } from '@qor/office/xlsx/calculation/calculate';
import { CellReaders } from '@qor/office/xlsx/calculation/cell-readers';
import { SheetEditor } from '@qor/office/xlsx/edit';
import { fillWorkbookMarked } from '@qor/office/xlsx/fill';
import { describeWorkbook, gridOf } from '@qor/office/xlsx/preview';
import { pageLayout, renderExcel } from '@qor/office/xlsx/printing/render';
import { Workbook } from '@qor/office/xlsx/workbook';
import { limited } from '../../office/time-limit';
import { editSheetFile, followFields, inspectWorkbook, previewSheetFile } from './template-engine';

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

/** The fields of the first list of work, and of the labels of a cover or summary before it. */
export function suggestFields(bytes: Uint8Array, now: Date): ReportField[] {
  const workbook = Workbook.open(bytes);
  recalculate(workbook, { now });
  let labels: ReportField[] = [];
  for (const { name: sheet } of workbook.sheets.filter(({ isHidden }) => !isHidden)) {
    const suggestions = suggestReportFields(gridOf(workbook, sheet).cells).slice(0, MAX_REPORT_FIELDS);
    const fields = reportFieldsSchema.parse(
      suggestions.map((found) => ({ ...found, id: randomUUID(), sheet })),
    );
    const { problems } = problemsIn(workbook, fields);
    // Without the work itself, which may be merged over several rows, its days would stand beside somebody else's.
    const filled = fields.filter(({ id }) => !problems[id]);
    const hasWork = filled.some(({ source }) => source === 'task.title' || source === 'task.parent');
    if (hasWork) return [...filled, ...labels].slice(0, MAX_REPORT_FIELDS);
    if (labels.length === 0) labels = filled.filter(({ source }) => !isTaskSource(source));
  }
  return labels;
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
  // A total would add 25 for "25 phút" and 2 for "2 giờ".
  const countable = fields.map((field): ReportField => {
    const isCounted =
      field.source === 'task.worked' &&
      readers.readingOf(workbook.sheet(field.sheet)!, parseCell(field.cell)!) === 'calculated';
    return isCounted ? { ...field, source: 'task.workedMinutes' } : field;
  });
  const items = reportItems(countable, content).map((item) => {
    if (item.field.isRepeated) return item;
    const sheet = workbook.sheet(item.field.sheet)!;
    const text = sheet.displayText(sheet.anchor(parseCell(item.field.cell)!));
    return { ...item, field: placedAmongWords(item.field, text) };
  });
  const filled = fillWorkbookMarked(bytes, items, { ...tools, replacesRows: true });
  const { warnings } = filled;
  return { bytes: filled.bytes, render: limited(() => renderExcel(filled.bytes, { ...tools, warnings })) };
}
