/*
 * Checks where the toasts stand, how long they stay and how they treat the focus, with a real
 * layout in a browser. Toasts are put straight into the UI store, and the layer under test shows
 * them beside real dialogs. Time is moved on by hand, so expiries of a minute cost no waiting. The
 * store outlives a test, so it is reset before each one.
 */
import type { FileWarnings } from '@qor/office/page-model';
import { useState } from 'react';
import { beforeEach, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import '../ui/base.css';
import { useAppState } from '../client/app-state';
import { useUiStore } from '../client/ui-state';
import { holdTime } from '../testing/held-time';
import { Modal } from './modal';
import { ToastLayer } from './toast-layer';

const { showToast, reset } = useUiStore.getState();

beforeEach(reset);
beforeEach(holdTime);

/**
 * A page whose button opens a dialog, with the toast layer as a sibling of that dialog and not
 * inside it.
 */
function Page({ onClosed }: { onClosed?(): void }) {
  const [isOpen, setIsOpen] = useState(false);
  function close(): void {
    setIsOpen(false);
    // Called in the same handler that closes the dialog, so a toast from here arrives while the
    // dialog is still on its way out.
    onClosed?.();
  }
  return (
    <>
      <button type="button" onClick={() => setIsOpen(true)}>
        Mở
      </button>
      {isOpen && <Modal title="Trên cùng" placement="full" width={2000} onClose={close} />}
      <ToastLayer />
    </>
  );
}

it('shows toasts above an open dialog, where their buttons work, and keeps them when it closes', async () => {
  const undo = vi.fn();
  await render(<Page />);
  showToast({ text: 'Đã lưu' });
  await expect.element(page.getByText('Đã lưu')).toBeVisible();

  await page.getByRole('button', { name: 'Mở' }).click();
  showToast({ text: 'Đã xóa', action: { label: 'Hoàn tác', run: undo } });
  await page.getByRole('button', { name: 'Hoàn tác' }).click();
  expect(undo).toHaveBeenCalledOnce();
  await expect.element(page.getByText('Đã xóa')).not.toBeInTheDocument();

  // The layer has moved into the dialog, so the close buttons of the toasts are found there too;
  // the dialog's own comes first.
  await page.getByRole('dialog').getByRole('button', { name: 'Đóng' }).first().click();
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  await expect.element(page.getByText('Đã lưu')).toBeVisible();
  await page.getByRole('status').getByRole('button', { name: 'Đóng' }).click();
  await expect.element(page.getByText('Đã lưu')).not.toBeInTheDocument();
});

it('keeps what a saved file lacks until it is closed, also behind a lock screen and below newer toasts', async () => {
  await render(<ToastLayer />);
  // Long enough to show that the toast can still be closed when it has very much to say.
  const warningPlaces = { otherPeriod: ['Trong tháng 11, phòng đã hoàn thành nhiệm vụ. '.repeat(200)] };
  const found: FileWarnings = { warnings: ['formulas', 'otherPeriod'], warningPlaces };
  const save = () => showToast({ text: 'Đã lưu báo cáo', found });
  save();
  // The second save replaces the warning of the first: the locator below would fail on two
  // matches.
  save();
  // Four newer toasts are more than the three that are shown at once, yet they must not push the
  // warning out.
  for (const text of ['Một', 'Hai', 'Ba', 'Bốn']) showToast({ text });
  vi.advanceTimersByTime(60_000);
  await expect.element(page.getByText('Bốn')).not.toBeInTheDocument();
  const hint = page.getByText('Tệp đã lưu chưa có: kết quả mới của những công thức');
  await expect.element(hint).toBeVisible();

  // Locking only hides the warning, since it quotes words of the file; it is back once the vault
  // is no longer locked.
  useAppState.setState({ vault: { state: 'locked', hasPassword: true, recoveryKeyConfirmed: true } });
  await expect.element(hint).not.toBeInTheDocument();
  useAppState.setState({ vault: null });
  await page.getByRole('button', { name: 'Đóng' }).click();
  await expect.element(hint).not.toBeInTheDocument();
});

it('closes what a saved file lacks for the next file and for a dialog, but not for the drawer of its document', async () => {
  // The key makes React mount a new dialog when the placement changes, instead of turning the
  // drawer into a centred one.
  const withModal = (placement?: 'right' | 'center') => (
    <>
      {placement && <Modal key={placement} title="Trên cùng" placement={placement} onClose={() => {}} />}
      <ToastLayer />
    </>
  );
  const { rerender } = await render(withModal());
  // Only the second file's mark may be left, as the first warning is about a file that is no
  // longer the latest.
  for (const mark of ['kho', 'quỹ'])
    showToast({ text: 'Đã lưu', found: { warnings: [], unfilledMarks: [mark] } });
  await rerender(withModal('right'));
  await expect.element(page.getByText('{{quỹ}}')).toBeVisible();
  await expect.element(page.getByText('{{kho}}')).not.toBeInTheDocument();
  await rerender(withModal('center'));
  await expect.element(page.getByText('{{quỹ}}')).not.toBeInTheDocument();
});

it('undoes nothing at a second click where the first has brought it', async () => {
  const undo = vi.fn();
  await render(<ToastLayer />);
  showToast({ text: 'Đã xóa', action: { label: 'Hoàn tác', run: undo } });
  const button = page.getByRole('button', { name: 'Hoàn tác' });
  await expect.element(button).toBeVisible();
  const { x, y, width, height } = button.element().getBoundingClientRect();
  // Right after the toast appears, the middle of its button must not take the pointer yet.
  // Otherwise the second half of a double click on a delete button in that place would undo the
  // deletion.
  expect(document.elementFromPoint(x + width / 2, y + height / 2)).not.toBe(button.element());
  await button.click();
  expect(undo).toHaveBeenCalledOnce();
});

it('stands right beside a drawer and leaves all its buttons free, however much it says', async () => {
  await render(
    <>
      <Modal title="Ngăn" placement="right" width={560} onClose={() => {}} />
      <ToastLayer />
    </>,
  );
  // One short and one very long text, so that the stack is tried both in width and in height.
  for (const text of ['Đã xóa', 'Không lưu được. '.repeat(9)])
    showToast({ text, action: { label: 'Hoàn tác', run() {} } });
  await expect.element(page.getByText('Đã xóa')).toBeVisible();
  const edges = (role: string) => page.getByRole(role).element().getBoundingClientRect();
  // From a wide screen down to one where a drawer of 560 leaves only 340 pixels, 20 of them for
  // the gap.
  for (const width of [1920, 1366, 900]) {
    await page.viewport(width, 768);
    // It slides in.
    await expect.poll(() => edges('dialog').left - edges('status').right).toBe(20);
    // The toasts have to wrap rather than run out of the page on the left.
    expect(edges('status').left).toBeGreaterThan(0);
  }
});

it('offers its action at the next Tab, also from what has inherited the focus, and gives the focus back', async () => {
  const undo = vi.fn();
  const rows = (...names: string[]) => (
    <>
      {names.map((name) => (
        <input key={name} aria-label={name} />
      ))}
      <ToastLayer />
    </>
  );
  const { rerender } = await render(rows('một', 'hai', 'ba'));
  await page.getByLabelText('một').click();
  // Ten minutes, so that the toast can't expire while the focus moves about.
  showToast({ text: 'Đã xóa', action: { label: 'Hoàn tác', run: undo }, expiresAt: Date.now() + 600_000 });
  await expect.element(page.getByText('Đã xóa')).toBeVisible();
  // The row that had the focus when the toast came is gone; its neighbour takes over as the place
  // from where Tab leads to the toast.
  await rerender(rows('hai', 'ba'));
  await page.getByLabelText('hai').click();

  await userEvent.tab();
  // Without the layer's help, Tab would go on to "ba", the next field in the page.
  await expect.element(page.getByRole('button', { name: 'Hoàn tác' })).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  // The button disappears with its toast, so the focus has to be handed back or it would fall to
  // the body.
  await expect.element(page.getByLabelText('hai')).toHaveFocus();
  expect(undo).toHaveBeenCalledOnce();
});

it('shows what a dialog reports as it closes', async () => {
  await render(<Page onClosed={() => showToast({ text: 'Đã khôi phục' })} />);
  await page.getByRole('button', { name: 'Mở' }).click();
  await page.getByRole('button', { name: 'Đóng' }).click();
  await expect.element(page.getByText('Đã khôi phục')).toBeVisible();
});

it('shows the last three, each until its time is up or the pointer has left', async () => {
  await render(<Page />);
  for (const text of ['một', 'hai', 'ba', 'bốn']) showToast({ text, expiresAt: Date.now() + 60_000 });
  const status = page.getByRole('status');
  // The oldest of the four is left out, and the match from start to end rules out any other text.
  await expect.element(status).toHaveTextContent(/^haibabốn$/);
  // The pointer is on one toast only, but it holds all three.
  await page.getByText('bốn').hover();
  // One second past the expiry, well within the 15 seconds for which a toast can be held.
  await vi.advanceTimersByTimeAsync(61_000);
  await expect.element(status).toHaveTextContent(/^haibabốn$/);
  await page.getByRole('button', { name: 'Mở' }).hover();
  // While held, a toast is checked once a second: at 60, 61 and then 62 seconds, when the pointer
  // has left and it goes.
  await vi.advanceTimersByTimeAsync(1000);
  await expect.element(page.getByText('bốn')).not.toBeInTheDocument();
});
