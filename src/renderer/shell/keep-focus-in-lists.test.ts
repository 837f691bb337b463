/*
 * Focuses a row's button, removes the row or a box around it, and checks by id where
 * keepFocusInLists has put the focus.
 */
import { expect, it, onTestFinished } from 'vitest';
import { keepFocusInLists } from './keep-focus-in-lists';

const row = (id: string) => `<li id="${id}"><button id="${id}-delete">Xóa</button></li>`;
const month = (id: string, ...rows: string[]) =>
  `<section id="${id}" class="month"><ul id="${id}-list">${rows.map(row).join('')}</ul></section>`;

// Removing 'april' takes row c along; the next section has the same class, so its first row, d,
// gets the focus. Section 'other' has no class in common with its neighbour, so the focus stays on
// the body, whose id is empty.
it.each([
  ['the next row', 'a', 'a', 'b'],
  ['the row before the last one', 'b', 'b', 'a'],
  ['the next group when the last row takes its group along', 'c', 'april', 'd'],
  ['the list that it leaves empty', 'c', 'c', 'april-list'],
  ['what held the list that goes with it', 'c', 'april-list', 'april'],
  ['no list of another kind', 'e', 'other', ''],
])('hands the focus of a deleted row to %s', async (_, focused, removed, expected) => {
  const listening = new AbortController();
  onTestFinished(() => {
    listening.abort();
    document.body.innerHTML = '';
  });
  keepFocusInLists(listening.signal);
  document.body.innerHTML = `${month('may', 'a', 'b')}${month('april', 'c')}${month('march', 'd')}<section id="other"><ul>${row('e')}</ul></section>`;

  document.getElementById(`${focused}-delete`)!.focus();
  document.getElementById(removed)!.remove();
  // Observer callbacks run as a microtask queued by the removal, so one turn is enough.
  await Promise.resolve();

  expect(document.activeElement!.id).toBe(expected);
});
