/*
 * Checks how `layoutLanes` clips items to a week of seven days and shares out three lanes.
 */
import { expect, it } from 'vitest';
import { layoutLanes } from './calendar';
import { addDays } from './dates';

const days = Array.from({ length: 7 }, (_, day) => addDays('2026-03-09', day));
const item = (start: number, end: number) => ({
  start: addDays('2026-03-09', start),
  end: addDays('2026-03-09', end),
});

it('cuts items at the ends of the row', () => {
  // The last two items lie wholly outside the week and leave no segment; the first two share no
  // day, so both get lane 0.
  const { segments } = layoutLanes(days, [item(-5, 1), item(5, 9), item(-3, -1), item(7, 8)], 3);
  expect(segments).toMatchObject([
    { lane: 0, first: 0, last: 1, isStart: false, isEnd: true },
    { lane: 0, first: 5, last: 6, isStart: true, isEnd: false },
  ]);
});

it('fills gaps from the top and counts what finds no lane', () => {
  // The fourth item finds lanes 0 to 2 taken on days 3 and 4 and is counted there; on day 5 only
  // lane 2 is still in use.
  const items = [item(0, 4), item(3, 4), item(2, 6), item(3, 4), item(5, 5)];
  const { segments, hidden } = layoutLanes(days, items, 3);
  expect(segments.map(({ lane }) => lane)).toEqual([0, 1, 2, 0]);
  expect(hidden).toEqual([0, 0, 0, 1, 1, 0, 0]);
});
