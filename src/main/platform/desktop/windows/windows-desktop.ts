import type { Desktop } from '../../port';
import { createMessageBoxes, createShell, createWindowsFileDialogs } from './dialogs';
import { idleSeconds } from './idle-time';
import { windowsLoginItems } from './login-items';
import { createNotifications } from './notifications';
import { createWindowsPrinters } from './printers';
import { SystemProgram } from './programs';
import type { SystemEvent } from './requests';
import { createTray } from './tray';

export function createWindowsDesktop(name: string, tempFolder: string): Omit<Desktop, 'secrets'> {
  const system = new SystemProgram();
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
