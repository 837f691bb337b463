/*
 * Checks that a duration is rounded to whole minutes before it is split into hours.
 */
import { MINUTE_MS } from '@qor/core/dates';
import { expect, it } from 'vitest';
import { formatDuration } from './amounts';

it.each([
  [0.49, '0 phút'],
  [0.5, '1 phút'],
  [59.5, '1 giờ'],
  [90, '1 giờ 30 phút'],
])('tells %d minutes as "%s"', (minutes, text) => {
  expect(formatDuration(minutes * MINUTE_MS)).toBe(text);
});
