import { useOutletContext } from 'react-router';
import type { WorkspaceDetails } from '../../../shared/records/workspaces';
import type { PeriodState } from '../shared/use-period';

/** What the frame gives to whichever tab is open. */
export interface WorkspaceContext {
  workspace: WorkspaceDetails;
  period: PeriodState;
}

export function useWorkspace(): WorkspaceDetails {
  return useOutletContext<WorkspaceContext>().workspace;
}

/** The list and the board show the same period. */
export function useWorkspacePeriod(): PeriodState {
  return useOutletContext<WorkspaceContext>().period;
}
