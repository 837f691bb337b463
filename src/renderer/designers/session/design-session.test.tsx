/*
 * Checks which calls a design session sends, in what order and with which values, when replies
 * come late or fail. The session and its edit queue run together on a source that records a call
 * in `calls` and leaves it pending until the test answers or fails it. Tests act through `step`
 * and `type`, which also move the faked clock, and then compare the short form that `sent` gives.
 * The index into `calls` is the order of sending, so a call that is sent additionally shifts the
 * later ones.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import type { DraftState } from '../../../shared/records/designs';
import { useUiStore } from '../../client/ui-state';
import { openVault } from '../../testing/open-vault';
import { type DesignAdapter, useDesignSession } from './design-session';
import { useSheetEditSession } from './edit-session';

const FIELD = { id: 'f', sheet: 'S', cell: 'A1', label: 'Tên' };
type Field = typeof FIELD;
type State = { name: string; drafts: Field[] };

const DESIGN = {
  id: 'd',
  fields: [FIELD],
  sheets: [{ name: 'S' }],
  problems: {},
  isDirty: false,
  canUndo: false,
  canRedo: false,
  revision: 0,
};
/**
 * The fake source never carries this out. Where the field ends up is decided by the reply that the
 * test gives, mostly from `movedTo`.
 */
const INSERT = { kind: 'insertRows', row: 1, isAbove: true } as const;

/** The calls so far, each waiting for the test to answer it. */
let calls: { name: string; values?: State; answer(reply: unknown): void; fail(error: Error): void }[];

/**
 * `Promise<never>` fits the reply type of any source method, so one helper serves them all. Undo,
 * redo and discard carry no values, and `sent` then shows just their name.
 */
const call = (name: string) => (payload: { id: string; values?: State }) =>
  new Promise<never>((answer, fail) => calls.push({ name, values: payload.values, answer, fail }));

const adapter: DesignAdapter<typeof DESIGN, State, State, Field> = {
  source: {
    keepDesign: call('keep'),
    edit: call('edit'),
    undo: call('undo'),
    redo: call('redo'),
    save: call('save'),
    discardDesign: call('discard'),
  },
  toState: ({ fields }) => ({ name: 'Mẫu', drafts: fields }),
  toValues: (state) => state,
};

/**
 * A reply to an edit or undo. Its label is still the one of `FIELD`, which shows whether a label
 * typed meanwhile survives the reply.
 */
const movedTo = (cell: string, revision = 1): DraftState<Field> => ({
  fields: [{ ...FIELD, cell }],
  ...{ problems: {}, canUndo: true, canRedo: false, revision },
});

/** Each call as "name cell label". */
const sent = () =>
  calls.map(({ name, values }) => [name, values?.drafts[0]?.cell, values?.drafts[0]?.label].join(' ').trim());

/**
 * Rerendering with another design plays a template that was loaded again. The edit session keeps
 * `DESIGN`, of which it needs just the sheets.
 */
async function open() {
  const { result, act, rerender, unmount } = await renderHook((loaded: typeof DESIGN = DESIGN) => {
    const design = useDesignSession(loaded, adapter);
    return { design, edits: useSheetEditSession(DESIGN, design) };
  });
  /** Does something, and lets so many milliseconds pass. */
  const step = (action: (session: typeof result.current) => unknown, ms = 0) =>
    act(async () => {
      // The result is not awaited: a save or edit settles only when the test answers it, so
      // waiting here would hang.
      action(result.current);
      // Even with 0 ms this lets pending promise callbacks run, so a queued call is sent or a
      // reply taken in before the step ends.
      await vi.advanceTimersByTimeAsync(ms);
    });
  const type = (patch: Partial<Field>, ms = 0) =>
    step(({ design }) => design.changeFields(([draft]) => [{ ...draft!, ...patch }]), ms);
  return { result, step, type, rerender, unmount };
}

beforeEach(() => {
  openVault();
  calls = [];
  // Only the timeouts are faked, which is what the delay before a keep uses.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
});
afterEach(() => vi.useRealTimers());

// "a" is never sent, as the next change comes after 399 ms and restarts the delay of 400. The last
// wait shows that the timer left by "abcd" sends nothing twice.
it('keeps the values once typing pauses, when the page ends, and when the designer goes', async () => {
  const { type, unmount } = await open();
  await type({ label: 'a' }, 399);
  await type({ label: 'ab' }, 400);
  await type({ label: 'abc' });
  window.dispatchEvent(new Event('pagehide'));
  await type({ label: 'abcd' });
  await unmount();
  await vi.advanceTimersByTimeAsync(1000);
  expect(sent()).toEqual(['keep A1 ab', 'keep A1 abc', 'keep A1 abcd']);
});

it('follows a template that was changed elsewhere, unless something is unsaved here', async () => {
  const { result, type, rerender } = await open();
  await rerender({ ...DESIGN, fields: [{ ...FIELD, cell: 'A2' }] });
  expect(result.current.design).toMatchObject({ drafts: [{ cell: 'A2' }], isDirty: false });
  await type({ label: 'a' });
  await rerender({ ...DESIGN, fields: [{ ...FIELD, cell: 'A3' }] });
  expect(result.current.design.drafts).toMatchObject([{ cell: 'A2', label: 'a' }]);
});

it('sends no keep behind a slow save, which would leave an unsaved draft', async () => {
  const { result, step, type } = await open();
  await type({ label: 'a' });
  // The keep timer from typing runs out within this second, but the save already carries the
  // values, so it finds nothing to send.
  await step(({ design }) => design.save(), 1000);
  await step(() => calls[0]!.answer({}), 1000);
  expect(sent()).toEqual(['save A1 a']);
  expect([result.current.design.isDirty, result.current.design.hasUnsaved()]).toEqual([false, false]);
});

it('stays unsaved with what was typed during a save, and after a save that failed', async () => {
  const { result, step, type } = await open();
  await step(({ design }) => design.save());
  await type({ label: 'a' });
  await step(() => calls[0]!.answer({}));
  expect(result.current.design.isDirty).toBe(true);
  await step(({ design }) => design.save(), 1000);
  // The failed save had taken the place of a pending keep, so the delay starts again and the keep
  // follows 400 ms later.
  await step(() => calls[1]!.fail(new Error('full')), 400);
  expect(sent()).toEqual(['save A1 Tên', 'save A1 a', 'keep A1 a']);
  expect(result.current.design.isDirty).toBe(true);
});

it('sends edits one by one, each with the places that the last one moved, past one that fails', async () => {
  const { result, step } = await open();
  await step(({ edits }) => [1, 2, 3].map(() => edits.apply('S', INSERT)));
  // Nothing is dirty yet at this point; the queued edits themselves hold the design as unsaved.
  expect([sent(), result.current.design.hasUnsaved()]).toEqual([['edit A1 Tên'], true]);
  await step(() => calls[0]!.answer(movedTo('A2')));
  await step(() => calls[1]!.fail(new Error('refused')));
  await step(() => calls[2]!.answer(movedTo('A3', 2)), 1000);
  // The third edit still carries A2, because the failed second one moved nothing. No keep follows,
  // as nothing was typed meanwhile.
  expect(sent()).toEqual(['edit A1 Tên', 'edit A2 Tên', 'edit A2 Tên']);
  expect([result.current.edits.isBusy, useUiStore.getState().toasts.length]).toEqual([false, 1]);
});

// The edit was sent with A1 and answered with A2. A changed label keeps its text and moves along
// to A2, whereas a field put on C9 meanwhile no longer matches the place sent and stays there.
it.each([
  [{ label: 'mới' }, 'keep A2 mới'],
  [{ cell: 'C9' }, 'keep C9 Tên'],
])('holds on to %j that is typed during an edit', async (patch, kept) => {
  const { step, type } = await open();
  await step(({ edits }) => edits.apply('S', INSERT));
  await type(patch);
  await step(() => calls[0]!.answer(movedTo('A2')), 400);
  expect(sent()).toEqual(['edit A1 Tên', kept]);
});

it('takes only places from an undo, and sends no more of them than there are steps', async () => {
  const { result, step, type } = await open();
  await step(({ edits }) => edits.apply('S', INSERT));
  await step(() => calls[0]!.answer(movedTo('A2')));
  await type({ label: 'mới' });
  await step(({ edits }) => [edits.undo(), edits.undo()]);
  // Index 2 is the undo, since the keep sent just before it took index 1. The reply turns
  // `canUndo` off, so the second queued undo ends without a call.
  await step(() => calls[2]!.answer({ ...movedTo('A1', 2), canUndo: false, canRedo: true }));
  expect(sent()).toEqual(['edit A1 Tên', 'keep A2 mới', 'undo']);
  expect(result.current.design.drafts).toEqual([{ ...FIELD, label: 'mới' }]);
});

it('gives the first edit after a save a revision that no preview has seen', async () => {
  const { result, step } = await open();
  await step(({ edits }) => edits.apply('S', INSERT));
  await step(() => calls[0]!.answer(movedTo('A2')));
  await step(({ design }) => design.save());
  await step(() => calls[1]!.answer({}));
  await step(({ edits }) => edits.apply('S', INSERT));
  await step(() => calls[2]!.answer(movedTo('A3')));
  // Both edits are answered with revision 1. The first gives max(1, 0 + 1) = 1, the second max(1,
  // 1 + 1) = 2.
  expect(result.current.design.revision).toBe(2);
});
