import { useCallback, useLayoutEffect, useRef, useState } from 'react';
import { keepUnchanged } from './keep-unchanged';
import { loadsEnded } from './loads-under-way';
import { useLatest } from './use-latest';

interface Sent<Value> {
  value: Value;
  /** Once it is answered: the saved value that was on screen then. A newer one holds what was sent. */
  answeredOver?: { saved: Value };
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
  // A state, so that it is drawn together with the records that were loaded.
  const [loadedAfter, setLoadedAfter] = useState<Sent<Value> | null>(null);

  useLayoutEffect(() => {
    const over = lastSent.current?.answeredOver;
    // What was stored may be the old value, and then no new one ever comes.
    if (over && (loadedAfter === lastSent.current || !isSame(over.saved, saved))) lastSent.current = null;
  });

  return useCallback(
    async (change) => {
      const sent: Sent<Value> = {
        value: change(lastSent.current ? lastSent.current.value : latest.current.saved),
      };
      lastSent.current = sent;
      const answer = await latest.current.send(sent.value);
      sent.answeredOver = { saved: latest.current.saved };
      if (answer === undefined && lastSent.current === sent) lastSent.current = null;
      void loadsEnded().then(() => setLoadedAfter(sent));
      return answer;
    },
    [latest],
  );
}
