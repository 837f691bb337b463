/*
 * Passes the clicks that the system program reports on to the tray's callbacks, and sends that
 * program the icon and its labels; a separator goes as null and so keeps its index.
 */
import type { Tray, TrayOptions } from '../../port';
import type { SystemProgram } from './programs';

export function createTray(system: SystemProgram, { icon, tooltip, items, onClick }: TrayOptions): Tray {
  system.listen((event) => {
    if (event.kind === 'trayClick') onClick();
    const item = event.kind === 'menuClick' ? items[event.index] : undefined;
    if (item && item !== 'separator') item.onClick();
  });
  const menu = items.map((item) => (item === 'separator' ? null : item.label));
  system.send({ kind: 'tray', icon, tooltip, menu });
  return { isShown: async () => true, remove: () => system.send({ kind: 'removeTray' }) };
}
