/*
 * Checks the dashboard's figures in a test office whose clock starts at ten in the morning of 15
 * March 2024. Tasks are made through the ordinary service, with due dates placed just inside or
 * outside the limits, and the figures are read back from the dashboard. The calendar is compared
 * with the task list itself, so that the two can't drift apart.
 */
import { expect, it } from 'vitest';
import { calendarRecords } from '../../../shared/calendar-table';
import { ClassificationOptionService } from '../labels/classification-option-service';
import { ClassificationService } from '../labels/classification-service';
import { openTestOffice } from '../test-office';
import { DashboardService } from './dashboard-service';

function openDashboard() {
  const office = openTestOffice('2024-03-15T10:00');
  const { tasks, workspaceId } = office;
  return {
    ...office,
    dashboard: new DashboardService(office),
    addTask: (title: string, fields: object = {}) => tasks.create({ workspaceId, title, ...fields }).id,
  };
}

it('counts late work as late only, from the minute after it was due', () => {
  const { dashboard, addTask, setClock } = openDashboard();
  const today = { from: '2024-03-15', to: '2024-03-15' };
  // Its days ended yesterday, yet it counts in today's period because it is late and still open.
  addTask('Hôm qua', { startDate: '2024-03-01', dueDate: '2024-03-14' });
  addTask('Đúng giờ', { dueDate: '2024-03-15', dueTime: '10:00' });
  // Without a time a task has until the end of its day.
  addTask('Trong ngày', { dueDate: '2024-03-15' });
  expect(dashboard.period(today).counts).toEqual({ total: 3, done: 0, overdue: 1, todo: 2, inProgress: 0 });
  expect(dashboard.overview().dueSoon).toBe(2);
  setClock('2024-03-15T10:01');
  expect(dashboard.period(today).counts).toMatchObject({ overdue: 2, todo: 1 });
  expect(dashboard.overview().dueSoon).toBe(1);
});

it('lists what is due next, stages and late work with it', () => {
  const { dashboard, addTask, tasks, taskRepository, workspaceId } = openDashboard();
  const parentId = addTask('Không hạn');
  addTask('Giai đoạn', { parentId, dueDate: '2024-03-16' });
  addTask('Trễ', { startDate: '2024-03-01', dueDate: '2024-03-02' });
  // Eight days ahead. The list reaches seven days, to 22 March, so this one is left out.
  addTask('Còn lâu', { dueDate: '2024-03-23' });
  const finished = addTask('Đã xong');
  // Late and open itself, but its task gets finished, which takes it out of the list.
  addTask('Giai đoạn bỏ dở', { parentId: finished, dueDate: '2024-03-14' });
  tasks.update({ id: finished, statusId: taskRepository.firstStatus(workspaceId, 'done')!.id });
  const { upcoming, dueSoon } = dashboard.overview();
  expect(upcoming.map(({ title }) => title)).toEqual(['Trễ', 'Giai đoạn']);
  // The list and the count differ on purpose: 'Trễ' is late and 'Giai đoạn' is a stage, and the
  // count takes neither.
  expect(dueSoon).toBe(0);
});

it('shows an archived workspace only on its own page', () => {
  const { dashboard, addTask, workspaces, workspaceId } = openDashboard();
  const idle = workspaces.create({ name: 'Nghỉ', kind: 'project', color: 'teal' }).id;
  const month = { from: '2024-03-01', to: '2024-03-31' };
  addTask('Việc', { dueDate: '2024-03-16' });
  // A workspace without tasks still has its line, with zeros.
  expect(dashboard.period(month).workspaces).toEqual([
    { id: workspaceId, name: 'Công ty', color: 'blue', total: 1, done: 0, overdue: 0 },
    { id: idle, name: 'Nghỉ', color: 'teal', total: 0, done: 0, overdue: 0 },
  ]);
  workspaces.update({ id: workspaceId, isArchived: true });
  expect(dashboard.overview().dueSoon).toBe(0);
  expect(dashboard.workspace({ workspaceId }).dueSoon).toBe(1);
  expect(dashboard.period(month)).toMatchObject({ counts: { total: 0 }, workspaces: [{ id: idle }] });
  // Asking for one workspace brings its counts back though it is archived. The breakdown by
  // workspace is then empty, as there is nothing to compare.
  expect(dashboard.period({ ...month, workspaceId })).toMatchObject({ counts: { total: 1 }, workspaces: [] });
});

it('has nothing to say about papers when there are none', () => {
  const { dashboard } = openDashboard();
  expect(dashboard.documents({})).toEqual({ statuses: {}, named: [], expiring: 0, items: [] });
});

it('tells the calendar of the tasks of its days what the task list would', () => {
  const office = openDashboard();
  const { dashboard, addTask, tasks, workspaceId } = office;
  const { id: classificationId } = new ClassificationService(office).create({
    workspaceId,
    name: 'Khách hàng',
  });
  const option = (name: string) =>
    new ClassificationOptionService(office).create({ classificationId, name, color: 'rose' });
  // An option that no task uses. Calendar rows refer to options by position, so with a second one
  // in the table a wrong position would show.
  option('Minh An');
  const classify = [{ classificationId, optionId: option('Hoàng Gia').id }];
  const parentId = addTask('Có giờ', { dueDate: '2024-03-20', dueTime: '08:30', priority: 3, classify });
  addTask('Giai đoạn', { parentId, dueDate: '2024-03-16' });
  // A stage without a due date is on no day of the calendar, while a task without one, such as
  // 'Không hạn', is.
  addTask('Giai đoạn không hạn', { parentId });
  addTask('Không hạn');
  // Ended the day before the range begins. Being late doesn't carry it into the calendar.
  addTask('Tháng trước', { startDate: '2024-02-01', dueDate: '2024-02-29' });

  const table = dashboard.calendar({ from: '2024-03-01', to: '2024-03-31' });
  const listed = tasks.list({ activeFrom: '2024-03-01', activeTo: '2024-03-31' } as never);
  expect(table.total).toBe(3);
  // Same tasks in the same order, with equal values in the fields that the calendar has. The list
  // may know more about each.
  expect(listed.items).toMatchObject(calendarRecords(table));
});
