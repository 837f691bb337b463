/*
 * Drives the whole activity page against a fake bridge, checking what it requests and what it
 * exports. The first test follows the limit as the list grows and falls back when filters change.
 * The second inspects the saved sheets, including how far back the work log reaches and when it is
 * left out. Both start from an address that names one workspace.
 */
import { addDays, startOfDay, toDateKey } from '@qor/core/dates';
import { MemoryRouter } from 'react-router';
import { expect, it } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { IpcPayload } from '../../../shared/ipc-contract';
import type { ActivityEntry } from '../../../shared/records/activity';
import type { WorkLogEntry } from '../../../shared/records/reports';
import { installFakeBridge } from '../../testing/fake-bridge';
import { button } from '../../testing/finders';
import { openVault } from '../../testing/open-vault';
import { workspaceDetails } from '../../testing/task-details';
import { ActivityPage } from './activity-page';

const TODAY = toDateKey(new Date());

/**
 * The age in days doubles as the id, so entries of one list need different ages. Starting at
 * midnight makes the exported time a fixed 00:00.
 */
const entry = (daysAgo: number): ActivityEntry => ({
  id: String(daysAgo),
  subject: 'document',
  subjectId: 'paper',
  title: 'Tờ trình',
  action: 'status',
  oldValue: 'draft',
  newValue: 'submitted',
  createdAt: startOfDay(addDays(TODAY, -daysAgo)),
  isDeleted: false,
  workspaceName: 'Kế toán An Bình',
  workspaceColor: 'teal',
});

async function openPage(items: ActivityEntry[]) {
  // The workspace is archived on purpose: the filter must still offer it, because the address has
  // chosen it.
  openVault({ workspaces: [workspaceDetails({ isArchived: true })] as never });
  // Listed newest first, as the page expects the log to arrive: the title meaning "after" precedes
  // the one meaning "before".
  const log = ['Sau', 'Trước'].map((title) => ({ kind: 'done', at: Date.now(), title }) as WorkLogEntry);
  const bridge = installFakeBridge({
    activity: { list: () => ({ items, hasMore: true }) },
    reports: {
      // Serves one entry per call. Offset 0 reports more and offset 1 does not, so the export has
      // to page twice.
      log: ({ offset = 0 }) => ({ items: [log[offset]!], hasMore: offset === 0, isTruncated: false }),
    },
    tables: { save: () => ({ canceled: false }) },
  });
  await render(
    <MemoryRouter initialEntries={['/activity?workspace=office']}>
      <ActivityPage />
    </MemoryRouter>,
  );
  return bridge;
}

it('shows the workspace of its address, grows to 500 entries, and starts anew with every filter', async () => {
  const bridge = await openPage([entry(0)]);
  // A function, so that each poll looks at the latest request instead of one captured early.
  const asked = () => bridge.sent('activity.list').at(-1);
  await expect.element(page.getByLabelText('Mọi không gian')).toHaveDisplayValue('Kế toán An Bình');
  // The page begins with 50 entries and adds 50 a press: 50 + 9 × 50 = 500, where the button gives
  // way to the closing note.
  for (let step = 0; step < 9; step++) await button('Tải thêm').click();
  await expect.element(page.getByText('Đã hiện 500 hoạt động.')).toBeVisible();
  expect(asked()).toEqual({ workspaceId: 'office', limit: 500 });

  await button('Giấy tờ').click();
  // The limit is back at 50 although the list had grown to 500.
  await expect.poll(asked).toEqual({ workspaceId: 'office', subject: 'document', limit: 50 });
  await button('Xóa bộ lọc').click();
  // Clearing also removes the workspace from the address, so nothing but the limit is left in the
  // request.
  await expect.poll(asked).toEqual({ limit: 50 });
});

it('exports the work log of at most three years beside the history, unless that is narrowed', async () => {
  const bridge = await openPage([entry(0), entry(1500)]);
  // `count` is the total of saves so far, since the bridge keeps all it was sent; waiting for it
  // ensures that the newest save is the one returned.
  async function save(count: number) {
    await button('Xuất nhật ký').click();
    await button('Lưu ra Excel').click();
    await expect.poll(() => bridge.sent('tables.save')).toHaveLength(count);
    return bridge.sent('tables.save').at(-1) as IpcPayload<'tables', 'save'>;
  }

  const { title, sheets } = await save(1);
  expect(title).toBe('Nhật ký làm việc - Kế toán An Bình');
  // The last of the two calls, hence offset 1. The oldest entry is 1500 days old, but the range
  // stops at 1098.
  expect(bridge.sent('reports.log').at(-1)).toEqual({
    workspaceId: 'office',
    from: addDays(TODAY, -1098),
    to: TODAY,
    limit: 500,
    offset: 1,
  });
  const [history, log] = sheets;
  expect(history!.note).toBe('Kế toán An Bình   |   Mọi thời gian');
  // The bridge says that more entries exist, so the sheet opens with a note that it holds just 2.
  // Two days give two group rows.
  expect(history!.blocks[0]).toMatchObject({
    text: [expect.stringContaining('Chỉ có 2 hoạt động')],
    rows: [
      { kind: 'group' },
      ['00:00', 'Giấy tờ', 'Tờ trình', 'Trạng thái: Nháp → Đã trình', 'Kế toán An Bình'],
      { kind: 'group' },
      expect.anything(),
    ],
  });
  // The log came newest first and must be written oldest first.
  expect(JSON.stringify(log)).toMatch(/Trước.*Sau/);

  // A chosen kind of action narrows the history, so the work log is dropped and one sheet remains.
  await page.getByLabelText('Mọi thao tác').selectOptions('Tạo mới');
  expect((await save(2)).sheets).toHaveLength(1);
});
