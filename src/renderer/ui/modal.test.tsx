import type {} from '@vitest/browser-playwright';
import { useState } from 'react';
import { beforeEach, expect, it, vi } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import '../ui/base.css';
import './form-page.css';
import { useUiStore } from '../client/ui-state';
import { ConfirmDialog } from './confirm-dialog';
import { TextInput } from './inputs';
import { Modal } from './modal';

beforeEach(() => useUiStore.getState().reset());

const openTitles = () =>
  useUiStore.getState().openModals.map((dialog) => dialog.querySelector('h2')?.textContent);

/** A button that opens a drawer, with a question above it. */
function Drawer({ onConfirm = () => {} }: { onConfirm?(): void }) {
  const [isOpen, setIsOpen] = useState(false);
  const [isAsking, setIsAsking] = useState(false);
  return (
    <>
      <button type="button" onClick={() => setIsOpen(true)}>
        Mở
      </button>
      {isOpen && (
        <Modal title="Ngăn" placement="right" onClose={() => setIsOpen(false)}>
          <TextInput aria-label="Tên" autoFocus />
          <button type="button" onClick={() => setIsAsking(true)}>
            Hỏi
          </button>
          {isAsking && (
            <ConfirmDialog
              title="Xóa?"
              body="Mất luôn"
              confirmLabel="Xóa"
              onClose={() => setIsAsking(false)}
              onConfirm={() => {
                onConfirm();
                setIsOpen(false);
              }}
            />
          )}
        </Modal>
      )}
    </>
  );
}

it('gives the focus to the control that asks for it, and back to where it was', async () => {
  await render(<Drawer />);
  await page.getByRole('button', { name: 'Mở' }).click();
  await expect.element(page.getByRole('textbox', { name: 'Tên' })).toHaveFocus();
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByRole('button', { name: 'Mở' })).toHaveFocus();
  expect(openTitles()).toEqual([]);
});

it('closes only the upper dialog on Escape', async () => {
  await render(<Drawer />);
  await page.getByRole('button', { name: 'Mở' }).click();
  await page.getByRole('button', { name: 'Hỏi' }).click();
  expect(openTitles()).toEqual(['Ngăn', 'Xóa?']);
  await userEvent.keyboard('{Escape}');
  await expect.poll(openTitles).toEqual(['Ngăn']);
  await expect.element(page.getByRole('button', { name: 'Hỏi' })).toHaveFocus();
});

it('finds the way back when a dialog goes together with the one above it', async () => {
  const onConfirm = vi.fn();
  await render(<Drawer onConfirm={onConfirm} />);
  await page.getByRole('button', { name: 'Mở' }).click();
  await page.getByRole('button', { name: 'Hỏi' }).click();
  await page.getByRole('button', { name: 'Xóa' }).click();
  expect(onConfirm).toHaveBeenCalledOnce();
  await expect.poll(openTitles).toEqual([]);
  await expect.element(page.getByRole('button', { name: 'Mở' })).toHaveFocus();
});

it('stays while its owner keeps drawing it, however often Escape is pressed', async () => {
  const onClose = vi.fn();
  await render(<Modal title="Đang chờ" onClose={onClose} />);
  const dialog = document.querySelector('dialog')!;
  for (let press = 1; press <= 4; press += 1) {
    await userEvent.keyboard('{Escape}');
    await expect.poll(() => onClose.mock.calls.length).toBe(press);
    expect(dialog.open).toBe(true);
  }
  dialog.close();
  await expect.poll(() => dialog.matches(':modal')).toBe(true);
  expect(openTitles()).toEqual(['Đang chờ']);
});

it('leaves Escape to the input method while a word is being composed', async () => {
  const onClose = vi.fn();
  await render(
    <Modal title="Đang gõ" onClose={onClose}>
      <TextInput aria-label="Tên" autoFocus />
    </Modal>,
  );
  await cdp().send('Input.imeSetComposition', { text: 'tiê', selectionStart: 3, selectionEnd: 3 });
  await userEvent.keyboard('{Escape}');
  await cdp().send('Input.insertText', { text: 'tiếng' });
  await expect.element(page.getByLabelText('Tên')).toHaveValue('tiếng');
  expect(onClose).not.toHaveBeenCalled();
  await userEvent.keyboard('{Escape}');
  expect(onClose).toHaveBeenCalledOnce();
});

it('closes by a press beside it, not by one inside', async () => {
  const onClose = vi.fn();
  await render(
    <Modal title="Giữa" onClose={onClose}>
      Nội dung
    </Modal>,
  );
  await page.getByText('Nội dung').click();
  expect(onClose).not.toHaveBeenCalled();
  await userEvent.click(document.documentElement, { position: { x: 5, y: 5 } });
  expect(onClose).toHaveBeenCalledOnce();
});

it('stands in the middle of the window also when a card with spaced rows draws it', async () => {
  await render(
    <section className="form-card">
      <p>Sao lưu</p>
      <Modal title="Mật khẩu" onClose={() => undefined} />
    </section>,
  );
  const dialog = page.getByRole('dialog');
  await expect.element(dialog).toBeVisible();
  const { top, bottom } = dialog.element().getBoundingClientRect();
  expect(Math.abs(top - (innerHeight - bottom))).toBeLessThan(2);
});
