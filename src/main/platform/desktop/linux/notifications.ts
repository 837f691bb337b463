/*
 * Shows notifications over the session bus and runs `onClick` when one is clicked. The desktop
 * gives each notification an id, which links it to later signals of clicking and closing. Without
 * a bus nothing is shown.
 */
import { pathToFileURL } from 'node:url';
import { Variant } from '@jellybrick/dbus-next';
import type { DesktopNotification, Notifications } from '../../port';
import type { Bus } from './bus';

const SERVICE = {
  destination: 'org.freedesktop.Notifications',
  path: '/org/freedesktop/Notifications',
  interface: 'org.freedesktop.Notifications',
};
/** A click on the notification itself. */
const CLICK = 'default';
const USUAL_TIME = -1;

/**
 * The ampersand goes first: otherwise the `&lt;` made from `<` would turn into `&amp;lt;`.
 */
const escapeMarkup = (text: string) =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');

export function createNotifications(bus: Bus | null, name: string): Notifications {
  // By the id from the desktop. Entries leave when their notification closes, or the map would
  // keep growing.
  const clicks = new Map<unknown, () => void>();
  bus?.listen('ActionInvoked', (_, id, action) => {
    // Signals may concern other programs' notifications, whose ids aren't in the map.
    if (action === CLICK) clicks.get(id)?.();
  });
  bus?.listen('NotificationClosed', (_, id) => {
    clicks.delete(id);
  });

  async function show(desktop: Bus, { title, body, icon, onClick }: DesktopNotification): Promise<void> {
    const [capabilities] = await desktop.call({ ...SERVICE, member: 'GetCapabilities' });
    // Where the desktop reads no markup, escaping would show: `a < b` would appear as `a &lt; b`.
    const hasMarkup = Array.isArray(capabilities) && capabilities.includes('body-markup');
    // The 0 replaces no earlier notification, and the actions are pairs of a key and its label.
    const [id] = await desktop.call(
      { ...SERVICE, member: 'Notify' },
      'susssasa{sv}i',
      name,
      0,
      pathToFileURL(icon).href,
      title,
      hasMarkup ? escapeMarkup(body) : body,
      [CLICK, name],
      { 'desktop-entry': new Variant('s', name.toLowerCase()) },
      USUAL_TIME,
    );
    clicks.set(id, onClick);
  }

  return {
    isSupported: () => bus !== null,
    show(notification) {
      // The desktop has nobody who shows it.
      if (bus) show(bus, notification).catch(() => {});
    },
  };
}
