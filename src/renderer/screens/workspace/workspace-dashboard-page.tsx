/*
 * Fills the shared dashboard body with the open workspace's data, loaded by the id from the
 * frame's context.
 */
import { ipcClient } from '../../client/ipc-client';
import { DashboardBody } from '../dashboard/dashboard-body';
import { useWorkspace } from './workspace-context';

export function WorkspaceDashboardTab() {
  const { id: workspaceId } = useWorkspace();
  return (
    <DashboardBody load={() => ipcClient.dashboard.workspace({ workspaceId })} workspaceId={workspaceId} />
  );
}
