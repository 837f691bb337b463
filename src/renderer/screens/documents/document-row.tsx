/*
 * Renders a document as a row of a list, along with the small parts that it is made of, which
 * other screens can also use alone. The row takes what it shows from the record, opens the
 * document through the shared store and leaves editing to the document actions. Parts without
 * anything to tell render nothing, so a sparse record gives a short row.
 */
import { addDays } from '@qor/core/dates';
import { formatDay } from '@qor/core/formats';
import { memo, type ReactNode } from 'react';
import type { DocumentRecord } from '../../../shared/records/documents';
import { useUiStore } from '../../client/ui-state';
import { useToday } from '../../client/use-now';
import { uiTexts } from '../../texts/ui-texts';
import { Chip } from '../../ui/chip';
import { ColorDot } from '../../ui/color-dot';
import { Icon } from '../../ui/icon';
import { IconButton } from '../../ui/icon-button';
import { documentStatusColor, documentStatusLabel } from './document-status';
import { type EditableDocument, useDocumentActions } from './use-document-actions';
import './documents.css';
import '../shared/lists.css';

const EXPIRES_SOON_DAYS = 30;

/**
 * With today at 2026-03-01, an expiry on 2026-02-28 is expired, 2026-03-01 to 2026-03-31 is soon,
 * and 2026-04-01 gives null. The day of expiry itself still counts as soon. Day keys sort as text
 * in date order, so plain comparison is enough.
 */
function expiryState(document: { expiresOn: string | null }, today: string): 'expired' | 'soon' | null {
  const { expiresOn } = document;
  if (!expiresOn) return null;
  if (expiresOn < today) return 'expired';
  return expiresOn <= addDays(today, EXPIRES_SOON_DAYS) ? 'soon' : null;
}

/** Warns of a document that has expired or soon will. */
export function ExpiryBadge({ document }: { document: Pick<DocumentRecord, 'expiresOn'> }) {
  // A state other than null means that there is an expiry date, which is why the text below can
  // rely on it.
  const state = expiryState(document, useToday());
  if (!state) return null;
  return (
    <span className={`expiry-badge expiry-badge--${state}`}>
      <Icon name="warning" size={14} />
      {uiTexts.document.expiry[state](formatDay(document.expiresOn!))}
    </span>
  );
}

export function EditDocumentButton({
  document,
}: {
  document: EditableDocument & Pick<DocumentRecord, 'title'>;
}) {
  const { edit } = useDocumentActions();
  // The label tells which kind of editing the click leads to. The title is added because a list
  // repeats this button, and a screen reader would otherwise hear the same name on each row.
  const label = document.canRemake ? uiTexts.document.editContent : uiTexts.document.editInfo;
  return <IconButton icon="edit" label={`${label}: ${document.title}`} onClick={() => edit(document)} />;
}

/**
 * The row is memoized with a shallow comparison of these props, so children created inline by a
 * parent make it render again each time.
 */
interface DocumentRowProps {
  document: DocumentRecord;
  showWorkspace?: boolean;
  canEdit?: boolean;
  /** Further buttons at the row's end. */
  children?: ReactNode;
}

/** A document in a list: it opens the document. */
export const DocumentRow = memo(function DocumentRow({
  document,
  showWorkspace = false,
  canEdit = false,
  children,
}: DocumentRowProps) {
  // Selects just the action, so other changes in the store don't render each row again.
  const openDocument = useUiStore((state) => state.openDocument);
  // Missing parts are dropped before joining, so no stray separator appears: number "12" with no
  // people and the task "Report" gives "12 · Report".
  const context = [
    showWorkspace && document.workspaceName,
    document.number,
    document.people,
    document.taskTitle,
  ]
    .filter(Boolean)
    .join(' · ');
  // The edit button and the children stand beside the opening button, not within it, because HTML
  // doesn't allow a button inside another.
  return (
    <li className="record-row">
      <button type="button" className="record-row__open" onClick={() => openDocument(document.id)}>
        <Icon name="document" className="document-row__icon" />
        <span className="record-row__content">
          <span className="record-row__text">
            <span className="record-row__title one-line">{document.title}</span>
            {(document.typeName || context) && (
              <span className="record-row__context">
                <DocumentType document={document} />
                {context && <span className="one-line">{context}</span>}
              </span>
            )}
          </span>
          <span className="record-row__facts">
            <ExpiryBadge document={document} />
            <DocumentFileCount document={document} />
            <span className="document-row__status">
              <DocumentStatusChip document={document} />
            </span>
            <span className="document-row__detail">{formatDay(document.documentDate)}</span>
          </span>
        </span>
      </button>
      {canEdit && <EditDocumentButton document={document} />}
      {children}
    </li>
  );
});

export function DocumentStatusChip({ document }: { document: DocumentRecord }) {
  return (
    <Chip color={documentStatusColor(document)}>
      <span className="one-line">{documentStatusLabel(document)}</span>
    </Chip>
  );
}

/** Shows nothing for a document without a type. */
export function DocumentType({ document: { typeName, typeColor } }: { document: DocumentRecord }) {
  // The row still draws its context line when only the other facts exist, so the missing type has
  // to be handled here.
  if (!typeName) return null;
  return (
    <span className="document-type" title={typeName}>
      <ColorDot color={typeColor} />
      <span className="one-line">{typeName}</span>
    </span>
  );
}

export function DocumentFileCount({ document: { fileCount } }: { document: DocumentRecord }) {
  // An explicit return is needed, as React would print a bare 0.
  if (fileCount === 0) return null;
  return (
    <span className="document-row__detail" title={uiTexts.document.fileCount(fileCount)}>
      <Icon name="clip" size={14} />
      {fileCount}
    </span>
  );
}
