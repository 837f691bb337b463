/*
 * Runs the security settings in a real browser against a fake bridge whose vault keeps its
 * password in a variable. The tests act through keyboard and labels, then check the screen, the
 * calls sent and that variable. Much of the typing goes to whatever has focus, so the tests also
 * depend on where the dialogs put it.
 */
import { DEFAULT_SETTINGS } from '@qor/core/settings';
import { beforeEach, expect, it } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { useUiStore } from '../../client/ui-state';
import { type FakeBridge, installFakeBridge, refuse } from '../../testing/fake-bridge';
import { buttonWith } from '../../testing/finders';
import { IDLE_FOCUS, openVault } from '../../testing/open-vault';
import { SecuritySettingsSection } from './security-settings-section';

const RECOVERY_KEY = 'K7QD-9XWM';

let bridge: FakeBridge;
/**
 * Shared by the fake vault and the tests; undefined means no password is set.
 */
let password: string | undefined;

/**
 * With no password set, undefined matches undefined, so a first password can be set without a
 * current one.
 */
function requirePassword(entered: string | undefined): void {
  if (entered !== password) refuse('WRONG_SECRET');
}

beforeEach(() => {
  // Cleared before each test, because the variable outlives the test that set it.
  password = undefined;
  openVault();
  bridge = installFakeBridge({
    vault: {
      status: () => ({ state: 'unlocked', hasPassword: password !== undefined, recoveryKeyConfirmed: true }),
      setPassword: ({ currentPassword, newPassword }) => {
        requirePassword(currentPassword);
        password = newPassword;
      },
      removePassword: ({ currentPassword }) => {
        requirePassword(currentPassword);
        password = undefined;
      },
      revealRecoveryKey: (payload) => {
        requirePassword(payload.password);
        return { recoveryKey: RECOVERY_KEY };
      },
    },
    settings: { get: () => DEFAULT_SETTINGS },
    workspaces: { list: () => [] },
    focus: { state: () => IDLE_FOCUS },
  });
});

/**
 * A locator is looked up anew at each use, so one constant serves both tests.
 */
const alert = page.getByRole('alert');

it('sets a password that was typed twice alike, and removes it for whoever knows it', async () => {
  await render(<SecuritySettingsSection />);
  await expect.element(buttonWith('Khóa QOR')).not.toBeInTheDocument();
  await buttonWith('Đặt mật khẩu').click();
  // The two entries differ only in the case of the last letter, which must count as a mismatch.
  await userEvent.keyboard('mật khẩu{Tab}mật khẩU{Enter}');
  await expect.element(alert).toHaveTextContent('Hai mật khẩu không khớp.');
  // The comparison happens in the dialog, so nothing may have reached the vault yet.
  expect(bridge.sent('vault.setPassword')).toEqual([]);

  await page.getByLabelText('Nhập lại mật khẩu mới').fill('mật khẩu');
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  // This field exists only once a password is set, so it also shows that the state was refreshed.
  await expect.element(page.getByLabelText('Tự khóa khi không dùng')).toHaveDisplayValue('Không tự khóa');
  expect(useUiStore.getState().toasts[0]?.text).toBe('Đã lưu');

  await buttonWith('Bỏ mật khẩu').click();
  await userEvent.keyboard('mật{Enter}');
  await expect.element(alert).toHaveTextContent('Mật khẩu hoặc khóa khôi phục không đúng.');
  // The fake compares the whole text, so this passes only if the rejected entry was replaced and
  // not added to.
  await userEvent.keyboard('mật khẩu{Enter}');
  await expect.element(buttonWith('Đặt mật khẩu')).toBeVisible();
  expect(password).toBeUndefined();
});

it('shows the recovery key to whoever knows the password, each time anew', async () => {
  await render(<SecuritySettingsSection />);
  await buttonWith('Xem khóa khôi phục').click();
  // Without a password the submit button has the focus, so Enter alone reveals the key.
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByText(RECOVERY_KEY)).toBeVisible();
  await userEvent.keyboard('{Escape}');

  password = 'mật khẩu';
  // The fake's password and the state the page reads are separate, so both are changed.
  openVault({ vault: { state: 'unlocked', hasPassword: true, recoveryKeyConfirmed: true } });
  await buttonWith('Xem khóa khôi phục').click();
  // The key shown before must not survive the closing of the dialog.
  await expect.element(page.getByText(RECOVERY_KEY)).not.toBeInTheDocument();
  await userEvent.keyboard('sai{Enter}');
  await expect.element(alert).toBeVisible();
  await page.getByLabelText('Mật khẩu hiện tại').fill(password);
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByText(RECOVERY_KEY)).toBeVisible();
});
