// biome-ignore-all lint/a11y: the role, the tab stop and Enter give the anchor what an address would
import type { ComponentProps } from 'react';
import { createPath, useLocation, useMatch, useNavigate, useResolvedPath } from 'react-router';

interface LinkProps extends Omit<ComponentProps<'a'>, 'href' | 'onClick'> {
  to: string;
  onClick?(): void;
}

/**
 * Leads to a place of the program. It has no `href`: the browser would show that in a bubble, let it be dragged
 * away, and open it in a window of its own at a middle click or one with Ctrl or Shift.
 */
export function Link({ to, onClick, ...others }: LinkProps) {
  const navigate = useNavigate();
  const isShown = createPath(useLocation()) === to;
  function follow() {
    onClick?.();
    navigate(to, { replace: isShown });
  }
  return (
    <a
      {...others}
      role="link"
      tabIndex={0}
      onClick={follow}
      onKeyDown={({ key }) => key === 'Enter' && follow()}
    />
  );
}

/** A link that tells by `aria-current` when its place, or without `end` one below it, is shown. */
export function NavLink({ end = false, ...link }: LinkProps & { end?: boolean }) {
  const isCurrent = useMatch({ path: useResolvedPath(link.to).pathname, end }) !== null;
  return <Link {...link} aria-current={isCurrent ? 'page' : undefined} />;
}
