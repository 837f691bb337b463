/*
 * Renders one task of the queue as a list item with a large button that chooses it and a star that
 * pins it. Choosing is left to the caller through onChoose, while pinning calls the task actions
 * directly and does not touch the timer.
 */
import type { FocusQueueItem as QueueItem } from '../../../shared/records/focus';
import './focus-queue-item.css';
import { uiTexts } from '../../texts/ui-texts';
import { classes } from '../../ui/classes';
import { IconButton } from '../../ui/icon-button';
import { PriorityLabel } from '../tasks/priority-label';
import { TaskDueLabel } from '../tasks/task-due-label';
import { TaskMeta } from '../tasks/task-meta';
import { useTaskActions } from '../tasks/use-task-actions';

interface FocusQueueItemProps {
  task: QueueItem;
  /** The timer runs for this task. */
  isLinked: boolean;
  onChoose(): void;
}

/**
 * The star sits beside the choosing button and not inside it, since nested buttons are invalid and
 * a click on the star would reach both.
 */
export function FocusQueueItem({ task, isLinked, onChoose }: FocusQueueItemProps) {
  const { update } = useTaskActions();
  const { id, title, workspaceName, hasLateStage, priority, pinnedAt } = task;
  // pinnedAt is null for a task that is not pinned, and the star sends the negation of this flag.
  // The flag also picks the label, so the button names what a click will do.
  const isPinned = pinnedAt !== null;
  return (
    <li className={classes('focus-item', isLinked && 'focus-item--linked')}>
      <button type="button" className="focus-item__choose" aria-pressed={isLinked} onClick={onChoose}>
        <span className="focus-item__title one-line">{title}</span>
        <span className="focus-item__facts">
          <span className="one-line">{workspaceName}</span>
          <TaskDueLabel task={task} />
          {hasLateStage && <span className="focus-item__late">{uiTexts.focus.lateStage}</span>}
          <PriorityLabel priority={priority} />
          <TaskMeta task={task} />
        </span>
      </button>
      <IconButton
        icon="star"
        label={isPinned ? uiTexts.focus.unpin(title) : uiTexts.focus.pin(title)}
        isFilled={isPinned}
        aria-pressed={isPinned}
        onClick={() => update(id, { isPinned: !isPinned })}
      />
    </li>
  );
}
