/*
 * Runs the month calendar and the day agenda in a browser, both on one planner, against a fake
 * bridge and a stopped clock. Each test opens the calendar with a few tasks, then finds buttons
 * and headings by their Vietnamese texts. Some tests also check which requests the bridge was
 * sent. The bridge and the settings are shared variables, set anew for each test.
 */
import { DEFAULT_SETTINGS, type Settings } from '@qor/core/settings';
import { beforeEach, expect, it, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { CalendarTable } from '../../../../shared/calendar-table';
import type { DashboardPeriod } from '../../../../shared/records/dashboard';
import type { TaskRecord } from '../../../../shared/records/tasks';
import { type FakeBridge, installFakeBridge } from '../../../testing/fake-bridge';
import { buttonWith } from '../../../testing/finders';
import { openVault } from '../../../testing/open-vault';
import { taskDetails } from '../../../testing/task-details';
import { useDashboardPlanner } from '../use-dashboard-planner';
import { DayAgendaCard } from './day-agenda';
import { MonthCalendarCard } from './month-calendar-card';

let bridge: FakeBridge;
let settings: Settings;

beforeEach(() => {
  // Months count from 0, so this is Thursday, 12 March 2026, 14:30 local time. Only these three
  // timer functions are faked; the others run on real time.
  vi.useFakeTimers({ now: new Date(2026, 2, 12, 14, 30), toFake: ['Date', 'setTimeout', 'clearTimeout'] });
  settings = DEFAULT_SETTINGS;
  openVault({ settings });
});

/**
 * Both cards share one planner, so a click in the calendar shows in the agenda.
 */
function Calendar() {
  const planner = useDashboardPlanner();
  return (
    <>
      <MonthCalendarCard planner={planner} showWorkspace />
      <DayAgendaCard planner={planner} showWorkspace />
    </>
  );
}

/** The month has these tasks, the soonest due first. */
async function openCalendar(tasks: Partial<TaskRecord>[], leftOut = 0) {
  // The index gives each task its own id and title unless the fields say otherwise: the fourth is
  // "Việc 3".
  const records = tasks.map((fields, index) =>
    taskDetails({ id: `${index}`, title: `Việc ${index}`, ...fields }),
  );
  // Rows are arrays, so the order of the columns matters. The last column is the place of the
  // task's own record in statuses.
  const table: CalendarTable = {
    rows: records.map((task, index) => [
      task.id,
      task.title,
      task.priority,
      task.startDate,
      task.dueDate,
      task.dueTime,
      task.createdAt,
      task.completedAt,
      0,
      0,
      index,
    ]),
    statuses: records,
    options: [],
    total: records.length + leftOut,
  };
  bridge = installFakeBridge({
    dashboard: { period: () => ({}) as DashboardPeriod, calendar: () => table },
    settings: {
      // The patch is kept, so a later update builds on the earlier ones.
      update: (patch) => {
        settings = { ...settings, ...patch };
        return settings;
      },
    },
  });
  await render(<Calendar />);
}

const DUE_TODAY = { startDate: null, dueDate: '2026-03-12' };

it('counts every task of a day and links to those that found no room', async () => {
  // Four tasks meet three lanes in a day, so one is left for the button that opens the dialog.
  await openCalendar([DUE_TODAY, DUE_TODAY, DUE_TODAY, DUE_TODAY]);
  await expect.element(buttonWith('12/03/2026, 4 công việc')).toHaveAttribute('aria-current', 'date');
  await buttonWith('12/03/2026: xem thêm 1 công việc').click();
  const dialog = page.getByRole('dialog', { name: 'Thứ Năm, 12/03' });
  await expect.element(dialog.getByRole('button', { name: /^Việc 3/ })).toBeVisible();
});

it('draws a task on its due day, or over all its days', async () => {
  // Friday 13 to Tuesday 17 March crosses a weekend, so over its whole time the task needs a bar
  // in each of two week rows.
  await openCalendar([{ title: 'Quyết toán', startDate: '2026-03-13', dueDate: '2026-03-17' }]);
  const bars = buttonWith('Quyết toán · Chờ · 13/03/2026 → 17/03/2026');
  await expect.element(bars).toBeVisible();
  await buttonWith('Cả thời gian').click();
  await expect.element(buttonWith('14/03/2026, 1 công việc')).toBeVisible();
  expect(bars.elements()).toHaveLength(2);
});

it('tells that a task is late one minute after it was due, though nothing was loaded', async () => {
  // At 14:30 sharp a task due at 14:30 is not late yet. After 60,000 ms it is, and the single
  // calendar request proves that the clock alone changed the count.
  await openCalendar([{ ...DUE_TODAY, dueTime: '14:30' }]);
  await expect.element(buttonWith('Quá hạn 0')).toBeVisible();
  await vi.advanceTimersByTimeAsync(60_000);
  await expect.element(buttonWith('Quá hạn 1')).toBeVisible();
  expect(bridge.sent('dashboard.calendar')).toHaveLength(1);
});

it('keeps both of two quick filters', async () => {
  await openCalendar([DUE_TODAY]);
  // Answers are held back so that the second click comes while the first update is still under
  // way.
  const answers: (() => void)[] = [];
  bridge.answer({
    settings: {
      update: (patch) =>
        new Promise((resolve) => {
          answers.push(() => resolve({ ...settings, ...patch }));
        }),
    },
  });
  await buttonWith('Chờ 1').click();
  await buttonWith('Hoàn thành 0').click();
  expect(bridge.sent('settings.update')).toMatchObject([
    { calendarHidden: { states: ['todo'] } },
    { calendarHidden: { states: ['todo', 'done'] } },
  ]);
  for (const answer of answers) answer();
  await expect.element(page.getByText('1 công việc trong tháng đang ẩn khỏi lịch.')).toBeVisible();
  await expect.element(page.getByText('Không có công việc nào trong ngày này.')).toBeVisible();
});

it('moves to the month of the selected day, and back', async () => {
  await openCalendar([]);
  // The grid of March also holds 1 April, since 31 March is a Tuesday. Selecting that day moves
  // the whole calendar to April.
  await buttonWith('01/04/2026, 0 công việc').click();
  await expect.element(page.getByRole('heading', { name: 'Thứ Tư, 01/04' })).toBeVisible();
  expect(bridge.sent('dashboard.period').at(-1)).toMatchObject({ from: '2026-04-01', to: '2026-04-30' });
  await buttonWith('Hôm nay').click();
  await expect.element(page.getByRole('heading', { name: 'Hôm nay, Thứ Năm, 12/03' })).toBeVisible();
});

it('shows the last days of a crowded month, and tells how many tasks were too many', async () => {
  // 501 tasks are loaded and the table reports a total of 508, so 7 are told as left out, while
  // the task of the 12th after the 500 early ones still shows.
  const early = Array.from({ length: 500 }, () => ({ startDate: null, dueDate: '2026-03-02' }));
  await openCalendar([...early, { ...DUE_TODAY, title: 'Đóng thuế' }], 7);
  await expect.element(buttonWith('12/03/2026, 1 công việc')).toBeVisible();
  await expect.element(page.getByRole('listitem').filter({ hasText: 'Đóng thuế' })).toBeVisible();
  await expect.element(page.getByText(/7 .*chưa hiển thị trên lịch/)).toBeVisible();
});
