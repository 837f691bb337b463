/*
 * Renders the row of tiles in a browser and reads the widths of the bars, which show the rounding,
 * the cap and the missing goal.
 */
import { MINUTE_MS } from '@qor/core/dates';
import { expect, it } from 'vitest';
import { render } from 'vitest-browser-react';
import type { WorkCounts } from '../../../shared/records/dashboard';
import { StatTilesRow } from './stat-tiles';

const NO_WORK: WorkCounts = { total: 0, done: 0, overdue: 0, todo: 0, inProgress: 0 };

/**
 * Takes the focus time in minutes and returns the bar widths in the order of the tiles: done
 * first, then focus.
 */
async function showTiles(counts: Partial<WorkCounts>, minutes: number, goalMinutes: number) {
  const { container } = await render(
    <StatTilesRow
      counts={{ ...NO_WORK, ...counts }}
      running={{ items: [], total: 0 }}
      unit="day"
      dueSoon={0}
      focus={{ todayMs: minutes * MINUTE_MS, weekMs: 0, goalMinutes }}
    />,
  );
  const bars = [...container.querySelectorAll<HTMLElement>('.stat-tile__fill')];
  return { container, widths: bars.map(({ style }) => style.width) };
}

it('shows shares of the work and of the goal, at most the whole', async () => {
  const { container, widths } = await showTiles({ total: 3, done: 2 }, 150, 120);
  // 2 / 3 rounds to 67, and 150 / 120 is 125%, cut to 100.
  expect(widths).toEqual(['67%', '100%']);
  expect(container).toHaveTextContent('150′Hôm nay, mục tiêu 120′');
});

it('shows no share of a goal that nobody set, and none of no work', async () => {
  const { container, widths } = await showTiles({}, 150, 0);
  // The one bar left belongs to the done tile.
  expect(widths).toEqual(['0%']);
  expect(container).toHaveTextContent('Hôm nay, chưa đặt mục tiêu');
});
