/*
 * Runs the task drawer in a browser against a fake bridge and checks which patches it sends. The
 * bridge answers an update without changing the task, so a test can look at the time between
 * sending and loading; calling store then changes the task and announces it. Expected patches come
 * without the task's id, in the order they were sent. Most cases are about input that is faster
 * than the answer, about half-typed values, and about leaving the drawer.
 */
import { MemoryRouter } from 'react-router';
import { beforeEach, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { IpcPayload } from '../../../shared/ipc-contract';
import type { TaskDetails } from '../../../shared/records/tasks';
import type { TagRecord, WorkspaceDetails } from '../../../shared/records/workspaces';
import { SETTLE_EVENT } from '../../../shared/settling';
import { useUiStore } from '../../client/ui-state';
import { documentList } from '../../testing/document-details';
import { installFakeBridge } from '../../testing/fake-bridge';
import { button } from '../../testing/finders';
import { holdTime } from '../../testing/held-time';
import { openVault } from '../../testing/open-vault';
import { holdLoads } from '../../testing/slow-loads';
import { taskDetails, workspaceDetails } from '../../testing/task-details';
import { COMMIT_DELAY_MS } from '../../ui/commit-input';
import { TaskDrawer } from './task-drawer';

/**
 * The name serves as the id too, so the tagIds expected below can be read as names.
 */
const TAGS: TagRecord[] = ['Thuế', 'Gấp', 'Chờ khách'].map((name) => ({ id: name, name, color: 'blue' }));

// Runs before anything is rendered, so that timers stand still until a test moves them with
// vi.advanceTimersByTime.
beforeEach(holdTime);

/** Opens a task whose changes are stored once `store` is called. */
async function openDrawer(fields: Partial<TaskDetails> = {}, workspace: Partial<WorkspaceDetails> = {}) {
  // The order matters: the vault and the bridge have to be ready before the first render asks for
  // the task.
  openVault();
  let task = taskDetails(fields);
  const bridge = installFakeBridge({
    tasks: {
      // Reads the variable at each call, so a load after store gets the changed task.
      get: () => task,
      // Accepts the patch but leaves the task as it is, which keeps the sent and the stored state
      // apart.
      update: () => ({ nextTaskId: null }),
      create: () => ({ id: 'new' }),
      history: () => [{ id: 'h', action: 'created', oldValue: null, newValue: task.title, createdAt: 0 }],
    },
    documents: { list: () => documentList([]) },
    workspaces: { details: () => workspaceDetails(workspace) },
  });
  await render(
    <MemoryRouter>
      <TaskDrawer taskId={task.id} />
    </MemoryRouter>,
  );
  // The title field stands for a loaded task; a test that went on sooner would find no inputs.
  await expect.element(page.getByLabelText('Tên công việc')).toBeVisible();
  return {
    bridge,
    // Drops the id and keeps the patch, so a whole run can be compared with one list.
    changes: () =>
      (bridge.sent('tasks.update') as IpcPayload<'tasks', 'update'>[]).map(({ id: _, ...patch }) => patch),
    store(change: Partial<TaskDetails>) {
      // Merges into a new object first and announces it afterwards, since the load that follows
      // must find the new task.
      task = { ...task, ...change };
      bridge.push('data:changed');
    },
  };
}

it('leaves a note, its caret and an open history alone when every change loads the task again', async () => {
  const stage = { ...taskDetails({ id: 'stage', title: 'Đối chiếu', notes: 'Còn thiếu' }), parentId: 'task' };
  const { store, changes } = await openDrawer({ subtasks: [stage], subtaskTotal: 1 });
  await page.getByText('Lịch sử').click();
  await page.getByText('Còn thiếu').click();
  // Three steps to the left put the caret before "quỹ", so the word typed after the reload has to
  // land in the middle of the note.
  await userEvent.keyboard(' sổ quỹ{ArrowLeft}{ArrowLeft}{ArrowLeft}');

  store({ title: 'Đổi tên ở máy khác', subtasks: [{ ...stage, notes: 'Từ máy khác' }] });
  // Waiting for the new title proves that the reload has arrived before typing goes on. A note
  // taken from the store would read "Từ máy khác", and a caret moved to the end would put "tiền"
  // last.
  await expect.element(page.getByLabelText('Tên công việc')).toHaveValue('Đổi tên ở máy khác');
  await userEvent.keyboard('tiền ');
  await expect
    .element(page.getByLabelText('Ghi chú giai đoạn: Đối chiếu'))
    .toHaveValue('Còn thiếu sổ tiền quỹ');
  // The entry is visible just while the history is unfolded, so this shows that the reload did not
  // close it.
  await expect.element(page.getByText('Tạo công việc')).toBeVisible();
  await expect.poll(() => changes().at(-1)).toEqual({ notes: 'Còn thiếu sổ tiền quỹ' });
});

it('finishes a stage that is clicked twice, and leaves it finished', async () => {
  const stage = { ...taskDetails({ id: 'stage', title: 'Đối chiếu' }), parentId: 'task' };
  const { changes } = await openDrawer({ subtasks: [stage], subtaskTotal: 1 });
  await page.getByRole('checkbox', { name: 'Đánh dấu hoàn thành: Đối chiếu' }).dblClick();
  // The list must hold a single patch; a second one would mean that both clicks got through.
  await expect.poll(changes).toEqual([{ statusId: 'done' }]);
});

it('builds quick choices on what was sent, before it is back', async () => {
  holdLoads();
  const { changes, store } = await openDrawer(
    {
      tags: [TAGS[0]!],
      recurrence: { frequency: 'weekly', interval: 2, weekdays: [5], endDate: '2026-12-31' },
      reminders: [
        { id: 'a', offsetMinutes: null, remindAt: 1_773_000_000_000, firedAt: null },
        { id: 'b', offsetMinutes: 60, remindAt: 1_773_970_000_000, firedAt: null },
      ],
    },
    { tags: TAGS },
  );
  // Thuế is stored at first. The clicks give Thuế and Gấp, then Gấp alone, then Gấp and Chờ khách;
  // built on the stored tags, the last one would have sent Thuế and Chờ khách.
  await button('Gấp').click();
  await button('Thuế').click();
  await button('Chờ khách').click();
  expect(changes().at(-1)).toEqual({ tagIds: ['Gấp', 'Chờ khách'] });
  // The chip still shows what is stored, though the sent list already holds the tag. It turns
  // after store.
  await expect.element(button('Gấp')).toHaveAttribute('aria-pressed', 'false');
  store({ tags: TAGS.slice(1) });
  await expect.element(button('Gấp')).toHaveAttribute('aria-pressed', 'true');

  // Day 5 is set at first. T2 is added, T6 takes out day 5 and T2 takes out itself, so no weekday
  // is left and the key is missing from the patch, while interval and end date stay.
  await button('T2').click();
  await button('T6').click();
  await button('T2').click();
  expect(changes().at(-1)).toEqual({
    recurrence: { frequency: 'weekly', interval: 2, endDate: '2026-12-31' },
  });

  // The offset of 60 goes and 1440 comes in at the end. The reminder with its own moment is sent
  // along as remindAt alone, without its id.
  await page.getByRole('button', { name: 'Xóa: Trước 1 giờ' }).click();
  await page.getByLabelText('Thêm lời nhắc').selectOptions('Trước 1 ngày');
  expect(changes().at(-1)).toEqual({
    reminders: [{ remindAt: 1_773_000_000_000 }, { offsetMinutes: 1440 }],
  });
});

it('sends what the keys stop at, not the statuses, days and hours that they pass', async () => {
  const { changes } = await openDrawer({ startDate: '2026-01-01', dueTime: '08:00' });
  const press = async (label: string, keys: string) => {
    // Takes the first match, as a label given by part of its text can fit several elements.
    (page.getByLabelText(label).elements()[0] as HTMLElement).focus();
    await userEvent.keyboard(keys);
  };

  // Two steps down and one up stop at the second status. Nothing is sent until the delay has
  // passed, and then just the status where the keys stopped.
  await press('Trạng thái', '{ArrowDown}{ArrowDown}{ArrowUp}');
  expect(changes()).toEqual([]);
  vi.advanceTimersByTime(COMMIT_DELAY_MS);
  await press('Hạn', '29/12/2026{Enter}');
  // The hour goes from 08 to 10 and the minute from 00 to 01 before the time is left, which makes
  // one change to 10:01.
  await press('Giờ: giờ', '{ArrowDown}{ArrowDown}{Tab}{ArrowDown}{Tab}');
  // Down and up again ends where it began, so the priority adds no patch.
  await press('Ưu tiên', '{ArrowDown}{ArrowUp}{Tab}');
  expect(changes()).toEqual([{ statusId: 'doing' }, { dueDate: '2026-12-29' }, { dueTime: '10:01' }]);
});

it('shows the start that is stored when clearing it changed nothing', async () => {
  const { bridge, changes } = await openDrawer({ startDate: '2026-03-10' });
  // This answer announces a change although the task is the same, so the input gets the same day
  // as before and must still put it back over the cleared text.
  bridge.answer({
    tasks: {
      update() {
        bridge.push('data:changed');
        return { nextTaskId: null };
      },
    },
  });
  const start = page.getByLabelText('Bắt đầu');
  await start.clear();
  // Clicking elsewhere takes the focus from the date input, and the cleared day is sent as null.
  await page.getByLabelText('Tên công việc').click();
  expect(changes()).toEqual([{ startDate: null }]);
  await expect.element(start).toHaveValue('10/03/2026');
});

it('saves a due date once it is left, and Tab leads on to the hour, which needs one', async () => {
  holdLoads();
  const { changes } = await openDrawer({ dueDate: null });
  await page.getByLabelText('Hạn', { exact: true }).click({ position: { x: 14, y: 15 } });
  await userEvent.keyboard('5/4');
  // Even after the delay "5/4" is not sent, since the day is still being typed.
  vi.advanceTimersByTime(COMMIT_DELAY_MS);
  expect(changes()).toEqual([]);
  // The day comes first and the year may be short: 5/4/27 is sent as 2027-04-05. The hour can take
  // the focus from Tab only if it is enabled before the due date is back.
  await userEvent.keyboard('/27{Tab}');
  await expect.element(page.getByLabelText('Giờ: giờ')).toHaveFocus();
  await page.getByLabelText('Giờ: giờ').selectOptions('08');
  expect(changes()).toEqual([{ dueDate: '2027-04-05' }, { dueTime: '08:00' }]);
});

it('keeps a day that can be read when Escape closes the drawer, and stays open with any other', async () => {
  const { changes } = await openDrawer();
  // Puts the task into the store as well, so that closing can be seen in openTaskId.
  useUiStore.getState().openTask('task');
  const due = page.getByLabelText('Hạn', { exact: true });
  // February has no 31st, so Escape neither sends the text nor closes the drawer, and the text
  // stays for correction.
  await due.fill('31/2/2027');
  await userEvent.keyboard('{Escape}');
  await expect.element(due).toHaveValue('31/2/2027');
  expect(useUiStore.getState().openTaskId).toBe('task');
  await due.fill('5/4/2027');
  await userEvent.keyboard('{Escape}');
  // The list holds the readable day alone, which shows that the first Escape sent nothing.
  expect(changes()).toEqual([{ dueDate: '2027-04-05' }]);
  expect(useUiStore.getState().openTaskId).toBeNull();
});

it('leads from a repetition that the keys have chosen to what belongs to it', async () => {
  holdLoads();
  const { changes } = await openDrawer();
  (page.getByLabelText('Lặp lại').element() as HTMLElement).focus();
  // Two steps down stop at weekly, and the choice passed on the way is not sent. The 2 lands in
  // the interval, so that input has to be there as soon as Tab leaves the select, before the
  // repetition is back.
  await userEvent.keyboard('{ArrowDown}{ArrowDown}{Tab}2{Tab}');
  await expect.element(page.getByLabelText('Đến ngày')).toHaveFocus();
  expect(changes()).toEqual([
    { recurrence: { frequency: 'weekly', interval: 1 } },
    { recurrence: { frequency: 'weekly', interval: 2 } },
  ]);
});

it('puts the start back that a wrong due date has pulled along', async () => {
  const { changes, store } = await openDrawer({ startDate: '2026-03-10', dueDate: '2026-03-20' });
  const due = page.getByLabelText('Hạn', { exact: true });
  await due.fill('1/3/2026');
  await userEvent.keyboard('{Tab}');
  // Plays the storing side, which moves the start to the earlier due date.
  store({ startDate: '2026-03-01', dueDate: '2026-03-01' });
  await expect.element(page.getByLabelText('Bắt đầu')).toHaveValue('01/03/2026');
  await due.fill('15/3/2026');
  await userEvent.keyboard('{Tab}');
  // The first patch leaves the start out, and the second sends the remembered 10 March along with
  // the right due date.
  expect(changes()).toEqual([{ dueDate: '2026-03-01' }, { dueDate: '2026-03-15', startDate: '2026-03-10' }]);
});

it('takes an interval that is typed anew, and the minutes of a time whose hour is not back yet', async () => {
  holdLoads();
  const { changes } = await openDrawer({ recurrence: { frequency: 'daily', interval: 3 } });
  const interval = page.getByLabelText('Mỗi … ngày');
  // Neither the empty text nor 366 turns up among the patches; 14 is the one interval that is
  // sent.
  await interval.fill('');
  await interval.fill('366');
  await interval.fill('14');
  await page.getByLabelText('Giờ: giờ').selectOptions('08');
  // The minutes are joined to the hour that was just sent, giving 08:45, though no time is stored
  // yet.
  await page.getByLabelText('Giờ: phút').selectOptions('45');
  expect(changes()).toEqual([
    { recurrence: { frequency: 'daily', interval: 14 } },
    { dueTime: '08:00' },
    { dueTime: '08:45' },
  ]);
});

it('adds one stage for each line, however fast they are typed', async () => {
  const { bridge } = await openDrawer();
  // Filled with the resolver once create is called, so the test decides when the first stage is
  // answered.
  let answer = (_: { id: string }) => {};
  bridge.answer({ tasks: { create: () => new Promise((resolve) => (answer = resolve)) } });
  const titles = () => bridge.sent('tasks.create').map((sent) => (sent as { title: string }).title);
  const line = page.getByLabelText('Thêm công việc con');
  await line.click();
  // A line of blanks is not sent, as the titles at the end show.
  await userEvent.keyboard('  {Enter}');
  await line.fill('In hồ sơ');
  // The second Enter comes while the first create still waits and must not send the line again.
  // What is typed meanwhile belongs to the next stage and has to survive the answer.
  await userEvent.keyboard('{Enter}{Enter}Ký số');
  answer({ id: 'new' });
  await expect.element(line).toHaveValue('Ký số');
  expect(titles()).toEqual(['In hồ sơ']);
});

it('adds a half-typed stage before the screen locks, which closes the drawer', async () => {
  const { bridge } = await openDrawer();
  await page.getByLabelText('Thêm công việc con').fill('Mượn máy chiếu');
  // The event carries this list so that listeners can add the promises of what they still save.
  // Dispatching is synchronous, so the list is complete when Promise.all reads it.
  const detail: unknown[] = [];
  dispatchEvent(new CustomEvent(SETTLE_EVENT, { detail }));
  await Promise.all(detail);
  expect(bridge.sent('tasks.create')).toMatchObject([{ title: 'Mượn máy chiếu' }]);
});

it('saves a title that was being typed when the drawer closes, but never an empty one', async () => {
  const { changes } = await openDrawer();
  const title = page.getByLabelText('Tên công việc');
  // An emptied title that is left with Tab sends nothing, so the list below starts with the later
  // text.
  await title.fill('');
  await userEvent.keyboard('{Tab}');
  // The line break in the text becomes one space, and Escape saves the title as it closes the
  // drawer.
  await title.fill('Nộp tờ khai\nquý I');
  await userEvent.keyboard('{Escape}');
  expect(changes()).toEqual([{ title: 'Nộp tờ khai quý I' }]);
  expect(useUiStore.getState().openTaskId).toBeNull();
});

it('shows a stage without what only a task of its own can have', async () => {
  await openDrawer({ parentId: 'parent', parentTitle: 'Quyết toán', dueDate: null });
  // The hint for a stage speaks of reminders alone, because a stage cannot repeat.
  await expect.element(page.getByText('Đặt hạn để thêm lời nhắc.')).toBeVisible();
  // Code, repetition and the line for more stages are for a task without a parent, so none of
  // these labels may be found.
  for (const label of ['Mã công việc', 'Lặp lại', 'Thêm công việc con'])
    await expect.element(page.getByLabelText(label)).not.toBeInTheDocument();
  // The button with the parent's title leads from the stage to the task it belongs to.
  await button('Thuộc công việc: Quyết toán').click();
  expect(useUiStore.getState().openTaskId).toBe('parent');
});
