import { useCallback, useRef } from 'react';
import { keepUnchanged } from './keep-unchanged';
import { useLatest } from './use-latest';

interface Sent<Value> {
  value: Value;
  /** The saved value that was on screen when the answer came. A newer one holds what was sent. */
  savedAtAnswer?: Value;
  isAnswered: boolean;
}

const isSame = (one: unknown, other: unknown) => Object.is(keepUnchanged(one, other), one);

/**
 * Changes a value that is always sent whole, such as the set of a task's tags. A click that comes before the last
 * one is back on screen builds on what was sent, so that quick clicks don't undo each other:
 *
 *     const changeTags = useQuickChanges(tagIds, (next) => run(() => ipcClient.tasks.update({ id, tagIds: next })));
 *     changeTags((ids) => [...ids, tag.id]);
 *
 * `send` gives nothing when it failed, as useAction does.
 */
export function useQuickChanges<Value>(
  saved: Value,
  send: (value: Value) => Promise<unknown>,
): (change: (current: Value) => Value) => Promise<unknown> {
  const latest = useLatest({ saved, send });
  const lastSent = useRef<Sent<Value> | null>(null);

  return useCallback(
    async (change) => {
      const last = lastSent.current;
      const isOnScreen = !last || (last.isAnswered && !isSame(last.savedAtAnswer, latest.current.saved));
      const sent: Sent<Value> = {
        value: change(isOnScreen ? latest.current.saved : last.value),
        isAnswered: false,
      };
      lastSent.current = sent;
      const answer = await latest.current.send(sent.value);
      sent.isAnswered = true;
      sent.savedAtAnswer = latest.current.saved;
      if (answer === undefined && lastSent.current === sent) lastSent.current = null;
      return answer;
    },
    [latest],
  );
}
