/** The list without the item, or with it at its end. */
export function toggled<Item>(items: readonly Item[], item: Item): Item[] {
  return items.includes(item) ? items.filter((other) => other !== item) : [...items, item];
}

/** The list with one item a place higher (-1) or lower (1). */
export function moved<Item>(items: readonly Item[], item: Item, by: -1 | 1): Item[] {
  const place = Math.max(0, items.indexOf(item) + by);
  return items.filter((other) => other !== item).toSpliced(place, 0, item);
}

/** The items of each key, with the keys in the order in which they first occur. */
export function grouped<Item, Key>(items: readonly Item[], keyOf: (item: Item) => Key): [Key, Item[]][] {
  const groups = new Map<Key, Item[]>();
  for (const item of items) {
    const key = keyOf(item);
    const group = groups.get(key);
    if (group) group.push(item);
    else groups.set(key, [item]);
  }
  return [...groups];
}
