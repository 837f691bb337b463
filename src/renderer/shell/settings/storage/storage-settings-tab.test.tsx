/*
 * Drives the storage settings tab in a real browser page, with a fake bridge answering the storage
 * calls. Each test starts from openTab, which opens a vault, installs the bridge and waits for the
 * loaded summary, then clicks through the tab as a user would. Results are read from the page, the
 * last toast and the list of calls the bridge received. Answers are swapped in the middle of a
 * test to play a failure followed by a success.
 */
import { expect, it } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { StorageFileEntry, StorageSummary } from '../../../../shared/records/storage';
import { installFakeBridge, refuse } from '../../../testing/fake-bridge';
import { buttonWith, lastToast } from '../../../testing/finders';
import { openVault } from '../../../testing/open-vault';
import { StorageFilesDialog } from './storage-files-dialog';
import { StorageSettingsTab } from './storage-settings-tab';

const KB = 1024;
const NONE = { count: 0, bytes: 0 };

/**
 * The parts add up to the total of 1000 KB: 1 for documents, 300 and 99 for templates and reports,
 * 100 overhead and 500 database, so 10 KB is one percent. The free disk space is one byte below 2
 * GiB, just enough to count as low.
 */
const SUMMARY: StorageSummary = {
  totalBytes: 1000 * KB,
  filesBytes: 0,
  overheadBytes: 100 * KB,
  databaseBytes: 500 * KB,
  database: { fileBytes: 500 * KB, walBytes: 0, overheadBytes: 0, freeBytes: 300 * KB, canCompact: true },
  backups: NONE,
  earlierBytes: 0,
  disk: { totalBytes: 100 * KB ** 3, freeBytes: 2 * KB ** 3 - 1 },
  kinds: {
    document: { count: 1, bytes: KB },
    task: NONE,
    template: { count: 2, bytes: 300 * KB },
    report: { count: 1, bytes: 99 * KB },
    removed: NONE,
  },
  hasFilelessRemoved: false,
  workspaces: [],
  largest: [],
  unused: {
    database: { count: 1, bytes: 300 * KB },
    snapshots: { count: 1, bytes: 300 * KB },
    orphans: { count: 4, bytes: 400 * KB },
    versions: NONE,
    removed: NONE,
    earlier: NONE,
  },
};

/**
 * The awaited text adds the counts of all kinds, 1 + 2 + 1, and proves that the summary has
 * arrived before a test goes on.
 */
async function openTab(files: StorageFileEntry[] = []) {
  openVault();
  const bridge = installFakeBridge({
    storage: {
      get: () => SUMMARY,
      // The total and the bytes cover all matches, while the items are one page of them, so a
      // caller can tell that more is to be loaded.
      files({ search = '', offset = 0, limit = 0 }) {
        const found = files.filter(({ fileName }) => fileName.includes(search));
        return { items: found.slice(offset, offset + limit), total: found.length, bytes: found.length * KB };
      },
    },
  });
  await render(<StorageSettingsTab />);
  await expect.element(page.getByText('4 tệp đang lưu')).toBeVisible();
  return bridge;
}

/**
 * The dot closing the file name keeps the name of file 1 from being the start of that of file 10
 * when text is searched.
 */
const backup = (index: number, isNewest = false): StorageFileEntry => ({
  kind: 'backup',
  fileKind: 'manual',
  id: `b${index}`,
  fileName: `bản ${index}.`,
  sizeBytes: KB,
  createdAt: 0,
  isCurrent: false,
  isNewest,
});

it('tells the parts with their shares, what can be freed, and a disk that is nearly full', async () => {
  await openTab();
  // The first two lists in page order are the legend and the cleanup rows; any later list is
  // ignored.
  const [legend, cleanup] = page
    .getByRole('list')
    .elements()
    .map((list) => [...list.children].map(({ textContent }) => textContent));
  // Documents hold 1 of 1000 KB, which is above zero but below one percent. Templates and reports
  // share a row with 399 KB, rounded to 40%, and the database row includes the overhead: 500 + 100
  // gives 60%.
  expect(legend).toEqual([
    expect.stringMatching(/^Tệp giấy tờ1 tệp.*< 1%$/),
    expect.stringMatching(/^Tệp đính kèm công việc0 tệp.*B0%$/),
    expect.stringMatching(/^Mẫu tờ trình và mẫu báo cáo3 tệp.*399.0 KB40%$/),
    expect.stringMatching(/^Cơ sở dữ liệu.*600.0 KB60%$/),
    expect.stringMatching(/^Bản sao lưu trên máy/),
  ]);
  // The unused groups with nothing in them, such as versions, have no row.
  expect(cleanup!.map((text) => text.slice(0, 9))).toEqual(['4 tệp thừ', '1 bản chụ', 'Chỗ trống']);
  await expect.element(page.getByText('Ổ đĩa sắp đầy.')).toBeVisible();
});

it('stays open when compacting fails, and counts anew when it is done', async () => {
  const bridge = await openTab();
  await buttonWith('Nén dữ liệu').click();
  // The card and the dialog have a button with the same text, so this one is looked up inside the
  // dialog.
  const compact = page.getByRole('dialog').getByRole('button', { name: 'Nén dữ liệu' });
  bridge.answer({ storage: { compact: () => refuse('DISK_FULL') } });
  await compact.click();
  await expect.poll(lastToast).toMatchObject({ tone: 'danger' });
  bridge.answer({ storage: { compact: () => ({ bytes: 300 * KB }) } });
  await compact.click();
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  expect(lastToast()?.text).toBe('Đã nén, giải phóng 300.0 KB');
  // One request on opening and one after the success; the refused attempt asked for no new
  // summary.
  expect(bridge.sent('storage.get')).toHaveLength(2);
});

it('spares the newest backup, keeps the choice through a search and a failure, and removes only after asking', async () => {
  const bridge = await openTab([backup(0, true), backup(1), backup(2)]);
  await buttonWith('Bản sao lưu trên máy').click();
  // Three backups exist, but the newest cannot be chosen, which leaves 2.
  await page.getByLabelText('Chọn tất cả (2)').click();
  await page.getByRole('searchbox').fill('không có');
  await expect.element(page.getByText('Không có tệp phù hợp')).toBeVisible();

  // The dialog is found by a title that counts 2 files, so each run also checks that the choice
  // survived what came before: first the search without matches, then the refusal.
  async function remove(): Promise<void> {
    await buttonWith('Xóa vĩnh viễn').click();
    await page
      .getByRole('dialog', { name: 'Xóa vĩnh viễn 2 tệp' })
      .getByRole('button', { name: 'Xóa' })
      .click();
  }
  bridge.answer({ storage: { remove: () => refuse('INTERNAL') } });
  await remove();
  bridge.answer({ storage: { remove: () => ({ removed: 1, bytes: KB, failed: 1 }) } });
  await remove();
  await expect.element(page.getByText('Chưa chọn tệp nào')).toBeVisible();
  expect(lastToast()).toMatchObject({
    text: expect.stringMatching(/^Đã xóa 1 tệp.* 1 tệp không xóa được/),
    tone: 'danger',
  });
  // Both attempts sent the same two files, and b0, the newest, is in neither.
  const items = ['b1', 'b2'].map((id) => ({ kind: 'backup', id }));
  expect(bridge.sent('storage.remove')).toEqual([{ items }, { items }]);
});

it('loads on while it is scrolled, and chooses no more files than one removal takes', async () => {
  await openTab(Array.from({ length: 520 }, (_, index) => backup(index)));
  await buttonWith('Bản sao lưu trên máy').click();
  const rows = () => document.querySelectorAll('dialog li');
  // Each poll scrolls the last row into view, which makes the list load its next page, until all
  // 520 rows are there.
  await expect
    .poll(() => {
      [...rows()].at(-1)?.scrollIntoView();
      return rows().length;
    })
    .toBe(520);
  const all = page.getByLabelText('Chọn tất cả (520)');
  await all.click();
  // All was cut off at 500 of the 520, and clicking one more file leaves the count there. The next
  // click on all clears the choice instead of filling it up.
  await page.getByLabelText('Chọn bản 519.').click();
  await expect.element(page.getByText('Đã chọn 500 tệp')).toBeVisible();
  await all.click();
  await expect.element(page.getByText('Chưa chọn tệp nào')).toBeVisible();
});

it.each(['task', 'document', 'template'] as const)('brings a removed %s back', async (fileKind) => {
  const owner = { ownerId: 'o', ownerTitle: 'Hợp đồng', workspaceName: null, canRestoreOwner: true };
  const bridge = await openTab([{ ...backup(0), ...owner, kind: 'removed', fileKind }]);
  await render(<StorageFilesDialog title="Tệp" kinds={['removed']} unusedOnly onClose={() => {}} />);
  await page.getByRole('button', { name: 'Khôi phục: Hợp đồng' }).click();
  // The channel is built from the kind, so a task is expected to call tasks.restore with the id of
  // the owner, not that of the file.
  await expect.poll(() => bridge.calls.at(-1)).toEqual([`${fileKind}s.restore`, { id: 'o' }]);
});
