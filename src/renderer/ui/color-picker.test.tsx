/*
 * Drives the picker by keyboard alone in a real browser, with a small parent that holds the chosen
 * colour as the controlled picker needs.
 */
import type { Color } from '@qor/core/colors';
import { useState } from 'react';
import { expect, it } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { ColorPicker } from './color-picker';

function Picker() {
  const [color, setColor] = useState<Color>('violet');
  return <ColorPicker value={color} onChange={setColor} />;
}

it('is one stop for Tab, and the arrows go round its colours', async () => {
  await render(
    <>
      <Picker />
      <button type="button">Tiếp</button>
    </>,
  );
  const isChosen = (name: string) => expect.element(page.getByRole('radio', { name })).toBeChecked();
  // Tab lands on violet, the chosen one. One step right goes past the end and comes round to
  // slate.
  await userEvent.keyboard('{Tab}{ArrowRight}');
  await isChosen('Xám');
  await userEvent.keyboard('{ArrowDown}');
  await isChosen('Xanh dương');
  await userEvent.keyboard('{Tab}');
  await expect.element(page.getByRole('button', { name: 'Tiếp' })).toHaveFocus();
});
