/*
 * Loads a workspace by the id in the address and draws its name and tabs around the open page. The
 * route component keys the layout by id, the layout owns the period and the query, and the frame
 * passes both results to the tabs through the outlet's context, where the hooks of
 * `workspace-context` read them.
 */
import { useMemo } from 'react';
import { Outlet, useParams } from 'react-router';
import type { WorkspaceDetails } from '../../../shared/records/workspaces';
import { ipcClient } from '../../client/ipc-client';
import { useQuery } from '../../client/use-query';
import { uiTexts } from '../../texts/ui-texts';
import { ColorDot } from '../../ui/color-dot';
import { NavLink } from '../../ui/link';
import { QueryView } from '../../ui/query-view';
import { Skeleton } from '../../ui/skeleton';
import { type PeriodState, usePeriod } from '../shared/use-period';
import type { WorkspaceContext } from './workspace-context';
import './workspace-frame.css';

const { tabs } = uiTexts.workspace;

/**
 * The paths are joined to `/w/<id>`: `list` gives `/w/a/list`, and the empty one gives `/w/a`.
 * Only the empty path sets `end`, since its address begins all the others and it would otherwise
 * be current on each tab.
 */
const WORKSPACE_TABS: readonly (readonly [path: string, label: string])[] = Object.freeze([
  ['', tabs.dashboard],
  ['list', tabs.list],
  ['board', tabs.board],
  ['documents', tabs.documents],
  ['templates', tabs.templates],
  ['settings', tabs.settings],
]);

/** Each workspace gets a frame of its own: nothing chosen in one shows in another. */
export function WorkspaceRoute() {
  // The assertion holds only while the route's path has a `:workspaceId` part.
  const workspaceId = useParams().workspaceId!;
  return <WorkspaceLayout key={workspaceId} workspaceId={workspaceId} />;
}

function WorkspaceLayout({ workspaceId }: { workspaceId: string }) {
  // Held above the outlet, so switching tabs doesn't reset it.
  const period = usePeriod('month', 'workspace period');
  const query = useQuery(() => ipcClient.workspaces.details({ id: workspaceId }), workspaceId);
  return (
    <QueryView isOfRecord query={query} skeleton={<Skeleton style={{ height: '20rem' }} />}>
      {(workspace) => <WorkspaceFrame workspace={workspace} period={period} />}
    </QueryView>
  );
}

function WorkspaceFrame({ workspace, period }: { workspace: WorkspaceDetails; period: PeriodState }) {
  // Keeps the same context object until the workspace or the period changes, so that other renders
  // don't make the tabs render again.
  const context = useMemo<WorkspaceContext>(() => ({ workspace, period }), [workspace, period]);
  const { id, name, color } = workspace;
  return (
    <div className="workspace-frame">
      <h1 className="workspace-frame__name">
        <ColorDot color={color} />
        <span className="one-line" title={name}>
          {name}
        </span>
      </h1>
      <nav className="workspace-frame__tabs" aria-label={name}>
        {WORKSPACE_TABS.map(([path, label]) => (
          <NavLink
            key={path}
            to={`/w/${id}${path && `/${path}`}`}
            end={!path}
            className="workspace-frame__tab"
          >
            {label}
          </NavLink>
        ))}
      </nav>
      <Outlet context={context} />
    </div>
  );
}
