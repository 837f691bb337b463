/*
 * Renders the changes of a task as a list that folds out, with a text and a time for each entry.
 * The details element keeps its own open state, so no React state is involved, and memo skips the
 * render while items is the same array.
 */
import { formatDateTime } from '@qor/core/formats';
import { memo } from 'react';
import type { HistoryEntry } from '../../../../shared/records/history';
import './task-history.css';
import { uiTexts } from '../../../texts/ui-texts';
import { Icon } from '../../../ui/icon';
import { describeTaskChange } from '../../shared/history-texts';

export const TaskHistory = memo(function TaskHistory({ items }: { items: readonly HistoryEntry[] }) {
  return (
    <details className="task-history">
      <summary className="task-history__summary">
        <Icon name="right" />
        {uiTexts.task.history}
      </summary>
      <ul>
        {items.map((entry) => (
          <li key={entry.id} className="task-history__item">
            <span className="task-history__text">{describeTaskChange(entry)}</span>
            <span className="muted small">{formatDateTime(entry.createdAt)}</span>
          </li>
        ))}
      </ul>
    </details>
  );
});
