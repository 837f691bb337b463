import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished, vi } from 'vitest';
import { createPaths } from '../base/paths';
import type { Desktop, HostWindow, WindowHost } from '../platform/port';
import type { UpdaterOptions } from '../update/create-updater';
import { Program } from './program';

const state = vi.hoisted(() => ({ mayLoseUnsaved: true, installer: null as string | null }));

vi.mock('./build', async (original) => ({ ...(await original<object>()), IS_PACKAGED: true }));
vi.mock('./unsaved-designs', () => ({ createUnsavedQuestion: () => async () => state.mayLoseUnsaved }));
vi.mock('../update/create-updater', () => ({
  createUpdater: async ({ launch }: UpdaterOptions) => ({
    start: async () => {},
    cancelPending: async () => {},
    dispose() {},
    launchPending: () => state.installer && launch(state.installer, []),
  }),
}));

/** Takes every call, and does nothing. */
const idle = <T extends object>() => new Proxy({} as T, { get: () => () => {} });

/** A program on a desktop of stand-ins. `happened` lists what somebody outside would notice. */
async function startProgram() {
  const folder = mkdtempSync(join(tmpdir(), 'qor-ending-'));
  const happened: string[] = [];
  const exit = vi.spyOn(process, 'exit').mockImplementation(() => happened.push('exit') as never);
  onTestFinished(() => {
    exit.mockRestore();
    rmSync(folder, { recursive: true });
  });
  const show = async () => void happened.push('window');
  const window = { isOpen: false, show, settle: async () => {} } as HostWindow;
  const host: WindowHost = { origin: '', handle() {}, createWindow: () => window, close: async () => {} };
  const desktop: Desktop = {
    dialogs: idle(),
    messages: idle(),
    notifications: idle(),
    secrets: idle(),
    system: idle(),
    loginItems: idle(),
    printers: idle(),
    shell: idle(),
    createTray: async () => null,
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
  happened.length = 0;
  return { program, happened, folder };
}

it('whoever quits with the window closed and then stays to save gets the window', async () => {
  const { program, happened } = await startProgram();
  state.mayLoseUnsaved = false;
  await program.quit();
  expect(happened).toEqual(['window']);
});

it('an installer that cannot be started is logged before the program leaves', async () => {
  const { program, happened, folder } = await startProgram();
  state.installer = join(folder, 'missing.exe');
  await program.end();
  expect(happened).toEqual(['update-launch', 'exit']);
});
