/*
 * Checks how tasks are measured against time: their state at the due moment, the days they have
 * been open, their progress against the schedule and the moves of their due date. The current
 * moment is passed in rather than read from the clock, so the results do not depend on the day of
 * the run.
 */
import { describe, expect, it } from 'vitest';
import { addDays, startOfDay } from './dates';
import { daysOpen, deadlineState, dueMoves, scheduleProgress } from './deadlines';

const TODAY = '2026-03-09';
/**
 * A date with a time but no zone is read as local time, which matches the local days of the date
 * functions.
 */
const at = (time: string, day = TODAY) => new Date(`${day}T${time}`).getTime();
const daysAgo = (days: number) => addDays(TODAY, -days);

describe('a task against its due date', () => {
  // The due minute itself still counts as waiting, and without a time the whole day does. Days are
  // calendar days, so a task one minute late is late by 0.
  it.each([
    ['17:00', TODAY, at('16:59'), 'waiting', 0],
    ['17:00', TODAY, at('17:00'), 'waiting', 0],
    ['17:00', TODAY, at('17:01'), 'late', 0],
    [null, TODAY, at('23:59'), 'waiting', 0],
    [null, daysAgo(1), at('00:00'), 'late', 1],
    [null, daysAgo(-3), at('12:00'), 'waiting', 3],
    [null, null, at('12:00'), 'undated', null],
  ])('due at %s on %s: at %d it is %s by %j', (dueTime, dueDate, now, state, days) => {
    const task = { dueDate, dueTime, completedAt: null, statusCategory: 'todo' } as const;
    expect(deadlineState(task, now)).toEqual({ state, days });
  });

  // The distance carries no sign: one day early and two days late give 1 and 2, and the state
  // tells which it is. A finished task without a completion moment has no distance.
  it.each([
    [at('08:00', daysAgo(-2)), 'finishedLate', 2],
    [at('23:00', daysAgo(1)), 'finished', 1],
    [null, 'finished', null],
  ])('completed at %j it is %s by %j', (completedAt, state, days) => {
    const task = { dueDate: TODAY, dueTime: '09:00', completedAt, statusCategory: 'done' } as const;
    expect(deadlineState(task, at('12:00'))).toEqual({ state, days });
  });
});

it('counts the days that a task is open', () => {
  // Little more than four times 24 hours lie between the two moments, yet five calendar days are
  // counted.
  const task = { startDate: null, createdAt: at('23:59', daysAgo(5)), completedAt: null };
  expect(daysOpen(task, at('00:01'))).toBe(5);
  // A start that is still to come gives 0, not a negative number.
  expect(daysOpen({ ...task, startDate: daysAgo(-1) }, at('12:00'))).toBe(0);
  expect(daysOpen({ ...task, completedAt: at('08:00', daysAgo(2)) }, at('12:00'))).toBe(3);
});

it('compares progress with the days that have passed', () => {
  // Both ends count, so 1 to 10 March makes 10 days, of which 5 have passed when 6 March begins.
  // At progress 0.3 the task is (0.5 - 0.3) × 10 = 2 days behind.
  const task = { startDate: '2026-03-01', createdAt: at('08:00'), dueDate: '2026-03-10', progress: 0.3 };
  const progressOn = (day: string, changes = {}) =>
    scheduleProgress({ ...task, ...changes }, startOfDay(day));
  expect(progressOn('2026-03-06')).toEqual({ elapsed: 0.5, days: 10, behindDays: 2 });
  expect(progressOn('2026-03-06', { progress: 0.6 })?.behindDays).toBe(0);
  expect(progressOn('2026-03-06', { progress: null })?.behindDays).toBeNull();
  expect(progressOn('2026-02-01')?.elapsed).toBe(0);
  expect(progressOn('2026-04-01')?.elapsed).toBe(1);
  // Without a start date the creation day stands in; it lies after the due date here, and the
  // length is still 1. An explicit start after the due date gives null instead.
  expect(progressOn('2026-03-06', { startDate: null, dueDate: '2026-03-05' })?.days).toBe(1);
  expect(progressOn('2026-03-06', { startDate: '2026-03-11' })).toBeNull();
  expect(progressOn('2026-03-06', { dueDate: null })).toBeNull();
});

it('follows a due date through its moves', () => {
  // Setting the first date and adding a time to the same day are no moves, which leaves two: 5 to
  // 12 March and 12 to 2 March. The shift is taken from first to last, so it is -3 days.
  const changes = [
    { oldValue: null, newValue: '2026-03-05' },
    { oldValue: '2026-03-05', newValue: '2026-03-05 10:00' },
    { oldValue: '2026-03-05 10:00', newValue: '2026-03-12' },
    { oldValue: '2026-03-12', newValue: '2026-03-02' },
  ];
  expect(dueMoves(changes, null)).toEqual({ count: 2, first: '2026-03-05', last: '2026-03-02', days: -3 });
  // A due date passed as the second argument replaces the last one recorded: from 5 to 6 March is
  // 1 day.
  expect(dueMoves(changes, '2026-03-06')).toMatchObject({ last: '2026-03-06', days: 1 });
  expect(dueMoves(changes.slice(0, 2), TODAY)).toBeNull();
});
