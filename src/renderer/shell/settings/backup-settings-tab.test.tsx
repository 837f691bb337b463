/*
 * Drives the backup tab in a browser against a fake bridge. Tests change `backups` to decide what
 * the next list call returns, and push progress events as the main process would. Between them
 * they cover a backup started here, one started elsewhere, a failed one, the export dialog and the
 * size setting.
 */
import { DEFAULT_SETTINGS } from '@qor/core/settings';
import { beforeEach, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { BackupListItem, BackupResult } from '../../../shared/records/backups';
import { type FakeBridge, installFakeBridge, refuse } from '../../testing/fake-bridge';
import { buttonWith, lastToast } from '../../testing/finders';
import { holdTime } from '../../testing/held-time';
import { openVault } from '../../testing/open-vault';
import { BackupSettingsTab } from './backup-settings-tab';

const WRITTEN: BackupResult = { sizeBytes: 1024, fileCount: 9, missingFiles: 0 };
/**
 * 1024 bytes are shown as "1.0 KB", the text by which the tests find this item.
 */
const LISTED: BackupListItem = { fileName: 'a', sizeBytes: 1024, createdAt: 0, isAutomatic: true };

let bridge: FakeBridge;
let backups: BackupListItem[];

// `list` reads `backups` at each call, so a test can assign a new array later without another
// bridge. Exports count as cancelled by default.
beforeEach(() => {
  openVault();
  backups = [];
  bridge = installFakeBridge({
    backup: { list: () => backups, exportTo: () => ({ canceled: true }) },
    settings: { update: (patch) => ({ ...DEFAULT_SETTINGS, ...patch }) },
  });
});

const progress = page.getByText(/^Đang sao lưu/);
const push = (percent: number) => bridge.push('backup:progress', { percent });

it('follows its own backup to the answer, and lists it', async () => {
  // Stands in until `create` is called, which swaps in the promise's `resolve`; the test then
  // decides when the backup is answered.
  let answer = (_: BackupResult) => {};
  bridge.answer({
    backup: {
      create: () =>
        new Promise((resolve) => {
          answer = resolve;
        }),
    },
  });
  await render(<BackupSettingsTab />);
  await expect.element(page.getByText('Chưa có bản sao lưu nào.')).toBeVisible();
  await buttonWith('Sao lưu ngay').click();
  await expect.element(progress).toHaveTextContent('Đang sao lưu… 0%');
  await expect.element(buttonWith('Khôi phục')).toBeDisabled();
  // At 100 % the progress stays visible, because a backup started here ends with its answer and
  // not with its last event.
  push(100);
  await expect.element(progress).toHaveTextContent('Đang sao lưu… 100%');

  // Must come before the answer, which makes the tab load the list again.
  backups = [LISTED];
  answer({ ...WRITTEN, missingFiles: 3 });
  await expect.element(page.getByText('1.0 KB')).toBeVisible();
  await expect.element(progress).not.toBeInTheDocument();
  expect(lastToast()).toMatchObject({
    text: 'Đã tạo bản sao lưu. 3 tệp đính kèm bị thiếu nên không có trong bản sao lưu.',
    tone: 'danger',
  });
});

it('can be used again after a failed backup', async () => {
  // The refusal must still end the progress, or the buttons would stay disabled.
  bridge.answer({ backup: { create: () => refuse('DISK_FULL') } });
  await render(<BackupSettingsTab />);
  await buttonWith('Sao lưu ngay').click();
  await expect.poll(lastToast).toMatchObject({ text: expect.stringMatching(/^Ổ đĩa đã đầy/) });
  await expect.element(buttonWith('Sao lưu ngay')).toBeEnabled();
});

it('frees its buttons after a backup that nobody here started', async () => {
  await render(<BackupSettingsTab />);
  await expect.element(page.getByText('Chưa có bản sao lưu nào.')).toBeVisible();
  // Needed before the first push, so that the silence timer started there is one that
  // `runAllTimers` can fire.
  holdTime();
  push(99);
  await expect.element(buttonWith('Sao lưu ngay')).toBeDisabled();
  // Frees the buttons at once; the list follows only when the timer fires.
  push(100);
  await expect.element(buttonWith('Sao lưu ngay')).toBeEnabled();
  backups = [LISTED];
  vi.runAllTimers();
  await expect.element(page.getByText('1.0 KB')).toBeVisible();

  // Never reaches 100 %, so silence alone has to end it.
  push(40);
  await expect.element(progress).toBeVisible();
  vi.runAllTimers();
  await expect.element(progress).not.toBeInTheDocument();
});

it('exports without a passphrase or with a long enough one, and says nothing when that is given up', async () => {
  await render(<BackupSettingsTab />);
  // Enter sends the empty one and the one with eight characters. Seven are too few, so the form
  // holds them back and Escape closes the dialog.
  for (const passphrase of ['', '1234567', '12345678']) {
    await buttonWith('Xuất bản sao lưu di động').click();
    await userEvent.keyboard(`${passphrase}{Enter}{Escape}`);
    await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
    await expect.element(buttonWith('Xuất bản sao lưu di động')).toBeEnabled();
  }
  // `toEqual` takes an undefined property as absent, so an undefined passphrase matches `{}`.
  expect(bridge.sent('backup.exportTo')).toEqual([{}, { passphrase: '12345678' }]);
  expect(lastToast()).toBeUndefined();
});

it('offers a size that was set elsewhere beside its own', async () => {
  // 3000 MB is not among the fixed sizes; 3000 / 1024 is shown as "2.9 GB". Switching automatic
  // backups off disables the interval but leaves the size usable.
  openVault({ settings: { ...DEFAULT_SETTINGS, autoBackupEnabled: false, autoBackupMaxMb: 3000 } });
  await render(<BackupSettingsTab />);
  await expect.element(page.getByLabelText('Chu kỳ')).toBeDisabled();
  const size = page.getByLabelText('Tổng dung lượng tối đa');
  await expect.element(size).toHaveDisplayValue('2.9 GB');
  await size.selectOptions('Không giới hạn');
  expect(bridge.sent('settings.update')).toEqual([{ autoBackupMaxMb: 0 }]);
});
