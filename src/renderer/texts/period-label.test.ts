/*
 * Checks that each kind of unit gets its own form of name.
 */
import { formatFullDate, formatMonth } from '@qor/core/formats';
import { expect, it } from 'vitest';
import { periodLabel } from './period-label';

it('names the period that holds a day', () => {
  const day = '2026-01-01';
  expect(periodLabel('day', day)).toBe(formatFullDate(day));
  // 1 January 2026 is a Thursday, so its Monday-to-Sunday week starts in the previous year.
  expect(periodLabel('week', day)).toBe('29/12/2025 – 04/01/2026');
  expect(periodLabel('month', day)).toBe(formatMonth('2026-01'));
  expect(periodLabel('custom', day)).toBe('Năm 2026');
});
