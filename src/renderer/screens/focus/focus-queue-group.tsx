/*
 * Renders one named group of the queue as a section labelled by its heading, with the number of
 * its tasks in brackets. Choosing an item sends linkTask with that item's id through act, and the
 * item whose id equals linkedId is marked.
 */
import { useId } from 'react';
import type { FocusGroup, FocusQueueItem as QueueItem } from '../../../shared/records/focus';
import './focus-queue-group.css';
import { uiTexts } from '../../texts/ui-texts';
import { classes } from '../../ui/classes';
import { FocusQueueItem } from './focus-queue-item';
import type { FocusAct } from './use-focus-act';

interface FocusQueueGroupProps {
  name: FocusGroup;
  tasks: readonly QueueItem[];
  linkedId: string | null;
  act: FocusAct;
}

export function FocusQueueGroup({ name, tasks, linkedId, act }: FocusQueueGroupProps) {
  // The hook must run before the early return, or the number of hooks would change when the group
  // fills or empties.
  const titleId = useId();
  // No tasks means no heading either, rather than a title with a zero.
  if (tasks.length === 0) return null;
  return (
    <section aria-labelledby={titleId}>
      <h3
        id={titleId}
        className={classes('focus-group__title', name === 'late' && 'focus-group__title--late')}
      >
        {`${uiTexts.focus.groups[name]} (${tasks.length})`}
      </h3>
      <ul>
        {tasks.map((task) => (
          <FocusQueueItem
            key={task.id}
            task={task}
            isLinked={task.id === linkedId}
            onChoose={() => act('linkTask', { taskId: task.id })}
          />
        ))}
      </ul>
    </section>
  );
}
