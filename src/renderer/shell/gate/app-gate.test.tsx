/*
 * Walks the whole shell through the states of the vault: first start, unconfirmed key, locked,
 * recovery, failed load and open application. A fake bridge plays the main process, and the
 * variable `status` is the vault it reports. A test changes that variable and pushes an event, and
 * the shell reads the status again and picks another screen. The stores live outside the rendered
 * tree, so they are emptied before each test.
 */
import { DEFAULT_SETTINGS } from '@qor/core/settings';
import { beforeEach, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { SessionStatus } from '../../../shared/records/session';
import { useAppState } from '../../client/app-state';
import { useUiStore } from '../../client/ui-state';
import { type FakeBridge, installFakeBridge, refuse } from '../../testing/fake-bridge';
import { toasts } from '../../testing/finders';
import { IDLE_FOCUS } from '../../testing/open-vault';
import { AppRoot } from '../app-root';
import { hideBrowser } from '../hide-browser';

// The real screens aren't needed here: this text on the page means that the gate has let the user
// in.
vi.mock('../routes', () => ({ AppRoutes: () => 'Ứng dụng' }));

const OPEN: SessionStatus = { state: 'unlocked', hasPassword: true, recoveryKeyConfirmed: true };
const LOCKED: SessionStatus = { ...OPEN, state: 'locked' };

let bridge: FakeBridge;
let status: SessionStatus;

/** What the main process does after every change of the vault. */
function moveTo(next: SessionStatus): void {
  // Has to come before the push, as the shell answers the event by asking for the status again.
  status = next;
  bridge.push('vault:changed');
}

beforeEach(() => {
  // Without this a test would start with the vault and settings of the one before it.
  useAppState.setState({ vault: null, error: null, settings: null });
  useUiStore.getState().reset();
  status = OPEN;
  bridge = installFakeBridge({
    vault: { status: () => status },
    settings: { get: () => ({ ...DEFAULT_SETTINGS, theme: 'dark' }) },
    workspaces: { list: () => [] },
    focus: { state: () => IDLE_FOCUS },
  });
});

it('leads from the first start through the recovery key into the application', async () => {
  status = { state: 'uninitialized' };
  // Lets the first attempt to confirm fail and the second succeed.
  let isKeySaved = false;
  let reveal = () => {};
  bridge.answer({
    vault: {
      // The vault is open at this point, but with its key unconfirmed, which leads to the key
      // screen and not into the application.
      create: () => {
        moveTo({ ...OPEN, recoveryKeyConfirmed: false });
        return { recoveryKey: 'K7QD-9XWM' };
      },
      // The answer is held back until the test calls `reveal`, so that the screen can be looked at
      // while the key is still loading.
      revealRecoveryKey: () =>
        new Promise((resolve) => (reveal = () => resolve({ recoveryKey: 'K7QD-9XWM' }))),
      // Sends no event: the screen has to refresh by itself to get on.
      confirmRecoveryKey: () => {
        if (!isKeySaved) refuse('KEY_NOT_SAVED');
        status = OPEN;
        return undefined;
      },
    },
  });
  await render(<AppRoot />);
  await page.getByRole('button', { name: 'Bắt đầu' }).click();
  await expect.poll(() => bridge.sent('vault.revealRecoveryKey')).toHaveLength(1);
  // Nobody can have saved a key that isn't there yet.
  await expect.element(page.getByRole('checkbox')).not.toBeInTheDocument();
  reveal();
  await expect.element(page.getByText('K7QD-9XWM')).toBeVisible();
  hideBrowser();
  const print = { key: 'p', ctrlKey: true, bubbles: true, cancelable: true };
  // `dispatchEvent` returns true when nobody has cancelled the event, so Ctrl+P still works while
  // the recovery key is on screen.
  expect(document.body.dispatchEvent(new KeyboardEvent('keydown', print))).toBe(true);

  const done = page.getByRole('button', { name: 'Hoàn tất' });
  await expect.element(done).toBeDisabled();
  await page.getByRole('checkbox').click();
  await done.click();
  await expect.element(page.getByText(/^Windows chưa lưu được khóa/)).toBeVisible();
  // The failure must not cost the user the tick: the same button can be pressed again right away.
  await expect.element(page.getByRole('checkbox')).toBeChecked();

  isKeySaved = true;
  await done.click();
  await expect.element(page.getByText('Ứng dụng')).toBeVisible();
  // False means cancelled: inside the application the same keys no longer reach the browser.
  expect(document.body.dispatchEvent(new KeyboardEvent('keydown', print))).toBe(false);
});

it('replaces a wrong password by what is typed next, and goes on once the right one has opened the data', async () => {
  status = LOCKED;
  bridge.answer({
    vault: {
      unlock: ({ password }) => {
        if (password !== 'đúng rồi') refuse('WRONG_SECRET');
        moveTo(OPEN);
        return undefined;
      },
    },
  });
  await render(<AppRoot />);
  await expect.element(page.getByLabelText('Mật khẩu')).toHaveFocus();
  await userEvent.keyboard('đúng');
  await page.getByRole('button', { name: 'Mở khóa' }).click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Mật khẩu hoặc khóa khôi phục không đúng.');
  await expect.element(page.getByLabelText('Mật khẩu')).toHaveValue('đúng');
  // Nothing is cleared first. Were the new text added to the old, "đúngđúng rồi" would be sent and
  // refused.
  await userEvent.keyboard('đúng rồi{Enter}');
  await expect.element(page.getByText('Ứng dụng')).toBeVisible();
});

it('recovers access with a new password only when one was typed', async () => {
  status = { ...LOCKED, state: 'recovery_required' };
  bridge.answer({ vault: { recover: () => refuse('WRONG_SECRET') } });
  await render(<AppRoot />);
  await expect.element(page.getByLabelText('Khóa khôi phục', { exact: true })).toHaveFocus();
  // The new password is left empty here, and the request must then go without that property.
  await userEvent.keyboard('K7QD{Enter}');
  await expect.element(page.getByRole('alert')).toBeVisible();
  // Seven characters are one too few, so this Enter sends nothing; the eight below make up the
  // second request.
  await page.getByLabelText(/^Mật khẩu mới/).fill('1234567');
  await userEvent.keyboard('{Enter}');
  await page.getByLabelText(/^Mật khẩu mới/).fill('12345678');
  await userEvent.keyboard('{Enter}');
  expect(bridge.sent('vault.recover')).toEqual([
    { recoveryKey: 'K7QD' },
    { recoveryKey: 'K7QD', newPassword: '12345678' },
  ]);

  bridge.answer({
    vault: {
      recover: () => {
        moveTo({ ...OPEN, hasPassword: false });
        return undefined;
      },
    },
  });
  // Recovering without a new password leaves the vault with none, and a toast has to say so once
  // the user is in.
  await page.getByLabelText(/^Mật khẩu mới/).fill('');
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByText('Ứng dụng')).toBeVisible();
  await expect.poll(toasts).toEqual([expect.stringMatching(/^QOR hiện không có mật khẩu/)]);
});

it('warns before a backup replaces data that only its recovery key opens', async () => {
  // Data exists in this state though it can't be opened, so restoring a backup would replace
  // something.
  status = { ...LOCKED, state: 'recovery_required' };
  const file = { createdAt: 0, appVersion: '1', isOfWorkspace: false, sizeBytes: 1, hasPassphrase: false };
  const counts = { workspaces: 1, tasks: 1, documents: 1, attachments: 0, damagedAttachments: 0 };
  bridge.answer({
    backup: { chooseFile: () => file, verify: () => ({ createdAt: 0, workspaceName: null, ...counts }) },
  });
  await render(<AppRoot />);
  await page.getByRole('button', { name: 'Khôi phục từ bản sao lưu' }).click();
  await page.getByRole('button', { name: 'Chọn tệp sao lưu' }).click();
  await userEvent.keyboard('K7QD{Enter}');
  await expect.element(page.getByText(/^Dữ liệu hiện tại sẽ được thay bằng bản sao lưu/)).toBeVisible();
});

it('shows only the error of a failed load, until a retry succeeds', async () => {
  // The vault status still loads, so this shows that one refused part is enough to keep the
  // application closed.
  bridge.answer({ settings: { get: () => refuse('INTERNAL') } });
  await render(<AppRoot />);
  const retry = page.getByRole('button', { name: 'Thử lại' });
  await expect.element(retry).toBeVisible();
  bridge.answer({ settings: { get: () => DEFAULT_SETTINGS } });
  await retry.click();
  await expect.element(page.getByText('Ứng dụng')).toBeVisible();
});

it('learns what it missed while it had no connection, and keeps the open dialogs of a vault that stayed open', async () => {
  await render(<AppRoot />);
  await expect.element(page.getByText('Ứng dụng')).toBeVisible();
  useUiStore.getState().openDialog('newTask');
  // The vault's state is the same as before the connection was lost, so only the data is read
  // again and the dialog stays.
  bridge.answer({ focus: { state: () => ({ ...IDLE_FOCUS, status: 'paused' }) } });
  bridge.push('connection:restored');
  await expect.poll(() => useAppState.getState().focus?.status).toBe('paused');
  expect(useUiStore.getState().dialog).toBe('newTask');

  // Now the state differs from the one the shell holds, "locked" against "unlocked", which makes
  // it follow the vault and close what was open.
  status = LOCKED;
  bridge.push('connection:restored');
  await expect.element(page.getByLabelText('Mật khẩu')).toBeVisible();
  expect(useUiStore.getState().dialog).toBeNull();

  // Somebody quits, is asked about the text of a closed dialog, and stays.
  useUiStore.getState().openDialog('newTask');
  // Going from locked to open closes nothing, so a dialog opened behind the lock screen is still
  // there.
  moveTo(OPEN);
  await expect.element(page.getByText('Ứng dụng')).toBeVisible();
  expect(useUiStore.getState().dialog).toBe('newTask');
});

it('takes the colours of the settings, and those of the system while it is locked', async () => {
  const systemTheme = matchMedia('(prefers-color-scheme: dark)').matches ? 'dark' : 'light';
  const theme = () => document.documentElement.dataset.theme;
  await render(<AppRoot />);
  await expect.poll(theme).toBe('dark');

  // Gives the lock something to close: the open task has to be gone by the end.
  bridge.push('navigate:task', { taskId: 't1' });
  expect(useUiStore.getState().openTaskId).toBe('t1');
  moveTo(LOCKED);
  await expect.element(page.getByRole('heading', { name: 'QOR đang khóa' })).toBeVisible();
  expect(theme()).toBe(systemTheme);
  expect(useUiStore.getState().openTaskId).toBeNull();
});
