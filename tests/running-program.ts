import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { connect, createServer } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';
import puppeteer, { type Browser, type Page } from 'puppeteer-core';
import { build } from '../scripts/build.js';

/** How long anything may take on a busy machine. Nothing waits for it to pass. */
export const PATIENCE_MS = 60_000;

/**
 * A port that stays free until a program asks for it by its number. The connection that is closed here leaves it in
 * TIME_WAIT, so for a minute the system gives it to no other test that asks for any port.
 */
export async function freePort(): Promise<number> {
  const server = createServer((socket) => socket.end()).listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as { port: number };
  await once(connect(port, '127.0.0.1').resume(), 'close');
  await once(server.close(), 'close');
  return port;
}

export async function attach(port: number): Promise<{ driver: Browser; page: Page }> {
  for (const end = Date.now() + PATIENCE_MS; Date.now() < end; await wait(100)) {
    try {
      const driver = await puppeteer.connect({
        browserURL: `http://127.0.0.1:${port}`,
        defaultViewport: null,
        networkEnabled: false,
      });
      const page = (await driver.pages()).find((opened) => opened.url().startsWith('http://qor.localhost'));
      // The address is there before the page is.
      if (await page?.evaluate(`typeof qor === 'object'`).catch(() => false)) return { driver, page: page! };
      await driver.disconnect();
    } catch {
      // The browser is still on its way.
    }
  }
  throw new Error('The window did not open');
}

export interface RunningProgram {
  page: Page;
  process: ChildProcess;
  /** Ends it as the system would, and waits until it is gone. */
  end(signal?: NodeJS.Signals): Promise<number | null>;
}

/**
 * The built program as users start it, with its window in reach of the test. It stays on loopback, where programs
 * that are given the same QOR_LAN_PORT find each other.
 */
export async function startProgram(
  folder: string,
  args: readonly string[] = [],
  environment: NodeJS.ProcessEnv = {},
): Promise<RunningProgram> {
  // Under a test runner the window would be built with React's slow development code, and left for `npm start`.
  process.env.NODE_ENV = 'production';
  await build();
  return launchProgram(folder, args, environment);
}

/** The same, for whoever has built it already. */
export async function launchProgram(
  folder: string,
  args: readonly string[] = [],
  environment: NodeJS.ProcessEnv = {},
): Promise<RunningProgram> {
  const port = await freePort();
  const ports = { QOR_DEVTOOLS_PORT: String(port), QOR_LAN_PORT: String(await freePort()) };
  const program = spawnProgram(folder, args, { ...ports, ...environment });
  const ended = once(program, 'exit');
  try {
    const { driver, page } = await attach(port);
    page.setDefaultTimeout(PATIENCE_MS);
    return {
      page,
      process: program,
      async end(signal = 'SIGTERM') {
        await driver.disconnect();
        program.kill(signal);
        const [code] = await ended;
        return code as number | null;
      },
    };
  } catch (error) {
    program.kill('SIGKILL');
    throw error;
  }
}

export function spawnProgram(folder: string, args: readonly string[], environment = {}): ChildProcess {
  return spawn(process.execPath, ['dist/main/index.js', ...args], {
    stdio: ['ignore', 'ignore', 'inherit'],
    env: {
      ...process.env,
      QOR_USER_DATA: folder,
      XDG_CONFIG_HOME: `${folder}-config`,
      QOR_LAN_LOOPBACK: '1',
      ...environment,
    },
  });
}
