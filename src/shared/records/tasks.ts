import type { Color } from '@qor/core/colors';
import type { RecurrenceRule } from '@qor/core/recurrence';
import type { StatusCategory } from '@qor/core/tasks';
import type { TagRecord } from './workspaces';

/** The option that a task has in one classification. */
export interface TaskOptionRecord {
  id: string;
  name: string;
  color: Color;
  classificationId: string;
}

export interface TaskRecord {
  id: string;
  workspaceId: string;
  parentId: string | null;
  statusId: string;
  /** The first task of the series that this occurrence belongs to. */
  seriesId: string | null;
  title: string;
  code: string;
  priority: number;
  startDate: string | null;
  dueDate: string | null;
  dueTime: string | null;
  recurrence: RecurrenceRule | null;
  completedAt: number | null;
  pinnedAt: number | null;
  sortOrder: number;
  createdAt: number;
  updatedAt: number;
  hasNotes: boolean;
  statusName: string;
  statusCategory: StatusCategory;
  statusColor: Color;
  workspaceName: string;
  workspaceColor: Color;
  parentTitle: string | null;
  tags: TagRecord[];
  options: TaskOptionRecord[];
  subtaskTotal: number;
  subtaskDone: number;
  attachmentCount: number;
}

/** A task read by itself. */
export interface TaskWithNotes extends TaskRecord {
  notes: string;
}

/** A stage of a task. */
export interface SubtaskRecord extends TaskWithNotes {
  parentId: string;
}

export interface TaskReminderRecord {
  id: string;
  /** Minutes before the due moment; null for a reminder at a fixed instant. */
  offsetMinutes: number | null;
  remindAt: number;
  firedAt: number | null;
}

export interface TaskDetails extends TaskWithNotes {
  reminders: TaskReminderRecord[];
  subtasks: SubtaskRecord[];
}

export interface TaskList {
  items: TaskRecord[];
  /** Every matching task, not only those of this page. */
  total: number;
}

export interface TaskRemoval {
  /** The task would have come again. */
  endsSeries: boolean;
}

/** What a change of a task answers: the next occurrence that it made, if any. */
export interface TaskChange {
  nextTaskId: string | null;
}
