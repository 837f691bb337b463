/*
 * Checks how cards are spread over one or two columns, and how moving a card gives a new order of
 * them all.
 */
import { DASHBOARD_CARDS } from '@qor/core/dashboard';
import { expect, it } from 'vitest';
import { cardColumns, moveCard } from './card-order';

it('leaves out hidden cards and columns without any', () => {
  // With every side card hidden, the side column is left out even though there is room for it.
  const hidden = { dashboardOrder: [], dashboardHidden: [...DASHBOARD_CARDS.side, 'running' as const] };
  expect(cardColumns(hidden, true)).toEqual([
    { name: 'main', cards: ['calendar', 'upcoming', 'documents', 'charts'] },
  ]);
});

it('puts the month, its progress and the day first where there is room for one column only', () => {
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

it('moves a card within its column, and names every card once', () => {
  // Progress goes from place 0 to 1, behind agenda. The moved column comes first in the result.
  const order = moveCard([], 'side', 'progress', 1);
  expect(order).toEqual([
    ...['agenda', 'progress', 'breakdown', 'activity'],
    ...['calendar', 'running', 'upcoming', 'documents', 'charts'],
  ]);
  // Charts goes from place 4 to 3, in front of documents.
  expect(moveCard(order, 'main', 'charts', -1).slice(0, 6)).toEqual([
    ...['calendar', 'running', 'upcoming', 'charts', 'documents'],
    'agenda',
  ]);
  // Agenda is first already: 0 - 1 is raised to 0, so nothing moves.
  expect(moveCard(order, 'side', 'agenda', -1)).toEqual(order);
});
