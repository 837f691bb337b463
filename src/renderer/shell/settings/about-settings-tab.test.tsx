/*
 * Checks the about tab against a fake bridge that supplies the app version and the maker's
 * details. The first test has sparse details and looks for what must be left out. The second adds
 * legal details, refuses the version call and reports being offline, and what is known must still
 * be shown.
 */
import { DEFAULT_DEVELOPER, type DeveloperDetails } from '@qor/core/developer';
import { beforeEach, expect, it } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { type FakeBridge, installFakeBridge, refuse } from '../../testing/fake-bridge';
import { AboutSettingsTab } from './about-settings-tab';

const DEVELOPER: DeveloperDetails = {
  ...DEFAULT_DEVELOPER,
  name: 'Trần Văn Phát',
  website: 'https://qor.example/',
};

let bridge: FakeBridge;

beforeEach(() => {
  bridge = installFakeBridge({
    app: { info: () => ({ version: '1.5.0-beta.1', platform: 'win32' }) },
    about: {
      get: () => ({ developer: DEVELOPER, fetchedAt: null, isOffline: false }),
      open: () => undefined,
    },
  });
});

const year = new Date().getFullYear();

it('offers only the ways to the maker that there are', async () => {
  await render(<AboutSettingsTab />);
  await expect.element(page.getByText('Bản thử nghiệm')).toBeVisible();
  // The website is shown as its bare host, without scheme or closing slash.
  await expect.element(page.getByText('qor.example', { exact: true })).toBeVisible();
  await expect.element(page.getByText('Email hỗ trợ')).not.toBeInTheDocument();
  await expect.element(page.getByText('Thông tin pháp lý')).not.toBeInTheDocument();
  await expect.element(page.getByText(`© ${year} Trần Văn Phát`)).toBeVisible();
  await page.getByRole('button', { name: 'Mở website' }).click();
  // The page sends the kind of link, not the address.
  expect(bridge.sent('about.open')).toEqual([{ kind: 'website' }]);
});

it('shows the legal details, and how old everything is while the maker cannot be reached', async () => {
  const legal = { ...DEVELOPER.legal, businessName: 'Hộ kinh doanh Phát', taxCode: '0123456789' };
  bridge.answer({
    app: { info: () => refuse('INTERNAL') },
    about: { get: () => ({ developer: { ...DEVELOPER, legal }, fetchedAt: null, isOffline: true }) },
  });
  await render(<AboutSettingsTab />);
  // With fetchedAt null there is no age to give, so the text must say that the details come with
  // the app.
  await expect.element(page.getByRole('status')).toHaveTextContent(/thông tin có sẵn trong ứng dụng/);
  await expect.element(page.getByText('0123456789')).toBeVisible();
  await expect.element(page.getByText('Địa chỉ')).not.toBeInTheDocument();
  await expect.element(page.getByText(`© ${year} Hộ kinh doanh Phát`)).toBeVisible();
  // The refused version call costs the version line, while the details above still appear.
  await expect.element(page.getByText(/^Phiên bản/)).not.toBeInTheDocument();
});
