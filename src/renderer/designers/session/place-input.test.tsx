/*
 * Composes text through the browser's DevTools protocol and then types plain keys, so that both
 * ways PlaceInput makes capitals run against a controlled value.
 */
import type {} from '@vitest/browser-playwright';
import { useState } from 'react';
import { expect, it } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { PlaceInput } from './place-input';

function Field() {
  const [place, setPlace] = useState('');
  return <PlaceInput aria-label="Vị trí" value={place} onChange={setPlace} />;
}

it('takes a place that an input method composes', async () => {
  await render(<Field />);
  const input = page.getByLabelText('Vị trí');
  await input.click();
  // Each step replaces the whole composed text, so "h1" follows "h" without adding to it.
  for (const text of ['h', 'h1', 'h15'])
    await cdp().send('Input.imeSetComposition', {
      text,
      selectionStart: text.length,
      selectionEnd: text.length,
    });
  await cdp().send('Input.insertText', { text: 'h15' });
  await expect.element(input).toHaveValue('H15');
  // Three deletions empty "H15"; outside a composition, "b" becomes "B" at once.
  await userEvent.keyboard('{Backspace}{Backspace}{Backspace}b3');
  await expect.element(input).toHaveValue('B3');
});
