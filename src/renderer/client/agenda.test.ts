/*
 * Pins the date rules behind the task lists and the month calendar: when a task is late, which
 * group it joins, what percentage it shows and how its span is cut into weeks. Moments are written
 * without a zone and read as local time, and a fixed now keeps the results independent of the
 * clock.
 */
import { expect, it } from 'vitest';
import type { TaskRecord } from '../../shared/records/tasks';
import { agendaKey, groupAgenda } from './agenda';
import { calendarDays, layoutWeeks, taskSpan } from './month-grid';
import { isTaskOverdue, subtaskPercent, taskDisplayState } from './task-state';

const at = (moment: string) => new Date(moment).getTime();
const NOW = at('2024-03-10T14:30');

function task(fields: Partial<TaskRecord>): TaskRecord {
  const nothingSet = {
    startDate: null,
    dueDate: null,
    dueTime: null,
    completedAt: null,
    statusCategory: 'todo',
  };
  // The given fields come last so that they override the defaults. The cast hides what is absent:
  // any other field reads as undefined.
  return { ...nothingSet, createdAt: at('2024-03-01T08:00'), ...fields } as TaskRecord;
}

it('counts a task as late from the minute after its time, or from the next day on', () => {
  const due = task({ dueDate: '2024-03-10', dueTime: '14:30' });
  expect(isTaskOverdue(due, NOW)).toBe(false);
  expect(isTaskOverdue(due, NOW + 60_000)).toBe(true);
  // Without a time the whole due day still counts as in time.
  expect(isTaskOverdue(task({ dueDate: '2024-03-10' }), at('2024-03-10T23:59'))).toBe(false);
  expect(taskDisplayState(task({ dueDate: '2024-03-09', statusCategory: 'done' }), NOW)).toBe('done');
});

// Two of three is 66.67 and is expected as 66, so the share is rounded down. A done task shows 100
// whatever its subtasks say.
it.each([
  [{ subtaskDone: 2, subtaskTotal: 3 }, 66],
  [{ subtaskDone: 0, subtaskTotal: 3, statusCategory: 'done' }, 100],
  [{ subtaskDone: 0, subtaskTotal: 0 }, null],
] as const)('of %o it shows %s percent', (fields, percent) => {
  expect(subtaskPercent(task(fields))).toBe(percent);
});

it('puts overdue work first, then the days, then work without a date', () => {
  const tasks = [
    task({ id: 'undated', startDate: '2024-04-01' }),
    task({ id: 'later', dueDate: '2024-03-12' }),
    task({ id: 'today', dueDate: '2024-03-10', dueTime: '08:00' }),
    task({ id: 'late', dueDate: '2024-03-09' }),
    task({ id: 'done', dueDate: '2024-03-01', statusCategory: 'done', completedAt: NOW }),
  ];
  const groups = groupAgenda(tasks, 'month', NOW).map(({ key, items }) => [
    key,
    ...items.map(({ id }) => id),
  ]);
  // `done` was due on 1 March but stands under the day it was completed. `undated` has a start
  // date, yet only a due date gives open work a day.
  expect(groups).toEqual([
    ['overdue', 'late'],
    ['2024-03-10', 'today', 'done'],
    ['2024-03-12', 'later'],
    ['undated', 'undated'],
  ]);
  expect(agendaKey(tasks[4]!, 'year', NOW)).toBe('2024-03');
});

it('draws six weeks from Monday, and an undated task until today', () => {
  const days = calendarDays('2024-09');
  expect([days[0], days.at(-1), days.length]).toEqual(['2024-08-26', '2024-10-06', 42]);
  const span = taskSpan(task({ startDate: '2024-08-30' }), '2024-09-03');
  expect(span).toEqual({ start: '2024-08-30', end: '2024-09-03' });
  const weeks = layoutWeeks(days, [span], 3);
  // 30 August is a Friday, index 4 of the first week; the span goes on to Tuesday, index 1 of the
  // second.
  expect(weeks.map(({ segments }) => segments.map(({ first, last }) => [first, last]))).toEqual([
    [[4, 6]],
    [[0, 1]],
    [],
    [],
    [],
    [],
  ]);
});
