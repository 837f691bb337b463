/*
 * Renders one row of the activity history: an icon for the kind of subject, the title as a button,
 * and a line telling what changed and when. A click hands the subject's id to the UI store, which
 * opens either a task or a document. The row is memoized, so it is skipped while its props stay
 * identical; callers should pass a formatter that keeps its identity between renders.
 */
import type { ActivitySubject } from '@qor/core/activity';
import { formatDateTime } from '@qor/core/formats';
import { memo } from 'react';
import type { ActivityEntry } from '../../../shared/records/activity';
import { useUiStore } from '../../client/ui-state';
import { uiTexts } from '../../texts/ui-texts';
import { ColorDot } from '../../ui/color-dot';
import { Icon } from '../../ui/icon';
import type { IconName } from '../../ui/icons';
import { describeActivity } from '../shared/history-texts';
import './activity.css';

/**
 * The Record type demands an icon for each subject, so adding a subject without one fails to
 * compile.
 */
const SUBJECT_ICONS: Readonly<Record<ActivitySubject, IconName>> = Object.freeze({
  task: 'list',
  document: 'document',
});

interface ActivityItemProps {
  item: ActivityEntry;
  /**
   * Off unless asked for: the name and dot would be the same in each row when one workspace is
   * listed.
   */
  showWorkspace?: boolean;
  /**
   * Replaces the default date and time. A list already grouped under day headings passes one that
   * gives the time alone.
   */
  formatTime?: (instant: number) => string;
}

/** Something that was done to a task or a document, which it opens. */
export const ActivityItem = memo(function ActivityItem({
  item,
  showWorkspace = false,
  formatTime = formatDateTime,
}: ActivityItemProps) {
  const openTask = useUiStore((state) => state.openTask);
  const openDocument = useUiStore((state) => state.openDocument);
  const { subject, subjectId, title, isDeleted, createdAt, workspaceName, workspaceColor } = item;
  // Worked out once, because the text also serves as the tooltip of the same line.
  const change = describeActivity(item);
  return (
    <li className="activity-item">
      <span className="activity-item__icon" title={uiTexts.activity.subjects[subject]}>
        <Icon name={SUBJECT_ICONS[subject]} />
      </span>
      <div className="activity-item__text">
        <button
          type="button"
          className="activity-item__title one-line"
          title={title}
          disabled={isDeleted}
          onClick={() => (subject === 'task' ? openTask : openDocument)(subjectId)}
        >
          {title}
        </button>
        <p className="activity-item__change">
          <span className="activity-item__action one-line" title={change}>
            {change}
          </span>
          <span className="activity-item__place">
            {showWorkspace && (
              <>
                <ColorDot color={workspaceColor} />
                <span className="activity-item__workspace one-line">{workspaceName}</span>
              </>
            )}
            <span className="activity-item__time">{formatTime(createdAt)}</span>
          </span>
        </p>
      </div>
    </li>
  );
});
