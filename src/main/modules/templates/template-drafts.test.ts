/*
 * Exercises `TemplateDrafts` without a database or an engine: the values are a bare list of
 * fields, and the edits are made by hand. `openDraft` answers the very object that later calls
 * change in place, so the tests look at `draft` instead of asking for it again. They cover the
 * steps, their limits, what counts as unsaved and the order of tasks.
 */
import { expect, test } from 'vitest';
import { type PlacedField, progressOf, TemplateDrafts } from './template-drafts';

const template = { id: 'a', workbookFileId: 'first' };

function openDraft() {
  const drafts = new TemplateDrafts<PlacedField[]>(
    () => true,
    (fields, change) => fields.map(change),
  );
  return { drafts, draft: drafts.open(template) };
}

const fieldAt = (cell: string) => ({ id: cell, sheet: 'S', cell });
/** An edit that moves every field from A1 to A2. */
const editTo = (bytes: Uint8Array) => ({ bytes, placeAfter: () => 'A2', placeBefore: () => 'A1' });

test('undo and redo bring back the file, and the places that the fields had in it', () => {
  const { drafts, draft } = openDraft();
  const edited = new Uint8Array([1]);
  drafts.change(draft, [fieldAt('A1')], editTo(edited));

  drafts.step(template, 'undo');
  expect(draft).toMatchObject({ bytes: null, values: [{ cell: 'A1' }] });
  // The edit made revision 1 and the undo 2: the number rises on the way back too. The draft stays
  // dirty because its values are still set, even with no bytes.
  expect(progressOf(draft)).toEqual({ isDirty: true, canUndo: false, canRedo: true, revision: 2 });
  expect(() => drafts.step(template, 'undo')).toThrow('There is nothing to undo');

  drafts.step(template, 'redo');
  expect(draft).toMatchObject({ bytes: edited, values: [{ cell: 'A2' }], revision: 3 });

  // This undo leaves a step to redo, so the refusal below comes from the new edit dropping it.
  drafts.step(template, 'undo');
  drafts.change(draft, [], editTo(edited));
  expect(() => drafts.step(template, 'redo')).toThrow('There is nothing to redo');
});

test.each([
  { changes: 60, size: 1, kept: 50 },
  { changes: 5, size: 40 * 1024 * 1024, kept: 2 },
  { changes: 2, size: 101 * 1024 * 1024, kept: 0 },
])('of $changes changes to files of $size bytes the last $kept can be undone', ({ changes, size, kept }) => {
  const { drafts, draft } = openDraft();
  // Each step holds the file from before its edit, the first one null. At 40 MB, the fourth edit
  // makes null, 40, 40, 40; that is 120, so the two oldest go and 80 stays.
  const bytes = new Uint8Array(size);
  for (let count = 1; count <= changes; count += 1) drafts.change(draft, [], editTo(bytes));
  while (drafts.stepBack(draft));
  expect(draft.undone.length).toBe(kept);
});

test('only a draft with something in it is unsaved, and it ends with the file it started from', () => {
  const { drafts, draft } = openDraft();
  expect(drafts.isEmpty).toBe(true);
  // An empty list counts as something entered; only null does not.
  draft.values = [];
  expect(drafts.isEmpty).toBe(false);
  expect(drafts.find({ ...template, workbookFileId: 'second' })).toBeNull();
  expect(drafts.isEmpty).toBe(true);
});

test('tasks of one template wait for each other, also for one that fails; other templates do not', async () => {
  const { drafts } = openDraft();
  const order: string[] = [];
  const other = drafts.exclusively('b', async () => order.push('other'));
  const first = drafts.exclusively('a', async () => {
    // With one lock for both ids, this wait would never end.
    await other;
    order.push('first');
    throw new Error('refused');
  });
  const second = drafts.exclusively('a', () => order.push('second'));
  await expect(first).rejects.toThrow('refused');
  await second;
  expect(order).toEqual(['other', 'first', 'second']);
});
