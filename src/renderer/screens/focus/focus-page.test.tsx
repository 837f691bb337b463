/*
 * Mounts FocusPage in a real browser over a fake bridge and checks which buttons it offers and
 * which calls they send. openFocus puts one focus state into the app store and builds the bridge's
 * answers from the same state, so an answer changes just the fields that a test is about. The
 * tests then click by visible label and read the payloads back through the shared bridge variable,
 * which each openFocus call replaces.
 */
import type { FocusPhase, TimerStatus } from '@qor/core/focus-timer';
import { expect, it } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { buttonWith } from '../../testing/finders';
import '../../ui/base.css';
import type { FocusState, FocusTask } from '../../../shared/records/focus';
import { type FakeBridge, installFakeBridge, refuse } from '../../testing/fake-bridge';
import { IDLE_FOCUS, openVault } from '../../testing/open-vault';
import { taskDetails } from '../../testing/task-details';
import { ToastLayer } from '../../ui/toast-layer';
import { FocusPage } from './focus-page';

let bridge: FakeBridge;

/**
 * The parent id matches the id of taskDetails(), which the queue test below sees sent as 'task'.
 */
const stage = (id: string, statusCategory: 'todo' | 'done' = 'todo') => ({
  ...taskDetails({ id, title: `Bước ${id}`, statusCategory }),
  parentId: 'task',
});
const focusTask = (fields: Partial<FocusTask> = {}): FocusTask => ({
  ...taskDetails(),
  currentStageId: null,
  stages: [],
  ...fields,
});

/**
 * Fields not given keep their idle values. This must run before a test reads bridge, since nothing
 * else sets it.
 */
async function openFocus(focus: Partial<FocusState> = {}): Promise<void> {
  const state = { ...IDLE_FOCUS, ...focus };
  openVault({ focus: state });
  bridge = installFakeBridge({
    focus: {
      // One item out of a total of 3 makes the page say that 3 - 1 = 2 more exist.
      queue: () => ({ items: [{ ...taskDetails(), group: 'late', hasLateStage: true }], total: 3 }),
      history: () => [],
      // With autoContinue set, the skip button is labelled 'Tiếp tục ngay', which the double click
      // test waits for.
      rest: () => ({ ...state, phase: 'short_break', autoContinue: true }),
      stop: () => state,
      selectPhase: () => refuse('INVALID_STATE'),
      linkTask: () => ({ ...state, task: focusTask() }),
      complete: () => ({ ...state, task: focusTask({ stages: [stage('1', 'done')] }) }),
    },
  });
  await render(
    <>
      <FocusPage />
      <ToastLayer />
    </>,
  );
}

const timerButtons = () =>
  [...document.querySelectorAll('.focus-controls button')].map(({ textContent }) => textContent);

// Each row gives phase, status, autoContinue and the expected labels in page order. The break row
// has no 'Nghỉ ngay', since resting is offered in the focus phase alone, and its last button is
// renamed by autoContinue.
it.each<[FocusPhase, TimerStatus, boolean, string[]]>([
  ['focus', 'idle', false, ['Bắt đầu', 'Bỏ qua']],
  ['focus', 'running', false, ['Tạm dừng', 'Nghỉ ngay', 'Dừng', 'Bỏ qua']],
  ['short_break', 'running', true, ['Tạm dừng', 'Dừng', 'Tiếp tục ngay']],
  ['focus', 'paused', false, ['Tiếp tục', 'Dừng', 'Bỏ qua']],
])('offers what can be done in the phase %s that is %s', async (phase, status, autoContinue, names) => {
  await openFocus({ phase, status, autoContinue });
  expect(timerButtons()).toEqual(names);
});

it('takes a whole number of minutes from 1 to 180, and says why the phase stays', async () => {
  await openFocus();
  const minutes = page.getByLabelText('Số phút');
  // These fail in different ways: 0 and 181 lie just outside the range, 2.5 is not whole, and the
  // empty text converts to 0.
  for (const text of ['0', '181', '2.5', '']) {
    await minutes.fill(text);
    await expect.element(buttonWith('Áp dụng')).toBeDisabled();
  }
  await minutes.fill('45');
  await userEvent.keyboard('{Enter}');
  expect(bridge.sent('focus.selectPhase')).toEqual([{ phase: 'focus', minutes: 45 }]);
  await expect.element(page.getByText('Không thể thực hiện thao tác này lúc này.')).toBeVisible();
  // The bridge refuses selectPhase, so no new state reaches the store and the planned 25 minutes
  // stay on the ring.
  await expect.element(page.getByRole('timer')).toHaveTextContent('25:00');
});

it('does one thing at a double click, although another button takes the place of the first', async () => {
  await openFocus({ status: 'running' });
  // After the first click the break's buttons are pause, stop and continue, so stop stands second,
  // where rest was. A second click that got through would send focus.stop.
  await buttonWith('Nghỉ ngay').dblClick({ delay: 50 });
  await expect.element(buttonWith('Tiếp tục ngay')).toBeVisible();
  expect(bridge.sent('focus.stop')).toEqual([]);
});

it('goes from the queue through the stages to the end of a task', async () => {
  await openFocus();
  await expect.element(page.getByText('Còn 2 công việc khác. Hãy tìm theo tên.')).toBeVisible();
  // The pattern needs both the title and the late-stage mark in the name of one button.
  await buttonWith(/^Nộp tờ khai thuế GTGT.*Có giai đoạn trễ/).click();
  await expect.element(page.getByText('Công việc này chưa chia giai đoạn.')).toBeVisible();
  await buttonWith('Hoàn thành công việc').click();
  expect(bridge.sent('focus.linkTask')).toEqual([{ taskId: 'task' }]);
  expect(bridge.sent('focus.complete')).toEqual([{ taskId: 'task' }]);
  // The fake answer to complete holds a single finished stage, which is what brings up this
  // message.
  await expect.element(page.getByText(/^Mọi giai đoạn đã xong/)).toBeVisible();
});

it('marks the stage that comes next and offers the others', async () => {
  await openFocus({ task: focusTask({ currentStageId: '2', stages: [stage('1'), stage('2')] }) });
  // The stage list comes before the queue's lists in the page, so the first list is the one with
  // the stages.
  const [first, second] = page.getByRole('list').first().getByRole('listitem').elements();
  expect(second).toHaveAttribute('aria-current', 'step');
  expect(second).toHaveTextContent('Tiếp theo');
  expect(first).toHaveTextContent('Làm giai đoạn này');
  await page.getByRole('checkbox', { name: 'Xong giai đoạn: Bước 2' }).click();
  // Finishing a stage sends the stage's own id, not that of the task it belongs to.
  expect(bridge.sent('focus.complete')).toEqual([{ taskId: '2' }]);
});
