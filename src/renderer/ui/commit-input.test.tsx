/*
 * Drives the self-saving input in a real browser while the clock is held, so that the pause before
 * a save is stepped by hand. `setUp` renders it with a spy as `onCommit` and gives back `draw`,
 * which the tests pass to `rerender` to play a reload that brings a saved text. Comparing the
 * whole list of calls makes a save too many fail just like a missing one.
 */
import type {} from '@vitest/browser-playwright';
import { StrictMode } from 'react';
import { beforeEach, expect, it, vi } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { holdTime } from '../testing/held-time';
import { holdLoads } from '../testing/slow-loads';
import { COMMIT_DELAY_MS, CommitInput } from './commit-input';

beforeEach(holdTime);

async function setUp(props: { value?: string; required?: boolean; as?: 'input' | 'textarea' } = {}) {
  const onCommit = vi.fn();
  const { value = 'cũ', as = 'input', ...rest } = props;
  // The cast only picks one branch of the props union for the type checker; a textarea is still
  // drawn when `as` says so.
  const draw = (text: string) => (
    <CommitInput as={as as 'input'} value={text} onCommit={onCommit} {...rest} />
  );
  const screen = await render(draw(value));
  return { onCommit, draw, screen, field: page.getByRole('textbox') };
}

it('commits once after a pause, as typed, and not again when it is left', async () => {
  const { onCommit, field } = await setUp();
  await field.fill(' mới ');
  // At 699 ms nothing may be sent; the one millisecond after it completes the 700.
  vi.advanceTimersByTime(COMMIT_DELAY_MS - 1);
  expect(onCommit).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  expect(onCommit.mock.calls).toEqual([[' mới ']]);
  // Leaving commits as well, but the text already counts as saved since the pause.
  await userEvent.keyboard('{Tab}');
  vi.runAllTimers();
  expect(onCommit).toHaveBeenCalledOnce();
});

it('commits at once when it is left, and when it disappears', async () => {
  const { onCommit, field, screen } = await setUp({ as: 'textarea' });
  await field.fill('một');
  await userEvent.keyboard('{Tab}');
  expect(onCommit.mock.calls).toEqual([['một']]);
  await field.fill('hai');
  // The clock stands still, so only the cleanup on unmount can send this second text.
  await screen.unmount();
  expect(onCommit.mock.calls).toEqual([['một'], ['hai']]);
});

it('keeps what is typed when a reload brings another text', async () => {
  const { field, screen, draw, onCommit } = await setUp();
  await field.fill('đang gõ');
  // The draft differs from what was saved when the typing began, so the arriving text must wait.
  await screen.rerender(draw('từ máy khác'));
  await expect.element(field).toHaveValue('đang gõ');
  await userEvent.keyboard('{Tab}');
  expect(onCommit.mock.calls).toEqual([['đang gõ']]);
  // Leaving drops the draft, and the value drawn last comes into view.
  await expect.element(field).toHaveValue('từ máy khác');
});

it('shows newer notes under an idle caret, so that the next letter goes into them', async () => {
  const { field, screen, draw, onCommit } = await setUp({ value: 'Gọi kho', as: 'textarea' });
  await field.click();
  await userEvent.keyboard('{End} ');
  vi.runAllTimers();
  // What was stored has no space at its end.
  await screen.rerender(draw('Gọi kho'));
  await userEvent.keyboard('A');
  vi.runAllTimers();
  await screen.rerender(draw('Gọi kho A'));
  // The new line comes behind the caret, which stays at 9, so the digit joins the first line.
  await screen.rerender(draw('Gọi kho A\nHỏi giá'));
  await userEvent.keyboard('1');
  vi.runAllTimers();
  // Here five characters come in front. The text behind the caret is unchanged, so the caret is
  // pushed from 10 to 15 and the 2 still follows the 1.
  await screen.rerender(draw('Gấp: gọi kho A1\nHỏi giá'));
  await userEvent.keyboard('2');
  vi.runAllTimers();
  expect(onCommit.mock.calls).toEqual([
    ['Gọi kho '],
    ['Gọi kho A'],
    ['Gọi kho A1\nHỏi giá'],
    ['Gấp: gọi kho A12\nHỏi giá'],
  ]);
});

it('shows what was left in it until that is saved, and what is saved when it was refused', async () => {
  holdLoads();
  const { field, screen, draw, onCommit } = await setUp();
  onCommit.mockResolvedValueOnce(true);
  await field.fill('mới');
  await userEvent.keyboard('{Tab}');
  // Draws the old value once more, as a reload would that comes before the save is seen.
  await screen.rerender(draw('cũ'));
  await expect.element(field).toHaveValue('mới');
  await screen.rerender(draw('mới'));

  // A promise of undefined means refused. A one-line input then goes back to the saved text, where
  // a textarea would keep the typed one.
  onCommit.mockResolvedValueOnce(undefined);
  await field.fill('sai');
  await userEvent.keyboard('{Tab}');
  await expect.element(field).toHaveValue('mới');
});

it('keeps a long text that could not be saved, and sends it again when it is left', async () => {
  const { field, screen, onCommit } = await setUp({ as: 'textarea' });
  onCommit.mockResolvedValue(undefined);
  await field.fill('Ghi chú dài');
  vi.runAllTimers();
  await userEvent.keyboard('{Tab}');
  await field.click();
  await userEvent.keyboard('{Tab}');
  await expect.element(field).toHaveValue('Ghi chú dài');
  await screen.unmount();
  // The pause, both Tabs and the unmount send it once each: every refusal makes the text count as
  // unsaved again.
  expect(onCommit.mock.calls).toEqual(Array(4).fill(['Ghi chú dài']));
});

it('never commits an empty text where one is required', async () => {
  const { onCommit, field } = await setUp({ required: true });
  // Spaces alone count as empty where a text is required, so leaving drops them and the saved text
  // returns.
  await field.fill('  ');
  await userEvent.keyboard('{Tab}');
  expect(onCommit).not.toHaveBeenCalled();
  await expect.element(field).toHaveValue('cũ');
});

it('waits for the end of a composition: half a Vietnamese word is not saved', async () => {
  const { onCommit, field } = await setUp({ value: '' });
  await field.click();
  // Each step replaces the whole text being composed. These changes are flagged as composing, so
  // none of them starts the pause.
  for (const text of ['t', 'tie', 'tiê', 'tiến']) {
    await cdp().send('Input.imeSetComposition', {
      text,
      selectionStart: text.length,
      selectionEnd: text.length,
    });
  }
  await expect.element(field).toHaveValue('tiến');
  vi.runAllTimers();
  expect(onCommit).not.toHaveBeenCalled();
  // Puts in the final word and ends the composition, and that end starts the pause.
  await cdp().send('Input.insertText', { text: 'tiếng' });
  await expect.poll(() => onCommit.mock.calls).toEqual([['tiếng']]);
});

it('does not commit when development mounts it twice', async () => {
  const onCommit = vi.fn();
  // Strict mode runs the effect's cleanup once right after mounting, and that cleanup commits.
  // Nothing was typed, so there is no difference to send.
  await render(
    <StrictMode>
      <CommitInput value="cũ" onCommit={onCommit} autoFocus />
    </StrictMode>,
  );
  expect(onCommit).not.toHaveBeenCalled();
});
