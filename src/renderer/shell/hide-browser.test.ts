/*
 * Checks in a real browser which events hideBrowser's listeners cancel and which they let pass.
 * Keys and right clicks are made by hand and judged by what dispatchEvent returns, while
 * validation and the wheel need the browser's own behaviour and go through userEvent. The
 * listeners are added to window once for all tests, so a test that needs markup just replaces the
 * body.
 */
import { beforeAll, expect, it } from 'vitest';
import { userEvent } from 'vitest/browser';
import { toasts } from '../testing/finders';
import { hideBrowser } from './hide-browser';

beforeAll(hideBrowser);

/**
 * dispatchEvent returns false once a listener has called preventDefault on a cancelable event, so
 * true means that nothing refused it.
 */
const isLeftAlone = (event: Event, target: Element = document.body) => target.dispatchEvent(event);

// Near misses matter here: 'e' is a refused letter and passes only because Alt is held, 'n' passes
// only without Ctrl, and 'N' is refused only because the key is lowercased first.
it.each<[string, KeyboardEventInit, boolean]>([
  ['a new window', { key: 'n', ctrlKey: true }, false],
  ['a private window', { key: 'N', ctrlKey: true, shiftKey: true }, false],
  ['the window closed', { key: 'w', ctrlKey: true }, false],
  ['the window closed by its other key', { key: 'F4', ctrlKey: true }, false],
  ['the page loaded anew', { key: 'F5' }, false],
  ['the page loaded anew by a key of its own', { key: 'BrowserRefresh' }, false],
  ["the browser's task manager", { key: 'Escape', shiftKey: true }, false],
  ['copying', { key: 'c', ctrlKey: true }, true],
  ['a letter', { key: 'n' }, true],
  ['a letter of the second layer', { key: 'e', ctrlKey: true, altKey: true }, true],
])('leaves %s to the browser: %o, %s', (_what, key, expected) => {
  const event = new KeyboardEvent('keydown', { ...key, bubbles: true, cancelable: true });
  expect(isLeftAlone(event)).toBe(expected);
});

it('says itself what is wrong with the first field of a form, and leads there', async () => {
  // The first field is valid, the second will hold 4 of 8 characters, and the third is required
  // but empty. Both invalid fields get the event, yet only the first may raise a toast.
  document.body.innerHTML =
    '<form><input value="x"><input type="password" minlength="8"><input required></form>';
  const password = document.querySelectorAll('input')[1]!;
  // The browser counts only what somebody has typed.
  await userEvent.type(password, 'ngắn');
  // Without this the field would still have the focus from typing, and the last check would prove
  // nothing.
  password.blur();
  document.querySelector('form')!.requestSubmit();
  expect(toasts()).toEqual(['Hãy nhập ít nhất 8 ký tự.']);
  expect(document.activeElement).toBe(password);
});

it("shows the browser's menu only where there is a text to edit or copy", () => {
  const rightClick = () => new MouseEvent('contextmenu', { bubbles: true, cancelable: true });
  document.body.innerHTML = '<p>Khóa khôi phục</p><input>';
  const [text, field] = document.body.children as unknown as [Element, Element];
  expect([isLeftAlone(rightClick(), text), isLeftAlone(rightClick(), field)]).toEqual([false, true]);
  getSelection()!.selectAllChildren(text);
  expect(isLeftAlone(rightClick(), text)).toBe(true);
});

it('scrolls past a number that has the focus, and leaves it as it is', async () => {
  document.body.innerHTML =
    '<div style="height: 100px; overflow: auto"><input type="number" value="7"><p style="height: 500px"></div>';
  const [area, field] = [document.querySelector('div')!, document.querySelector('input')!];
  await userEvent.click(field);
  await userEvent.wheel(field, { delta: { y: 10 } });
  await expect.poll(() => area.scrollTop).toBe(10);
  expect(field.value).toBe('7');
  // A read-only field ignores the arrow, so going from 7 to 8 shows that keepNumber has made it
  // editable again.
  await userEvent.keyboard('{ArrowUp}');
  expect(field.value).toBe('8');
});
