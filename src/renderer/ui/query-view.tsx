import type { ReactNode } from 'react';
import { AppError } from '../client/app-error';
import type { Query } from '../client/use-query';
import { ErrorBanner } from './error-banner';
import { Skeleton } from './skeleton';

interface QueryViewProps<Data> {
  query: Query<Data>;
  /** Shown while the first answer is on its way. */
  skeleton?: ReactNode;
  /** For the view of one record, which may be deleted on a paired computer: it then says so, above what it shows. */
  isOfRecord?: boolean;
  children(data: Data): ReactNode;
}

/** Once there is data it stays on screen, also when a later load fails. */
export function QueryView<Data>({
  query: { data, error, reload },
  skeleton = <Skeleton style={{ height: '10rem' }} />,
  isOfRecord = false,
  children,
}: QueryViewProps<Data>) {
  const banner = error && <ErrorBanner error={error} onRetry={reload} />;
  if (data === undefined) return banner ?? skeleton;
  return (
    <>
      {isOfRecord && error instanceof AppError && error.code === 'NOT_FOUND' && (
        <div className="deleted-notice">{banner}</div>
      )}
      {children(data)}
    </>
  );
}
