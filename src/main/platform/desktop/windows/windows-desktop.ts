import type { Desktop, DesktopOptions } from '../../port';
import { createMessageBoxes, createShell, createWindowsFileDialogs } from './dialogs';
import { idleSeconds } from './idle-time';
import { createNotifications } from './notifications';
import { createWindowsPrinters } from './printers';
import { SystemProgram } from './programs';
import { nameApp, windowsLoginItems } from './registry';
import type { SystemEvent } from './requests';
import { createTray } from './tray';

export function createWindowsDesktop({ name, appId, tempFolder }: DesktopOptions): Omit<Desktop, 'secrets'> {
  nameApp(appId, name);
  const system = new SystemProgram(appId);
  const on = (kind: SystemEvent['kind']) => (listener: () => void) =>
    system.listen((event) => {
      if (event.kind === kind) listener();
    });
  return {
    dialogs: createWindowsFileDialogs(name),
    messages: createMessageBoxes(name),
    shell: createShell(name),
    notifications: createNotifications(system),
    createTray: async (options) => createTray(system, options),
    system: {
      onSuspend: on('suspend'),
      onResume: on('resume'),
      onScreenLock: on('screenLock'),
      onSessionEnd: on('sessionEnd'),
      idleSeconds: async () => idleSeconds(),
      close: () => system.close(),
    },
    loginItems: windowsLoginItems,
    printers: createWindowsPrinters(tempFolder),
  };
}
