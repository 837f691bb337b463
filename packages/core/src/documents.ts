/*
 * Holds the fixed statuses of a document, the sets that group them, and the rules for its dates
 * and its title. The sets drive `datesForStatus`: entering a status may fill a date, keep it or
 * clear it.
 */
import { cutText } from './text';

/**
 * The order of the keys matters, since `DOCUMENT_STATUSES` is built from it.
 */
export const DocumentStatus = Object.freeze({
  DRAFT: 'draft',
  PENDING: 'pending',
  SUBMITTED: 'submitted',
  REVIEWING: 'reviewing',
  APPROVED: 'approved',
  REJECTED: 'rejected',
  COMPLETED: 'completed',
  ARCHIVED: 'archived',
} as const);
export type DocumentStatus = (typeof DocumentStatus)[keyof typeof DocumentStatus];

/** Lists sorted by status follow this order. */
export const DOCUMENT_STATUSES = Object.freeze(Object.values(DocumentStatus)) as readonly [
  DocumentStatus,
  ...DocumentStatus[],
];

export const DOCUMENT_SORTS = Object.freeze([
  'date',
  'title',
  'number',
  'type',
  'status',
  'updated',
] as const);
export type DocumentSort = (typeof DOCUMENT_SORTS)[number];

/** Nothing was submitted yet. */
export const IS_UNSENT: ReadonlySet<DocumentStatus> = new Set([DocumentStatus.DRAFT, DocumentStatus.PENDING]);
export const IS_SENT: ReadonlySet<DocumentStatus> = new Set([
  DocumentStatus.SUBMITTED,
  DocumentStatus.REVIEWING,
]);
const IS_DECIDED: ReadonlySet<DocumentStatus> = new Set([
  DocumentStatus.APPROVED,
  DocumentStatus.REJECTED,
  DocumentStatus.COMPLETED,
]);
/**
 * Entering one of these clears the completion date. The archive is in none of the sets, which is
 * why it leaves both dates alone.
 */
export const IS_IN_PROGRESS: ReadonlySet<DocumentStatus> = new Set([
  DocumentStatus.DRAFT,
  DocumentStatus.PENDING,
  DocumentStatus.SUBMITTED,
  DocumentStatus.REVIEWING,
]);

export const MAX_TITLE_LENGTH = 300;
export const MAX_NUMBER_LENGTH = 100;

export interface StatusDates {
  submittedOn: string | null;
  completedOn: string | null;
}

/** The dates of a document after it gets a new fixed status; archiving changes neither. */
export function datesForStatus(status: DocumentStatus, dates: StatusDates, today: string): StatusDates {
  // A date already set wins over today, so going from approved to completed keeps the day of the
  // approval.
  const completedOn = dates.completedOn ?? (IS_DECIDED.has(status) ? today : null);
  return {
    submittedOn: dates.submittedOn ?? (IS_SENT.has(status) ? today : null),
    completedOn: IS_IN_PROGRESS.has(status) ? null : completedOn,
  };
}

export function titleFromFileName(fileName: string): string {
  // ".docx" would leave nothing once its extension is removed, so the whole file name is used
  // instead.
  const title = fileName.replace(/\.[^.]{1,10}$/, '').trim() || fileName;
  return cutText(title, MAX_TITLE_LENGTH);
}
