/*
 * Checks the lengths and offsets of the arcs, without drawing the chart.
 */
import { expect, it } from 'vitest';
import { DOUGHNUT_CIRCUMFERENCE, doughnutSegments } from './doughnut-chart';

/**
 * The index becomes the key, so the results show which values were left out.
 */
const arcs = (...values: number[]) =>
  doughnutSegments(
    values.map((value, index) => ({ key: `${index}`, label: '', value, color: '' })),
    values.reduce((sum, value) => sum + value, 0),
  ).map(({ key, length, offset }) => [key, length, offset]);

it('draws the segments that have a share, with gaps between them', () => {
  const quarter = DOUGHNUT_CIRCUMFERENCE / 4;
  expect(arcs(3, 0, 1)).toEqual([
    ['0', 3 * quarter - 2, 0],
    ['2', quarter - 2, 3 * quarter],
  ]);
  expect(arcs(0, 5)).toEqual([['1', DOUGHNUT_CIRCUMFERENCE, 0]]);
  // The share is about 0.03 units, less than the gap, so the minimum length applies.
  expect(arcs(1, 10_000)[0]![1]).toBe(1);
  expect(arcs(0, 0)).toEqual([]);
});
