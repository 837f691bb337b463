/*
 * Checks in a real browser, with a window of fixed size, where the menu opens and that its entries
 * can be reached by keyboard and pointer.
 */
import { expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import '../../ui/base.css';
import { MoreMenu } from './more-menu';

// Four entries at 40 pixels need 160, but less than 140 remain below the first button, so its menu
// opens upward. Counted without the empty ones, its single entry would fit below.
it('opens where it has room, counting entries that do not apply', async () => {
  await page.viewport(600, 400);
  const onSelect = vi.fn();
  const entry = { label: 'Xóa', icon: 'trash', onSelect } as const;
  await render(
    <>
      <div style={{ height: 260 }} />
      <MoreMenu label="Dài" items={[entry, null, false, null]} />
      <MoreMenu label="Ngắn" items={[entry]} />
    </>,
  );
  const topOf = (name: string) => page.getByRole('button', { name }).element().getBoundingClientRect().top;

  const long = page.getByRole('button', { name: 'Dài' });
  await long.click();
  expect(topOf('Xóa')).toBeLessThan(topOf('Dài'));
  // The entries follow the button in the page, so one Tab reaches the first. Selecting it closes
  // the menu and returns the focus to the button.
  await userEvent.keyboard('{Tab}{Enter}');
  expect(onSelect).toHaveBeenCalledOnce();
  await expect.element(long).toHaveFocus();
  await expect.element(page.getByRole('button', { name: 'Xóa' })).not.toBeInTheDocument();

  await page.getByRole('button', { name: 'Ngắn' }).click();
  expect(topOf('Xóa')).toBeGreaterThan(topOf('Ngắn'));
});

// Eight entries need 320 pixels, more than there is on either side of the button, so the menu has
// to scroll.
it('keeps every entry in reach where it fits neither below nor above', async () => {
  await page.viewport(600, 400);
  const onSelect = vi.fn();
  const names = Array.from({ length: 8 }, (_, index) => `Việc ${index + 1}`);
  await render(
    <div style={{ paddingTop: 150 }}>
      <MoreMenu label="Thêm" items={names.map((label) => ({ label, icon: 'copy', onSelect }))} />
    </div>,
  );
  // The first and the last entry stand for the two ends of the scrolled list. Each selection
  // closes the menu, so it is opened again.
  for (const name of [names[0]!, names.at(-1)!]) {
    await page.getByRole('button', { name: 'Thêm' }).click();
    await page.getByRole('button', { name }).click();
  }
  expect(onSelect).toHaveBeenCalledTimes(2);
});
