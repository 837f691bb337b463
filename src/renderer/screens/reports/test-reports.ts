/*
 * Builds report records for tests out of neutral defaults and the few fields that a test cares
 * about. A work item starts from a step, a task report wraps a work item, and a period report
 * holds a summary and a list of work items. Overrides are spread last, so they win over the
 * defaults.
 */
import type {
  PeriodReport,
  PeriodSummary,
  ReportStep,
  ReportWorkItem,
  TaskReport,
} from '../../../shared/records/reports';

/** Local time, so that the tests hold in every time zone. */
export const at = (moment: string) => new Date(moment).getTime();

export const NOW = at('2026-03-10T09:30');

/**
 * The title doubles as the id, so steps that stand in one list need different titles.
 */
export function stepOf(title: string, more: Partial<ReportStep> = {}): ReportStep {
  return {
    id: title,
    title,
    code: '',
    classifications: [],
    notes: '',
    dueDate: null,
    dueTime: null,
    startDate: null,
    createdAt: at('2026-03-01T08:00'),
    completedAt: null,
    statusName: 'Cần làm',
    statusCategory: 'todo',
    focusMs: 0,
    ...more,
  };
}

/**
 * Meant to be spread into the overrides of a step or work item. Status name, category and
 * completion time change together, so a finished step doesn't keep a null completion time.
 */
export const doneOn = (day: string) =>
  ({ statusName: 'Xong', statusCategory: 'done', completedAt: at(`${day}T16:05`) }) as const;

export function workOf(title: string, more: Partial<ReportWorkItem> = {}): ReportWorkItem {
  return {
    ...stepOf(title),
    priority: 0,
    workspaceId: 'personal',
    workspaceName: 'Cá nhân',
    workspaceColor: 'teal',
    isOverdue: false,
    progress: 0,
    sessions: 0,
    subtasks: [],
    ...more,
  };
}

/**
 * `parentTitle` is null unless `more` brings a whole `task` of its own, which then replaces the
 * one passed first.
 */
export function taskReportOf(task: ReportWorkItem, more: Partial<TaskReport> = {}): TaskReport {
  const lists = { sessions: [], changes: [], documents: [], isTruncated: false };
  return { createdAt: NOW, task: { ...task, parentTitle: null }, ...lists, ...more };
}

/**
 * Merges part by part: `{ tasks: { done: 2 } }` keeps the other task counts at 0. Rates aren't
 * derived from the counts and stay null unless given.
 */
export function summaryOf(
  counts: { [Part in keyof PeriodSummary]?: Partial<PeriodSummary[Part]> } = {},
): PeriodSummary {
  const states = { counted: 0, done: 0, inProgress: 0, todo: 0, overdue: 0, completionRate: null };
  return {
    tasks: { ...states, created: 0, completed: 0, onTime: 0, late: 0, onTimeRate: null, ...counts.tasks },
    focus: { ms: 0, sessions: 0, completed: 0, dailyMs: 0, ...counts.focus },
    documents: {
      created: 0,
      submitted: 0,
      completed: 0,
      rejected: 0,
      averageDays: null,
      ...counts.documents,
    },
  };
}

/**
 * The period runs from Monday to Sunday and contains NOW. The merge is shallow: a `work` in `more`
 * replaces `items`.
 */
export function periodReportOf(items: ReportWorkItem[] = [], more: Partial<PeriodReport> = {}): PeriodReport {
  return {
    from: '2026-03-09',
    to: '2026-03-15',
    createdAt: NOW,
    current: summaryOf(),
    previous: null,
    series: { step: 'day', points: [] },
    workspaces: [],
    work: { items, isTruncated: false },
    documents: { items: [], isTruncated: false },
    ...more,
  };
}
