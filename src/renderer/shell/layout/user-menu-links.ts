/*
 * Lists the user menu's links once, for drawing them and for telling whether one is open.
 */
import { uiTexts } from '../../texts/ui-texts';
import type { IconName } from '../../ui/icons';

export const USER_MENU_LINKS: readonly { path: string; icon: IconName; text: string }[] = Object.freeze([
  { path: '/account', icon: 'user', text: uiTexts.nav.account },
  { path: '/settings', icon: 'settings', text: uiTexts.nav.settings },
]);
