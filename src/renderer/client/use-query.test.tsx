/*
 * Checks when `useQuery` loads and which answer it shows, with a fake bridge that pushes change
 * events and loads that are settled by hand or only note their call. The tests cover answers that
 * overtake each other, failures, a changed key, the turn of the day, the identity of unchanged
 * records and the order of reloads.
 */
import { DAY_MS, dayOf, HOUR_MS } from '@qor/core/dates';
import { expect, it, vi } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import { installFakeBridge } from '../testing/fake-bridge';
import { useUiStore } from './ui-state';
import { useQuery } from './use-query';

/** A load whose answers the test gives, in any order. */
function heldLoads() {
  // One entry for each call, in call order: `answers[1]` settles the second load, whenever the
  // test likes.
  const answers: { resolve(data: unknown): void; reject(error: Error): void }[] = [];
  const load = () => new Promise<unknown>((resolve, reject) => answers.push({ resolve, reject }));
  return { answers, load };
}

it('shows only the answer of the newest load, and keeps old data after a failure', async () => {
  const bridge = installFakeBridge();
  const { answers, load } = heldLoads();
  const { result, act } = await renderHook(() => useQuery(load, 'key'));
  expect(answers).toHaveLength(1);

  bridge.push('data:changed');
  await act(async () => answers[1]!.resolve('new'));
  // The first load answers last. Its run is no longer the newest, so the answer is dropped.
  await act(async () => answers[0]!.resolve('old'));
  expect(result.current).toMatchObject({ data: 'new', error: null });

  let reloaded = false;
  void result.current.reload().then(() => {
    reloaded = true;
  });
  // A failure goes into `error` and is not thrown, so the promise of `reload` still resolves and
  // the old data stays.
  await act(async () => answers[2]!.reject(new Error('lost')));
  expect(reloaded).toBe(true);
  expect(result.current).toMatchObject({ data: 'new', error: { message: 'lost' } });
});

it('drops the answer for the key before, and shows its data until the new one is in', async () => {
  installFakeBridge();
  const { answers, load } = heldLoads();
  const { result, rerender, act } = await renderHook((props?: { id: string }) => useQuery(load, props!.id), {
    initialProps: { id: 'a' },
  });
  await act(async () => answers[0]!.resolve('a1'));
  await act(async () => void result.current.reload());
  await rerender({ id: 'b' });
  // Three loads: the first drawing, the reload by hand, and the new key. Only the third may still
  // change what is shown.
  expect(answers).toHaveLength(3);
  await act(async () => answers[1]!.resolve('a2'));
  expect(result.current.data).toBe('a1');
  await act(async () => answers[2]!.resolve('b1'));
  expect(result.current.data).toBe('b1');
});

it('hands out the same objects for records that did not change, so that their rows rest', async () => {
  const bridge = installFakeBridge();
  // Builds new objects on each call, so the identity checked below can't come from the answer
  // itself.
  const answer = vi.fn(async () => [
    { id: '1', tags: ['x'] },
    { id: '2', tags: [] },
  ]);
  const { result, act } = await renderHook(() => useQuery<{ id: string; tags: string[] }[]>(answer, 'key'));
  const before = result.current.data!;
  await act(async () => bridge.push('data:changed'));
  expect(result.current.data).toBe(before);

  answer.mockResolvedValue([
    { id: '2', tags: ['new'] },
    { id: '1', tags: ['x'] },
  ]);
  await act(async () => bridge.push('data:changed'));
  expect(result.current.data).toEqual([
    { id: '2', tags: ['new'] },
    { id: '1', tags: ['x'] },
  ]);
  // Record 1 moved from index 0 to 1 and is still the same object, so comparing by position would
  // not do.
  expect(result.current.data![1]).toBe(before[0]);
});

it('loads again on the next day, and at once for the day on which it appears', async () => {
  installFakeBridge();
  const days: string[] = [];
  const load = async () => void days.push(dayOf(Date.now()));
  vi.useFakeTimers({ now: new Date(2026, 11, 31, 23, 59), toFake: ['Date', 'setTimeout', 'clearTimeout'] });
  const { act, unmount } = await renderHook(() => useQuery(load, 'key'));
  // From 23:59 to 00:59 the clock ticks every minute, but the day changes once, which makes one
  // more load.
  await act(async () => void vi.advanceTimersByTime(HOUR_MS));
  expect(days).toEqual(['2026-12-31', '2027-01-01']);

  await unmount();
  // Nobody listens now, so the shared clock stands still for this day. The next mount must read
  // the real date at once: starting from the old day, it would load twice.
  vi.advanceTimersByTime(DAY_MS);
  await renderHook(() => useQuery(load, 'key'));
  expect(days.slice(2)).toEqual(['2027-01-02']);
});

it('loads what lies in a dialog first, and the rest in the order in which it appeared', async () => {
  const bridge = installFakeBridge();
  const loaded: string[] = [];
  const load = (name: string) => async () => void loaded.push(name);
  await renderHook(() => useQuery(load('page'), 'page'));
  await renderHook(() => useQuery(load('card'), 'card'));
  const dialog = document.createElement('dialog');
  // A query notes the number of open dialogs when it mounts: 0 for page and card, 1 for the
  // drawer. Closing the dialog later doesn't change that.
  useUiStore.getState().addModal(dialog);
  await renderHook(() => useQuery(load('drawer'), 'drawer'));
  useUiStore.getState().removeModal(dialog);
  loaded.length = 0;
  bridge.push('data:changed');
  // No waiting is needed, as each reload calls its load before its first await. Page stays ahead
  // of card because the sort is stable.
  expect(loaded).toEqual(['drawer', 'page', 'card']);
});
