/*
 * Shows open work in named groups with a search box, and lets the user link a task to the timer or
 * pin it. Typed text is trimmed and debounced before it becomes the search of the queue query, and
 * the answer is split into groups in the order of FOCUS_QUEUE_ORDER. Choosing an item goes through
 * act and so changes the focus state, while pinning goes through the task actions and leaves the
 * timer alone. The id of the linked task comes in from outside and is compared with each item to
 * mark the chosen one.
 */
import { MAX_SEARCH_LENGTH } from '@qor/core/limits';
import { FOCUS_QUEUE_ORDER, type FocusGroup } from '@qor/core/tasks';
import { memo, useId, useState } from 'react';
import type { FocusQueue, FocusQueueItem as QueueItem } from '../../../shared/records/focus';
import { ipcClient } from '../../client/ipc-client';
import { useDebounced } from '../../client/use-debounced';
import { uiTexts } from '../../texts/ui-texts';
import { classes } from '../../ui/classes';
import { IconButton } from '../../ui/icon-button';
import { TextInput } from '../../ui/inputs';
import { QueryView } from '../../ui/query-view';
import { Section } from '../../ui/section';
import { useTimedQuery } from '../shared/use-timed-query';
import { PriorityLabel, TaskDueLabel, TaskMeta } from '../tasks/task-labels';
import { useTaskActions } from '../tasks/use-task-actions';
import type { FocusAct } from './use-focus-act';
import './focus.css';

interface FocusQueueItemProps {
  task: QueueItem;
  /** The timer runs for this task. */
  isLinked: boolean;
  onChoose(): void;
}

/**
 * Choosing and pinning are two buttons side by side in the list item, because a button must not
 * contain another button. Each carries its own aria-pressed: one for being linked, the other for
 * being pinned.
 */
function FocusQueueItem({ task, isLinked, onChoose }: FocusQueueItemProps) {
  const { update } = useTaskActions();
  const { id, title, workspaceName, hasLateStage, priority, pinnedAt } = task;
  // The record stores when a task was pinned, with null for not pinned, while update takes a plain
  // boolean. The star sends the opposite of this value.
  const isPinned = pinnedAt !== null;
  return (
    <li className={classes('focus-item', isLinked && 'focus-item--linked')}>
      <button type="button" className="focus-item__choose" aria-pressed={isLinked} onClick={onChoose}>
        <span className="focus-item__title few-lines">{title}</span>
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

interface FocusQueueGroupProps {
  name: FocusGroup;
  tasks: readonly QueueItem[];
  linkedId: string | null;
  act: FocusAct;
}

function FocusQueueGroup({ name, tasks, linkedId, act }: FocusQueueGroupProps) {
  // Stands before the early return because React needs the same hooks in the same order at every
  // render, and a group can turn from empty to filled between two searches.
  const titleId = useId();
  // An empty group shows no heading at all, so a search leaves just the groups that have matches.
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

/**
 * Typing that pauses for less than this is meant to end in one query instead of one for each key.
 */
const SEARCH_DELAY_MS = 150;

interface FocusQueueCardProps {
  linkedId: string | null;
  act: FocusAct;
}

/** Open work in the order in which it is worth doing. */
export const FocusQueueCard = memo(function FocusQueueCard({ linkedId, act }: FocusQueueCardProps) {
  // Keeps the text exactly as typed, so the field does not swallow a space between two words. The
  // memo around this card compares linkedId and act, so a change of the timer state that alters
  // neither does not render the queue again.
  const [typed, setTyped] = useState('');
  // Trimming comes before the delay, so a space added at the end leaves the search, and with it
  // the query's key, as it was.
  const search = useDebounced(typed.trim(), SEARCH_DELAY_MS);
  // The search is given twice: inside the request, and as the key that tells the query its request
  // has changed.
  const query = useTimedQuery(() => ipcClient.focus.queue({ search }), search);
  return (
    <Section title={uiTexts.focus.queue}>
      <p className="muted small">{uiTexts.focus.queueHint}</p>
      <TextInput
        type="search"
        className="focus-queue__search"
        maxLength={MAX_SEARCH_LENGTH}
        placeholder={uiTexts.focus.queueSearch}
        aria-label={uiTexts.focus.queueSearch}
        value={typed}
        onChange={({ target }) => setTyped(target.value)}
      />
      <QueryView query={query}>
        {(queue) => <FocusQueueList queue={queue} linkedId={linkedId} act={act} />}
      </QueryView>
    </Section>
  );
});

/**
 * What remains after queue is taken out is linkedId and act, which are passed on to each group
 * unchanged.
 */
function FocusQueueList({ queue, ...rest }: FocusQueueCardProps & { queue: FocusQueue }) {
  const { items, total } = queue;
  // total counts matches that were not sent along. With 1 item and a total of 3 the last line
  // speaks of 2 others; at 0 that line is left out.
  const others = total - items.length;
  return (
    <div className="focus-queue__list">
      {items.length === 0 && <p className="muted">{uiTexts.focus.queueEmpty}</p>}
      {FOCUS_QUEUE_ORDER.map((name) => (
        <FocusQueueGroup
          key={name}
          name={name}
          tasks={items.filter(({ group }) => group === name)}
          {...rest}
        />
      ))}
      {others > 0 && <p className="muted small">{uiTexts.focus.queueMore(others)}</p>}
    </div>
  );
}
