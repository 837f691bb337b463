/*
 * Checks which cards stand in which column, with room for two columns and for one. An empty column
 * must be gone altogether, not be there without cards.
 */
import { DASHBOARD_CARDS } from '@qor/core/dashboard';
import { expect, it } from 'vitest';
import { cardColumns } from './card-columns';

it('leaves out hidden cards and columns without any', () => {
  const hidden = { dashboardOrder: [], dashboardHidden: [...DASHBOARD_CARDS.side, 'running' as const] };
  expect(cardColumns(hidden, true)).toEqual([
    { name: 'main', cards: ['calendar', 'upcoming', 'documents', 'charts'] },
  ]);
});

it('puts the month, its progress and the day first where there is room for one column only', () => {
  // In one column the calendar, agenda and progress lead whatever the saved order says. That order
  // still decides within each part: agenda before progress, charts before upcoming.
  const [column, ...others] = cardColumns(
    { dashboardOrder: ['charts', 'agenda'], dashboardHidden: ['running'] },
    false,
  );
  expect(others).toEqual([]);
  expect(column!.cards).toEqual([
    ...['calendar', 'agenda', 'progress'],
    ...['charts', 'upcoming', 'documents', 'breakdown', 'activity'],
  ]);
});
