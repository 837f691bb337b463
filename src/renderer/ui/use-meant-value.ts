import { type FocusEvent, type KeyboardEvent, useLayoutEffect, useRef, useState } from 'react';
import { useLatest } from '../client/use-latest';
import { useSentValue } from '../client/use-sent-value';
import { COMMIT_DELAY_MS } from './commit-input';

/**
 * The value of a control that saves by itself. Keys pass through values that nobody means: "2" on the way to "29",
 * "Hoàn thành" on the way to the status below it. So what a key brings is sent on Enter, on leaving, or after a pause;
 * what the pointer picks is sent at once.
 *
 * `listeners` go on the control, or on the element around its parts. A promise from `send` gives nothing when the
 * value was refused, as useAction does.
 */
export function useMeantValue<Value>(saved: Value, send: (value: Value) => unknown) {
  const [sent, keep] = useSentValue(saved);
  const [passing, setPassing] = useState<{ value: Value } | null>(null);
  const unsent = useRef<{ value: Value } | null>(null);
  const isKeyDown = useRef(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);

  function hold(held: { value: Value } | null): void {
    clearTimeout(timer.current);
    unsent.current = held;
    setPassing(held);
  }

  function commit(): void {
    const held = unsent.current;
    hold(null);
    if (held && held.value !== sent) void keep(held.value, send(held.value));
  }
  const latestCommit = useLatest(commit);

  // The value of a control that disappears under the user's hands is saved too.
  useLayoutEffect(() => () => latestCommit.current(), [latestCommit]);

  function commitSoon(): void {
    clearTimeout(timer.current);
    if (unsent.current) timer.current = setTimeout(() => latestCommit.current(), COMMIT_DELAY_MS);
  }

  return {
    value: passing ? passing.value : sent,

    choose(value: Value): void {
      hold({ value });
      if (isKeyDown.current) commitSoon();
      else commit();
    },

    /** The keys have gone on to something that is no value: the last one was only on the way. */
    withdraw: () => hold(null),

    listeners: {
      onKeyDown({ key }: KeyboardEvent): void {
        isKeyDown.current = key !== 'Enter';
        if (key === 'Enter') commit();
        else commitSoon();
      },
      onKeyUp({ key }: KeyboardEvent): void {
        isKeyDown.current = false;
        // An open list or calendar keeps the press to itself.
        if (key === 'Enter') commit();
      },
      onPointerDown(): void {
        isKeyDown.current = false;
      },
      onBlur({ currentTarget, relatedTarget }: FocusEvent): void {
        isKeyDown.current = false;
        if (!currentTarget.contains(relatedTarget)) commit();
      },
    },
  };
}
