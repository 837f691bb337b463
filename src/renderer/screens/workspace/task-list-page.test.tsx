/*
 * Runs the task list in a real browser against a fake bridge, and checks both what the page shows
 * and what it asks for. Each test sets `answer` to decide what `tasks.list` returns, opens the
 * page, acts on it by its visible Vietnamese texts and reads the latest request through `asked`.
 * The last two tests measure the layout instead, at window sizes they set and put back.
 */
import { monthBounds, shiftMonth, toDateKey } from '@qor/core/dates';
import { formatDay } from '@qor/core/formats';
import { beforeEach, expect, it, onTestFinished } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { TaskRecord } from '../../../shared/records/tasks';
import { useAppState } from '../../client/app-state';
import { useUiStore } from '../../client/ui-state';
import { type FakeBridge, installFakeBridge, refuse } from '../../testing/fake-bridge';
import { button, buttonWith } from '../../testing/finders';
import { openVault } from '../../testing/open-vault';
import { openWorkspace } from '../../testing/open-workspace';
import { taskDetails, workspaceDetails } from '../../testing/task-details';
import type { TaskListRequest } from './list/task-filters';
import { WorkspaceTaskList } from './task-list-page';

/**
 * The first seven characters of today's key are its year and month, the form that `shiftMonth` is
 * given below.
 */
const MONTH = toDateKey(new Date()).slice(0, 7);

let bridge: FakeBridge;
/**
 * The bridge calls this variable anew for each request, so a test can replace it after
 * `beforeEach` has installed the bridge.
 */
let answer: (request: TaskListRequest) => { items?: TaskRecord[]; total: number };

beforeEach(() => {
  openVault();
  answer = () => ({ total: 0 });
  bridge = installFakeBridge({
    workspaces: {
      details: () =>
        workspaceDetails({
          classifications: [
            { id: 'c', name: 'Khách hàng', options: [{ id: 'o', name: 'Hoàng Gia', color: 'rose' }] },
          ],
        }),
    },
    tasks: {
      // The empty `items` come first, so an answer with just a total still yields a list, while an
      // answer with items of its own replaces them.
      list: (request) => ({ items: [], ...answer(request) }),
      create: () => ({ id: 'new' }),
    },
  });
});

const open = () => openWorkspace(<WorkspaceTaskList />);
/**
 * Looks up the newest request at each call, which is why it can be handed to `expect.poll`. Before
 * the first request it gives undefined, whatever the cast says.
 */
const asked = () => bridge.sent('tasks.list').at(-1) as TaskListRequest;

it('counts the tasks outside the period, and shows them', async () => {
  // The page asks for several counts, told apart by their request: 2 tasks run through the period,
  // 5 belong to it and 12 exist in all. That leaves 12 - 5 - 2 = 5 for other periods, the number
  // in the second text.
  answer = ({ period, presence }) => ({ total: presence === 'running' ? 2 : period ? 5 : 12 });
  await open();
  await expect.element(page.getByText('5 công việc, thêm 2 việc kéo dài qua kỳ này')).toBeVisible();
  await expect.element(page.getByText('Còn 5 công việc phù hợp ở thời gian khác.')).toBeVisible();

  await buttonWith('Xem tất cả').click();
  await expect.element(page.getByText('12 công việc')).toBeVisible();
  // No `period` is left in the request, but `openOnly` stays: showing all time must not bring in
  // finished tasks.
  expect(asked()).toEqual({
    workspaceId: 'office',
    sort: 'due',
    optionIds: [],
    parentId: null,
    openOnly: true,
    limit: 50,
    offset: 0,
  });
});

it('searches all time, steps and finished tasks included', async () => {
  const step = taskDetails({ parentId: 'p', parentTitle: 'Quyết toán thuế', title: 'Ký tờ khai' });
  // Open tasks alone give 1 match and all tasks give 4, so the notice has to speak of 4 - 1 = 3
  // finished ones.
  answer = ({ search, openOnly }) => ({ items: search ? [step] : [], total: openOnly ? 1 : 4 });
  await open();
  await page.getByRole('searchbox').fill('ký ');
  await expect.element(page.getByText('Quyết toán thuế')).toBeVisible();
  await expect.element(page.getByText('Đang tìm trong mọi thời gian.')).toBeVisible();
  await expect.element(page.getByText('Có 3 việc đã xong cũng phù hợp.')).toBeVisible();
  await buttonWith('Hiện cả việc đã xong').click();
  // The space typed after the word is trimmed. `parentId: null` is gone, so steps can match too,
  // and `openOnly` is gone once finished tasks are asked for.
  await expect.poll(asked).toEqual({
    workspaceId: 'office',
    sort: 'due',
    optionIds: [],
    search: 'ký',
    limit: 50,
    offset: 0,
  });
});

it('shows every task of a chosen status, and drops one filter or all', async () => {
  await open();
  await buttonWith('Bộ lọc').click();
  await page.getByRole('combobox', { name: 'Mọi trạng thái' }).selectOptions('Xong');
  await page.getByRole('combobox', { name: 'Khách hàng: tất cả' }).selectOptions('Hoàng Gia');
  await buttonWith('Bộ lọc 2').click();
  await expect.poll(asked).toMatchObject({ statusId: 'done', optionIds: ['o'] });
  // The chosen status is a finished one, so a request for open tasks only would contradict it.
  expect(asked().openOnly).toBeUndefined();

  await buttonWith('Bỏ lọc Khách hàng: Hoàng Gia').click();
  await expect.poll(asked).toMatchObject({ statusId: 'done', optionIds: [] });
  await expect.element(page.getByText('Không có công việc phù hợp với bộ lọc')).toBeVisible();
  // The filter bar and the empty state can both offer this button, and a locator that matches
  // twice can't be clicked; hence `first`.
  await buttonWith('Xóa bộ lọc').first().click();
  await expect.element(page.getByText('Chưa có công việc nào')).toBeVisible();
});

it('is as it was left when the screen has been locked', async () => {
  const { unmount } = await open();
  await button('Năm').click();
  await page.getByRole('searchbox').fill('thuế');
  // The order matters: the vault is locked before the page unmounts, and that is what keeps the
  // search and the period. The second unmount below happens with the vault open, and the search is
  // then empty.
  useAppState.setState({ vault: { state: 'locked', hasPassword: true, recoveryKeyConfirmed: true } });
  await unmount();
  openVault();
  const again = await open();
  await expect.element(page.getByRole('searchbox')).toHaveValue('thuế');
  await expect.element(button('Năm')).toHaveAttribute('aria-pressed', 'true');
  await again.unmount();
  await open();
  await expect.element(page.getByRole('searchbox')).toHaveValue('');
});

it('plans a new task for the whole of a coming month, and adds none to the past', async () => {
  await open();
  const next = monthBounds(shiftMonth(MONTH, 1));
  await buttonWith('Tới một tháng').click();
  const name = `Thêm công việc có hạn ${formatDay(next.to)} rồi nhấn Enter`;
  await page.getByRole('textbox', { name }).fill('Nộp tờ khai');
  // The first attempt is refused, so the typed title must survive next to one toast. Only the
  // second attempt, which succeeds, may clear the field.
  bridge.answer({ tasks: { create: () => refuse('DISK_FULL') } });
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => useUiStore.getState().toasts).toHaveLength(1);
  await expect.element(page.getByRole('textbox', { name })).toHaveValue('Nộp tờ khai');

  bridge.answer({ tasks: { create: () => ({ id: 'new' }) } });
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('textbox', { name })).toHaveValue('');
  expect(bridge.sent('tasks.create').at(-1)).toEqual({
    workspaceId: 'office',
    title: 'Nộp tờ khai',
    startDate: next.from,
    dueDate: next.to,
  });

  await buttonWith('Về tháng này').click();
  await buttonWith('Lùi một tháng').click();
  // The search field has the role `searchbox`, so it doesn't count here: no `textbox` means that
  // the field for new tasks is gone.
  await expect.element(page.getByRole('textbox')).not.toBeInTheDocument();
});

it('loads more up to 500 tasks', async () => {
  // With 1 item of 900, the list is always shorter than its total. When the button disappears at
  // the end, it must be because of the limit and not because everything is loaded.
  answer = () => ({ items: [taskDetails()], total: 900 });
  await open();
  await buttonWith('Tất cả').click();
  // Nine rounds, from 50 to 450, each waiting for its request before the next click; the last
  // click asks for 500.
  for (let limit = 50; limit < 500; limit += 50) {
    await expect.poll(() => asked().limit).toBe(limit);
    await buttonWith('Tải thêm').click();
  }
  await expect.poll(() => asked().limit).toBe(500);
  await expect.element(buttonWith('Tải thêm')).not.toBeInTheDocument();
});

it('opens the steps of a task in place', async () => {
  const task = taskDetails({ subtaskTotal: 1 });
  const step = taskDetails({ id: 's', parentId: 'task', parentTitle: task.title, title: 'Ký tờ khai' });
  // One function answers three kinds of request: tasks running through the period get none, a
  // request with a parent gets the step, and the top level gets the task.
  answer = ({ parentId, presence }) =>
    presence === 'running' ? { total: 0 } : { items: [parentId ? step : task], total: 1 };
  await open();
  await buttonWith(`Mở việc con của ${task.title}`).click();
  const steps = page.getByRole('list', { name: `Việc con của ${task.title}` });
  await steps.getByRole('button', { name: 'Ký tờ khai' }).click();
  expect(useUiStore.getState().openTaskId).toBe('s');
  await buttonWith(`Thu gọn việc con của ${task.title}`).click();
  await expect.element(steps).not.toBeInTheDocument();
});

it('gives the title the room in the smallest window, and shows every label of a task', async () => {
  const { innerWidth, innerHeight } = window;
  // What the sidebar and the margins leave of 900 pixels.
  await page.viewport(590, 600);
  // Registered right after the resize, so the old size returns even when an expectation below
  // fails.
  onTestFinished(() => page.viewport(innerWidth, innerHeight));
  const names = ['Công ty TNHH Nội thất Gỗ Việt', 'Chờ khách', 'Bảo hiểm', 'Ngân hàng'];
  // The first name becomes the option of a classification and the other three become tags, so both
  // kinds of label are covered.
  const [client, ...tags] = names.map((name) => ({
    id: name,
    name,
    color: 'blue' as const,
    classificationId: 'c',
  }));
  const task = taskDetails({
    title: 'Đối chiếu công nợ với Công ty Hoàng Gia',
    code: 'KT-485',
    priority: 3,
    options: [client!],
    tags,
  });
  answer = ({ presence }) => (presence ? { total: 0 } : { items: [task], total: 1 });
  await open();
  // Asks the browser what lies 2 pixels inside the label's left edge, at half its height. A label
  // that is clipped or covered gets another element back and counts as hidden.
  const isInSight = (name: string) => {
    const label = page.getByText(name).element();
    const { left, top, height } = label.getBoundingClientRect();
    return document.elementFromPoint(left + 2, top + height / 2) === label;
  };
  // With `content-visibility: auto`, a row is at no point of the page until a frame has found it in view.
  await expect.poll(() => names.filter(isInSight)).toEqual(names);
  const row = page.getByRole('listitem').element();
  // The title must get more than three quarters of the row: in a row of 560 pixels, more than 420.
  expect(page.getByText(task.title).element().clientWidth).toBeGreaterThan(row.clientWidth * 0.75);
});

it('lets a long title run through the empty columns of its row, and wrap where they are taken', async () => {
  const { innerWidth, innerHeight } = window;
  await page.viewport(1280, 820);
  // What the sidebar and the margins leave of it.
  document.body.style.width = '968px';
  onTestFinished(() => {
    document.body.style.width = '';
    return page.viewport(innerWidth, innerHeight);
  });
  const title = 'Gia hạn chữ ký số của Công ty TNHH MTV Nông sản Đắk Lắk trong tháng 12';
  // The same title twice: the first task has neither steps nor priority, so it fits on one line;
  // the second fills those columns and has to wrap.
  const items = [taskDetails({ title }), taskDetails({ id: 'staged', title, subtaskTotal: 2, priority: 3 })];
  answer = ({ presence }) => (presence ? { total: 0 } : { items, total: 2 });
  await open();
  // Turns a height into lines of 20 pixels: 20 gives 1 and 40 gives 2, and rounding absorbs small
  // differences.
  const linesOf = (text: Element) => Math.round(text.clientHeight / 20);
  await expect.poll(() => page.getByText(title).elements().map(linesOf)).toEqual([1, 2]);
});
