import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { APP_ID, IS_PACKAGED } from './app/build';
import { tellFailedStart } from './app/failed-start';
import { createLogger } from './app/logger';
import type { Program } from './app/program';
import { HIDDEN_FLAG } from './app/startup';
import { userDataOf } from './app/user-data';
import { readRendererFile } from './app/window';
import { createPaths } from './base/paths';
import { takeInstance } from './platform/browser/instance-lock';
import { createWindowHost } from './platform/browser/window-host';
import { browserPaths } from './platform/browser-path';
import type { Desktop, WindowHost } from './platform/port';

const BRIDGE_FILE = fileURLToPath(new URL('../bridge/bridge.js', import.meta.url));

const args = process.argv.slice(2);
const userData = userDataOf(args, process.env);
const paths = createPaths(join(userData.folder, 'data'));
const logger = createLogger(paths.logs);
process.on('uncaughtException', (error) => logger.error('uncaughtException', error));
process.on('unhandledRejection', (error) => logger.error('unhandledRejection', error));

const instance = await takeInstance(userData.folder, args).catch(reportFatal);
if (!instance) process.exit(0);
const program = await startProgram().catch(reportFatal);
instance.onSecondStart((second) => {
  if (program.isEnding) return false;
  if (!second.includes(HIDDEN_FLAG)) program.showWindow();
  return true;
});

async function startProgram(): Promise<Program> {
  const browsers = browserPaths();
  if (browsers.length === 0) throw new Error('There is no Chromium, Chrome or Edge on this computer');
  const host = await createWindowHost({
    browsers,
    profileFolder: join(userData.folder, 'window'),
    bridgeFile: BRIDGE_FILE,
    read: readRendererFile,
    isHeadless: !hasDisplay(),
    isSoonShown: !args.includes(HIDDEN_FLAG),
    hasTools: !IS_PACKAGED,
    devtoolsPort: IS_PACKAGED ? null : Number(process.env.QOR_DEVTOOLS_PORT) || null,
  });
  // Loaded while the browser starts, which takes longer.
  const [{ Program }, desktop] = await Promise.all([import('./app/program'), openDesktop(host)]);
  const program = new Program({ args, userData, paths, logger, desktop, host });
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => void program.end());
  await program.start().catch((error) => {
    // Its window, to which no page comes now, would lie over the message.
    host.close().catch(() => {});
    throw error;
  });
  return program;
}

async function openDesktop(host?: WindowHost): Promise<Desktop> {
  const { createDesktop } = await import('./platform/desktop/create-desktop');
  const windowProcess = () => host?.processId ?? null;
  return createDesktop({ name: 'QOR', appId: APP_ID, tempFolder: paths.temp, windowProcess });
}

/** What cannot be shown here goes up to the launcher, which needs nothing but the system for its message. */
async function reportFatal(error: unknown): Promise<never> {
  logger.error('startup', error);
  const { messages } = await openDesktop();
  await tellFailedStart(messages, error, paths);
  process.exit(1);
}

function hasDisplay(): boolean {
  if (process.platform !== 'linux' || process.env.DISPLAY || process.env.WAYLAND_DISPLAY) return true;
  console.log('There is no display here: QOR runs without showing its window.');
  return false;
}
