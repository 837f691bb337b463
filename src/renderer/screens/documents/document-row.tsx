import { formatDay } from '@qor/core/formats';
import { memo, type ReactNode } from 'react';
import type { DocumentRecord } from '../../../shared/records/documents';
import '../shared/record-row.css';
import './document-row.css';
import { useUiStore } from '../../client/ui-state';
import { uiTexts } from '../../texts/ui-texts';
import { Chip } from '../../ui/chip';
import { ColorDot } from '../../ui/color-dot';
import { Icon } from '../../ui/icon';
import { documentStatusColor, documentStatusLabel } from './document-status';
import { EditDocumentButton } from './edit-document-button';
import { ExpiryBadge } from './expiry-badge';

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
  const openDocument = useUiStore((state) => state.openDocument);
  const { typeName, typeColor, fileCount } = document;
  const context = [
    showWorkspace && document.workspaceName,
    document.number,
    document.people,
    document.taskTitle,
  ]
    .filter(Boolean)
    .join(' · ');
  return (
    <li className="record-row">
      <button type="button" className="record-row__open" onClick={() => openDocument(document.id)}>
        <Icon name="document" className="document-row__icon" />
        <span className="record-row__content">
          <span className="record-row__text">
            <span className="record-row__title one-line">{document.title}</span>
            {(typeName || context) && (
              <span className="record-row__context">
                {typeName && (
                  <span className="document-row__type">
                    <ColorDot color={typeColor} />
                    <span className="one-line">{typeName}</span>
                  </span>
                )}
                {context && <span className="one-line">{context}</span>}
              </span>
            )}
          </span>
          <span className="record-row__facts">
            <ExpiryBadge document={document} />
            {fileCount > 0 && (
              <span className="document-row__detail" title={uiTexts.document.fileCount(fileCount)}>
                <Icon name="clip" size={14} />
                {fileCount}
              </span>
            )}
            <Chip color={documentStatusColor(document)}>
              <span className="one-line">{documentStatusLabel(document)}</span>
            </Chip>
            <span className="document-row__detail">{formatDay(document.documentDate)}</span>
          </span>
        </span>
      </button>
      {canEdit && <EditDocumentButton document={document} />}
      {children}
    </li>
  );
});
