/*
 * Drives the new task dialog in a real browser page, through the same store, router and dialog
 * switch that the program uses, with a fake bridge in place of the main process. Each test opens
 * the dialog at some path, types and clicks as a user would, then looks at the requests that the
 * bridge received or at the store. The bridge and the workspaces are set up anew before each test,
 * and single tests replace an answer to hold a request back or to refuse it.
 */
import { addDays, toDateKey } from '@qor/core/dates';
import { MemoryRouter } from 'react-router';
import { beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import '../../ui/base.css';
import type { WorkspaceDetails, WorkspaceRecord } from '../../../shared/records/workspaces';
import { useAppState } from '../../client/app-state';
import { useUiStore } from '../../client/ui-state';
import { holdsDraft } from '../../client/use-draft';
import { type FakeBridge, installFakeBridge, refuse } from '../../testing/fake-bridge';
import { openVault } from '../../testing/open-vault';
import { ToastLayer } from '../../ui/toast-layer';
import { keepTypedText } from '../keep-typed-text';
import { GlobalDialog } from '../layout/app-layout';

/**
 * Taken once when the module loads, so it doesn't follow when a test moves the clock.
 */
const TODAY = toDateKey(new Date());
const YESTERDAY = addDays(TODAY, -1);

const workspace = (id: string, isArchived = false) => ({ id, name: `Không gian ${id}`, isArchived });
/**
 * The order matters: p is the first open workspace and thus the default, a is the other open one,
 * and old is archived and must never be offered.
 */
const WORKSPACES = [workspace('p'), workspace('a'), workspace('old', true)] as WorkspaceRecord[];

let bridge: FakeBridge;

beforeAll(keepTypedText);

beforeEach(() => {
  openVault({ workspaces: WORKSPACES });
  // Shared by the two answers below: create adds to the array that details hands out, so an option
  // made in a test is there when the details are read again. A new array for each test keeps them
  // apart.
  const options: WorkspaceDetails['classifications'][number]['options'] = [];
  bridge = installFakeBridge({
    workspaces: {
      details: ({ id }) => {
        // Only a has a classification, which lets a test switch to p and see the field disappear.
        const classifications = id === 'a' ? [{ id: 'c1', name: 'Khách hàng', options }] : [];
        return { id, classifications } as unknown as WorkspaceDetails;
      },
    },
    classificationOptions: {
      create: ({ name, color }) => {
        options.push({ id: 'o1', name, color });
        // Announces the change as the main process would, so that the details are read again and
        // the select gets an entry for o1.
        bridge.push('data:changed');
        return { id: 'o1' };
      },
    },
    tasks: { create: () => ({ id: 't1' }) },
  });
});

/**
 * The store is set before rendering, so the dialog is there from the first render. The props
 * become starting values of the form, and the toast layer is needed to see the text of a refusal.
 */
async function openAt(path: string, props = {}): Promise<void> {
  useUiStore.getState().openDialog('newTask', props);
  await render(
    <MemoryRouter initialEntries={[path]}>
      <GlobalDialog />
      <ToastLayer />
    </MemoryRouter>,
  );
}

/**
 * The last task sent, or undefined when none was.
 */
const created = () => bridge.sent('tasks.create').at(-1);

it('puts a task into the workspace on screen, with an option made on the spot', async () => {
  await openAt('/w/a/board');
  await userEvent.keyboard('Nộp tờ khai');
  const client = page.getByRole('combobox', { name: 'Khách hàng' });
  const newOption = page.getByRole('textbox', { name: 'Thêm giá trị cho Khách hàng' });

  await client.selectOptions('+ Tạo giá trị mới…');
  // Escape has to give up only the option, not the whole dialog. The list of create requests below
  // holds a single entry, which proves that this text was never sent.
  await userEvent.keyboard('Nhầm{Escape}');
  await expect.element(client).toHaveFocus();
  await client.selectOptions('+ Tạo giá trị mới…');
  await expect.element(newOption).toHaveFocus();
  await userEvent.keyboard('Hoàng Gia{Enter}');
  await expect.element(client).toHaveValue('o1');
  expect(bridge.sent('classificationOptions.create')).toEqual([
    { classificationId: 'c1', name: 'Hoàng Gia', color: 'blue' },
  ]);

  await page.getByRole('button', { name: 'Thêm', exact: true }).click();
  await expect.poll(() => useUiStore.getState().dialog).toBeNull();
  // The start was left at today, which is sent as null. The option made above arrives as a pair of
  // ids.
  expect(created()).toEqual({
    title: 'Nộp tờ khai',
    workspaceId: 'a',
    notes: '',
    startDate: null,
    dueDate: null,
    priority: 0,
    classify: [{ classificationId: 'c1', optionId: 'o1' }],
  });
});

it('waits for an option that only the press on its button leaves', async () => {
  // Does nothing until the handler below has run and replaced it, so the test waits for the
  // option's request before it calls answer.
  let answer = () => {};
  bridge.answer({
    classificationOptions: {
      create: () => new Promise((resolve) => (answer = () => resolve({ id: 'o2' }))),
    },
  });
  await openAt('/w/a/board');
  await userEvent.keyboard('Gọi khách');
  await page.getByRole('combobox', { name: 'Khách hàng' }).selectOptions('+ Tạo giá trị mới…');
  await userEvent.keyboard('Minh Long');
  // The option's text was not confirmed with Enter, so the press on this button has to get it made
  // first.
  await page.getByRole('button', { name: 'Thêm', exact: true }).click();
  await expect.poll(() => bridge.sent('classificationOptions.create')).toHaveLength(1);
  // The option's id isn't known yet, so the task must not have been sent.
  expect(created()).toBeUndefined();
  answer();
  await expect.poll(created).toMatchObject({ classify: [{ classificationId: 'c1', optionId: 'o2' }] });
});

it('keeps its text until it is sent or cancelled, however else the dialog goes, but not the day', async () => {
  const { openDialog, openTask } = useUiStore.getState();
  const title = page.getByRole('textbox', { name: 'Tên công việc' });
  await openAt('/');
  await userEvent.keyboard('Một việc dài');
  // A click in the corner, outside the dialog, closes it without cancelling.
  await userEvent.click(document.documentElement, { position: { x: 5, y: 5 } });
  await expect.element(title).not.toBeInTheDocument();
  // Nobody changed the start date, so on reopening it must show the new day, 01/01/2027, and not
  // the day on which the text was typed.
  vi.setSystemTime(new Date(2027, 0, 1));
  openDialog('newTask', { dueDate: TODAY });
  await expect.element(title).toHaveValue('Một việc dài');
  await expect.element(page.getByRole('textbox', { name: 'Ngày bắt đầu' })).toHaveValue('01/01/2027');
  openTask('t1');
  await expect.element(title).not.toBeInTheDocument();
  // The draft outlives the component: no dialog is on screen at this point.
  expect(holdsDraft()).toBe(true);
  // The program is about to ask whether it may end.
  window.dispatchEvent(new Event('beforeunload', { cancelable: true }));
  // The event has brought the dialog back, so the user sees what would be lost.
  await expect.element(title).toHaveValue('Một việc dài');

  // Takes away p, the workspace of the kept draft. The form has to move to a, the only open one
  // left, without losing its title.
  useAppState.setState({ workspaces: WORKSPACES.slice(1) });
  openDialog('newTask');
  await expect.element(title).toHaveValue('Một việc dài');
  await expect.element(page.getByRole('combobox', { name: 'Không gian' })).toHaveValue('a');
  // The close button counts as cancelling, so this time the draft goes.
  await page.getByRole('button', { name: 'Đóng' }).click();
  expect(holdsDraft()).toBe(false);
  openDialog('newTask');
  await expect.element(title).toHaveValue('');
});

it('begins a task on the day that was refused until its due date was corrected', async () => {
  // Next year, so that the dates below lie after today whenever the test runs.
  const year = Number(TODAY.slice(0, 4)) + 1;
  await openAt('/');
  await userEvent.keyboard('Quyết toán');
  await userEvent.fill(page.getByRole('textbox', { name: 'Hạn' }), `3/1/${year}`);
  // Typed as day and month: the 4th of January lies after the due date of the 3rd and is refused.
  // Once the due date is the 8th, the text still in the field becomes valid and is sent.
  await userEvent.fill(page.getByRole('textbox', { name: 'Ngày bắt đầu' }), `4/1/${year}`);
  await userEvent.fill(page.getByRole('textbox', { name: 'Hạn' }), `8/1/${year}`);
  await page.getByRole('button', { name: 'Thêm', exact: true }).click();
  await expect.poll(created).toMatchObject({ startDate: `${year}-01-04`, dueDate: `${year}-01-08` });
});

it('forgets the options of a workspace that is chosen no more', async () => {
  await openAt('/w/a/list');
  await page.getByRole('combobox', { name: 'Khách hàng' }).selectOptions('Không có');
  // Changing the workspace empties the options, so no entry for c1 may reach the task in p.
  await page.getByRole('combobox', { name: 'Không gian' }).selectOptions('Không gian p');
  await expect.element(page.getByText('Khách hàng')).not.toBeInTheDocument();
  await userEvent.fill(page.getByRole('textbox', { name: 'Tên công việc' }), 'Việc');
  await page.getByRole('button', { name: 'Thêm', exact: true }).click();
  await expect.poll(created).toMatchObject({ workspaceId: 'p', classify: [] });
});

// The first and last paths name no workspace, and the middle one names an archived one, which
// takes no new tasks.
it.each(['/', '/w/old/list', '/documents'])('begins with the first open workspace at %s', async (path) => {
  await openAt(path);
  await expect.element(page.getByRole('combobox', { name: 'Không gian' })).toHaveValue('p');
});

it('takes a task that was due before today, and keeps the form when it is refused', async () => {
  bridge.answer({ tasks: { create: () => refuse('START_AFTER_DUE') } });
  await openAt('/', { dueDate: YESTERDAY });
  await userEvent.keyboard('Việc trễ{Enter}');
  await expect.element(page.getByText('Ngày bắt đầu phải trước hoặc trùng với hạn.')).toBeVisible();
  // Today's start would lie after yesterday's due date, so the form sends null and leaves the
  // choice to the main process.
  expect(created()).toMatchObject({ startDate: null, dueDate: YESTERDAY });

  bridge.answer({ tasks: { create: () => ({ id: 't1' }) } });
  // Sent from the same form without typing again, which works only if the refusal kept the draft.
  // This button opens the new task instead of just closing the dialog.
  await page.getByRole('button', { name: 'Thêm và chia giai đoạn' }).click();
  await expect.poll(() => useUiStore.getState()).toMatchObject({ dialog: null, openTaskId: 't1' });
});
