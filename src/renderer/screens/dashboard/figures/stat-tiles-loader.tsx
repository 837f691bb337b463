/*
 * Waits for the planner's progress query, then joins its counts and running tasks with the
 * due-soon and focus figures that the caller already holds, and passes them all to StatTilesRow.
 */
import type { DashboardOverview } from '../../../../shared/records/dashboard';
import { QueryView } from '../../../ui/query-view';
import { Skeleton } from '../../../ui/skeleton';
import type { DashboardPlanner } from '../use-dashboard-planner';
import { StatTilesRow } from './stat-tiles-row';

interface StatTilesLoaderProps extends Pick<DashboardOverview, 'dueSoon' | 'focus'> {
  planner: DashboardPlanner;
}

export function StatTilesLoader({ planner, ...figures }: StatTilesLoaderProps) {
  return (
    <QueryView query={planner.progress} skeleton={<Skeleton style={{ height: '6rem' }} />}>
      {({ counts, running }) => (
        <StatTilesRow counts={counts} running={running} unit={planner.period.unit} {...figures} />
      )}
    </QueryView>
  );
}
