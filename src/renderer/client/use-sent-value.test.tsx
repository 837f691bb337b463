/*
 * Follows one shown value through two overlapping sends, a saved record that differs from what was
 * sent, and a refusal.
 */
import { expect, it } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import { useSentValue } from './use-sent-value';

it('shows the last value that was sent until its record comes, and the saved one when it was refused', async () => {
  const { result, rerender, act } = await renderHook(
    (props?: { saved: string }) => useSentValue(props!.saved),
    {
      initialProps: { saved: 'old' },
    },
  );
  const shown = () => result.current[0];
  let answerLast = (_: unknown) => {};

  await act(async () => {
    // The first send is answered at once, while the second stays open until `answerLast` is
    // called.
    result.current[1]('first', Promise.resolve(true));
    result.current[1]('second', new Promise((resolve) => (answerLast = resolve)));
  });
  expect(shown()).toBe('second');
  // The record of the earlier send must not push out the later value, which has no answer yet.
  await rerender({ saved: 'first' });
  expect(shown()).toBe('second');
  await act(async () => answerLast(true));
  await rerender({ saved: 'second, trimmed' });
  expect(shown()).toBe('second, trimmed');

  // An answer of undefined means refused, so the saved value shows again.
  await act(async () => result.current[1]('refused', Promise.resolve(undefined)));
  expect(shown()).toBe('second, trimmed');
});
