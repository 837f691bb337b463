/** The list with one item a place higher (-1) or lower (1). */
export function moved<Item>(items: readonly Item[], item: Item, by: -1 | 1): Item[] {
  const place = Math.max(0, items.indexOf(item) + by);
  return items.filter((other) => other !== item).toSpliced(place, 0, item);
}
