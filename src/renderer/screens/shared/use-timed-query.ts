import { MINUTE_MS } from '@qor/core/dates';
import { useState } from 'react';
import { useNow } from '../../client/use-now';
import { type Query, useQuery } from '../../client/use-query';

/** Asks again every minute: what is late changes while nobody touches the program. */
export function useTimedQuery<Data>(load: () => Promise<Data>, key: string): Query<Data> {
  const now = useNow();
  // The shared clock stands still while nothing on screen follows it.
  const [openedAt] = useState(Date.now);
  return useQuery(load, `${Math.floor(Math.max(now, openedAt) / MINUTE_MS)} ${key}`);
}
