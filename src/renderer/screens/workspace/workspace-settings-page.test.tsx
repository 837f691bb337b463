/*
 * Drives the whole settings page against a fake bridge and checks which calls reach it. Most
 * answers are fixed, but choice lists live in `lists`: their handlers change it and push
 * `data:changed`, so the page reloads what it has just saved. Several tests also assert that
 * nothing is sent yet, which proves that a question or a check comes before the call.
 */
import { beforeEach, expect, it } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { ChoiceListRecord } from '../../../shared/records/workspaces';
import { type FakeBridge, installFakeBridge } from '../../testing/fake-bridge';
import { button } from '../../testing/finders';
import { openVault } from '../../testing/open-vault';
import { openWorkspace } from '../../testing/open-workspace';
import { holdLoads } from '../../testing/slow-loads';
import { workspaceDetails } from '../../testing/task-details';
import { WorkspaceSettingsPage } from './workspace-settings-page';

/**
 * Some names, such as "Phòng ban", are offered in more than one section, so lookups have to be
 * narrowed to one.
 */
const section = (name: string) => page.getByRole('region', { name });

let bridge: FakeBridge;
/**
 * Handlers replace this array instead of changing it in place, and tests may set it directly,
 * followed by a push.
 */
let lists: ChoiceListRecord[];

beforeEach(async () => {
  // Wide enough for a toast to stand beside the settings.
  await page.viewport(1280, 800);
  openVault();
  lists = [];
  // Statuses, tags, document types and classifications share these three answers; statuses add
  // only `reorder`.
  const label = { create: () => ({ id: 'new' }), update: () => undefined, remove: () => undefined };
  bridge = installFakeBridge({
    workspaces: {
      details: () =>
        workspaceDetails({
          tags: [{ id: 'tag', name: 'Thuế', color: 'rose' }],
          classifications: [{ id: 'c', name: 'khách hàng', options: [] }],
          documentTypes: [{ id: 'type', name: 'Tờ trình', color: 'blue' }],
        }),
      // Archiving reads `waitingReminders` from this answer, so it can't be undefined; 0 keeps the
      // toast away.
      update: () => ({ waitingReminders: 0 }),
      remove: () => undefined,
    },
    statuses: { ...label, reorder: () => undefined },
    tags: label,
    documentTypes: label,
    classifications: label,
    choiceLists: {
      list: () => lists,
      create: ({ name }) => {
        lists = [...lists, { id: name, name, items: [] }];
        bridge.push('data:changed');
        return { id: name };
      },
      // The items sent replace the stored ones as a whole; without any, the list becomes empty.
      update: ({ id, items = [] }) => {
        lists = lists.map((list) => (list.id === id ? { ...list, items } : list));
        bridge.push('data:changed');
      },
    },
    backup: { exportWorkspace: () => ({ sizeBytes: 1, fileCount: 1, missingFiles: 2 }) },
  });
});

it('moves a status again before the first move is loaded', async () => {
  // While loads are held, each key press has to build on the order sent before it. "Xong" goes
  // from third to second, then to first. The third press finds it at the top and sends the same
  // order again.
  holdLoads();
  await openWorkspace(<WorkspaceSettingsPage />);
  await expect.element(button('Lên: Cần làm')).toBeDisabled();
  button('Lên: Xong').element().focus();
  await userEvent.keyboard('{Enter}{Enter}{Enter}');
  expect(bridge.sent('statuses.reorder')).toEqual(
    [
      ['todo', 'done', 'doing'],
      ['done', 'todo', 'doing'],
      ['done', 'todo', 'doing'],
    ].map((orderedIds) => ({ workspaceId: 'office', orderedIds })),
  );
});

it('asks where the tasks of a status go, and before it removes a tag or a document type', async () => {
  await openWorkspace(<WorkspaceSettingsPage />);
  await button('Xóa trạng thái: Cần làm').click();
  await page.getByRole('combobox', { name: 'Chuyển công việc sang' }).selectOptions('Xong');
  await button('Xóa trạng thái').click();
  expect(bridge.sent('statuses.remove')).toEqual([{ id: 'todo', moveToStatusId: 'done' }]);

  await button('Xóa: Thuế').click();
  // The first click only opens the question; the call is made by the confirming button.
  expect(bridge.sent('tags.remove')).toEqual([]);
  await button('Xóa').click();
  expect(bridge.sent('tags.remove')).toEqual([{ id: 'tag' }]);

  await button('Xóa: Tờ trình').click();
  expect(bridge.sent('documentTypes.remove')).toEqual([]);
  await button('Xóa').click();
  expect(bridge.sent('documentTypes.remove')).toEqual([{ id: 'type' }]);
});

it('adds a status of the chosen kind, and suggests classifications that are not there yet', async () => {
  await openWorkspace(<WorkspaceSettingsPage />);
  const statuses = section('Trạng thái công việc');
  const name = statuses.getByRole('textbox', { name: 'Thêm trạng thái' });
  await statuses.getByRole('combobox').selectOptions('Hoàn thành');
  await name.fill('Đã nộp');
  await userEvent.keyboard('{Enter}');
  await expect.element(name).toHaveValue('');
  // The category follows the kind chosen in the select, while the color is the default, as the
  // test picks none.
  expect(bridge.sent('statuses.create')).toEqual([
    { workspaceId: 'office', name: 'Đã nộp', color: 'slate', category: 'done' },
  ]);

  const classifications = section('Phân loại');
  // The workspace already has "khách hàng" in small letters, so the suggestion with a capital must
  // be gone: the comparison ignores case. `exact` keeps this lookup from matching the existing
  // entry's own buttons.
  await expect
    .element(classifications.getByRole('button', { name: 'Khách hàng', exact: true }))
    .not.toBeInTheDocument();
  // A double click must still create only one classification.
  await classifications.getByRole('button', { name: 'Phòng ban' }).dblClick();
  expect(bridge.sent('classifications.create')).toEqual([{ workspaceId: 'office', name: 'Phòng ban' }]);
});

it('opens a new choice list and takes a column of cells as its values', async () => {
  await openWorkspace(<WorkspaceSettingsPage />);
  await section('Danh sách chọn cho mẫu').getByRole('button', { name: 'Phòng ban' }).click();
  const input = page.getByRole('textbox', { name: 'Thêm giá trị cho Phòng ban' });
  // `dispatchEvent` returns false when a handler has prevented the default, so `paste` is true
  // exactly when the page took the text over itself.
  const paste = (text: string) => {
    const clipboardData = new DataTransfer();
    clipboardData.setData('text/plain', text);
    const event = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true });
    return !input.element().dispatchEvent(event);
  };
  await expect.element(input).toBeVisible();
  // A single cell, even with its line break, is left to the browser as ordinary text. Several
  // lines are taken over: they are trimmed and the blank one is dropped, so three values remain.
  expect(paste('một ô\r\n')).toBe(false);
  expect(paste('Kế toán\r\n Kho \r\n\r\nKinh doanh\r\n')).toBe(true);
  const values = page.getByRole('list', { name: 'Giá trị của Phòng ban' }).getByRole('listitem');
  await expect
    .poll(() => values.elements().map(({ textContent }) => textContent))
    .toEqual(['1Kế toán', '2Kho', '3Kinh doanh']);

  // Moving the third value up gives "Kế toán, Kinh doanh, Kho"; removing "Kho" leaves two, and the
  // new one joins at the end.
  await button('Đưa lên: Kinh doanh').click();
  await button('Bỏ khỏi danh sách: Kho').click();
  await input.fill('Nhân sự');
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => lists[0]?.items).toEqual(['Kế toán', 'Kinh doanh', 'Nhân sự']);

  // The list starts one short of 200, so only the first of the three pasted values fits and the
  // input is then disabled. `slice(198)` shows the last old value and the one that was added.
  lists = [{ ...lists[0]!, items: Array.from({ length: 199 }, (_, index) => `Phòng ${index}`) }];
  bridge.push('data:changed');
  await expect.element(page.getByText('Phòng 198')).toBeInTheDocument();
  paste('một\nhai\nba');
  await expect.element(input).toBeDisabled();
  expect(lists[0]!.items.slice(198)).toEqual(['Phòng 198', 'một']);
});

it('backs the workspace up with a passphrase of eight characters or none', async () => {
  await openWorkspace(<WorkspaceSettingsPage />);
  // Types into whatever has the focus, so it relies on the dialog focusing its field when it
  // opens.
  const start = async (passphrase: string) => {
    await button('Sao lưu không gian').click();
    await userEvent.keyboard(`${passphrase}{Enter}`);
  };
  await start('12345');
  expect(bridge.sent('backup.exportWorkspace')).toEqual([]);
  // Five characters were refused but stayed in the field, so three more make the eight that are
  // accepted.
  await userEvent.keyboard('678{Enter}');
  await expect
    .element(page.getByText('Đã sao lưu không gian. 2 tệp đính kèm bị thiếu nên không có trong bản sao lưu.'))
    .toBeVisible();
  bridge.answer({ backup: { exportWorkspace: () => ({ canceled: true }) } });
  // An empty passphrase is left out of the request instead of being sent as an empty text.
  await start('');
  expect(bridge.sent('backup.exportWorkspace')).toEqual([
    { workspaceId: 'office', passphrase: '12345678' },
    { workspaceId: 'office' },
  ]);
});

it('leaves a workspace before it removes it', async () => {
  await openWorkspace(<WorkspaceSettingsPage />);
  await button('Xóa không gian').click();
  // The button on the page and the one that confirms have the same name, so the search is limited
  // to the dialog.
  await page.getByRole('dialog').getByRole('button', { name: 'Xóa không gian' }).click();
  await expect.poll(() => bridge.sent('workspaces.remove')).toEqual([{ id: 'office' }]);
  // With the settings page gone, no heading is left, not even the dialog's.
  await expect.element(page.getByRole('heading')).not.toBeInTheDocument();
});

it('offers neither another kind nor the removal of the personal workspace', async () => {
  bridge.answer({ workspaces: { details: () => workspaceDetails({ kind: 'personal' }) } });
  await openWorkspace(<WorkspaceSettingsPage />);
  await expect.element(page.getByText(/^Mỗi người có một không gian cá nhân/)).toBeVisible();
  await expect.element(button('Xóa không gian')).not.toBeInTheDocument();
  // `nth` counts from 0, so this asks for a second select of that name: one may remain elsewhere
  // on the page, but not the workspace's own as well.
  await expect
    .element(page.getByRole('combobox', { name: 'Loại', exact: true }).nth(1))
    .not.toBeInTheDocument();
});
