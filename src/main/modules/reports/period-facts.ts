import { addDays, DAY_MS, type DateRange, daysBetween, startOfDay } from '@qor/core/dates';
import type { DocumentStatus } from '@qor/core/documents';
import type { Database } from '../../database/connection';
import { prepared } from '../../database/statements';
import { type FocusedTime, readFocusedTime, type Span, spanOf, spanParams } from '../dashboard/done-work';
import { tasksOf } from '../tasks/tasks-then';
import { OPEN_SQL, periodParams } from '../tasks/work-conditions';
import { scopeSql } from '../workspaces/workspace-scope';

export interface DatedDocument {
  workspaceId: string;
  status: DocumentStatus;
  documentDate: string;
  submittedOn: string | null;
  completedOn: string | null;
}

interface CompletedWork {
  workspaceId: string;
  day: string;
  dueDate: string | null;
  /** Whether its status is a finished one, which is what makes the period count it. */
  isDone: boolean;
}

/** What happened in a period: everything that its figures are counted from. */
export interface PeriodFacts {
  completions: CompletedWork[];
  /** The day of each piece of work that was created. */
  creations: string[];
  focused: FocusedTime[];
  /** The documents with any of their dates in the period. */
  documents: DatedDocument[];
}

export const isWithin = ({ from, to }: DateRange, day: string | null): day is string =>
  day !== null && day >= from && day <= to;

type WorkRow = [
  workspaceId: string,
  createdAt: number,
  completedAt: number | null,
  dueDate: string | null,
  isOpen: number,
];

/** The work that was created or completed in a period. No index knows when a task was made, so this goes through all. */
function readDatedWork(db: Database, period: DateRange, span: Span, now: number): WorkRow[] {
  return prepared<WorkRow>(
    db,
    `SELECT t.workspace_id, t.created_at, t.completed_at, t.due_date, ${OPEN_SQL}
     FROM ${tasksOf(period, now)} AS t CROSS JOIN workspaces AS w ON w.id = t.workspace_id
     WHERE t.parent_id IS NULL
       AND ((t.created_at >= :start AND t.created_at < :end) OR (t.completed_at >= :start AND t.completed_at < :end))
       AND t.deleted_at IS NULL AND ${scopeSql(span.workspaceId)}`,
  )
    .raw()
    .all({ ...spanParams(span), ...periodParams(period) });
}

export function readFacts(
  db: Database,
  period: DateRange,
  workspaceId: string | undefined,
  now: number,
): PeriodFacts {
  const span = spanOf(period, workspaceId);
  const dayAt = dayFinder(period);
  const isInSpan = (at: number | null): at is number => at !== null && at >= span.start && at < span.end;
  const completions: CompletedWork[] = [];
  const creations: string[] = [];
  for (const [workspaceId, createdAt, completedAt, dueDate, isOpen] of readDatedWork(db, period, span, now)) {
    if (isInSpan(createdAt)) creations.push(dayAt(createdAt));
    if (isInSpan(completedAt))
      completions.push({ workspaceId, day: dayAt(completedAt), dueDate, isDone: !isOpen });
  }
  return {
    completions,
    creations,
    focused: readFocusedTime(db, span),
    documents: readDatedDocuments(db, period, span),
  };
}

/** `dayOf` for the instants of a period: a year has 20,000, and a date and a text for each are mostly garbage. */
function dayFinder({ from, to }: DateRange): (at: number) => string {
  const days = Array.from({ length: daysBetween(from, to) + 1 }, (_, index) => addDays(from, index));
  const midnights = days.map(startOfDay);
  return (at) => {
    // Only a change of the clocks puts this guess off.
    let index = Math.min(Math.floor((at - midnights[0]!) / DAY_MS), days.length - 1);
    while (at < midnights[index]!) index--;
    while (index + 1 < days.length && at >= midnights[index + 1]!) index++;
    return days[index]!;
  };
}

function readDatedDocuments(db: Database, { from, to }: DateRange, span: Span): DatedDocument[] {
  return prepared<DatedDocument>(
    db,
    `SELECT d.workspace_id AS workspaceId, d.status, d.document_date AS documentDate,
       d.submitted_on AS submittedOn, d.completed_on AS completedOn
     FROM documents AS d JOIN workspaces AS w ON w.id = d.workspace_id
     WHERE (d.document_date BETWEEN :from AND :to OR d.submitted_on BETWEEN :from AND :to
         OR d.completed_on BETWEEN :from AND :to)
       AND d.deleted_at IS NULL AND ${scopeSql(span.workspaceId)}`,
  ).all({ ...spanParams(span), from, to });
}
