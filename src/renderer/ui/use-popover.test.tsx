/*
 * Follows one menu, placed inside a modal, through both ways of closing: Escape, and the focus
 * moving elsewhere. The steps depend on their order, since each key goes to whatever the step
 * before left focused.
 */
import { expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { Modal } from './modal';
import { usePopover } from './use-popover';

function Menu() {
  const { isOpen, setIsOpen, ref, onKeyDown } = usePopover();
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only listens for the key that closes the menu
    <div ref={ref} onKeyDown={onKeyDown}>
      <button type="button" aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
        Thêm
      </button>
      {isOpen && <button type="button">Sửa</button>}
    </div>
  );
}

it('closes before the dialog around it, and when the focus goes on', async () => {
  const onClose = vi.fn();
  await render(
    <Modal title="Ngăn" onClose={onClose}>
      <Menu />
      <input aria-label="Tên" />
    </Modal>,
  );
  const toggle = page.getByRole('button', { name: 'Thêm' });
  const entry = page.getByRole('button', { name: 'Sửa' });

  await toggle.click();
  // Tab moves from the toggle to the entry, so Escape is pressed inside the holder. The popover's
  // handler stops the event there and gives the focus back to the toggle, which the next Enter
  // relies on.
  await userEvent.keyboard('{Tab}{Escape}');
  await expect.element(entry).not.toBeInTheDocument();
  await expect.element(toggle).toHaveFocus();
  expect(onClose).not.toHaveBeenCalled();

  await userEvent.keyboard('{Enter}{Tab}');
  await expect.element(entry).toHaveFocus();
  // This Tab leaves the holder for the input. The `focusin` there closes the menu and, unlike
  // Escape, leaves the focus where the user put it.
  await userEvent.keyboard('{Tab}');
  await expect.element(entry).not.toBeInTheDocument();
  await expect.element(page.getByLabelText('Tên')).toHaveFocus();

  // The focus is outside the holder and the menu is closed, so nothing keeps this Escape from the
  // dialog.
  await userEvent.keyboard('{Escape}');
  expect(onClose).toHaveBeenCalledOnce();
});
