/*
 * Runs taskGroups over one fixed list of four counted tasks and one running task, and compares the
 * titles and task ids of the groups with a table of expectations. The table covers day groups,
 * month groups, a classification and a grouping id that matches no classification.
 */
import { expect, it } from 'vitest';
import { taskDetails } from '../../../testing/task-details';
import { taskGroups } from './task-groups';

/**
 * Months count from zero, so this is 9 March 2026, 10:00 local time: the task due on 6 March is
 * overdue, the one due on 9 March is not.
 */
const NOW = new Date(2026, 2, 9, 10).getTime();
const CLIENTS = {
  id: 'clients',
  name: 'Khách hàng',
  options: [
    { id: 'hg', name: 'Hoàng Gia', color: 'rose' },
    { id: 'ma', name: 'Minh An', color: 'teal' },
  ],
} as const;

const task = (id: string, dueDate: string | null, optionId?: string) =>
  taskDetails({
    id,
    dueDate,
    startDate: null,
    options: optionId ? [{ id: optionId, name: '', color: 'rose', classificationId: 'clients' }] : [],
  });
const LIST = {
  items: [
    task('later', '2026-04-02', 'hg'),
    task('late', '2026-03-06'),
    task('today', '2026-03-09', 'hg'),
    task('some day', null),
  ],
  total: 4,
  running: { items: [task('long', '2026-12-31', 'ma')], total: 1 },
  elsewhere: 0,
  doneMatches: 0,
};

it.each([
  [
    'time',
    'month',
    {
      'Quá hạn': 'late',
      'Hôm nay, Thứ Hai, 09/03': 'today',
      'Thứ Năm, 02/04': 'later',
      'Chưa có hạn': 'some day',
      'Kéo dài qua kỳ này': 'long',
    },
  ],
  [
    'time',
    'all',
    {
      'Quá hạn': 'late',
      'tháng 3 năm 2026': 'today',
      'tháng 4 năm 2026': 'later',
      'Chưa có hạn': 'some day',
      'Kéo dài qua kỳ này': 'long',
    },
  ],
  ['clients', 'month', { 'Hoàng Gia': 'later today', 'Minh An': 'long', 'Chưa phân loại': 'late some day' }],
  ['removed meanwhile', 'month', { undefined: 'later late today some day', 'Kéo dài qua kỳ này': 'long' }],
] as const)('groups by %s in the period %s', (grouping, unit, expected) => {
  const classifications = [{ ...CLIENTS, options: [...CLIENTS.options] }];
  const groups = taskGroups(LIST, { grouping, unit, classifications, now: NOW });
  // Entries keep the order of the table, so the order of the groups is checked too. String turns
  // the missing title of the untitled group into the key 'undefined'.
  expect(groups.map(({ title, items }) => [String(title), items.map(({ id }) => id).join(' ')])).toEqual(
    Object.entries(expected),
  );
});
