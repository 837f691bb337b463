import type { Desktop } from '../../port';
import { cupsPrinters } from '../cups-printers';
import { createShell } from '../open-shell';
import { connectBus } from './bus';
import { createLinuxFileDialogs } from './file-dialogs';
import { linuxMessageBoxes } from './message-boxes';
import { createNotifications } from './notifications';
import { createSystemEvents } from './system-events';
import { createTray } from './tray';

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
