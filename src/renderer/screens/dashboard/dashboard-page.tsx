import { formatFullDate } from '@qor/core/formats';
import './dashboard-page.css';
import { ipcClient } from '../../client/ipc-client';
import { useToday } from '../../client/use-now';
import { uiTexts } from '../../texts/ui-texts';
import { QueryView } from '../../ui/query-view';
import { Skeleton } from '../../ui/skeleton';
import { useTimedQuery } from '../shared/use-timed-query';
import { DashboardBody } from './dashboard-body';

/** The start screen: the work of all workspaces. */
export function OverviewPage() {
  const query = useTimedQuery(() => ipcClient.dashboard.overview(), 'overview');
  return (
    <>
      <header className="overview-header">
        <h1>{uiTexts.nav.overview}</h1>
        <p className="overview-header__date">{formatFullDate(useToday())}</p>
      </header>
      <QueryView query={query} skeleton={<Skeleton style={{ height: '32rem' }} />}>
        {(data) => <DashboardBody data={data} />}
      </QueryView>
    </>
  );
}
