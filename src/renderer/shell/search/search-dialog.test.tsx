/*
 * Runs the search dialog through the store and GlobalDialog, with a fake bridge whose task answers
 * are held back until the test releases them. That opens up the time between question and answer,
 * in which the dialog must not yet claim that nothing was found.
 */
import { beforeEach, expect, it } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { TaskRecord } from '../../../shared/records/tasks';
import { useUiStore } from '../../client/ui-state';
import { installFakeBridge } from '../../testing/fake-bridge';
import { holdTime } from '../../testing/held-time';
import { openVault } from '../../testing/open-vault';
import { GlobalDialog } from '../layout/app-layout';

/**
 * Carries some of a task's fields, hence the double cast.
 */
const TASK = {
  id: 't1',
  title: 'Nộp tờ khai thuế',
  workspaceName: 'Công ty Minh An',
  statusName: 'Đang làm',
  statusCategory: 'in_progress',
  statusColor: 'blue',
  priority: 0,
  tags: [],
  options: [],
  subtaskTotal: 0,
} as unknown as TaskRecord;

const NO_DOCUMENTS = { items: [], total: 0, statuses: {}, named: [] };

beforeEach(() => openVault());

it('searches once for a word, says that nothing was found only after an answer, and opens a result by keys', async () => {
  holdTime();
  let answer = () => {};
  const bridge = installFakeBridge({
    tasks: {
      list: ({ search }) =>
        new Promise((resolve) => {
          const items = search === 'thuế' ? [TASK] : [];
          // Each call of list replaces answer, so it releases the latest search. One match gives a
          // total of 4, so 3 more results are announced.
          answer = () => resolve({ items, total: 4 * items.length });
        }),
    },
    documents: { list: () => NO_DOCUMENTS as never },
  });
  const searches = () => bridge.sent('tasks.list').map((payload) => (payload as { search: string }).search);
  const nothingFound = page.getByText('Không tìm thấy công việc hay giấy tờ nào.');

  useUiStore.getState().openDialog('search');
  await render(<GlobalDialog />);
  await userEvent.keyboard('xyz');
  // Three keys, one search: x or xy must not be sent on the way.
  await expect.poll(searches).toEqual(['xyz']);
  await expect.element(nothingFound).not.toBeInTheDocument();
  answer();
  await expect.element(nothingFound).toBeVisible();

  await page.getByRole('textbox').fill(' thuế ');
  // The spaces around the word are cut before it is sent.
  await expect.poll(searches).toEqual(['xyz', 'thuế']);
  answer();
  await expect.element(page.getByText(TASK.title)).toBeVisible();
  await expect.element(page.getByText('Còn 3 kết quả khác.')).toBeVisible();
  // One Tab has to lead from the input to the first result, and opening that also closes the
  // dialog.
  await userEvent.keyboard('{Tab}{Enter}');
  expect(useUiStore.getState()).toMatchObject({ dialog: null, openTaskId: 't1' });
});
