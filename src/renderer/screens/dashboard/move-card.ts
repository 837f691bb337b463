import { type DashboardCard, type DashboardColumn, orderedCards } from '@qor/core/dashboard';

/** The order of all cards after one has moved by `count` places within its column, which comes first then. */
export function moveCard(
  order: readonly DashboardCard[],
  column: DashboardColumn,
  card: DashboardCard,
  count: number,
): DashboardCard[] {
  const cards = orderedCards(column, order);
  const place = Math.max(0, cards.indexOf(card) + count);
  const moved = cards.filter((other) => other !== card).toSpliced(place, 0, card);
  return [...moved, ...orderedCards(column === 'main' ? 'side' : 'main', order)];
}
