/*
 * Checks that a saved order is filtered to its column, freed of repeats and completed.
 */
import { expect, it } from 'vitest';
import { orderedCards } from './dashboard';

it("puts the user's cards of a column first", () => {
  expect(orderedCards('main', ['agenda', 'charts', 'charts'])).toEqual([
    'charts',
    'calendar',
    'running',
    'upcoming',
    'documents',
  ]);
});
