import { spawnSync } from 'node:child_process';
import { existsSync, statSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { browserPath } from '../src/main/platform/browser-path.js';

export const ROOT = fileURLToPath(new URL('..', import.meta.url));

const NATIVE_MODULE = 'better-sqlite3-multiple-ciphers';
const IS_WINDOWS = process.platform === 'win32';

/** The headers of Node.js, with which a native module is compiled. Many systems install them beside the program. */
const NODE_FOLDER = join(dirname(process.execPath), '..');
const HAS_HEADERS = existsSync(join(NODE_FOLDER, 'include/node/node.h'));

/**
 * @param {string} command
 * @param {string[]} args
 */
function run(command, args) {
  const { status, error } = spawnSync(command, args, {
    cwd: ROOT,
    stdio: 'inherit',
    shell: IS_WINDOWS,
    // Else npm asks the network for them, which a strict firewall refuses, or takes those of another Node.js.
    env: { ...process.env, ...(HAS_HEADERS && { npm_config_nodedir: NODE_FOLDER }) },
  });
  if (error || status !== 0) fail(`"${command} ${args.join(' ')}" failed.`);
}

/** @param {string} message */
function fail(message) {
  console.error(message);
  process.exit(1);
}

function packagesAreCurrent() {
  const installed = `${ROOT}node_modules/.package-lock.json`;
  return existsSync(installed) && statSync(installed).mtimeMs >= statSync(`${ROOT}package-lock.json`).mtimeMs;
}

// A package manager that skips install scripts leaves the module without its compiled half, and so does
// a change of the Node.js version.
function nativeModuleWorks() {
  const load = `new (require('${NATIVE_MODULE}'))(':memory:').close()`;
  return spawnSync(process.execPath, ['-e', load], { cwd: ROOT, stdio: 'ignore' }).status === 0;
}

function preparePackages() {
  if (!packagesAreCurrent()) run('npm', ['ci', '--no-audit', '--no-fund']);
  if (nativeModuleWorks()) return;
  run('npm', ['rebuild', NATIVE_MODULE, '--foreground-scripts']);
  if (!nativeModuleWorks()) fail(`The package ${NATIVE_MODULE} could not be built on this machine.`);
}

function prepareBrowser() {
  if (browserPath()) return;
  if (existsSync('/usr/bin/apt-get') && process.getuid?.() === 0) {
    run('apt-get', ['update', '-qq']);
    run('apt-get', ['install', '-y', '-qq', '--no-install-recommends', 'chromium']);
    if (browserPath()) return;
  }
  fail(`QOR needs Chromium, Chrome or Edge. Install one: ${installCommand()}`);
}

function installCommand() {
  if (IS_WINDOWS) return 'winget install Google.Chrome';
  if (process.platform === 'darwin') return 'brew install --cask google-chrome';
  return existsSync('/usr/bin/apt-get')
    ? 'sudo apt-get install chromium'
    : "install the system's package chromium";
}

/** Brings what a fresh machine lacks: the locked packages with their native module, and a browser. */
export function prepare() {
  preparePackages();
  prepareBrowser();
}
