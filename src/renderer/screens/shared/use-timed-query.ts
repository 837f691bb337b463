import { useNow } from '../../client/use-now';
import { type Query, useQuery } from '../../client/use-query';

/** Asks again every minute: what is late changes while nobody touches the program. */
export function useTimedQuery<Data>(load: () => Promise<Data>, key: string): Query<Data> {
  return useQuery(load, `${useNow()} ${key}`);
}
