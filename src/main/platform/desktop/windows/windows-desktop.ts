/*
 * Builds the desktop port for Windows over two channels. Dialogs, message boxes, opening a target
 * and the time zone are single requests through `runDialog`, and their answers are awaited. The
 * tray, notifications, window identity and system events share one `SystemProgram`: commands go
 * out with `send`, and events come back to listeners that pick theirs by kind. Idle time is asked
 * of the system's libraries directly.
 */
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
import type { DialogRequest, SystemEvent } from './requests';
import { createWindowsSecrets } from './secrets';

type ShowDialog = (request: DialogRequest) => Promise<unknown>;

function createWindowsFileDialogs(show: ShowDialog): FileDialogs {
  return createFileDialogs(
    async (choice, options) => (await show({ kind: 'choose', choice, options })) as string[],
  );
}

function createMessageBoxes(show: ShowDialog): MessageBoxes {
  return {
    ask: async (question) => (await show({ kind: 'ask', question })) as number,
    async showError(title, text) {
      await show({ kind: 'error', title, text });
    },
  };
}

/**
 * Both checks run inside async functions, so a target they throw on rejects the promise before any
 * request is sent.
 */
function createShell(show: ShowDialog): SystemShell {
  const open = async (target: string) => {
    await show({ kind: 'open', target });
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
  // The system fills in `time` only when `size` already holds the length of the structure.
  const input = { size: koffi.sizeof(InputInfo), time: 0 };
  // A failed call counts as no idle time, which is what the port promises where the system doesn't
  // tell.
  if (!GetLastInputInfo(input)) return 0;
  // Both count milliseconds in 32 bits and begin again after 49 days.
  return ((GetTickCount() - input.time) >>> 0) / 1000;
}

function createNotifications(system: SystemProgram): Notifications {
  // Callbacks by notification id. Ids only grow, so a smaller id is an older notification: when 3
  // is reported as shown, 1 and 2 go, while a 4 that was already sent keeps its callback.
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
      // Stored before the request leaves, so that the click finds its callback however soon it
      // comes.
      clicks.set(count, onClick);
      system.send({ kind: 'notify', id: count, title, body, icon });
    },
  };
}

function createTray(system: SystemProgram, { icon, tooltip, items, onClick }: TrayOptions): Tray {
  let isShown = false;
  // Listens before the icon is asked for, so that the first `trayChange` is not missed; until it
  // comes, `isShown` stays false.
  system.listen((event) => {
    if (event.kind === 'trayChange') isShown = event.isShown;
    if (event.kind === 'trayClick') onClick();
    const item = event.kind === 'menuClick' ? items[event.index] : undefined;
    if (item && item !== 'separator') item.onClick();
  });
  // Separators keep their place as null, so that the index of a click fits `items` too: with a
  // label, a separator and a label, the second label is 2 in both.
  const menu = items.map((item) => (item === 'separator' ? null : item.label));
  system.send({ kind: 'tray', icon, tooltip, menu });
  return { isShown: async () => isShown, remove: () => system.send({ kind: 'removeTray' }) };
}

/** Node.js asks for the time zone once, when it starts: only a new process knows of another. */
async function followTimeZone(show: ShowDialog): Promise<void> {
  // Node.js reads the zone anew when `TZ` is assigned.
  process.env.TZ = (await show({ kind: 'timeZone' })) as string;
  // The zone stays. The programs that are started from now on find out by themselves.
  delete process.env.TZ;
}

export function createWindowsDesktop({ name, appId, tempFolder, windowProcess }: DesktopOptions): Desktop {
  nameApp(appId, name);
  // The window's process is asked for at each request, since it is null before there was a window.
  const show: ShowDialog = (request) => runDialog({ ...request, windowProcess: windowProcess() });
  const system = new SystemProgram(appId);
  const on = (kind: SystemEvent['kind']) => (listener: () => void) =>
    system.listen((event) => {
      if (event.kind === kind) listener();
    });
  // When the zone cannot be found out, the program keeps the one it has.
  on('timeChange')(() => void followTimeZone(show).catch(() => {}));
  return {
    dialogs: createWindowsFileDialogs(show),
    messages: createMessageBoxes(show),
    shell: createShell(show),
    notifications: createNotifications(system),
    createTray: async (options) => createTray(system, options),
    claimWindow() {
      const identity = { appId, name, program: process.execPath };
      system.send({ kind: 'identify', windowProcess: windowProcess(), identity });
    },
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
