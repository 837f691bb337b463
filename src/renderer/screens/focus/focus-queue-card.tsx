import { memo, useState } from 'react';
import type { FocusGroup, FocusQueue } from '../../../shared/records/focus';
import './focus-queue-card.css';
import { ipcClient } from '../../client/ipc-client';
import { useDebounced } from '../../client/use-debounced';
import { uiTexts } from '../../texts/ui-texts';
import { QueryView } from '../../ui/query-view';
import { Section } from '../../ui/section';
import { TextInput } from '../../ui/text-input';
import { useTimedQuery } from '../shared/use-timed-query';
import { FocusQueueGroup } from './focus-queue-group';
import type { FocusAct } from './use-focus-act';

const SEARCH_DELAY_MS = 150;
const MAX_SEARCH_LENGTH = 200;
const GROUPS: readonly FocusGroup[] = ['pinned', 'late', 'today', 'open', 'upcoming'];

interface FocusQueueCardProps {
  linkedId: string | null;
  act: FocusAct;
}

/** Open work in the order in which it is worth doing. */
export const FocusQueueCard = memo(function FocusQueueCard({ linkedId, act }: FocusQueueCardProps) {
  const [typed, setTyped] = useState('');
  const search = useDebounced(typed.trim(), SEARCH_DELAY_MS);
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

function FocusQueueList({ queue, ...rest }: FocusQueueCardProps & { queue: FocusQueue }) {
  const { items, total } = queue;
  const others = total - items.length;
  return (
    <div className="focus-queue__list">
      {items.length === 0 && <p className="muted">{uiTexts.focus.queueEmpty}</p>}
      {GROUPS.map((name) => (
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
