/*
 * Checks in a real browser that the second click of a double click is dropped where something new
 * has come under the pointer, and gets through where nothing has.
 */
import { expect, it } from 'vitest';
import { page } from 'vitest/browser';
import { dropStrayClicks } from './drop-stray-clicks';

it('lets a double click reach only what its first click went to', async () => {
  dropStrayClicks();
  document.body.innerHTML = `
    <button id="opener">Mở</button><button id="stepper">Tới</button><label><input type="checkbox" />Nhãn</label>`;
  const clicks: string[] = [];
  for (const type of ['mousedown', 'click']) {
    document.body.addEventListener(type, ({ target }) => clicks.push(`${type} ${(target as Element).id}`));
  }
  // The first click lays a drawer over the whole window, so the second press and click land on
  // that.
  document.querySelector('#opener')!.addEventListener('click', () => {
    document.body.insertAdjacentHTML(
      'beforeend',
      '<div id="drawer" style="position: fixed; inset: 0"></div>',
    );
  });

  await page.getByRole('button', { name: 'Mở' }).dblClick();
  expect(clicks).toEqual(['mousedown opener', 'click opener']);

  document.querySelector('#drawer')!.remove();
  await page.getByRole('button', { name: 'Tới' }).dblClick();
  expect(clicks.slice(2)).toEqual([
    'mousedown stepper',
    'click stepper',
    'mousedown stepper',
    'click stepper',
  ]);

  // Each click on the label toggles the checkbox, so two that get through leave it unchecked.
  await page.getByText('Nhãn').dblClick();
  expect(page.getByRole('checkbox').element()).not.toBeChecked();
  document.body.innerHTML = '';
});
