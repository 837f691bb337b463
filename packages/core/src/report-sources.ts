import type { FieldType } from './template-fields';

/** What a report writes into a workbook, each with the kind of field that its value is written as. */

/** One value for each row of the report. */
export const TASK_SOURCES = Object.freeze({
  'task.number': 'number',
  'task.code': 'text',
  'task.title': 'multiline',
  'task.parent': 'multiline',
  'task.step': 'text',
  'task.subtasks': 'multiline',
  'task.withSubtasks': 'multiline',
  'task.status': 'text',
  'task.progress': 'number',
  'task.priority': 'text',
  'task.start': 'dateTime',
  'task.due': 'dateTime',
  'task.dueTime': 'text',
  'task.done': 'dateTime',
  'task.openDays': 'number',
  'task.lateDays': 'number',
  'task.delay': 'text',
  'task.worked': 'text',
  'task.workedMinutes': 'number',
  'task.workspace': 'text',
  'task.classification': 'text',
  'task.text': 'text',
  'task.notes': 'multiline',
} as const);
export type TaskSource = keyof typeof TASK_SOURCES;

/** One value for the whole report. */
export const REPORT_VALUES = Object.freeze({
  'report.period': 'text',
  'report.from': 'dateTime',
  'report.to': 'dateTime',
  'report.createdAt': 'dateTime',
  'report.scope': 'text',
  'report.displayName': 'text',
  'report.jobTitle': 'text',
  'report.department': 'text',
  'report.organization': 'text',
  'report.counted': 'number',
  'report.done': 'number',
  'report.inProgress': 'number',
  'report.todo': 'number',
  'report.overdue': 'number',
  'report.rate': 'number',
  'report.focus': 'text',
  'report.documents': 'number',
  'report.summary': 'multiline',
} as const);

/** Values of the single piece of work that a report is about; empty in a report about all work. */
export const WORK_VALUES = Object.freeze({
  'work.title': 'multiline',
  'work.code': 'text',
  'work.classification': 'text',
  'work.status': 'text',
  'work.progress': 'number',
  'work.start': 'dateTime',
  'work.due': 'dateTime',
  'work.done': 'dateTime',
  'work.delay': 'text',
  'work.notes': 'multiline',
} as const);

const SOURCE_TYPES = Object.freeze({ ...TASK_SOURCES, ...REPORT_VALUES, ...WORK_VALUES });
export type ReportSource = keyof typeof SOURCE_TYPES;
export const REPORT_SOURCES = Object.freeze(Object.keys(SOURCE_TYPES) as ReportSource[]);

/** Sources that need to know more: the name of a classification, a text with names in braces, or a bullet. */
const DETAIL_SOURCES = Object.freeze({
  'task.classification': 'classification',
  'work.classification': 'classification',
  'task.text': 'text',
  'task.withSubtasks': 'bullet',
} as const);
export const MAX_DETAIL = 200;
export type DetailKind = (typeof DETAIL_SOURCES)[keyof typeof DETAIL_SOURCES];

export function sourceType(source: ReportSource): FieldType {
  return SOURCE_TYPES[source];
}

export function isTaskSource(source: string): source is TaskSource {
  return Object.hasOwn(TASK_SOURCES, source);
}

export function detailKind(source: string): DetailKind | null {
  return Object.hasOwn(DETAIL_SOURCES, source) ? DETAIL_SOURCES[source as keyof typeof DETAIL_SOURCES] : null;
}

/** The name under which the value of a source is sent. */
export function reportValueKey({ source, detail = '' }: { source: ReportSource; detail?: string }): string {
  return detailKind(source) ? `${source}:${detail}` : source;
}

/** "1." numbers the lines. */
export const LIST_BULLETS = Object.freeze(['+', '-', '•', '1.'] as const);
const NUMBERED = '1.';

/** A title with one line for each item under it. */
export function bulletList(title: string, items: readonly string[], bullet = '+'): string {
  const mark = LIST_BULLETS.find((known) => known === bullet) ?? '+';
  const lines = items.map((item, index) => `${mark === NUMBERED ? `${index + 1}.` : mark} ${item}`);
  return [title, ...lines].join('\n');
}
