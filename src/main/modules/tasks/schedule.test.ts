/*
 * Tests resolveSchedule as a pure function: today is passed in, so no clock or database is needed.
 * A table covers the results it returns for new and stored schedules, and a last test covers the
 * two inputs it refuses.
 */
import { ErrorCode } from '@qor/core/errors';
import type { RecurrenceRule } from '@qor/core/recurrence';
import { describe, expect, it } from 'vitest';
import { resolveSchedule, type Schedule, type ScheduleChange } from './schedule';

const TODAY = '2026-03-10';
const monthly: RecurrenceRule = { frequency: 'monthly', interval: 1 };
/**
 * The anchor is 31 while the stored due date is 30 April: the rule remembers the day that a short
 * month cannot offer.
 */
const anchored: RecurrenceRule = { ...monthly, anchorDay: 31 };

const stored: Schedule = {
  startDate: '2026-04-20',
  dueDate: '2026-04-30',
  dueTime: '14:30',
  recurrence: anchored,
};

describe('the schedule of a task', () => {
  // Null as `before` stands for a new task. The expected part names just the fields a case is
  // about, since toMatchObject ignores the others.
  it.each<[title: string, before: Schedule | null, input: ScheduleChange, after: Partial<Schedule>]>([
    ['starts today without any dates', null, {}, { startDate: TODAY, dueDate: null }],
    [
      'starts on the due date when that has passed',
      null,
      { dueDate: '2026-03-01' },
      { startDate: '2026-03-01' },
    ],
    ['stays as it is', stored, {}, stored],
    [
      'pulls the start to an earlier due date',
      stored,
      { dueDate: '2026-04-02' },
      { startDate: '2026-04-02' },
    ],
    ['starts today again when the start is cleared', stored, { startDate: null }, { startDate: TODAY }],
    [
      'loses time and rule with the due date',
      stored,
      { dueDate: null },
      { startDate: '2026-04-20', dueDate: null, dueTime: null, recurrence: null },
    ],
    [
      'keeps the anchor day of a series in a short month',
      stored,
      { dueTime: '08:00' },
      { recurrence: anchored },
    ],
    [
      'repeats from the new day when the due date is moved',
      stored,
      { dueDate: '2026-05-05' },
      { recurrence: { ...monthly, anchorDay: 5 } },
    ],
    [
      'repeats from the due date',
      null,
      { dueDate: '2026-03-31', recurrence: monthly },
      { recurrence: anchored },
    ],
  ])('%s', (_, before, input, after) => {
    expect(resolveSchedule(before, input, TODAY)).toMatchObject(after);
  });

  it('refuses a start after the due date and a rule without one', () => {
    // The start is refused because it is given outright, one day after the stored due date of 30
    // April. A start that was only stored would be pulled back to the due date instead.
    expect(() => resolveSchedule(stored, { startDate: '2026-05-01' }, TODAY)).toThrow(
      expect.objectContaining({ code: ErrorCode.START_AFTER_DUE }),
    );
    expect(() => resolveSchedule(null, { recurrence: monthly }, TODAY)).toThrow('needs a due date');
  });
});
