/*
 * Turns the status of a document into the label and colour to show for it, and a list of counts
 * into shares that are ready to display. A workspace's own name or colour wins over the built-in
 * text and the fallback table, both for a single document and in the breakdown.
 */
import type { Color } from '@qor/core/colors';
import { DOCUMENT_STATUSES, type DocumentStatus } from '@qor/core/documents';
import type { DocumentRecord, NamedStatusCount } from '../../../shared/records/documents';
import { uiTexts } from '../../texts/ui-texts';

const DOCUMENT_STATUS_COLORS: Readonly<Record<DocumentStatus, Color>> = Object.freeze({
  draft: 'slate',
  pending: 'amber',
  submitted: 'blue',
  reviewing: 'violet',
  approved: 'green',
  rejected: 'rose',
  completed: 'teal',
  archived: 'slate',
});

/** The workspace's own name of the status, where it has one. */
export function documentStatusLabel(document: Pick<DocumentRecord, 'status' | 'customStatusName'>): string {
  // An empty custom name falls back to the built-in text just as null does, which ?? would not do.
  return document.customStatusName || uiTexts.document.statuses[document.status];
}

export function documentStatusColor(document: Pick<DocumentRecord, 'status' | 'customStatusColor'>): Color {
  return document.customStatusColor ?? DOCUMENT_STATUS_COLORS[document.status];
}

export interface StatusShare {
  key: string;
  status: DocumentStatus;
  /** Null for the plain status. */
  name: string | null;
  text: string;
  color: Color;
  total: number;
}

/** How many documents have which status, in the order that documents go through them. */
export function statusBreakdown(named: readonly NamedStatusCount[]): StatusShare[] {
  // The outer list sets the order; counts of one status stay apart, in the order given, and a
  // status without counts adds nothing.
  return DOCUMENT_STATUSES.flatMap((status) =>
    named
      .filter((count) => count.status === status)
      .map(({ name, color, total }) => ({
        key: `${status}:${name ?? ''}`,
        status,
        name,
        text: name || uiTexts.document.statuses[status],
        color: color ?? DOCUMENT_STATUS_COLORS[status],
        total,
      })),
  );
}
