import type { Color } from '@qor/core/colors';
import type { DocumentStatus } from '@qor/core/documents';
import type { StatusCategory } from '@qor/core/tasks';
import type { WorkspaceKind } from '@qor/core/workspaces';

export interface WorkspaceRecord {
  id: string;
  name: string;
  kind: WorkspaceKind;
  color: Color;
  description: string;
  isArchived: boolean;
  /** Open top-level tasks that the current month counts or runs through. */
  openTasks: number;
}

export interface TaskStatusRecord {
  id: string;
  name: string;
  category: StatusCategory;
  color: Color;
}

export interface TagRecord {
  id: string;
  name: string;
  color: Color;
}

export interface ClassificationOptionRecord {
  id: string;
  name: string;
  color: Color;
}

export interface ClassificationRecord {
  id: string;
  name: string;
  options: ClassificationOptionRecord[];
}

/** A workspace's own name for one of the fixed document statuses. */
export interface DocumentStatusRecord {
  id: string;
  name: string;
  color: Color;
  baseStatus: DocumentStatus;
}

export interface DocumentTypeRecord {
  id: string;
  name: string;
  color: Color;
}

export interface WorkspaceChange {
  /** Reminders that were still to come when the workspace was archived, and now wait. */
  waitingReminders: number;
}

export interface WorkspaceDetails {
  id: string;
  name: string;
  kind: WorkspaceKind;
  color: Color;
  description: string;
  isArchived: boolean;
  syncEnabled: boolean;
  statuses: TaskStatusRecord[];
  tags: TagRecord[];
  classifications: ClassificationRecord[];
  documentStatuses: DocumentStatusRecord[];
  documentTypes: DocumentTypeRecord[];
}

export interface ChoiceListRecord {
  id: string;
  name: string;
  items: string[];
}
