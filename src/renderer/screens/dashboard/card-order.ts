import { type DashboardCard, type DashboardColumn, orderedCards } from '@qor/core/dashboard';
import type { Settings } from '@qor/core/settings';

/** In a single column the plan of the month and the day stands before the lists. */
const FIRST: ReadonlySet<DashboardCard> = new Set(['calendar', 'progress', 'agenda']);

interface CardColumn {
  name: DashboardColumn;
  cards: DashboardCard[];
}

/** The cards that the user wants to see. A column without any is left out. */
export function cardColumns(
  { dashboardOrder, dashboardHidden }: Pick<Settings, 'dashboardOrder' | 'dashboardHidden'>,
  hasRoomForTwo: boolean,
): CardColumn[] {
  const shown = (column: DashboardColumn) =>
    orderedCards(column, dashboardOrder).filter((card) => !dashboardHidden.includes(card));
  const main = shown('main');
  const side = shown('side');
  if (hasRoomForTwo) return withCards({ name: 'main', cards: main }, { name: 'side', cards: side });
  const all = [...main, ...side];
  const stacked = [...all.filter((card) => FIRST.has(card)), ...all.filter((card) => !FIRST.has(card))];
  return withCards({ name: 'main', cards: stacked });
}

const withCards = (...columns: CardColumn[]) => columns.filter(({ cards }) => cards.length > 0);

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
