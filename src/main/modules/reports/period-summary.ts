/*
 * Turns the facts read for a period, together with counts made elsewhere, into the figures of a
 * report. The whole-period summary and the one for a single workspace share the same facts, and
 * the latter picks out its own rows by workspace id. The code reads no database and no clock: the
 * caller passes the current day in. Days are compared as text, which holds because they are
 * written as year, month, day.
 */
import { type DateRange, daysBetween } from '@qor/core/dates';
import { DocumentStatus } from '@qor/core/documents';
import { sum } from '@qor/core/numbers';
import type { WorkCounts } from '../../../shared/records/dashboard';
import type {
  PeriodSummary,
  ReportDocumentCounts,
  ReportFocus,
  ReportTaskCounts,
  ReportWorkspace,
  Share,
} from '../../../shared/records/reports';
import type { FocusedTime } from '../dashboard/done-work';
import type { WorkspaceWork } from '../dashboard/work-counts';
import { type DatedDocument, isWithin, type PeriodFacts } from './period-facts';

/**
 * Null stands for "nothing to measure" and differs from 0: no work due gives null, while four due
 * and none on time gives 0.
 */
const share = (part: number, total: number): Share => (total === 0 ? null : part / total);
const totalFocus = (focused: readonly FocusedTime[]) => sum(focused.map(({ focusedMs }) => focusedMs));

export function summarize(
  period: DateRange,
  facts: PeriodFacts,
  counts: WorkCounts,
  today: string,
): PeriodSummary {
  return {
    tasks: summarizeTasks(facts, counts),
    focus: summarizeFocus(period, facts.focused, today),
    documents: summarizeDocuments(period, facts.documents),
  };
}

export function summarizeWorkspace(
  period: DateRange,
  facts: PeriodFacts,
  { id, name, color, total, done, overdue }: WorkspaceWork,
): ReportWorkspace {
  // Focus can carry a null workspace, which matches no id and so counts for none of them.
  const isOwn = ({ workspaceId }: { workspaceId: string | null }) => workspaceId === id;
  return {
    id,
    name,
    color,
    counted: total,
    done,
    completed: facts.completions.filter(isOwn).length,
    overdue,
    completionRate: share(done, total),
    focusMs: totalFocus(facts.focused.filter(isOwn)),
    documents: facts.documents.filter(isOwn).filter(({ documentDate }) => isWithin(period, documentDate))
      .length,
  };
}

function summarizeTasks({ creations, completions }: PeriodFacts, counts: WorkCounts): ReportTaskCounts {
  const { total, done, inProgress, todo, overdue } = counts;
  const due = completions.filter(({ dueDate }) => dueDate !== null);
  // Finishing on the due day itself is on time: due and done on 2024-03-29 counts here, done on
  // 2024-03-30 is late.
  const onTime = due.filter(({ day, dueDate }) => day <= dueDate!).length;
  return {
    created: creations.length,
    completed: completions.length,
    counted: total,
    done,
    inProgress,
    todo,
    overdue,
    completionRate: share(done, total),
    onTime,
    late: due.length - onTime,
    onTimeRate: share(onTime, due.length),
  };
}

/** Days that are still to come take no part in the daily mean. */
function summarizeFocus({ from, to }: DateRange, focused: FocusedTime[], today: string): ReportFocus {
  const ms = totalFocus(focused);
  // For March seen on the 10th this is 9 + 1 = 10 days. A period that lies wholly ahead would give
  // zero or less, hence the floor of 1.
  const days = Math.max(1, daysBetween(from, to < today ? to : today) + 1);
  return {
    ms,
    sessions: focused.length,
    completed: focused.filter(({ outcome }) => outcome === 'completed').length,
    dailyMs: Math.round(ms / days),
  };
}

function summarizeDocuments(period: DateRange, documents: DatedDocument[]): ReportDocumentCounts {
  const completed = documents.filter(({ completedOn }) => isWithin(period, completedOn));
  // A document without a submission date is measured from its own date. One completed before it
  // was submitted gives a negative span, which is left out of the mean but still counts as
  // completed.
  const spans = completed
    .map(({ submittedOn, documentDate, completedOn }) =>
      daysBetween(submittedOn ?? documentDate, completedOn!),
    )
    .filter((days) => days >= 0);
  return {
    created: documents.filter(({ documentDate }) => isWithin(period, documentDate)).length,
    submitted: documents.filter(({ submittedOn }) => isWithin(period, submittedOn)).length,
    completed: completed.length,
    rejected: completed.filter(({ status }) => status === DocumentStatus.REJECTED).length,
    averageDays: share(sum(spans), spans.length),
  };
}
