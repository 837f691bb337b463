import type { Color } from '@qor/core/colors';
import type { DocumentStatus } from '@qor/core/documents';
import type { ErrorCode } from '@qor/core/errors';

export interface DocumentRecord {
  id: string;
  workspaceId: string;
  typeId: string | null;
  status: DocumentStatus;
  customStatusId: string | null;
  title: string;
  number: string;
  people: string;
  location: string;
  documentDate: string;
  submittedOn: string | null;
  completedOn: string | null;
  expiresOn: string | null;
  createdAt: number;
  updatedAt: number;
  customStatusName: string | null;
  customStatusColor: Color | null;
  typeName: string | null;
  typeColor: Color | null;
  workspaceName: string;
  workspaceColor: Color;
  taskId: string | null;
  taskTitle: string | null;
  /** The template that it was made from. */
  templateId: string | null;
  /** 1 while that template still exists. */
  canRemake: 0 | 1;
  fileCount: number;
  /** The newest file's name. */
  fileName: string | null;
}

/** A document read by itself. */
export interface DocumentWithNotes extends DocumentRecord {
  notes: string;
}

export interface DocumentDetails extends DocumentWithNotes {
  /** The old and the new fixed status of every recorded change, oldest change first. */
  statusTrail: DocumentStatus[];
}

/** How many documents have a fixed status under one of its names; name and colour are null for the plain status. */
export interface NamedStatusCount {
  status: DocumentStatus;
  name: string | null;
  color: Color | null;
  total: number;
}

export type StatusCounts = Partial<Record<DocumentStatus, number>>;

export interface DocumentList {
  items: DocumentRecord[];
  total: number;
  statuses: StatusCounts;
  named: NamedStatusCount[];
}

export interface DocumentReminderRecord {
  id: string;
  remindAt: number;
  firedAt: number | null;
}

/** A file that could not be imported or exported. */
export interface FileFailure {
  fileName: string;
  code: ErrorCode;
}

export interface DocumentImport {
  /** The documents made, one per file. */
  ids: string[];
  failed: FileFailure[];
}

export interface DocumentExport {
  count: number;
  failed: FileFailure[];
}
