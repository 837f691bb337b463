/*
 * Sends hand-made input, beforeunload and pagehide events to the listeners of keepTypedText, and
 * checks when closing is held up and which field loses the focus.
 */
import { beforeAll, expect, it } from 'vitest';
import { keepTypedText } from './keep-typed-text';

beforeAll(keepTypedText);

const mayClose = () => window.dispatchEvent(new Event('beforeunload', { cancelable: true }));

function type(field: HTMLInputElement, text: string): void {
  // Setting the value fires no event, and the listener learns which form is in use only from input
  // events.
  field.value = text;
  field.dispatchEvent(new Event('input', { bubbles: true }));
}

it('has the program ask while a form holds text that was typed and not sent', () => {
  const day = '<span class="date-input"><input value="27/12/2026"></span>';
  document.body.innerHTML = `<input><form><input>${day}</form>`;
  const [alone, inForm] = document.querySelectorAll('input');
  type(alone!, 'Một việc');
  expect(mayClose()).toBe(true);
  type(inForm!, 'Một việc');
  expect(mayClose()).toBe(false);
  // The form now holds only the day 27/12/2026, which doesn't count as typed text, so the window
  // may close.
  type(inForm!, '');
  expect(mayClose()).toBe(true);
  type(inForm!, 'Một việc');
  // A form that is gone from the page no longer holds the window, even with text in it.
  inForm!.form!.remove();
  expect(mayClose()).toBe(true);
});

it('leaves the field that somebody is typing in, which saves it', () => {
  document.body.innerHTML = '<input><span class="date-input"><input></span>';
  const [text, day] = document.querySelectorAll('input');
  text!.focus();
  window.dispatchEvent(new Event('pagehide'));
  expect(document.activeElement!.tagName).toBe('BODY');
  // That day may be typed by half.
  day!.focus();
  window.dispatchEvent(new Event('pagehide'));
  expect(document.activeElement).toBe(day);
});
