import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, it, onTestFinished, vi } from 'vitest';
import type { AppNotification } from '../base/notification';
import { createPaths } from '../base/paths';
import type { Desktop, HostWindow, Tray, WindowHost, WindowOptions } from '../platform/port';
import type { UpdaterOptions } from '../update/create-updater';
import type { NotifierOptions } from './notifier';
import { Program } from './program';
import { AppSession } from './session';
import type { SessionServices } from './session-services';

/**
 * Calls of `vi.mock` are moved above the imports, so what their factories use must be hoisted too.
 * The tests share this object and nothing resets it: one that depends on a value has to set it.
 */
const state = vi.hoisted(() => ({
  mayLoseUnsaved: true,
  installer: null as string | null,
  printing: Promise.resolve<unknown>(null),
  // Replaced by the program's own `onOpen` whenever a Program is built, so calling it acts as a
  // click on a notification.
  click: (_: AppNotification): unknown => null,
}));

// Keeps the rest of the module. Unless the build counts as packaged, launching an installer writes
// a file instead of starting a process.
vi.mock('./build', async (original) => ({ ...(await original<object>()), IS_PACKAGED: true }));
vi.mock('./unsaved-designs', () => ({ createUnsavedQuestion: () => async () => state.mayLoseUnsaved }));
vi.mock('./printer', () => ({ createPrinter: () => ({ whenDone: () => state.printing }) }));
vi.mock('./notifier', () => ({
  createNotifier({ onOpen }: NotifierOptions) {
    state.click = onOpen;
  },
}));
vi.mock('../update/create-updater', () => ({
  createUpdater: async ({ launch }: UpdaterOptions) => ({
    start: async () => {},
    cancelPending: async () => {},
    dispose() {},
    // Calls the program's real `launch`, but only when a test has named an installer.
    launchPending: () => state.installer && launch(state.installer, []),
  }),
}));

/** Takes every call, and does nothing. */
const idle = <T extends object>() => new Proxy({} as T, { get: () => () => {} });

/** A program on a desktop of stand-ins. `happened` lists what somebody outside would notice. */
async function startProgram(tray: Tray | null = null) {
  const folder = mkdtempSync(join(tmpdir(), 'qor-ending-'));
  const happened: string[] = [];
  // The real exit would end the test run. As the mock returns, code after an exit would go on
  // running here, unlike in the program.
  const exit = vi.spyOn(process, 'exit').mockImplementation(() => happened.push('exit') as never);
  onTestFinished(() => {
    exit.mockRestore();
    rmSync(folder, { recursive: true });
  });
  const show = async () => void happened.push('window');
  const send = (channel: string) => void happened.push(channel);
  const window = { isOpen: false, show, send, settle: async () => {} } as Partial<HostWindow> as HostWindow;
  const createWindow = vi.fn((_: WindowOptions) => window);
  const host: WindowHost = { origin: '', processId: null, handle() {}, createWindow, close: async () => {} };
  const desktop: Desktop = {
    dialogs: idle(),
    messages: { ask: async () => 0, showError: async (title) => void happened.push(title) },
    notifications: idle(),
    secrets: idle(),
    system: idle(),
    loginItems: idle(),
    printers: idle(),
    shell: idle(),
    // With no tray, which is the default, the window is shown at the start and closing never hides
    // it.
    createTray: async () => tray,
  };
  const program = new Program({
    args: [],
    userData: { folder, isOwnFolder: true },
    paths: createPaths(folder),
    logger: { error: (scope) => happened.push(scope) },
    desktop,
    host,
  });
  await program.start();
  // Starting already shows the window and may log. Emptying the same array, which the closures
  // hold, leaves only what the test itself causes.
  happened.length = 0;
  // The program passes its close handler to `createWindow`; calling it stands for somebody closing
  // the window.
  const askToClose = () => createWindow.mock.lastCall![0].onCloseRequest();
  return { program, happened, folder, window, askToClose };
}

it('whoever quits with the window closed and then stays to save gets the window', async () => {
  const { program, happened } = await startProgram();
  state.mayLoseUnsaved = false;
  await program.quit();
  // No 'exit' in the list: the refusal brought the window back and ended nothing.
  expect(happened).toEqual(['window']);
});

it('whoever clicks the icon of a program whose window cannot open reads once why', async () => {
  const { program, happened, window } = await startProgram();
  window.show = () => Promise.reject(new Error('No browser'));
  await Promise.all([program.showWindow(), program.showWindow()]);
  // Both attempts are logged, but the second finds the first message still showing and shares it,
  // so the title appears once.
  expect(happened).toEqual(['window', 'QOR không thể khởi động', 'window']);
});

it('a window that is closed to the tray is locked before it is hidden', async () => {
  // Replaces the real start, so that the session has just the one setting that closing reads.
  vi.spyOn(AppSession.prototype, 'start').mockImplementationOnce(async function (this: AppSession) {
    this.services = { settings: { get: () => ({ closeToTray: true }) } } as unknown as SessionServices;
  });
  vi.spyOn(AppSession.prototype, 'isUnlocked', 'get').mockReturnValue(true);
  // Spreading the proxy copies no keys, so this tray has `isShown` alone. That is enough for
  // closing; a test that ends the program would need `remove` too.
  const { happened, askToClose } = await startProgram({ ...idle<Tray>(), isShown: async () => true });
  vi.spyOn(AppSession.prototype, 'lockWindow').mockImplementation(async () => void happened.push('lock'));
  // The answer joins the list after the handler is done, which puts 'lock' and 'hide' in
  // comparable order.
  happened.push(await askToClose());
  expect(happened).toEqual(['lock', 'hide']);
  // The spies sit on the prototype and would otherwise reach the sessions of later tests.
  vi.restoreAllMocks();
});

it('a clicked reminder opens its task once the window has its password', async () => {
  // The program keeps its session private, so the replaced `start` hands it out through `this`.
  let session!: AppSession;
  vi.spyOn(AppSession.prototype, 'start').mockImplementationOnce(async function (this: AppSession) {
    session = this;
  });
  const { happened } = await startProgram();
  // The session is still locked: the window opens, but the notification is kept and nothing
  // navigates yet.
  await state.click({ type: 'reminder', taskId: 't' } as AppNotification);
  expect(happened).toEqual(['window']);
  vi.spyOn(AppSession.prototype, 'isUnlocked', 'get').mockReturnValue(true);
  // This hook is the program's own emit. It sends the event first and only then opens the kept
  // notification, hence the order below.
  session.hooks.emit!('vault:changed', undefined);
  expect(happened).toEqual(['window', 'qor:event:vault:changed', 'qor:event:navigate:task']);
  vi.restoreAllMocks();
});

it('an installer that cannot be started is logged before the program leaves', async () => {
  const { program, happened, folder } = await startProgram();
  // Starting a file that does not exist fails with an event a moment later. `end` waits for that,
  // or 'exit' would come before the log entry.
  state.installer = join(folder, 'missing.exe');
  await program.end();
  expect(happened).toEqual(['update-launch', 'exit']);
});

it('what was printed is with the system before the program leaves', async () => {
  const { program, happened } = await startProgram();
  // Clears the installer that the test before has set.
  state.installer = null;
  // 200 ms is far below the minute that `end` grants to printing, so the job finishes before the
  // limit.
  state.printing = wait(200).then(() => happened.push('printed'));
  await program.end();
  expect(happened).toEqual(['printed', 'exit']);
});
