/*
 * Passes notifications to the system program and runs a notification's callback when that program
 * reports a click on its id.
 */
import type { Notifications } from '../../port';
import type { SystemProgram } from './programs';

export function createNotifications(system: SystemProgram): Notifications {
  const clicks = new Map<number, () => void>();
  let count = 0;

  system.listen((event) => {
    if (event.kind === 'notificationClick') clicks.get(event.id)?.();
    // When 3 is shown, 1 and 2 are forgotten, while 4, if already sent, keeps its callback.
    if (event.kind !== 'notificationShown') return;
    // Only the last one shown can be clicked.
    for (const id of clicks.keys()) if (id < event.id) clicks.delete(id);
  });

  return {
    isSupported: () => true,
    show({ title, body, icon, onClick }) {
      count += 1;
      clicks.set(count, onClick);
      system.send({ kind: 'notify', id: count, title, body, icon });
    },
  };
}
