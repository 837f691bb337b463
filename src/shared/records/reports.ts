/*
 * Shapes the data of period reports, the work log and the report of a single task. A
 * `PeriodReport` puts the `PeriodSummary` of its range beside an optional previous one, divides
 * the same range into points and workspaces, and lists work and documents. Work extends
 * `ReportStep`, so a task and its subtasks share their basic fields. Days are strings and instants
 * are numbers throughout.
 */
import type { Color } from '@qor/core/colors';
import type { DocumentStatus } from '@qor/core/documents';
import type { StatusCategory } from '@qor/core/tasks';

/** A share is null when there is nothing to divide by. */
export type Share = number | null;

export interface ReportTaskCounts {
  created: number;
  completed: number;
  counted: number;
  done: number;
  inProgress: number;
  todo: number;
  overdue: number;
  completionRate: Share;
  onTime: number;
  late: number;
  onTimeRate: Share;
}

export interface ReportFocus {
  ms: number;
  sessions: number;
  completed: number;
  dailyMs: number;
}

export interface ReportDocumentCounts {
  created: number;
  submitted: number;
  completed: number;
  rejected: number;
  averageDays: number | null;
}

export interface PeriodSummary {
  tasks: ReportTaskCounts;
  focus: ReportFocus;
  documents: ReportDocumentCounts;
}

export type SeriesStep = 'day' | 'week' | 'month';

/**
 * A point has no end of its own: it runs to the day before the next point's `key`, and the last
 * one to the end of the period. With keys 2026-06-01 and 2026-06-08, the first covers June 1 to 7.
 */
export interface SeriesPoint {
  /** The first day of the point. */
  key: string;
  completed: number;
  created: number;
  /**
   * Documents created within the point, not those submitted or completed in it.
   */
  documents: number;
  focusMs: number;
}

/**
 * Each figure equals the one that a `PeriodSummary` of this workspace alone would give;
 * `documents` is again the number created.
 */
export interface ReportWorkspace {
  id: string;
  name: string;
  color: Color;
  counted: number;
  done: number;
  completed: number;
  overdue: number;
  completionRate: Share;
  focusMs: number;
  documents: number;
}

/** The option chosen in a classification, both by name. */
interface ClassificationValue {
  name: string;
  value: string;
}

export interface ReportStep {
  id: string;
  title: string;
  code: string;
  classifications: ClassificationValue[];
  notes: string;
  dueDate: string | null;
  dueTime: string | null;
  startDate: string | null;
  createdAt: number;
  completedAt: number | null;
  statusName: string;
  statusCategory: StatusCategory;
  focusMs: number;
}

/** A piece of work with everything that a report says about it. */
export interface ReportWork extends ReportStep {
  priority: number;
  workspaceName: string;
  isOverdue: boolean;
  /** From 0 to 1; null for work under way whose steps say nothing about it. */
  progress: number | null;
  sessions: number;
  subtasks: ReportStep[];
}

/**
 * Adds the workspace's id and colour, which a list across workspaces needs for each item;
 * `TaskReport` uses the plain `ReportWork`.
 */
export interface ReportWorkItem extends ReportWork {
  workspaceId: string;
  workspaceColor: Color;
}

export interface ReportDocument {
  id: string;
  title: string;
  number: string;
  status: DocumentStatus;
  customStatusName: string | null;
  typeName: string | null;
  documentDate: string;
  submittedOn: string | null;
  completedOn: string | null;
  expiresOn: string | null;
  people: string;
  notes: string;
  workspaceName: string;
}

export interface PeriodReport {
  from: string;
  to: string;
  createdAt: number;
  current: PeriodSummary;
  previous: PeriodSummary | null;
  series: { step: SeriesStep; points: SeriesPoint[] };
  workspaces: ReportWorkspace[];
  /**
   * At most 500 items; `isTruncated` is true only when more were found, so a list of exactly 500
   * is complete.
   */
  work: { items: ReportWorkItem[]; isTruncated: boolean };
  documents: { items: ReportDocument[]; isTruncated: boolean };
}

/**
 * Check `kind` before reading the rest: `action` and `newValue` exist only on documents, `until`
 * and `focusedMs` only on focus. Titles may be null for focus alone.
 */
export type WorkLogEntry =
  | {
      kind: 'document';
      at: number;
      action: 'created' | 'status' | 'custom_status';
      newValue: string | null;
      title: string;
      workspaceName: string;
    }
  | {
      kind: 'done' | 'created';
      at: number;
      title: string;
      parentTitle: string | null;
      workspaceName: string;
    }
  | {
      kind: 'focus';
      at: number;
      /**
       * Kept beside `focusedMs`, so the time focused need not be the whole span from `at` to
       * `until`.
       */
      until: number;
      focusedMs: number;
      title: string | null;
      parentTitle: string | null;
      workspaceName: string | null;
    };

export interface WorkLog {
  items: WorkLogEntry[];
  hasMore: boolean;
  isTruncated: boolean;
}

/** What belongs to the task itself has no step title. */
export interface TaskReport {
  createdAt: number;
  task: ReportWork & { parentTitle: string | null };
  sessions: { at: number; until: number; focusedMs: number; stepTitle: string | null }[];
  changes: {
    at: number;
    action: string;
    oldValue: string | null;
    newValue: string | null;
    stepTitle: string | null;
  }[];
  documents: {
    title: string;
    number: string;
    status: DocumentStatus;
    customStatusName: string | null;
    documentDate: string;
    completedOn: string | null;
    stepTitle: string | null;
  }[];
  isTruncated: boolean;
}
