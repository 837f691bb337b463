import { ipcClient } from '../../client/ipc-client';
import { QueryView } from '../../ui/query-view';
import { Skeleton } from '../../ui/skeleton';
import { DashboardBody } from '../dashboard/dashboard-body';
import { useTimedQuery } from '../shared/use-timed-query';
import { useWorkspace } from './workspace-context';

export function WorkspaceDashboardTab() {
  const { id: workspaceId } = useWorkspace();
  const query = useTimedQuery(() => ipcClient.dashboard.workspace({ workspaceId }), workspaceId);
  return (
    <QueryView query={query} skeleton={<Skeleton style={{ height: '32rem' }} />}>
      {(data) => <DashboardBody data={data} workspaceId={workspaceId} />}
    </QueryView>
  );
}
