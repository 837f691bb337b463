/*
 * Renders the account page against a fake bridge and checks the two halves of it: which patches
 * the profile form sends, and which facts about the computer appear. The bridge holds a profile of
 * its own, so a saved patch travels the full way round: from a field to the bridge, then back to
 * the page through the pushed event and a fresh read.
 */
import { DEFAULT_PROFILE, type Profile } from '@qor/core/account';
import { MemoryRouter } from 'react-router';
import { beforeEach, expect, it } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { WorkspaceRecord } from '../../../shared/records/workspaces';
import { type FakeBridge, installFakeBridge, refuse } from '../../testing/fake-bridge';
import { openVault } from '../../testing/open-vault';
import { AccountPage } from './account-page';

const WORKSPACE: WorkspaceRecord = {
  id: 'a',
  name: 'Công ty Minh An',
  kind: 'company',
  color: 'slate',
  description: '',
  isArchived: false,
  openTasks: 0,
};

let bridge: FakeBridge;

beforeEach(() => {
  let profile: Profile = { ...DEFAULT_PROFILE, displayName: 'Nguyễn Thị Ánh', phone: '0900' };
  // One of the two workspaces is archived, so the page has to count 1.
  openVault({ workspaces: [WORKSPACE, { ...WORKSPACE, id: 'b', isArchived: true }] });
  bridge = installFakeBridge({
    account: {
      get: () => ({ profile }),
      updateProfile: (patch) => {
        profile = { ...profile, ...patch };
        // The push comes after the new profile is stored, so that whoever reads it again gets the
        // changed one.
        bridge.push('data:changed');
        return undefined;
      },
    },
    app: { info: () => ({ version: '1.4.0', platform: 'win32' }) },
    storage: { get: () => refuse('INTERNAL') },
  });
});

const renderPage = () =>
  render(
    <MemoryRouter>
      <AccountPage />
    </MemoryRouter>,
  );

it('saves each part of the profile by itself', async () => {
  await renderPage();
  await expect.element(page.getByText('NÁ')).toBeVisible();
  await page.getByLabelText('Họ và tên').fill('Lê Bình');
  // Moving on to this field takes the focus off the name, and Tab takes it off the phone.
  await page.getByLabelText('Điện thoại').fill('');
  await userEvent.tab();
  await page.getByRole('radio', { name: 'Cam' }).click();
  await expect.element(page.getByText('LB')).toBeVisible();
  await expect.element(page.getByRole('radio', { name: 'Cam' })).toBeChecked();
  expect(bridge.sent('account.updateProfile')).toEqual([
    { displayName: 'Lê Bình' },
    { phone: '' },
    { color: 'orange' },
  ]);
});

it('tells about this computer what it can find out', async () => {
  await renderPage();
  const facts = page.getByRole('region', { name: 'Thiết bị này' });
  // The closing "$" proves that no storage row follows the workspace count when the size is
  // refused.
  await expect
    .element(facts)
    .toHaveTextContent(/Phiên bản ứng dụng1\.4\.0Hệ điều hànhWindowsKhông gian đang dùng1$/);
});
