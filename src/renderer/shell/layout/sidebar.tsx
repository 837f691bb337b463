/*
 * Builds the whole sidebar: the head with the lock button, the buttons for a new task and the
 * search, the page links with the workspaces, the notices and the user menu. The parts take no
 * data from Sidebar itself; each reads what it needs from the app state or from a query of its
 * own, so one can be absent while the rest is drawn. Dialogs are not drawn here but asked for by
 * name through the UI store.
 */
import { colorVar } from '@qor/core/colors';
import { formatCountdown, formatDateTime } from '@qor/core/formats';
import { PERSONAL_KIND } from '@qor/core/workspaces';
import { useId, useState } from 'react';
import { useLocation, useNavigate } from 'react-router';
import type { BackupState } from '../../../shared/records/backups';
import type { WorkspaceRecord } from '../../../shared/records/workspaces';
import { useAppState } from '../../client/app-state';
import { ipcClient } from '../../client/ipc-client';
import { useUiStore } from '../../client/ui-state';
import { useAction } from '../../client/use-action';
import { useFocusRemaining } from '../../client/use-focus-remaining';
import { useQuery } from '../../client/use-query';
import { uiTexts } from '../../texts/ui-texts';
import { AppMark } from '../../ui/app-mark';
import { Button } from '../../ui/button';
import { classes } from '../../ui/classes';
import { ColorDot } from '../../ui/color-dot';
import { Icon } from '../../ui/icon';
import { IconButton } from '../../ui/icon-button';
import type { IconName } from '../../ui/icons';
import { NavLink } from '../../ui/link';
import { usePopover } from '../../ui/use-popover';
import { UserAvatar } from '../../ui/user-avatar';
import { UpdateCard } from '../updates/update-card';
import './layout.css';

/**
 * Sits inside the link to the focus page. It is a component of its own so that the ticking
 * countdown draws only this span again, not the sidebar.
 */
function SidebarFocusClock() {
  const focus = useAppState((state) => state.focus);
  const remaining = useFocusRemaining(focus);
  // Has to stay below both hooks, which must run on each render even when there is nothing to
  // show.
  if (!focus || focus.status === 'idle') return null;
  return <span className="sidebar__count">{formatCountdown(remaining)}</span>;
}

/**
 * Used for open and archived workspaces alike. The mark's colour is set on the wrapping span, from
 * where the user icon can inherit it, while ColorDot gets the colour itself.
 */
function SidebarWorkspaceLink({ workspace }: { workspace: WorkspaceRecord }) {
  const { id, name, kind, color, openTasks } = workspace;
  return (
    <NavLink to={`/w/${id}`} className="nav-link">
      <span className="sidebar__mark" style={{ color: colorVar(color) }}>
        {kind === PERSONAL_KIND ? <Icon name="user" size={14} /> : <ColorDot color={color} />}
      </span>
      <span className="one-line" title={name}>
        {name}
      </span>
      {openTasks > 0 && <span className="sidebar__count">{openTasks}</span>}
    </NavLink>
  );
}

/**
 * Each path serves as the link's target, as its React key and as the prefix that tells whether the
 * user is on that page, so the paths must be unique.
 */
const USER_MENU_LINKS: readonly { path: string; icon: IconName; text: string }[] = Object.freeze([
  { path: '/account', icon: 'user', text: uiTexts.nav.account },
  { path: '/settings', icon: 'settings', text: uiTexts.nav.settings },
]);

/** The foot of the sidebar: who uses the program, and what belongs to them. */
function UserMenu() {
  // Ties the toggle to the list of links through aria-controls. The attribute is left out while
  // the menu is closed, since no element has this id then.
  const menuId = useId();
  const { pathname } = useLocation();
  const { data } = useQuery(() => ipcClient.account.get(), 'account');
  // The ref and the key handler go on the element around both the toggle and the links, so the
  // popover counts the toggle as part of itself.
  const { isOpen, setIsOpen, close, ref, onKeyDown } = usePopover();
  // Until the account has been read there is no profile to draw, so the foot stays empty.
  if (!data) return null;

  const { profile } = data;
  // Compares by prefix, so pages below a path count as well. The query is not part of pathname: at
  // /settings?tab=backup it is /settings, and the toggle is marked active.
  const isHere = USER_MENU_LINKS.some(({ path }) => pathname.startsWith(path));
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only listens for the key that closes the menu
    <div ref={ref} className="user-menu" onKeyDown={onKeyDown}>
      <button
        type="button"
        className={classes('user-menu__toggle', isHere && 'user-menu__toggle--active')}
        title={uiTexts.nav.userMenu}
        aria-expanded={isOpen}
        aria-controls={isOpen ? menuId : undefined}
        onClick={() => setIsOpen(!isOpen)}
      >
        <UserAvatar profile={profile} />
        <span className={classes('user-menu__name one-line', !profile.displayName && 'small')}>
          {profile.displayName || uiTexts.account.anonymous}
        </span>
        <Icon name={isOpen ? 'down' : 'up'} />
      </button>
      {isOpen && (
        <div id={menuId} className="user-menu__links">
          {USER_MENU_LINKS.map(({ path, icon, text }) => (
            <NavLink key={path} to={path} className="nav-link" onClick={close}>
              <Icon name={icon} />
              {text}
            </NavLink>
          ))}
        </div>
      )}
    </div>
  );
}

/**
 * Looked up by the cause of a stopped backup. A cause without an entry here would leave the notice
 * without its reason.
 */
const BACKUP_CAUSES = Object.freeze({
  disk_full: uiTexts.errors.DISK_FULL,
  database_damaged: uiTexts.errors.DATABASE_DAMAGED,
  folder: uiTexts.backup.folderFailed,
  unknown: uiTexts.errors.INTERNAL,
});

/** Nobody looks for what goes wrong with backups that are made by themselves. */
function BackupNotice() {
  const navigate = useNavigate();
  const { data } = useQuery(() => ipcClient.backup.state(), 'backup-state');
  // Holds the very state object that the user closed, not a flag, so that closing one notice
  // doesn't silence a later one.
  const [closed, setClosed] = useState<BackupState>();
  // Compared by identity: the notice stays away while the query returns the closed object and may
  // return with a different one. With stopped unset and lostFiles 0 there is nothing to tell; with
  // lostFiles 2 the notice appears even though backups go on.
  if (!data || data === closed || (!data.stopped && data.lostFiles === 0)) return null;

  // Both problems can be shown together. A stop without a known start has since null, which is
  // passed on as null instead of being formatted as a date.
  const { stopped, lostFiles } = data;
  return (
    <section className="sidebar__notice small" aria-label={uiTexts.backup.noticeTitle}>
      {stopped && (
        <p>
          {uiTexts.backup.stopped(stopped.since === null ? null : formatDateTime(stopped.since))}{' '}
          {BACKUP_CAUSES[stopped.cause]}
        </p>
      )}
      {lostFiles > 0 && <p>{uiTexts.backup.lostFiles(lostFiles)}</p>}
      <div className="sidebar__notice-buttons">
        <Button variant="secondary" onClick={() => navigate('/settings?tab=backup')}>
          {uiTexts.backup.openSettings}
        </Button>
        <Button variant="ghost" onClick={() => setClosed(data)}>
          {uiTexts.common.close}
        </Button>
      </div>
    </section>
  );
}

/**
 * The order here is the order on screen. SidebarFocusClock, BackupNotice and UserMenu can each
 * draw nothing, so the layout must hold without them.
 */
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
      <BackupNotice />
      <UpdateCard />
      <UserMenu />
    </aside>
  );
}

function SidebarHead() {
  // Undefined while there is no vault state, which hides the lock button just as a vault without a
  // password does.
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

/**
 * Lists the open workspaces first and puts the archived ones into a group that starts folded. With
 * p and a open and old archived, it draws two links and a group of one; with none archived, the
 * group is left out.
 */
function SidebarWorkspaces() {
  const workspaces = useAppState((state) => state.workspaces);
  const openDialog = useUiStore((state) => state.openDialog);
  // Filtered here and not in the selector, which would otherwise return a new array at each call
  // and never look unchanged to a store that compares by identity.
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
