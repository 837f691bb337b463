/*
 * Sums up documents as status chips, a warning about those that expire, and a list of rows. It
 * reads the query's data directly and not through QueryView, because the whole section has to
 * disappear when there is nothing to count. The scope given by workspaceId decides the request,
 * the link and whether rows name their workspace.
 */
import { Link } from '../../../ui/link';
import './cards.css';
import { ipcClient } from '../../../client/ipc-client';
import { useQuery } from '../../../client/use-query';
import { uiTexts } from '../../../texts/ui-texts';
import { Chip } from '../../../ui/chip';
import { Icon } from '../../../ui/icon';
import { Section } from '../../../ui/section';
import { DocumentRow } from '../../documents/document-row';
import { statusBreakdown } from '../../documents/document-status';

/** Documents in progress, of one workspace or of all. Nothing while there are none. */
export function DocumentsCard({ workspaceId }: { workspaceId?: string }) {
  // The key carries the workspace, so a change of scope does not share the key of the former one.
  const { data } = useQuery(
    () => ipcClient.dashboard.documents({ workspaceId }),
    `documents:${workspaceId ?? ''}`,
  );
  // Before the first answer there is no data, and no title shows either. The counts decide and not
  // the rows: with one status at 2 and the others at 0 the card stays, even if items is empty, and
  // then shows a text in place of the rows.
  if (!data || Object.values(data.statuses).every((count) => count === 0)) return null;
  const { named, expiring, items } = data;
  return (
    <Section
      title={uiTexts.document.dashboardTitle}
      actions={
        <Link to={workspaceId ? `/w/${workspaceId}/documents` : '/documents'} className="card-link">
          {uiTexts.document.openArchive}
        </Link>
      }
    >
      <div className="documents-card__statuses">
        {statusBreakdown(named).map(({ key, color, text, total }) => (
          <Chip key={key} color={color}>
            <span className="one-line">{text}</span>
            <b>{total}</b>
          </Chip>
        ))}
      </div>
      {expiring > 0 && (
        <p className="documents-card__expiring">
          <Icon name="warning" size={14} />
          {uiTexts.document.expiringCount(expiring)}
        </p>
      )}
      {items.length === 0 && <p className="muted">{uiTexts.document.dashboardEmpty}</p>}
      <ul>
        {items.map((document) => (
          <DocumentRow key={document.id} document={document} showWorkspace={!workspaceId} />
        ))}
      </ul>
    </Section>
  );
}
