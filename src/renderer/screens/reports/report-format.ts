import type { Color } from '@qor/core/colors';
import { dayOf } from '@qor/core/dates';
import { DeadlineState, deadlineState } from '@qor/core/deadlines';
import { formatDay, formatFullDate, formatTime } from '@qor/core/formats';
import { grouped } from '@qor/core/item-lists';
import { MAX_CELL_LENGTH } from '@qor/core/limits';
import type { ColumnKind, TableCell, TableColumn, TableRow, TableTone, TableValue } from '@qor/core/tables';
import { cutText } from '@qor/core/text';
import type { ReportStep, ReportWorkItem } from '../../../shared/records/reports';
import { uiTexts } from '../../texts/ui-texts';
import { formatDuration, formatPercent } from '../shared/amounts';

/**
 * The texts, cells and groups that all reports are made of. Nothing here reads the clock: `now` is always the
 * `createdAt` of the report, so that it says the same on screen, on paper and in a file.
 */

const DELAY_TONES: Readonly<Partial<Record<DeadlineState, TableTone>>> = Object.freeze({
  late: 'bad',
  finishedLate: 'bad',
  finished: 'good',
  undated: 'quiet',
});
const META_SEPARATOR = '   |   ';

export const isDone = ({ statusCategory }: Pick<ReportStep, 'statusCategory'>) => statusCategory === 'done';

export const dayOfInstant = (instant: number | null) => (instant === null ? '' : dayOf(instant));

export const dayText = (dateKey: string | null) => (dateKey ? formatDay(dateKey) : '');

/** "05/03/2026 09:05". */
export const instantText = (instant: number) => `${formatDay(dayOf(instant))} ${formatTime(instant)}`;

export const timeSpanText = (from: number, until: number) => `${formatTime(from)} – ${formatTime(until)}`;

/** Nothing for no time at all, which keeps a column of them easy to read. */
export const workedText = (focusMs: number) => (focusMs > 0 ? formatDuration(focusMs) : '');

export const percentOrDash = (share: number | null) => (share === null ? '-' : formatPercent(share));

function dueText({ dueDate, dueTime }: ReportStep): string {
  return dueDate ? [formatDay(dueDate), dueTime].filter(Boolean).join(' ') : '';
}

export function taskDateTexts(task: ReportStep): { start: string; due: string; done: string } {
  const { startDate, completedAt } = task;
  return {
    start: dayText(startDate),
    due: dueText(task),
    done: completedAt === null ? '' : instantText(completedAt),
  };
}

export function taskStateText({
  statusName,
  isOverdue,
}: {
  statusName: string;
  isOverdue?: boolean;
}): string {
  return isOverdue ? `${statusName} (${uiTexts.report.overdue})` : statusName;
}

export const isLateNow = (task: ReportStep, now: number) =>
  deadlineState(task, now).state === DeadlineState.LATE;

export const isFinishedLate = (task: ReportStep, now: number) =>
  deadlineState(task, now).state === DeadlineState.FINISHED_LATE;

export function delayText(task: ReportStep, now: number): { text: string; tone: TableTone | undefined } {
  const { state, days } = deadlineState(task, now);
  return { text: uiTexts.taskReport.delays[state](days), tone: DELAY_TONES[state] };
}

/** Who wrote a report, about what and when. */
export type MetaLines = readonly (readonly [label: string, value: string])[];

export function metaText(meta: MetaLines, ...before: string[]): string {
  return [...before, ...meta.map(([label, value]) => `${label}: ${value}`)].join(META_SEPARATOR);
}

/** For every text that a user can make longer than a cell: one such cell would get the whole report refused. */
export function cutCellText(text: string): string {
  return text.length <= MAX_CELL_LENGTH ? text : `${cutText(text, MAX_CELL_LENGTH - 1)}…`;
}

export const bulletText = (text: string) => cutCellText(`•  ${text}`);

export const column = (header: string, width: number, kind: ColumnKind = 'text'): TableColumn => ({
  header,
  width,
  kind,
});

export function tonedCell(value: TableValue, tone: TableTone | false | undefined): TableCell {
  return tone ? { value, tone } : value;
}

export const groupRow = (text: string): TableRow => ({ kind: 'group', cells: [text] });

/** A table says so when it has nothing to list. */
export function rowsOrEmpty(rows: TableRow[], text: string): TableRow[] {
  return rows.length > 0 ? rows : [groupRow(text)];
}

export function groupByDay<Entry extends { at: number }>(entries: readonly Entry[]): [string, Entry[]][] {
  return grouped(entries, ({ at }) => dayOf(at));
}

/** The rows of a log: each day's entries under its full date, in the order given. */
export function rowsByDay<Entry extends { at: number }>(
  entries: readonly Entry[],
  rowOf: (entry: Entry) => TableRow,
): TableRow[] {
  return groupByDay(entries).flatMap(([day, ofDay]) => [groupRow(formatFullDate(day)), ...ofDay.map(rowOf)]);
}

export function groupByWorkspace(
  work: readonly ReportWorkItem[],
): { id: string; name: string; color: Color; items: ReportWorkItem[] }[] {
  return grouped(work, ({ workspaceId }) => workspaceId).map(([id, items]) => {
    const { workspaceName: name, workspaceColor: color } = items[0]!;
    return { id, name, color, items };
  });
}
