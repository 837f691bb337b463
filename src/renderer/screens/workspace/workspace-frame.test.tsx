import { createMemoryRouter, RouterProvider } from 'react-router';
import { expect, it } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { installFakeBridge, refuse } from '../../testing/fake-bridge';
import { workspaceDetails } from '../../testing/task-details';
import { PeriodPicker } from '../shared/period-picker';
import { useWorkspacePeriod } from './workspace-context';
import { WorkspaceRoute } from './workspace-frame';

function Tab() {
  return <PeriodPicker period={useWorkspacePeriod()} />;
}

it('keeps the period from tab to tab, and begins anew in another workspace', async () => {
  const bridge = installFakeBridge({
    workspaces: { details: ({ id }) => workspaceDetails({ id, name: `Công ty ${id}` }) },
  });
  // All three paths render the same tab, so a difference in the picker can come only from the
  // frame's state.
  const children = ['list', 'board', 'templates/:templateId/new'].map((path) => ({ path, element: <Tab /> }));
  const router = createMemoryRouter([{ path: 'w/:workspaceId', element: <WorkspaceRoute />, children }], {
    initialEntries: ['/w/a/list'],
  });
  await render(<RouterProvider router={router} />);
  const isBack = page.getByRole('button', { name: 'Về tháng này' });
  // Collects the text of whatever is marked as the current link. Comparing the whole array also
  // catches two tabs marked at once.
  const here = () => [...document.querySelectorAll('[aria-current]')].map(({ textContent }) => textContent);

  await page.getByRole('button', { name: 'Lùi một tháng' }).click();
  await page.getByRole('link', { name: 'Bảng công việc' }).click();
  await expect.element(isBack).toBeVisible();
  await expect.poll(here).toEqual(['Bảng công việc']);

  await router.navigate('/w/b/templates/t/new');
  await expect.element(page.getByRole('heading', { name: 'Công ty b' })).toBeVisible();
  await expect.element(isBack).not.toBeInTheDocument();
  // A page deeper down, `templates/t/new`, still marks its tab.
  expect(here()).toEqual(['Mẫu']);

  bridge.answer({ workspaces: { details: () => refuse('NOT_FOUND') } });
  await router.navigate('/w/c/list');
  await expect.element(page.getByText('Mục này không còn tồn tại.')).toBeVisible();
  await expect.element(page.getByRole('navigation')).not.toBeInTheDocument();
});
