import type { ReactNode } from 'react';
import type { Query } from '../client/use-query';
import { ErrorBanner } from './error-banner';
import { Skeleton } from './skeleton';

interface QueryViewProps<Data> {
  query: Query<Data>;
  /** Shown while the first answer is on its way. */
  skeleton?: ReactNode;
  children(data: Data): ReactNode;
}

/** Once there is data it stays on screen, also when a later load fails. */
export function QueryView<Data>({
  query: { data, error, reload },
  skeleton = <Skeleton style={{ height: '10rem' }} />,
  children,
}: QueryViewProps<Data>) {
  if (data !== undefined) return children(data);
  return error ? <ErrorBanner error={error} onRetry={reload} /> : skeleton;
}
