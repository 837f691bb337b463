/*
 * Shows the countdown of the current focus session in the sidebar, and nothing while there is none
 * or it is idle.
 */
import { formatCountdown } from '@qor/core/formats';
import { useAppState } from '../../client/app-state';
import { useFocusRemaining } from '../../client/use-focus-remaining';

export function SidebarFocusClock() {
  const focus = useAppState((state) => state.focus);
  // Called before the early return, because hooks must run in the same order on each render.
  const remaining = useFocusRemaining(focus);
  if (!focus || focus.status === 'idle') return null;
  return <span className="sidebar__count">{formatCountdown(remaining)}</span>;
}
