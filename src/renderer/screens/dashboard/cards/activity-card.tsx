/*
 * Shows recent activity of one workspace, or of all of them when no workspaceId is given, in a
 * section that links to the full activity screen. The request and its key both follow workspaceId,
 * and so do the link and the workspace label on the rows. The loaded answer passes through
 * QueryView to a render function that chooses between an empty text and the list.
 */
import { Link } from '../../../ui/link';
import './cards.css';
import { ipcClient } from '../../../client/ipc-client';
import { useQuery } from '../../../client/use-query';
import { uiTexts } from '../../../texts/ui-texts';
import { QueryView } from '../../../ui/query-view';
import { Section } from '../../../ui/section';
import { ActivityItem } from '../../activity/activity-item';

const ACTIVITY_CARD_LIMIT = 30;

export function ActivityCard({ workspaceId }: { workspaceId?: string }) {
  // The key changes with the workspace, for example 'activity:w1' for w1, so the answers of two
  // dashboards stay apart.
  const query = useQuery(
    () => ipcClient.activity.list({ workspaceId, limit: ACTIVITY_CARD_LIMIT }),
    `activity:${workspaceId ?? ''}`,
  );
  return (
    <Section
      title={uiTexts.activity.title}
      actions={
        <Link to={workspaceId ? `/activity?workspace=${workspaceId}` : '/activity'} className="card-link">
          {uiTexts.activity.details}
        </Link>
      }
    >
      <QueryView query={query}>
        {({ items, hasMore }) =>
          items.length === 0 ? (
            <p className="muted">{uiTexts.activity.empty}</p>
          ) : (
            <>
              <ul className="activity-card__list">
                {items.map((item) => (
                  <ActivityItem key={item.id} item={item} showWorkspace={!workspaceId} />
                ))}
              </ul>
              {hasMore && <p className="muted small">{uiTexts.activity.latest(items.length)}</p>}
            </>
          )
        }
      </QueryView>
    </Section>
  );
}
