import * as z from 'zod';
import { cellName, parseCell } from './cells';
import { DATE_PHRASE, namesOf, placeAt, placeNamed, placesIn } from './placement';
import {
  detailKind,
  isTaskSource,
  MAX_DETAIL,
  REPORT_SOURCES,
  REPORT_VALUES,
  reportValueKey,
  sourceType,
  TASK_SOURCES,
  WORK_VALUES,
} from './report-sources';
import { newField, normalizeAddress, sheetNameSchema, type TemplateField } from './template-fields';
import type { FillItem } from './template-values';
import { text, trimmedText } from './text-schema';

export const MAX_REPORT_FIELDS = 100;
export const MAX_REPORT_ROWS = 2000;
export const REPORT_TEXT_LIMIT = 10_000;
const MAX_KEYS = 200;
const MAX_KEY_LENGTH = 240;
const MAX_CELL_LENGTH = 12;
export const MAX_FILTER_LENGTH = 200;

export const REPORT_STATES = Object.freeze(['done', 'in_progress', 'todo', 'overdue'] as const);
export type ReportState = (typeof REPORT_STATES)[number];

/** "report" keeps the order of the report itself. */
export const REPORT_SORTS = Object.freeze(['report', 'due', 'start', 'title', 'state'] as const);
export type ReportSort = (typeof REPORT_SORTS)[number];

const reportFieldSchema = z.strictObject({
  id: z.uuid(),
  sheet: sheetNameSchema,
  cell: text(0, MAX_CELL_LENGTH)
    .transform((place) => {
      const cell = parseCell(place);
      return cell ? cellName(cell) : place.trim();
    })
    .refine((place) => place === '' || parseCell(place) !== null, 'Invalid cell'),
  source: z.enum(REPORT_SOURCES),
  detail: trimmedText(0, MAX_DETAIL).default(''),
  /** The value follows the text that the cell already has. */
  keepsText: z.boolean().default(false),
});

/** A cell of a report file and what the report writes into it. */
export type ReportField = z.infer<typeof reportFieldSchema>;

export const reportFieldsSchema = z.array(reportFieldSchema).max(MAX_REPORT_FIELDS);

export const reportConfigSchema = z.strictObject({
  fields: reportFieldsSchema,
  filter: z.strictObject({
    /** The states of the work that gets rows. */
    states: z.array(z.enum(REPORT_STATES)).min(1).max(REPORT_STATES.length),
    text: text(0, MAX_FILTER_LENGTH),
    /** Each step has a row after that of its work. */
    includesSubtasks: z.boolean(),
    /** Only steps have rows, and work without steps. */
    stepsOnly: z.boolean().default(false),
    sort: z.enum(REPORT_SORTS).default('report'),
    hidesDoneSteps: z.boolean().default(false),
  }),
});
export type ReportConfig = z.infer<typeof reportConfigSchema>;
export type ReportFilter = ReportConfig['filter'];

export const EMPTY_REPORT_CONFIG: Readonly<ReportConfig> = Object.freeze({
  fields: [],
  filter: {
    states: [...REPORT_STATES],
    text: '',
    includesSubtasks: false,
    stepsOnly: false,
    sort: 'report',
    hidesDoneSteps: false,
  },
});

/** Values by `reportValueKey`, for the sources of one group. */
function valuesOf(sources: object) {
  const isKnown = (key: string) => {
    const [source = ''] = key.split(':', 1);
    return (
      key.length <= MAX_KEY_LENGTH &&
      Object.hasOwn(sources, source) &&
      key.includes(':') === (detailKind(source) !== null)
    );
  };
  return z.record(z.string(), text(0, REPORT_TEXT_LIMIT)).superRefine((values, context) => {
    const keys = Object.keys(values);
    if (keys.length > MAX_KEYS) context.addIssue('Too many values');
    const unknown = keys.find((key) => !isKnown(key));
    if (unknown !== undefined)
      context.addIssue({ code: 'custom', message: 'Unknown source', path: [unknown] });
  });
}

export const reportValuesSchema = valuesOf({ ...REPORT_VALUES, ...WORK_VALUES });
export const reportRowsSchema = z.array(valuesOf(TASK_SOURCES)).max(MAX_REPORT_ROWS);
export type ReportFieldValues = z.infer<typeof reportValuesSchema>;

export type ReportFieldProblem = 'cell' | 'detail' | 'duplicate';

/** The first reason why a field cannot be used, or null. */
export function reportFieldProblem(
  field: ReportField,
  fields: readonly ReportField[],
): ReportFieldProblem | null {
  if (normalizeAddress(field.cell) === null) return 'cell';
  const detail = detailKind(field.source);
  if (detail !== null && detail !== 'bullet' && field.detail === '') return 'detail';
  const isTaken = fields.some(
    ({ id, sheet, cell }) => id !== field.id && sheet === field.sheet && cell === field.cell,
  );
  return isTaken ? 'duplicate' : null;
}

/** A report is written like a document: its fields fill cells, and those of tasks are lists. */
function toTemplateField({ id, sheet, cell, source, keepsText }: ReportField): TemplateField {
  const isRepeated = isTaskSource(source);
  return newField({
    id,
    sheet,
    cell,
    type: sourceType(source),
    label: source,
    placement: keepsText && !isRepeated ? 'after' : 'replace',
    isRepeated,
  });
}

export function reportFieldsOf(fields: readonly ReportField[]): TemplateField[] {
  return fields.map(toTemplateField);
}

/** Words that stay in a cell have the value where a template would put it: in their dots, behind their label, as their day. */
export function placedAmongWords(field: TemplateField, text: string): TemplateField {
  if (field.placement !== 'after') return field;
  if (field.type === 'dateTime' && DATE_PHRASE.test(text)) {
    return { ...field, placement: 'replace', time: { ...field.time, dateStyle: 'words' } };
  }
  const first = placeNamed(text, '');
  if (!first) return field;
  // "Kỳ báo cáo: Tháng 02/2026 - Nơi nhận: Ban Giám đốc" has one value of the report.
  const place = placeAt(placesIn(text), first.start);
  return { ...field, placement: 'colon', token: place ? namesOf(text, place)[0]! : '' };
}

/** Every value to write; those of tasks go one line further down with each row. */
export function reportItems(
  fields: readonly ReportField[],
  { values, rows }: { values: ReportFieldValues; rows: readonly ReportFieldValues[] },
): FillItem[] {
  return fields.flatMap((reportField) => {
    const field = toTemplateField(reportField);
    const key = reportValueKey(reportField);
    const lines = !field.isRepeated ? [values] : rows.length > 0 ? rows : [{} as ReportFieldValues];
    return lines.map((line, offset) => ({ field, value: line[key] ?? '', offset }));
  });
}
