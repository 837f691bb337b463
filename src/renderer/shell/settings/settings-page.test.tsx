/*
 * Runs the settings page in a real browser against a fake bridge, behind a memory router that has
 * one other screen in its history. The tests open a tab through the query string, work the page by
 * its visible Vietnamese labels, and check what is shown and which settings.update calls were
 * sent. Before each test the default settings go into both the opened vault and the bridge's
 * update handler.
 */
import { DEFAULT_SETTINGS, type Settings } from '@qor/core/settings';
import { createMemoryRouter, RouterProvider } from 'react-router';
import { beforeEach, expect, it } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { useUiStore } from '../../client/ui-state';
import { type FakeBridge, installFakeBridge, refuse } from '../../testing/fake-bridge';
import { openVault } from '../../testing/open-vault';
import { SettingsPage } from './settings-page';

let bridge: FakeBridge;

beforeEach(() => {
  // Held in the closure of this call, so patches add up within one test and the next test starts
  // from the defaults again.
  let settings: Settings = { ...DEFAULT_SETTINGS };
  openVault({ settings });
  bridge = installFakeBridge({
    app: { startup: () => ({ isSupported: true, isBlocked: true }) },
    update: { state: () => refuse('INTERNAL') },
    settings: {
      // Answers with the whole merged settings, not just the patch.
      update: (patch) => {
        settings = { ...settings, ...patch };
        return settings;
      },
    },
  });
});

async function openSettings(search = '') {
  // A memory router starts at its last entry, so the settings are open and the overview lies one
  // step behind them, where navigate(-1) can reach it.
  const router = createMemoryRouter(
    [
      { path: '/', element: 'Tổng quan' },
      { path: '/settings', element: <SettingsPage /> },
    ],
    { initialEntries: ['/', `/settings${search}`] },
  );
  await render(<RouterProvider router={router} />);
  return router;
}

const sent = () => bridge.sent('settings.update');

// No tab, an unknown tab, and a name that every plain object inherits: the last would pass a
// lookup that did not ask for own keys.
it.each(['', '?tab=khong-co', '?tab=toString'])('opens the general tab for "%s"', async (search) => {
  await openSettings(search);
  await expect.element(page.getByRole('button', { name: 'Chung' })).toHaveAttribute('aria-pressed', 'true');
  await expect.element(page.getByLabelText('Giao diện')).toBeVisible();
});

it('goes back to the screen before the settings, whatever tabs were looked at', async () => {
  const router = await openSettings();
  await page.getByRole('button', { name: 'Thông báo' }).click();
  await page.getByRole('button', { name: 'Tập trung' }).click();
  // Two tabs were clicked. Had each added a history entry, the step back below would end on the
  // notifications tab.
  expect(router.state.location.search).toBe('?tab=focus');
  await expect.element(page.getByLabelText('Nghỉ ngắn (phút)')).toHaveValue(5);
  await router.navigate(-1);
  await expect.element(page.getByText('Tổng quan')).toBeVisible();
});

it('saves whole numbers within their bounds and forgets everything else', async () => {
  await openSettings('?tab=focus');
  const minutes = page.getByLabelText('Phiên tập trung (phút)');
  // The empty text and those with a dot fail the digits-only check, and 0 and 181 lie out of
  // bounds. "025" is valid but equals the saved 25, so it sends nothing either.
  for (const text of ['0', '181', '12.5', '1.000', '', '025']) {
    await minutes.fill(text);
    await userEvent.tab();
    await expect.element(minutes).toHaveValue(25);
  }
  expect(sent()).toEqual([]);
  await minutes.fill('30');
  // Filling the second field takes the focus from the first, which commits its 30; the tab key
  // then commits the 0.
  await page.getByLabelText('Mục tiêu mỗi ngày (phút)').fill('0');
  await userEvent.tab();
  expect(sent()).toEqual([{ focusMinutes: 30 }, { dailyFocusGoalMinutes: 0 }]);
});

it('shows the stored setting again when a change is refused', async () => {
  bridge.answer({ settings: { update: () => refuse('LOCKED') } });
  await openSettings('?tab=notifications');
  const silence = page.getByLabelText('Không làm phiền');
  await silence.click();
  await expect.poll(() => useUiStore.getState().toasts[0]?.text).toBe('QOR đang khóa.');
  await expect.element(silence).not.toBeChecked();
});

it('changes the hour of a quiet time and keeps its minutes, but never empties it', async () => {
  await openSettings('?tab=notifications');
  await page.getByLabelText('Không làm phiền').click();
  const hour = page.getByLabelText('Từ: giờ');
  // The empty choice sends nothing and the hour stays 22. The minutes then make it 22:30, and the
  // new hour 21:30.
  await hour.selectOptions('--');
  await expect.element(hour).toHaveValue('22');
  await page.getByLabelText('Từ: phút').selectOptions('30');
  await hour.selectOptions('21');
  expect(sent()).toEqual([{ dndEnabled: true }, { dndStart: '22:30' }, { dndStart: '21:30' }]);
});

it('asks the system again after each change of the start with it', async () => {
  await openSettings();
  const blocked = page.getByText(/^Windows đang tắt mục này/);
  await expect.element(blocked).toBeVisible();
  const openAtLogin = page.getByLabelText('Tự mở QOR khi đăng nhập Windows');
  await openAtLogin.click();
  await expect.element(blocked).not.toBeInTheDocument();
  await expect.element(page.getByLabelText(/^Khi tự mở/)).not.toBeInTheDocument();

  // The first click hid both the note and the field. With a different answer ready, the second
  // click shows the field without the note only if the page asks again instead of keeping the
  // first answer.
  bridge.answer({ app: { startup: () => ({ isSupported: true, isBlocked: false }) } });
  await openAtLogin.click();
  await expect.element(page.getByLabelText(/^Khi tự mở/)).toBeVisible();
  await expect.element(blocked).not.toBeInTheDocument();
});
