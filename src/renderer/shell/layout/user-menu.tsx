/*
 * Draws the user's avatar and name as a button that opens a small menu of links. The profile comes
 * from the account query, the open state from usePopover, and the current path decides whether the
 * button is marked active. Following a link closes the menu.
 */
import { useId } from 'react';
import { useLocation } from 'react-router';
import { NavLink } from '../../ui/link';
import './user-menu.css';
import { ipcClient } from '../../client/ipc-client';
import { useQuery } from '../../client/use-query';
import { uiTexts } from '../../texts/ui-texts';
import { classes } from '../../ui/classes';
import { Icon } from '../../ui/icon';
import { usePopover } from '../../ui/use-popover';
import { UserAvatar } from '../../ui/user-avatar';
import { USER_MENU_LINKS } from './user-menu-links';

/** The foot of the sidebar: who uses the program, and what belongs to them. */
export function UserMenu() {
  // Names the list of links for aria-controls, which is set only while that list exists.
  const menuId = useId();
  const { pathname } = useLocation();
  const { data } = useQuery(() => ipcClient.account.get(), 'account');
  // The ref and the key handler belong on the outer element, so that a press on the toggle is not
  // taken for one outside the popover.
  const { isOpen, setIsOpen, close, ref, onKeyDown } = usePopover();
  // Placed after all hooks, as their order must not depend on whether the account has arrived.
  if (!data) return null;

  const { profile } = data;
  // A prefix match, so a page below /settings marks the button too.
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
