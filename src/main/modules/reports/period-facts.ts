import type { DateRange } from '@qor/core/dates';
import type { DocumentStatus } from '@qor/core/documents';
import type { Database } from '../../database/connection';
import { prepared } from '../../database/statements';
import {
  type Completion,
  type FocusedTime,
  readCompletions,
  readFocusedTime,
  type Span,
  spanOf,
  spanParams,
} from '../dashboard/done-work';
import { scopeSql } from '../workspaces/workspace-scope';

export interface DatedDocument {
  workspaceId: string;
  status: DocumentStatus;
  documentDate: string;
  submittedOn: string | null;
  completedOn: string | null;
}

/** What happened in a period: everything that its figures are counted from. */
export interface PeriodFacts {
  completions: Completion[];
  /** When work was created. */
  creations: number[];
  focused: FocusedTime[];
  /** The documents with any of their dates in the period. */
  documents: DatedDocument[];
}

export const isWithin = ({ from, to }: DateRange, day: string | null): day is string =>
  day !== null && day >= from && day <= to;

export function readFacts(db: Database, period: DateRange, workspaceId: string | undefined): PeriodFacts {
  const span = spanOf(period, workspaceId);
  return {
    completions: readCompletions(db, span),
    creations: readCreations(db, span),
    focused: readFocusedTime(db, span),
    documents: readDatedDocuments(db, period, span),
  };
}

function readCreations(db: Database, span: Span): number[] {
  // No index knows when a task was made, and the others only make the way through all of them longer.
  return prepared<number>(
    db,
    `SELECT t.created_at FROM tasks AS t NOT INDEXED JOIN workspaces AS w ON w.id = t.workspace_id
     WHERE t.created_at >= :start AND t.created_at < :end AND t.parent_id IS NULL AND t.deleted_at IS NULL
       AND ${scopeSql(span.workspaceId)}`,
  )
    .pluck()
    .all(spanParams(span));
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
