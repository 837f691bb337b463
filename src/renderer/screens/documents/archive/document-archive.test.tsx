/*
 * Browser tests that drive the document archive over a fake bridge and check both what is on
 * screen and what was requested. The two `open…` helpers open a vault, install the bridge and then
 * render, and give back `asked`, which reads the newest `documents.list` request. Tests poll
 * `asked`, because a click reaches the bridge only after a new render, and typed text only after a
 * delay as well. Elements are found by their Vietnamese texts, so a changed wording breaks these
 * tests too.
 */
import { DEFAULT_SETTINGS } from '@qor/core/settings';
import { MemoryRouter } from 'react-router';
import { expect, it, onTestFinished } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import '../../../ui/base.css';
import type { IpcPayload } from '../../../../shared/ipc-contract';
import type { NamedStatusCount } from '../../../../shared/records/documents';
import type { WorkspaceRecord } from '../../../../shared/records/workspaces';
import { useAppState } from '../../../client/app-state';
import { useUiStore } from '../../../client/ui-state';
import { documentDetails, documentList } from '../../../testing/document-details';
import { installFakeBridge } from '../../../testing/fake-bridge';
import { buttonWith } from '../../../testing/finders';
import { openVault } from '../../../testing/open-vault';
import { workspaceDetails } from '../../../testing/task-details';
import { DocumentsPage } from '../documents-page';
import { NewDocumentDialog } from '../new-document-dialog';
import { DocumentTable } from './archive-views';
import { DocumentArchive } from './document-archive';
import { TakeOverNotice } from './take-over';

/**
 * The totals add up to the 1200 of `DOCUMENTS`. A `null` name stands for the plain status, so the
 * second entry shows up under the built-in label, as `Nháp 1000`.
 */
const NAMED: NamedStatusCount[] = [
  { status: 'submitted', name: 'Giám đốc xem', color: 'blue', total: 200 },
  { status: 'draft', name: null, color: null, total: 1000 },
];

/** Every second one has a file. */
const DOCUMENTS = Array.from({ length: 1200 }, (_, index) =>
  documentDetails({ id: `d${index}`, title: `Giấy ${index}`, fileCount: index % 2 }),
);

/**
 * Joins tone and text, so that one comparison checks both, as in `info: Đã xuất danh sách`.
 */
const toasts = () => useUiStore.getState().toasts.map(({ text, tone }) => `${tone}: ${text}`);

/**
 * Any search finds nothing here, which is how the tests reach the empty result. Otherwise `offset`
 * and `limit` cut a page out of `documents` while `total` stays the full length: with 1200
 * documents and a limit of 50, the answer holds 50 items and the button for more appears.
 */
async function openArchive(documents = DOCUMENTS) {
  openVault();
  const bridge = installFakeBridge({
    documents: {
      list: ({ search, offset = 0, limit = 0 }) =>
        search
          ? documentList([])
          : documentList(documents.slice(offset, offset + limit), { total: documents.length, named: NAMED }),
    },
    settings: { update: (patch) => ({ ...DEFAULT_SETTINGS, ...patch }) as never },
  });
  await render(
    <MemoryRouter>
      <DocumentArchive workspaceId="office" types={[{ id: 'letter', name: 'Công văn', color: 'blue' }]} />
    </MemoryRouter>,
  );
  // Once the total is visible the first list has arrived, so a test can click right away.
  await expect.element(page.getByText(`${documents.length} giấy tờ`)).toBeVisible();
  return { bridge, asked: () => bridge.sent('documents.list').at(-1) };
}

/**
 * The request of an archive with nothing chosen. `toEqual` ignores keys that are `undefined`, but
 * not `null` or an empty string, so this also proves that unset filters stay out of the request.
 */
const FIRST_PAGE = { workspaceId: 'office', sort: 'date', isAscending: false, limit: 50 };

it('filters by a status with or without a name, and keeps the chosen one in view when nothing has it', async () => {
  const { asked } = await openArchive();
  // More rows come from a higher limit, not from an offset. The filter chosen next must bring the
  // limit back to 50.
  await buttonWith('Tải thêm').click();
  await expect.poll(asked).toEqual({ ...FIRST_PAGE, limit: 100 });
  // `statusName: null` has to be in the request: it asks for drafts without a name of their own,
  // which is not the same as leaving the name open.
  await buttonWith('Nháp 1000').click();
  await expect.poll(asked).toEqual({ ...FIRST_PAGE, status: 'draft', statusName: null });
  await buttonWith('Giám đốc xem 200').click();
  await expect.poll(asked).toEqual({ ...FIRST_PAGE, status: 'submitted', statusName: 'Giám đốc xem' });

  // The search finds nothing, yet the chosen chip must remain, now with a count of 0, since it is
  // part of why the list is empty.
  await page.getByRole('searchbox').fill('xyz');
  await expect.element(buttonWith('Giám đốc xem 0')).toHaveAttribute('aria-pressed', 'true');
  await expect.element(buttonWith('Xuất hồ sơ')).not.toBeInTheDocument();
  await buttonWith('Xóa bộ lọc').click();
  await expect.poll(asked).toEqual(FIRST_PAGE);
});

it('keeps the focus in sight when its button goes, and out from under the heading of a month', async () => {
  // Sixty documents are one page of 50 and ten more, so a single press loads the rest and removes
  // the button that had the focus.
  await openArchive(DOCUMENTS.slice(0, 60));
  // The area that a screen scrolls in.
  const area = document.querySelector('.list-screen')!.parentElement!;
  // No app frame is rendered around the archive, so the scrolling area gets its size here. It has
  // to be too low for all rows, or nothing would scroll and nothing could be covered.
  Object.assign(area.style, { height: '500px', padding: '1.25rem', overflow: 'auto' });
  buttonWith('Tải thêm').element().focus();
  await userEvent.keyboard('{Enter}');
  // Titles count from 0, so `Giấy 50` is the first row of the second page.
  await expect.poll(() => document.activeElement!.textContent).toMatch(/^Giấy 50/);

  // Going backwards makes the browser scroll rows in at the top edge, where the heading of a month
  // can lie over them. `elementFromPoint` gives the topmost element near the corner of the focused
  // one; if that is not inside it, something covers it.
  for (let step = 0; step < 20; step += 1) {
    await userEvent.keyboard('{Shift>}{Tab}{/Shift}');
    const focused = document.activeElement!;
    const { x, y } = focused.getBoundingClientRect();
    expect(focused.contains(document.elementFromPoint(x + 9, y + 9))).toBe(true);
  }

  // The button that clears the filters disappears with the empty result, so the focus has to move
  // on to the search field.
  await page.getByRole('searchbox').fill('xyz');
  await buttonWith('Xóa bộ lọc').click();
  await expect.element(page.getByRole('searchbox')).toHaveFocus();
});

it('sorts the table and the cards as chosen, and the months always by date', async () => {
  const { asked } = await openArchive();
  await buttonWith('Xem dạng bảng').click();
  await page.getByRole('columnheader').getByRole('button', { name: 'Tên giấy tờ' }).click();
  await expect.poll(asked).toMatchObject({ sort: 'title', isAscending: true });
  // The months must ask by date, newest first, although the table was just sorted by title.
  await buttonWith('Xem theo tháng').click();
  await expect.poll(asked).toEqual(FIRST_PAGE);
  // The title order was only set aside, so the cards come up ascending and one press turns them
  // round. A newly chosen key starts in its own direction, which for the type is ascending again.
  await buttonWith('Xem dạng thẻ').click();
  await buttonWith('Đang xếp tăng dần').click();
  await expect.poll(asked).toMatchObject({ sort: 'title', isAscending: false });
  await page.getByLabelText('Sắp xếp theo').selectOptions('Loại');
  await expect.poll(asked).toMatchObject({ sort: 'type', isAscending: true });
});

it('exports every match to a workbook, and the files of all that have some', async () => {
  const { bridge } = await openArchive();
  bridge.answer({
    tables: { save: () => ({ canceled: false }) },
    documents: { exportFiles: () => ({ count: 499, failed: [{ fileName: 'a.pdf', code: 'INTERNAL' }] }) },
  });
  await buttonWith('Xuất hồ sơ').click();
  await buttonWith('Xuất danh sách ra Excel').click();
  await expect.poll(toasts).toEqual(['info: Đã xuất danh sách']);
  // Only 50 documents are on screen, so 1200 rows prove that the export fetches the others itself.
  const { columns, rows } = (bridge.sent('tables.save')[0] as IpcPayload<'tables', 'save'>).sheets[0]!
    .blocks[0]!;
  expect(columns!.filter(({ kind }) => kind === 'date')).toHaveLength(4);
  expect(rows).toHaveLength(1200);
  // The four date columns are the fifth to the eighth cell, with `null` for a day that is not set.
  // The last cell counts the files: 1199 is odd, so it is 1.
  expect(rows!.at(-1)).toEqual([
    'Giấy 1199',
    '',
    '',
    'Nháp',
    '2026-03-10',
    null,
    null,
    null,
    '',
    '',
    'Kế toán An Bình',
    1,
  ]);

  await buttonWith('Xuất hồ sơ').click();
  await buttonWith('Xuất tệp ra thư mục').click();
  await buttonWith('Chọn thư mục').click();
  // These numbers come from the bridge's answer, 499 saved and one failed, and not from the 600
  // ids that were sent.
  await expect.poll(() => toasts().at(-1)).toBe('danger: Đã xuất 499 tệp. 1 tệp không xuất được.');
  // Documents with an odd index have a file, so the ids run `d1`, `d3` and so on up to `d1199`,
  // all in one call.
  expect(bridge.sent('documents.exportFiles')).toEqual([
    { ids: Array.from({ length: 600 }, (_, index) => `d${2 * index + 1}`) },
  ]);
});

it('imports files as the chosen type, and names those that failed', async () => {
  const { bridge } = await openArchive();
  bridge.answer({
    documents: { importFiles: () => ({ ids: ['a'], failed: [{ fileName: 'hỏng.doc', code: 'INTERNAL' }] }) },
  });
  // The type chosen as a filter is also the type that the imported files get, as `typeId:
  // 'letter'` in the request below.
  await page.getByLabelText('Mọi loại').selectOptions('Công văn');
  await buttonWith('Lưu tệp có sẵn').click();
  await expect.poll(toasts).toEqual(['info: Đã lưu 1 giấy tờ vào kho']);
  // It stays to be read on every screen.
  await render(<TakeOverNotice />);
  await buttonWith('Xem từng tệp').click();
  await expect
    .element(page.getByRole('listitem').filter({ hasText: 'hỏng.doc' }))
    .toHaveTextContent('Có lỗi ngoài dự kiến');
  expect(bridge.sent('documents.importFiles')).toEqual([{ workspaceId: 'office', typeId: 'letter' }]);
});

it('cuts nothing in the side columns at the width from which all of them are shown', async () => {
  const { innerWidth, innerHeight } = window;
  await page.viewport(1280, 820);
  // The window is shared with the tests that follow, so its size is put back even when this test
  // fails.
  onTestFinished(() => page.viewport(innerWidth, innerHeight));
  const sides = {
    number: '128/2026/QĐ-MA',
    typeName: 'Đề xuất mua hàng',
    people: 'Công ty TNHH Phần mềm Sao Khuê',
    workspaceName: 'Kế toán An Bình',
  };
  await render(
    <MemoryRouter>
      {/* What the sidebar and the margins leave of it. */}
      <div style={{ width: 968 }}>
        <DocumentTable
          items={[documentDetails(sides)]}
          showWorkspace
          sort={{ key: 'date', isAscending: false }}
          onSort={() => undefined}
        />
      </div>
    </MemoryRouter>,
  );
  // Content that is larger than its box in either direction is cut. One pixel is allowed for,
  // because these sizes are rounded to whole numbers.
  const isCut = (text: string) => {
    const { scrollWidth, clientWidth, scrollHeight, clientHeight } = page.getByText(text).element();
    return scrollWidth > clientWidth + 1 || scrollHeight > clientHeight + 1;
  };
  // The filter keeps the texts that are cut, so a failure names them.
  await expect.poll(() => Object.values(sides).filter(isCut)).toEqual([]);
});

const WORKSPACES = ['home', 'office'].map((id) => ({ id, name: `Không gian ${id}` })) as WorkspaceRecord[];

/**
 * Opens the page that covers both workspaces. It can be called twice in one test: the second call
 * opens the vault again and mounts a new page, which then has only the kept choices to go by.
 */
async function openAllArchives() {
  openVault({ workspaces: WORKSPACES });
  const bridge = installFakeBridge({
    documents: { list: () => documentList([]) },
    workspaces: {
      details: ({ id }) =>
        workspaceDetails({ id, documentTypes: [{ id: 'letter', name: 'Công văn', color: 'blue' }] }),
    },
  });
  const { unmount } = await render(
    <MemoryRouter>
      <DocumentsPage />
    </MemoryRouter>,
  );
  return { unmount, asked: () => bridge.sent('documents.list').at(-1) };
}

it('still shows the workspace whose type it filters by when the screen has been locked', async () => {
  const { unmount } = await openAllArchives();
  await page.getByRole('combobox', { name: 'Mọi không gian' }).selectOptions('Không gian office');
  await page.getByRole('combobox', { name: 'Mọi loại' }).selectOptions('Công văn');
  // The choices have to outlast both the locked vault and the removal of the page.
  useAppState.setState({ vault: { state: 'locked', hasPassword: true, recoveryKeyConfirmed: true } });
  await unmount();
  const { asked } = await openAllArchives();
  await expect.poll(asked).toMatchObject({ workspaceId: 'office', typeId: 'letter' });
});

it('leaves a new document that was begun in the workspace that was chosen for it', async () => {
  await openAllArchives();
  // Locators look for their element each time they are used, so the same ones serve the first
  // dialog and the second.
  const add = () => buttonWith('Thêm giấy tờ').click();
  const title = page.getByRole('textbox', { name: 'Tên giấy tờ' });
  const workspace = page.getByRole('combobox', { name: 'Không gian', exact: true });
  await add();
  const first = await render(<NewDocumentDialog />);
  await title.fill('Đơn');
  await workspace.selectOptions('Không gian office');
  // The dialog goes without having been submitted, so the title and the workspace found below can
  // only come from the draft that was left.
  await first.unmount();
  await add();
  await render(<NewDocumentDialog />);
  await expect.element(title).toHaveValue('Đơn');
  await expect.element(workspace).toHaveValue('office');
});
