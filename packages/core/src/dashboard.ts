/** The cards of each column in their usual order. */
export const DASHBOARD_CARDS = Object.freeze({
  main: Object.freeze(['calendar', 'running', 'upcoming', 'documents', 'charts'] as const),
  side: Object.freeze(['progress', 'agenda', 'breakdown', 'activity'] as const),
});
export type DashboardColumn = keyof typeof DASHBOARD_CARDS;
export type DashboardCard = (typeof DASHBOARD_CARDS)[DashboardColumn][number];

/** The cards of a column as the user ordered them; cards without a place follow in their usual order. */
export function orderedCards(column: DashboardColumn, order: readonly DashboardCard[]): DashboardCard[] {
  const cards: readonly DashboardCard[] = DASHBOARD_CARDS[column];
  return [...new Set([...order.filter((card) => cards.includes(card)), ...cards])];
}
