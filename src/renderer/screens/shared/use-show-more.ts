import { useState } from 'react';

/** A long list, shown a page at a time. The pages stay open when the list changes. */
export function useShowMore<Item>(items: readonly Item[], pageSize: number) {
  const [count, setCount] = useState(pageSize);
  return {
    shown: items.slice(0, count),
    hasMore: items.length > count,
    more: () => setCount((before) => before + pageSize),
  };
}
