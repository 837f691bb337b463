import './nav-link.css';
import { classes } from '../../ui/classes';

/** The look of a link of the sidebar and its menu. */
export function navLinkClass({ isActive }: { isActive: boolean }): string {
  return classes('nav-link', isActive && 'nav-link--active');
}
