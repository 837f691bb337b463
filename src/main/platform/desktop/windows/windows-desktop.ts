import koffi from 'koffi';
import type {
  Desktop,
  DesktopOptions,
  FileDialogs,
  MessageBoxes,
  Notifications,
  SystemShell,
  Tray,
  TrayOptions,
} from '../../port';
import { createFileDialogs } from '../file-dialogs';
import { checkedAddress, checkedFolder } from '../targets';
import { createWindowsPrinters } from './printers';
import { runDialog, SystemProgram } from './programs';
import { nameApp, windowsLoginItems } from './registry';
import type { SystemEvent } from './requests';
import { createWindowsSecrets } from './secrets';

/** Every dialog stands before the window with the title `windowTitle`. */
function createWindowsFileDialogs(windowTitle: string): FileDialogs {
  return createFileDialogs(
    async (choice, options) =>
      (await runDialog({ kind: 'choose', choice, options, windowTitle })) as string[],
  );
}

function createMessageBoxes(windowTitle: string): MessageBoxes {
  return {
    ask: async (question) => (await runDialog({ kind: 'ask', question, windowTitle })) as number,
    async showError(title, text) {
      await runDialog({ kind: 'error', title, text, windowTitle });
    },
  };
}

function createShell(windowTitle: string): SystemShell {
  const open = async (target: string) => {
    await runDialog({ kind: 'open', target, windowTitle });
  };
  return {
    openAddress: async (address) => open(checkedAddress(address)),
    openFolder: async (path) => open(await checkedFolder(path)),
  };
}

const InputInfo = koffi.struct({ size: 'uint32', time: 'uint32' });
const GetLastInputInfo = koffi
  .load('user32.dll')
  .func('__stdcall', 'GetLastInputInfo', 'int', [koffi.inout(koffi.pointer(InputInfo))]);
const GetTickCount = koffi.load('kernel32.dll').func('uint32 __stdcall GetTickCount()');

function idleSeconds(): number {
  const input = { size: koffi.sizeof(InputInfo), time: 0 };
  if (!GetLastInputInfo(input)) return 0;
  // Both count milliseconds in 32 bits and begin again after 49 days.
  return ((GetTickCount() - input.time) >>> 0) / 1000;
}

function createNotifications(system: SystemProgram): Notifications {
  const clicks = new Map<number, () => void>();
  let count = 0;

  system.listen((event) => {
    if (event.kind === 'notificationClick') clicks.get(event.id)?.();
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

function createTray(system: SystemProgram, { icon, tooltip, items, onClick }: TrayOptions): Tray {
  system.listen((event) => {
    if (event.kind === 'trayClick') onClick();
    const item = event.kind === 'menuClick' ? items[event.index] : undefined;
    if (item && item !== 'separator') item.onClick();
  });
  const menu = items.map((item) => (item === 'separator' ? null : item.label));
  system.send({ kind: 'tray', icon, tooltip, menu });
  return { isShown: async () => true, remove: () => system.send({ kind: 'removeTray' }) };
}

export function createWindowsDesktop({ name, appId, tempFolder }: DesktopOptions): Desktop {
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
    secrets: createWindowsSecrets(name),
    loginItems: windowsLoginItems,
    printers: createWindowsPrinters(tempFolder),
  };
}
