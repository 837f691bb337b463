/*
 * Checks what a quick change builds on: the value sent last while that is still on its way to the
 * screen, and otherwise the saved one. Answers and new saved values are given by hand, so that
 * each can come before or after the next change.
 */
import { expect, it, vi } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import { holdLoads } from '../testing/slow-loads';
import { useQuickChanges } from './use-quick-changes';

it('builds on what was sent until it is on screen, and forgets what was refused', async () => {
  holdLoads();
  const sent: string[][] = [];
  const answers: ((answer: unknown) => void)[] = [];
  const send = (value: string[]) => {
    sent.push(value);
    return new Promise((resolve) => answers.push(resolve));
  };
  const add = (tag: string) => (tags: string[]) => [...tags, tag];
  const { result, rerender } = await renderHook(
    (props?: { saved: string[] }) => useQuickChanges(props!.saved, send),
    { initialProps: { saved: ['a'] } },
  );

  void result.current(add('b'));
  void result.current(add('c'));
  expect(sent.at(-1)).toEqual(['a', 'b', 'c']);
  answers[0]!(true);
  answers[1]!(true);
  // A new array with the same content is no news, so 'd' still builds on what was sent.
  await rerender({ saved: ['a'] });
  void result.current(add('d'));
  expect(sent.at(-1)).toEqual(['a', 'b', 'c', 'd']);
  // Undefined stands for a failure: 'd' is forgotten, and 'e' starts from the saved value.
  answers[2]!(undefined);
  await Promise.resolve();

  await rerender({ saved: ['c', 'b', 'a'] });
  void result.current(add('e'));
  expect(sent.at(-1)).toEqual(['c', 'b', 'a', 'e']);
  answers[3]!(true);
  // Any other saved value ends the wait, even one that differs from what was sent.
  await rerender({ saved: ['e', 'x'] });
  void result.current(add('f'));
  expect(sent.at(-1)).toEqual(['e', 'x', 'f']);

  answers[4]!(true);
  await rerender({ saved: ['e', 'x', 'f'] });
  // Taken back elsewhere.
  await rerender({ saved: ['e', 'x'] });
  void result.current(add('g'));
  expect(sent.at(-1)).toEqual(['e', 'x', 'g']);
});

it('forgets what was sent when the old value was stored in its place', async () => {
  const endLoads = holdLoads();
  const send = vi.fn(async (_: string[]) => true);
  const { result, act } = await renderHook(() => useQuickChanges(['Kế toán', 'Kho'], send));

  // The saved list never changes here, so only the end of the loads can clear what was sent.
  // Otherwise the next change would send 'kế toán' again along with 'Kho'.
  await act(() => result.current((items) => [...items, 'kế toán']) as Promise<void>);
  await act(async () => endLoads());
  void result.current((items) => items.filter((item) => item !== 'Kế toán'));
  expect(send).toHaveBeenLastCalledWith(['Kho']);
});
