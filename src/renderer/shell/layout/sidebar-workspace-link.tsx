/*
 * Draws one workspace as a sidebar link, marked by a user icon for the personal kind and by a
 * colour dot for the others.
 */
import { colorVar } from '@qor/core/colors';
import { PERSONAL_KIND } from '@qor/core/workspaces';
import type { WorkspaceRecord } from '../../../shared/records/workspaces';
import { ColorDot } from '../../ui/color-dot';
import { Icon } from '../../ui/icon';
import { NavLink } from '../../ui/link';

/**
 * The title repeats the name for when the one-line style has no room for it. Zero open tasks show
 * no count.
 */
export function SidebarWorkspaceLink({ workspace }: { workspace: WorkspaceRecord }) {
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
