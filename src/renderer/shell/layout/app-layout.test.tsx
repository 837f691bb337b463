/*
 * Renders the whole layout in a real browser against a fake bridge and checks what a user meets
 * there: shortcuts, focus, sidebar, backup notice, user's menu and a new workspace. Before each
 * test the app state gets two workspaces and a new bridge is installed; a test then changes single
 * answers with bridge.answer and announces new data with bridge.push. The only screen inside the
 * layout prints its path, so navigation is checked by reading that text.
 */
import { DEFAULT_PROFILE } from '@qor/core/account';
import { MemoryRouter, Route, Routes, useLocation } from 'react-router';
import { beforeEach, expect, it } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import '../../ui/base.css';
import type { WorkspaceRecord } from '../../../shared/records/workspaces';
import { useAppState } from '../../client/app-state';
import { type FakeBridge, installFakeBridge, refuse } from '../../testing/fake-bridge';
import { openVault } from '../../testing/open-vault';
import { ToastLayer } from '../../ui/toast-layer';
import { AppLayout } from './app-layout';

const PERSONAL: WorkspaceRecord = {
  id: 'p',
  name: 'Cá nhân',
  kind: 'personal',
  color: 'slate',
  description: '',
  isArchived: false,
  openTasks: 0,
};
/**
 * The count of open tasks becomes part of the link's accessible name, which is why a test looks
 * for 'Công ty Minh An 23'.
 */
const COMPANY: WorkspaceRecord = {
  ...PERSONAL,
  id: 'a',
  name: 'Công ty Minh An',
  kind: 'company',
  openTasks: 23,
};

let bridge: FakeBridge;

beforeEach(() => {
  openVault({ workspaces: [PERSONAL, COMPANY] });
  bridge = installFakeBridge({
    account: { get: () => ({ profile: DEFAULT_PROFILE }) },
    update: { state: () => refuse('INTERNAL') },
    workspaces: { list: () => [PERSONAL, COMPANY] },
  });
});

function Place() {
  const { pathname } = useLocation();
  return <p>Đang ở {pathname}</p>;
}

/**
 * The router starts at '/', and the '*' route takes any path, so /settings, /account and /w/n/list
 * all end in Place without the real screens.
 */
const renderLayout = () =>
  render(
    <MemoryRouter>
      <Routes>
        <Route element={<AppLayout />}>
          <Route path="*" element={<Place />} />
        </Route>
      </Routes>
      <ToastLayer />
    </MemoryRouter>,
  );

it('opens dialogs and settings by keyboard, but nothing over an open dialog', async () => {
  await renderLayout();
  await userEvent.keyboard('{Control>}f{/Control}');
  await expect.element(page.getByRole('dialog', { name: 'Tìm kiếm' })).toBeVisible();
  // The search dialog is modal now, so the shortcut handler returns before it looks up the key,
  // and there is still one dialog.
  await userEvent.keyboard('{Control>}n{/Control}');
  expect(document.querySelectorAll('dialog')).toHaveLength(1);
  // Escape has to come first: the comma, too, does nothing while a modal dialog is open.
  await userEvent.keyboard('{Escape}{Control>},{/Control}');
  await expect.element(page.getByText('Đang ở /settings')).toBeVisible();
});

it('begins with the focus in the screen, as after the lock screen', async () => {
  await renderLayout();
  // Nothing has the focus when the layout mounts, so Screen finds the body active and focuses its
  // main area.
  await expect.element(page.getByRole('main')).toHaveFocus();
});

it('offers to lock only what has a password, and archived workspaces only when there are some', async () => {
  await renderLayout();
  await expect.element(page.getByRole('link', { name: 'Công ty Minh An 23' })).toBeVisible();
  const lock = page.getByRole('button', { name: 'Khóa QOR' });
  const archive = page.getByText('Đã lưu trữ');
  await expect.element(lock).not.toBeInTheDocument();
  await expect.element(archive).not.toBeInTheDocument();

  // The store changes under a layout that is already mounted, so the lock button and the archive
  // have to appear without a new render call.
  useAppState.setState({
    vault: { state: 'unlocked', hasPassword: true, recoveryKeyConfirmed: true },
    workspaces: [PERSONAL, { ...COMPANY, isArchived: true }],
  });
  await expect.element(lock).toBeVisible();
  await expect.element(page.getByRole('link', { name: 'Công ty Minh An' })).not.toBeInTheDocument();
  // An archived workspace has no link until this section is opened.
  await archive.click();
  await expect.element(page.getByRole('link', { name: 'Công ty Minh An' })).toBeVisible();
});

it('tells that backups have stopped, and why, until that is closed or has changed', async () => {
  // Months count from 0 in Date.UTC, so this is 2 January 2026, which the notice writes as 2/1/26.
  const stopped = { since: Date.UTC(2026, 0, 2), cause: 'disk_full' } as const;
  bridge.answer({ backup: { state: () => ({ stopped, lostFiles: 0 }) } });
  await renderLayout();
  const notice = page.getByRole('region', { name: 'Sao lưu cần bạn xem lại' });
  await expect.element(notice).toHaveTextContent(/mới nhất: .*2\/1\/26\. Ổ đĩa đã đầy/);
  await notice.getByRole('button', { name: 'Xem phần Sao lưu' }).click();
  await expect.element(page.getByText('Đang ở /settings')).toBeVisible();
  await notice.getByRole('button', { name: 'Đóng' }).click();
  // The state read after this push is the same as the one that was closed, so the notice has to
  // stay away.
  bridge.push('data:changed');
  await expect.element(notice).not.toBeInTheDocument();
  // Going from 0 to 3 lost files makes it a different state, so closing the earlier notice no
  // longer hides it.
  bridge.answer({ backup: { state: () => ({ stopped, lostFiles: 3 }) } });
  bridge.push('data:changed');
  await expect.element(notice).toHaveTextContent(/3 tệp đính kèm đã biến mất/);
});

it("closes the user's menu on Escape, on a press elsewhere and on a choice", async () => {
  await renderLayout();
  const toggle = page.getByRole('button', { name: 'Thêm thông tin của bạn' });
  const account = page.getByRole('link', { name: 'Tài khoản' });

  await toggle.click();
  // One Tab from the toggle leads to the first entry, and Escape has to give the focus back to the
  // toggle, or keyboard users would lose their place.
  await userEvent.keyboard('{Tab}');
  await expect.element(account).toHaveFocus();
  await userEvent.keyboard('{Escape}');
  await expect.element(account).not.toBeInTheDocument();
  await expect.element(toggle).toHaveFocus();

  await toggle.click();
  await page.getByText('Đang ở /').click();
  await expect.element(account).not.toBeInTheDocument();

  await toggle.click();
  await account.click();
  await expect.element(page.getByText('Đang ở /account')).toBeVisible();
  await expect.element(account).not.toBeInTheDocument();
});

it('goes to the list of a new workspace, which the sidebar already shows', async () => {
  const created = { ...COMPANY, id: 'n', name: 'Dự án Cầu Rồng' };
  bridge.answer({
    workspaces: {
      create: ({ name }) => {
        // The first name is refused as taken, so the dialog must stay open with the message and
        // let the user send another name.
        if (name === COMPANY.name) refuse('CONFLICT');
        return { id: created.id };
      },
      // The app state starts without workspace 'n'; this answer holds it, so a sidebar that reads
      // the list again finds it.
      list: () => [PERSONAL, created],
    },
  });
  await renderLayout();
  await page.getByRole('button', { name: 'Không gian mới' }).click();
  // Typing starts without a click on a field, so this also needs the name to have the focus as
  // soon as the dialog opens.
  await userEvent.keyboard(`${COMPANY.name}{Enter}`);
  await expect.element(page.getByText(/^Không thể thực hiện: tên đã được dùng/)).toBeVisible();
  await page.getByLabelText('Tên').fill(created.name);
  await page.getByLabelText('Loại').selectOptions('Dự án');
  await page.getByRole('radio', { name: 'Cam' }).click();
  await userEvent.click(page.getByRole('button', { name: 'Tạo không gian' }));

  await expect.element(page.getByText('Đang ở /w/n/list')).toBeVisible();
  // The attempt with the taken name came earlier, so the last call is the one to compare. The
  // labels chosen, 'Dự án' and 'Cam', are sent as 'project' and 'orange'.
  expect(bridge.sent('workspaces.create').at(-1)).toEqual({
    name: created.name,
    kind: 'project',
    color: 'orange',
  });
  await expect
    .element(page.getByRole('link', { name: created.name }))
    .toHaveAttribute('aria-current', 'page');
});
