/*
 * Checks calendar periods as tables of literal days, picked where plain day arithmetic would slip:
 * ends of quarters, a leap February, months of unequal length, and a today inside or outside the
 * period that is stepped to.
 */
import { expect, it } from 'vitest';
import { previousPeriod, relativeRange, stepPeriod } from './periods';

// The month is shifted, not the day: 2024-12 less 3 months is 2024-09, whose quarter starts in
// July.
it.each([
  ['last7', '2024-03-10', '2024-03-04', '2024-03-10'],
  ['quarter', '2024-05-15', '2024-04-01', '2024-06-30'],
  ['lastQuarter', '2024-02-10', '2023-10-01', '2023-12-31'],
  ['lastQuarter', '2024-12-31', '2024-07-01', '2024-09-30'],
] as const)('%s on %s runs from %s to %s', (preset, today, from, to) => {
  expect(relativeRange(preset, today)).toEqual({ from, to });
});

// Custom ranges of whole months go back by months: April to June has 91 days, 91 / 30.44 rounds to
// 3, so January 1 comes out. Going back 91 days would give December 31.
it.each([
  ['week', '2024-03-04', '2024-03-10', '2024-02-26', '2024-03-03'],
  ['month', '2024-03-01', '2024-03-31', '2024-02-01', '2024-02-29'],
  ['custom', '2024-03-05', '2024-03-10', '2024-02-28', '2024-03-04'],
  ['custom', '2026-10-01', '2026-12-31', '2026-07-01', '2026-09-30'],
  ['custom', '2026-04-01', '2026-06-30', '2026-01-01', '2026-03-31'],
  ['custom', '2026-02-01', '2026-02-28', '2026-01-01', '2026-01-31'],
] as const)('before the %s from %s to %s comes %s to %s', (unit, from, to, before, last) => {
  expect(previousPeriod(unit, { from, to })).toEqual({ from: before, to: last });
});

// A month step drops the day before it shifts, so January 31 leads to February 1 and never skips
// into March.
it.each([
  ['day', '2024-02-29', 1, '2024-06-01', '2024-03-01'],
  ['week', '2024-03-06', -1, '2024-06-01', '2024-02-26'],
  ['week', '2024-03-06', 1, '2024-03-15', '2024-03-15'],
  ['month', '2024-01-31', 1, '2024-03-15', '2024-02-01'],
  ['month', '2024-01-31', 1, '2024-02-10', '2024-02-10'],
  ['year', '2024-02-29', -1, '2024-02-29', '2023-01-01'],
  ['all', '2024-01-31', 1, '2024-02-10', '2024-01-31'],
] as const)(
  'a step in units of a %s from %s by %i, today %s, selects %s',
  (unit, day, count, today, selected) => {
    expect(stepPeriod(unit, day, count, today)).toBe(selected);
  },
);
