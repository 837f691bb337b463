/*
 * Puts together what a Linux desktop offers, around one connection to the session bus and one to
 * the system bus. Sleep and shutdown are heard on the system bus, while the screen lock, the idle
 * time and the notifications use the session bus. Either connection may be null; its events then
 * never come, and the rest still works.
 */
import type { Desktop, SystemEvents } from '../../port';
import { cupsPrinters } from '../cups-printers';
import { createShell } from '../open-shell';
import { type Bus, connectBus } from './bus';
import { createLinuxFileDialogs } from './file-dialogs';
import { linuxMessageBoxes } from './message-boxes';
import { createNotifications } from './notifications';
import { createTray } from './tray';

const IDLE_TIME = {
  destination: 'org.gnome.Mutter.IdleMonitor',
  path: '/org/gnome/Mutter/IdleMonitor/Core',
  interface: 'org.gnome.Mutter.IdleMonitor',
  member: 'GetIdletime',
};

function createSystemEvents(session: Bus | null, system: Bus | null): SystemEvents {
  /** The system says true before it happens and false after it. */
  const onSystem = (member: string, state: boolean) => (listener: () => void) =>
    system?.listen(member, (_, isBeginning) => {
      // The same signal reaches the listeners for suspend and resume, and each lets one of the two
      // states through.
      if (isBeginning === state) listener();
    });

  return {
    onSuspend: onSystem('PrepareForSleep', true),
    onResume: onSystem('PrepareForSleep', false),
    onSessionEnd: onSystem('PrepareForShutdown', true),
    onScreenLock(listener) {
      // Every desktop has an interface of its own for it, with one name at the end.
      session?.listen('ActiveChanged', (sender, isActive) => {
        // `sender` is the name of the signal's interface, such as `org.gnome.ScreenSaver`. False
        // means that the lock has ended.
        if (sender.endsWith('.ScreenSaver') && isActive === true) listener();
      });
    },
    async idleSeconds() {
      try {
        // An answer of 90000 gives 90 seconds. Without a bus, an answer or this service, the user
        // counts as active.
        const [ms] = (await session?.call(IDLE_TIME)) ?? [];
        return Number(ms ?? 0) / 1000;
      } catch {
        return 0;
      }
    },
    close() {
      // The notifications share this connection, so they end with it.
      session?.messages.disconnect();
      system?.messages.disconnect();
    },
  };
}

export async function createLinuxDesktop(name: string): Promise<Omit<Desktop, 'secrets' | 'loginItems'>> {
  const [session, system] = await Promise.all([connectBus('session'), connectBus('system')]);
  return {
    dialogs: createLinuxFileDialogs(name),
    messages: linuxMessageBoxes,
    notifications: createNotifications(session, name),
    createTray,
    system: createSystemEvents(session, system),
    printers: cupsPrinters,
    shell: createShell('xdg-open'),
  };
}
