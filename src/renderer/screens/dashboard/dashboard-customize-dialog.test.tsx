/*
 * Makes several changes in the dialog before the first save is answered, and checks that none is
 * lost, then that the reset brings back the usual cards. A fake bridge stands in for the settings
 * and lets the test decide when each save ends.
 */
import { DEFAULT_SETTINGS, type Settings } from '@qor/core/settings';
import { expect, it } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { installFakeBridge } from '../../testing/fake-bridge';
import { openVault } from '../../testing/open-vault';
import { DashboardCustomizeDialog } from './dashboard-customize-dialog';

it('keeps every quick choice, and goes back to the usual cards', async () => {
  // One function for each update sent; calling it ends that save.
  const answers: (() => void)[] = [];
  openVault();
  const bridge = installFakeBridge({
    settings: {
      update: (patch) =>
        new Promise<Settings>((resolve) => {
          // Answers with the defaults plus this patch alone, so a choice survives just if the
          // patch carries it.
          answers.push(() => resolve({ ...DEFAULT_SETTINGS, ...patch }));
        }),
    },
  });
  await render(<DashboardCustomizeDialog onClose={() => {}} />);
  const calendar = page.getByRole('checkbox', { name: 'Lịch' });
  await calendar.click();
  await page.getByRole('checkbox', { name: 'Tiến độ' }).click();
  await page.getByRole('button', { name: 'Đưa lên: Cần chú ý' }).click();
  const chosen = {
    dashboardHidden: ['calendar', 'progress'],
    dashboardOrder: expect.arrayContaining(['upcoming', 'running']),
  };
  // The last update holds all three changes although no save has ended yet.
  expect(bridge.sent('settings.update').at(-1)).toEqual(chosen);
  for (const answer of answers) answer();
  await expect.element(calendar).not.toBeChecked();

  await page.getByRole('button', { name: 'Về mặc định' }).click();
  // The last entry belongs to the reset, which was sent by the click before.
  answers.at(-1)!();
  await expect.element(calendar).toBeChecked();
  expect(bridge.sent('settings.update').at(-1)).toEqual({ dashboardHidden: [], dashboardOrder: [] });
});
