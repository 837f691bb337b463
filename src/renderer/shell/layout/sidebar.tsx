import { NavLink } from '../../ui/link';
import './sidebar.css';
import { useAppState } from '../../client/app-state';
import { ipcClient } from '../../client/ipc-client';
import { useUiStore } from '../../client/ui-state';
import { useAction } from '../../client/use-action';
import { uiTexts } from '../../texts/ui-texts';
import { AppMark } from '../../ui/app-mark';
import { Button } from '../../ui/button';
import { Icon } from '../../ui/icon';
import { IconButton } from '../../ui/icon-button';
import { UpdateCard } from '../updates/update-card';
import { SidebarFocusClock } from './sidebar-focus-clock';
import { SidebarWorkspaceLink } from './sidebar-workspace-link';
import { UserMenu } from './user-menu';

export function Sidebar() {
  const openDialog = useUiStore((state) => state.openDialog);
  return (
    <aside className="sidebar">
      <SidebarHead />
      <div className="sidebar__actions">
        <Button title="Ctrl+N" onClick={() => openDialog('newTask')}>
          <Icon name="plus" />
          {uiTexts.nav.newTask}
        </Button>
        <Button variant="secondary" title="Ctrl+K" onClick={() => openDialog('search')}>
          <Icon name="search" />
          {uiTexts.nav.search}
        </Button>
      </div>
      <nav className="sidebar__links">
        <NavLink to="/" end className="nav-link">
          <Icon name="home" />
          {uiTexts.nav.overview}
        </NavLink>
        <NavLink to="/focus" className="nav-link">
          <Icon name="clock" />
          {uiTexts.nav.focus}
          <SidebarFocusClock />
        </NavLink>
        <NavLink to="/documents" className="nav-link">
          <Icon name="archive" />
          {uiTexts.nav.documents}
        </NavLink>
        <NavLink to="/reports" className="nav-link">
          <Icon name="chart" />
          {uiTexts.nav.reports}
        </NavLink>
        <SidebarWorkspaces />
      </nav>
      <UpdateCard />
      <UserMenu />
    </aside>
  );
}

function SidebarHead() {
  const hasPassword = useAppState((state) => state.vault?.hasPassword);
  const run = useAction();
  return (
    <div className="sidebar__head">
      <AppMark size={26} />
      <span className="sidebar__product">{uiTexts.welcome.title}</span>
      {hasPassword && (
        <IconButton icon="lock" label={uiTexts.nav.lock} onClick={() => run(() => ipcClient.vault.lock())} />
      )}
    </div>
  );
}

function SidebarWorkspaces() {
  const workspaces = useAppState((state) => state.workspaces);
  const openDialog = useUiStore((state) => state.openDialog);
  const archived = workspaces.filter(({ isArchived }) => isArchived);
  return (
    <>
      <div className="sidebar__heading">
        <h2>{uiTexts.nav.workspaces}</h2>
        <IconButton icon="plus" label={uiTexts.nav.newWorkspace} onClick={() => openDialog('newWorkspace')} />
      </div>
      {workspaces
        .filter(({ isArchived }) => !isArchived)
        .map((workspace) => (
          <SidebarWorkspaceLink key={workspace.id} workspace={workspace} />
        ))}
      {archived.length > 0 && (
        <details className="sidebar__archived">
          <summary className="nav-link">
            <Icon name="right" />
            {uiTexts.nav.archived}
          </summary>
          {archived.map((workspace) => (
            <SidebarWorkspaceLink key={workspace.id} workspace={workspace} />
          ))}
        </details>
      )}
    </>
  );
}
