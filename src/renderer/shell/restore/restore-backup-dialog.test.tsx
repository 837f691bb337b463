/*
 * Drives the restore dialog in a browser against a fake bridge that answers the backup calls and
 * records what was sent. The tests share openBackup, which chooses the file and types a secret,
 * and differ in how verify answers: refused, with a whole backup, with one workspace, or late.
 * They check the visible text, the recorded calls and whether the dialog closed.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { RestoreSelection, RestoreSummary } from '../../../shared/records/backups';
import { useUiStore } from '../../client/ui-state';
import { type FakeBridge, installFakeBridge, refuse } from '../../testing/fake-bridge';
import { buttonWith, toasts } from '../../testing/finders';
import { RestoreBackupDialog } from './restore-backup-dialog';

/**
 * hasPassphrase must be true here, or the tests would find no control to switch to the passphrase.
 */
const FILE: RestoreSelection = {
  createdAt: 0,
  appVersion: '1.0.0',
  isOfWorkspace: false,
  sizeBytes: 1024,
  hasPassphrase: true,
};
const VAULT: RestoreSummary = {
  createdAt: 0,
  workspaceName: null,
  workspaces: 4,
  tasks: 1204,
  documents: 388,
  attachments: 912,
  damagedAttachments: 0,
};
const WORKSPACE: RestoreSummary = { ...VAULT, workspaceName: 'Công ty Minh An', workspaces: 1 };

let bridge: FakeBridge;

beforeEach(() => {
  // The store outlives a test, so state left by one would reach the next.
  useUiStore.getState().reset();
  bridge = installFakeBridge({
    backup: {
      chooseFile: () => FILE,
      verify: () => VAULT,
      restore: () => ({ previousDataKept: true }),
      importWorkspace: () => ({ workspaceId: 'a', damagedFiles: 2 }),
      cancelRestore: () => undefined,
    },
  });
});

async function openBackup(): Promise<void> {
  await buttonWith('Chọn tệp sao lưu').click();
  // Nothing clicks the input first: the keys reach it because it takes the focus when it appears.
  await userEvent.keyboard('K7QD{Enter}');
}

it('tries again with the other way to open a backup, and replaces the data', async () => {
  const onClose = vi.fn();
  bridge.answer({ backup: { verify: ({ passphrase }) => (passphrase ? VAULT : refuse('WRONG_SECRET')) } });
  await render(<RestoreBackupDialog replacesData onClose={onClose} />);
  await openBackup();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Mật khẩu hoặc khóa khôi phục không đúng.');

  await buttonWith('Mật khẩu bản sao lưu').click();
  // The text typed before survives the switch of kind, so the same K7QD goes out again, now as a
  // passphrase.
  await buttonWith('Kiểm tra bản sao lưu').click();
  await expect.element(page.getByText(/^Dữ liệu hiện tại sẽ được thay.*Khóa khôi phục cũng/)).toBeVisible();
  expect(bridge.sent('backup.verify')).toEqual([{ recoveryKey: 'K7QD' }, { passphrase: 'K7QD' }]);

  await buttonWith('Khôi phục dữ liệu này').click();
  await expect.poll(() => onClose.mock.calls.length).toBe(1);
  expect(toasts()).toEqual([expect.stringMatching(/^Đã khôi phục dữ liệu. QOR hiện không có mật khẩu/)]);
  // A finished restore closes the dialog without the cancel call.
  expect(bridge.sent('backup.cancelRestore')).toEqual([]);
});

it('has a refused key corrected and a refused password typed anew', async () => {
  bridge.answer({ backup: { verify: () => refuse('WRONG_SECRET') } });
  await render(<RestoreBackupDialog onClose={() => {}} />);
  await openBackup();
  await expect.element(page.getByRole('alert')).toBeVisible();
  // No click in between: the 9 must land after the refused key, giving K7QD9, so the input has to
  // have the focus with its text kept.
  await userEvent.keyboard('9{Enter}');
  await expect.element(page.getByRole('alert')).toBeVisible();
  await buttonWith('Mật khẩu bản sao lưu').click();
  await buttonWith('Kiểm tra bản sao lưu').click();
  await expect.element(page.getByRole('alert')).toBeVisible();
  // A refused passphrase is treated otherwise: the new word replaces K7QD9 instead of being added
  // to it.
  await userEvent.keyboard('đúng{Enter}');
  await expect
    .poll(() => bridge.sent('backup.verify'))
    .toEqual([
      { recoveryKey: 'K7QD' },
      { recoveryKey: 'K7QD9' },
      { passphrase: 'K7QD9' },
      { passphrase: 'đúng' },
    ]);
});

it('adds a workspace only to data that is there', async () => {
  bridge.answer({ backup: { verify: () => WORKSPACE } });
  const { rerender } = await render(<RestoreBackupDialog onClose={() => {}} />);
  await openBackup();
  await expect.element(page.getByText(/^Bản sao lưu này chỉ chứa một không gian\./)).toBeVisible();
  // canAddWorkspace falls back to replacesData, which is false here.
  await expect.element(buttonWith('Thêm không gian này')).toBeDisabled();

  // Rerendering keeps the verified summary in state, so the file needn't be opened again.
  await rerender(<RestoreBackupDialog replacesData onClose={() => {}} />);
  await buttonWith('Thêm không gian này').click();
  // The count of 2 comes from importWorkspace, not from the summary, where damagedAttachments is
  // 0.
  await expect
    .poll(toasts)
    .toEqual([expect.stringMatching(/^Đã thêm không gian Công ty Minh An 2 tệp đính kèm bị hỏng/)]);
});

it('stays open while it works, and forgets the file when it is closed', async () => {
  const onClose = vi.fn();
  let answer = (_: RestoreSummary) => {};
  bridge.answer({
    backup: {
      verify: () =>
        new Promise((resolve) => {
          // Keeps the resolver, so the test decides when the check ends.
          answer = resolve;
        }),
    },
  });
  await render(<RestoreBackupDialog onClose={onClose} />);
  await openBackup();
  await expect.element(buttonWith('Đang giải mã và kiểm tra…')).toBeDisabled();
  await userEvent.keyboard('{Escape}');
  expect(onClose).not.toHaveBeenCalled();

  answer(VAULT);
  await expect.element(buttonWith('Khôi phục dữ liệu này')).toBeEnabled();
  await userEvent.keyboard('{Escape}');
  expect(onClose).toHaveBeenCalledOnce();
  expect(bridge.sent('backup.cancelRestore')).toHaveLength(1);
});
