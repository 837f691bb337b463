/*
 * Runs tables of cases through the retention rules at a fixed moment. Backups are given by their
 * age in days, where a negative age means dated after now, and each takes one megabyte, so maxMb
 * is also a number of backups.
 */
import { DAY_MS, HOUR_MS } from '@qor/core/dates';
import { expect, it } from 'vitest';
import { isBackupDue, outdatedBackups } from './retention';

const NOW = 100 * DAY_MS;
const MEGABYTE = 1_048_576;
const daysAgo = (...days: number[]) =>
  days.map((age) => ({ age, createdAt: NOW - age * DAY_MS, sizeBytes: MEGABYTE }));

// With [-3, 0.1] the past one ranks as newest, and its 2.4 hours are under 24. With [-3, -2] the
// age is negative, which makes a backup due.
it.each([
  { name: 'there is none', ages: [], isDue: true },
  { name: 'the newest is a day old', ages: [1, 2], isDue: true },
  { name: 'the newest is not a day old', ages: [23 / 24, 2], isDue: false },
  { name: 'all are from before the clock was set back', ages: [-3, -2], isDue: true },
  { name: 'one is from before that, and one was made since', ages: [-3, 0.1], isDue: false },
])('a backup is due: $isDue, when $name', ({ ages, isDue }) => {
  expect(isBackupDue(daysAgo(...ages), NOW, { autoBackupIntervalHours: DAY_MS / HOUR_MS })).toBe(isDue);
});

// With keep 7 and maxMb 1 the totals run 1, 2, 3 MB: the second is over the budget but among the
// two always spared, so only the third goes. A maxMb of 0 sets no limit.
it.each([
  { name: 'the oldest above the number', keep: 2, maxMb: 0, ages: [3, 1, 2], outdated: [3] },
  { name: 'even one that the size would spare', keep: 1, maxMb: 100, ages: [1, 2], outdated: [2] },
  {
    name: 'what exceeds the size, but for the newest two',
    keep: 7,
    maxMb: 1,
    ages: [1, 2, 3],
    outdated: [3],
  },
  { name: 'first those dated after now', keep: 2, maxMb: 0, ages: [-9, 0, 1, -8], outdated: [-8, -9] },
])('removes $name', ({ keep, maxMb, ages, outdated }) => {
  const removed = outdatedBackups(daysAgo(...ages), NOW, { autoBackupKeep: keep, autoBackupMaxMb: maxMb });
  // Without a comparator, sort compares as text, which is why -8 stands before -9 in the table.
  expect(removed.map(({ age }) => age).sort()).toEqual(outdated);
});
