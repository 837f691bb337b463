/*
 * Shows a dated warning for a document whose expiry state calls for one, and nothing otherwise.
 */
import { formatDay } from '@qor/core/formats';
import type { DocumentRecord } from '../../../shared/records/documents';
import './documents.css';
import { expiryState } from '../../client/document-expiry';
import { useToday } from '../../client/use-now';
import { uiTexts } from '../../texts/ui-texts';
import { Icon } from '../../ui/icon';

/** Warns of a document that has expired or soon will. */
export function ExpiryBadge({ document }: { document: Pick<DocumentRecord, 'expiresOn'> }) {
  // The state also picks the CSS modifier and the wording. The assertion on expiresOn below relies
  // on a document without that date having no state.
  const state = expiryState(document, useToday());
  if (!state) return null;
  return (
    <span className={`expiry-badge expiry-badge--${state}`}>
      <Icon name="warning" size={14} />
      {uiTexts.document.expiry[state](formatDay(document.expiresOn!))}
    </span>
  );
}
