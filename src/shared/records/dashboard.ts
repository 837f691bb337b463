import type { Color } from '@qor/core/colors';
import type { DocumentRecord, NamedStatusCount, StatusCounts } from './documents';
import type { TaskList, TaskRecord } from './tasks';

export interface DashboardDay {
  date: string;
  completed: number;
  focusMs: number;
}

export interface DashboardOverview {
  dueSoon: number;
  focus: { todayMs: number; weekMs: number; goalMinutes: number };
  series: DashboardDay[];
  upcoming: TaskRecord[];
}

/** Overdue work counts as overdue only, so the four states add up to the total. */
export interface WorkCounts {
  total: number;
  done: number;
  overdue: number;
  todo: number;
  inProgress: number;
}

export interface WorkProgress {
  id: string;
  name: string;
  color: Color;
  total: number;
  done: number;
  overdue: number;
}

export interface ClassificationProgress {
  id: string;
  name: string;
  options: WorkProgress[];
}

export interface DashboardPeriod {
  counts: WorkCounts;
  /** Open work that goes on through the period without being counted in it. */
  running: TaskList;
  /** Empty when one workspace was asked for. */
  workspaces: WorkProgress[];
  /** Empty unless one workspace was asked for. */
  classifications: ClassificationProgress[];
}

export interface DocumentsPanel {
  statuses: StatusCounts;
  named: NamedStatusCount[];
  expiring: number;
  items: DocumentRecord[];
}
