/*
 * Checks that moving a card changes only its own column and stops at the top.
 */
import { expect, it } from 'vitest';
import { moveCard } from './move-card';

it('moves a card within its column, and names every card once', () => {
  const order = moveCard([], 'side', 'progress', 1);
  expect(order).toEqual([
    ...['agenda', 'progress', 'breakdown', 'activity'],
    ...['calendar', 'running', 'upcoming', 'documents', 'charts'],
  ]);
  expect(moveCard(order, 'main', 'charts', -1).slice(0, 6)).toEqual([
    ...['calendar', 'running', 'upcoming', 'charts', 'documents'],
    'agenda',
  ]);
  // The first card can't go higher: 0 - 1 is raised to place 0.
  expect(moveCard(order, 'side', 'agenda', -1)).toEqual(order);
});
