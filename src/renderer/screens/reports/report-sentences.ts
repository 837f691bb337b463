/*
 * Builds the sentences of the reports from figures that are already computed, taking the wording
 * from the UI texts. `summaryLines` covers a period, `activityLine` one entry of the log, and
 * `taskAssessment` gathers lines from the smaller helpers, each of which returns an empty list or
 * zero when it has nothing to say. The order of the pushes is the order in which the reader sees
 * the lines. The present moment is passed down as `now`, taken from the report's `createdAt`, so
 * the same report gives the same words later.
 */
import { dayOf, daysBetween } from '@qor/core/dates';
import { DeadlineState, deadlineState, dueMoves, scheduleProgress } from '@qor/core/deadlines';
import { formatDay, formatTime } from '@qor/core/formats';
import type { TableTone } from '@qor/core/tables';
import type { PeriodReport, ReportWork, TaskReport, WorkLogEntry } from '../../../shared/records/reports';
import { entryOf } from '../../texts/entry-of';
import { uiTexts } from '../../texts/ui-texts';
import { formatDuration, formatPercent } from '../shared/amounts';
import { delayText, isDone, isFinishedLate, isLateNow, timeSpanText } from './report-format';

/** What reports say in words: of a period, of one event, and of how a piece of work stands. */

export function summaryLines({ current, previous, work }: PeriodReport): string[] {
  const { summary } = uiTexts.report;
  const { running, runningRule } = uiTexts.dashboard;
  const { tasks, focus, documents } = current;
  // A null rate becomes 0 merely to be formatted; with nothing counted, the sentence without
  // figures is used instead.
  const rate = formatPercent(tasks.completionRate ?? 0);
  const lines = [tasks.counted > 0 ? summary.tasks(tasks.done, tasks.counted, rate) : summary.noTasks];

  // Work that is listed but not counted. With 2 items and 1 counted this is 1; a list that was cut
  // short can bring it below zero, and then no line is added.
  const uncounted = work.items.length - tasks.counted;
  if (uncounted > 0) lines.push(`${running}: ${uncounted}. ${runningRule}`);

  // The on-time line needs completed work and a complete list, so a truncated one makes no such
  // statement.
  if (tasks.late + tasks.overdue > 0) lines.push(summary.late(tasks.late, tasks.overdue));
  else if (tasks.completed > 0 && !work.isTruncated) lines.push(summary.allOnTime);
  if (focus.ms > 0) lines.push(summary.focus(formatDuration(focus.ms), focus.sessions));
  if (documents.created + documents.completed > 0) {
    lines.push(summary.documents(documents.created, documents.submitted, documents.completed));
  }
  // A period in which nothing was recorded is no measure: the program may not have been in use yet.
  if (previous && previous.tasks.completed + previous.focus.ms > 0) {
    // The sign picks the wording and the absolute value is shown: 2 after 5 gives -3, told as 3
    // fewer.
    const more = tasks.completed - previous.tasks.completed;
    if (more !== 0) lines.push(summary.compare(Math.abs(more), more > 0));
  }
  return lines;
}

function logEntryTitle({
  title,
  parentTitle,
}: {
  title: string | null;
  parentTitle?: string | null;
}): string {
  // Null, missing and empty titles are dropped before joining, so a lone title has no separator
  // and an entry without either gets the "no task" text.
  return [parentTitle, title].filter(Boolean).join(' › ') || uiTexts.report.noTask;
}

export function activityLine(entry: WorkLogEntry): Record<'time' | 'kind' | 'text' | 'duration', string> {
  const { events } = uiTexts.report;
  // The defaults for all kinds; each branch below overrides what differs. The order of the checks
  // also narrows the type, leaving document entries for the end.
  const line = { time: formatTime(entry.at), text: logEntryTitle(entry), duration: '' };
  if (entry.kind === 'focus') {
    const time = timeSpanText(entry.at, entry.until);
    return { ...line, time, kind: events.focus, duration: formatDuration(entry.focusedMs) };
  }
  if (entry.kind !== 'document') return { ...line, kind: events[entry.kind] };
  if (entry.action === 'created') return { ...line, kind: events.documentCreated };
  const value = entry.newValue ?? '';
  // Only a built-in status is looked up in the texts. A custom one, or one without a text, is
  // shown by its raw value.
  const status = (entry.action === 'status' && entryOf(uiTexts.document.statuses, value)) || value;
  return { ...line, kind: events.documentStatus, text: `${line.text} → ${status}` };
}

export type AssessmentLine = readonly [text: string, tone?: TableTone | undefined];

const { lines } = uiTexts.taskReport;

/** The work done against the time gone. Of work that is late already the deadline line says enough. */
function paceLines(task: ReportWork, now: number): AssessmentLine[] {
  const schedule = scheduleProgress(task, now);
  const isWaiting = deadlineState(task, now).state === DeadlineState.WAITING;
  // Progress of 0 is still measured against the schedule; null means unknown and ends here.
  if (!isWaiting || !schedule || task.progress === null) return [];
  const [done, gone] = [formatPercent(task.progress), formatPercent(schedule.elapsed)];
  if (schedule.behindDays) return [[lines.behind(done, gone, schedule.behindDays), 'bad']];
  return [[lines.keepsUp(done, gone), 'good']];
}

function notBegunDays({ progress, focusMs, statusCategory, startDate }: ReportWork, now: number): number {
  // Any sign of a start, or no start date, gives 0. A start date still ahead gives a negative
  // difference, which is raised to 0.
  if (progress || focusMs > 0 || statusCategory !== 'todo' || !startDate) return 0;
  return Math.max(0, daysBetween(startDate, dayOf(now)));
}

function lateStepLines({ subtasks }: ReportWork, now: number): AssessmentLine[] {
  // The same steps are sorted into two lines by the predicate passed in, and a line without names
  // is left out.
  const lineOf = (isMeant: typeof isLateNow, text: typeof lines.lateSteps): AssessmentLine[] => {
    const names = subtasks
      .filter((step) => isMeant(step, now))
      .map((step) => lines.step(step.title, deadlineState(step, now).days));
    return names.length > 0 ? [[text(names.length, names.join('; ')), 'bad']] : [];
  };
  return [...lineOf(isLateNow, lines.lateSteps), ...lineOf(isFinishedLate, lines.finishedLateSteps)];
}

function movedLines({ task, changes }: TaskReport): AssessmentLine[] {
  // A change with a step title belongs to a step and would distort the count of the work's own
  // moves.
  const ownMoves = changes.filter(({ action, stepTitle }) => action === 'due' && !stepTitle);
  const moves = dueMoves(ownMoves, task.dueDate);
  if (!moves) return [];
  const text = lines.moved(moves.count, formatDay(moves.first), formatDay(moves.last), moves.days);
  // Only a net shift to a later day is bad; back to the same day or earlier stays without a tone.
  return [moves.days > 0 ? [text, 'bad'] : [text]];
}

/** The first line, on the deadline, is always there. */
export function taskAssessment(report: TaskReport): [AssessmentLine, ...AssessmentLine[]] {
  const { task, createdAt: now } = report;
  const { subtasks, focusMs } = task;
  const rest = paceLines(task, now);

  const idleDays = notBegunDays(task, now);
  if (idleDays > 0) rest.push([lines.notBegun(idleDays), 'bad']);
  rest.push(...lateStepLines(task, now));
  if (subtasks.length > 0) rest.push([lines.steps(subtasks.filter(isDone).length, subtasks.length)]);
  rest.push(...movedLines(report));
  if (focusMs > 0) rest.push([lines.worked(formatDuration(focusMs), task.sessions)]);
  else if (!isDone(task)) rest.push([lines.notWorked, 'quiet']);

  // The words are those of the assessment, but the tone comes from `delayText`, so that both
  // places colour a state alike.
  const { state, days } = deadlineState(task, now);
  return [[lines[state](days), delayText(task, now).tone], ...rest];
}
