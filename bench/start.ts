/*
 * Measures how long the built program takes from its launch to its first screen, and a bare
 * browser with an empty page for comparison. Both are started as child processes and watched
 * through the same debugging port, so one must be gone before the next starts. The size of the
 * window's first scripts is read from the build folder, which therefore has to exist already.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { gzipSync } from 'node:zlib';
import puppeteer from 'puppeteer-core';
import { browserPath } from '../src/main/platform/browser-path';
import { fillVault } from './office/filled-vault';
import { median } from './office/typical';

const ROUNDS = 3;
const PORT = 47_891;
/** The first thing that only an open vault shows. */
const FIRST_SCREEN = 'main h1';

const WINDOW_FOLDER = 'dist/main/renderer';

/** Of the scripts that the page loads before it can show anything, in kilobytes. */
function firstScriptSize(): number {
  const page = readFileSync(join(WINDOW_FOLDER, 'index.html'), 'utf8');
  // Takes every quoted path in the page that ends in .js, whether a script tag or a preload link
  // names it.
  const scripts = Array.from(page.matchAll(/"([^"]+\.js)"/g), ([, path]) =>
    readFileSync(join(WINDOW_FOLDER, path!)),
  );
  // Each script is compressed by itself, and a kilobyte is 1,000 bytes here: two scripts of
  // 120,000 and 30,000 compressed bytes give 150.
  return scripts.reduce((sum, script) => sum + gzipSync(script).length, 0) / 1000;
}

async function untilShown(selector: string): Promise<void> {
  // Any failure, such as a port on which nobody listens yet, leads to another try after 10 ms.
  for (;;) {
    try {
      const driver = await puppeteer.connect({
        browserURL: `http://127.0.0.1:${PORT}`,
        defaultViewport: null,
      });
      const [page] = await driver.pages();
      await page!.waitForSelector(selector);
      // Only lets go of the browser; timeOf ends the process itself.
      await driver.disconnect();
      return;
    } catch {
      await wait(10);
    }
  }
}

async function timeOf(start: () => ChildProcess, selector: string): Promise<number> {
  const begin = performance.now();
  const program = start();
  await untilShown(selector);
  // Taken before the process is ended, so that its shutdown doesn't count.
  const time = performance.now() - begin;
  program.kill('SIGTERM');
  // The next start needs the same port and user folder, which are free only after the exit.
  await once(program, 'exit');
  return time;
}

/** How long people wait for their work in the morning, beside what an empty browser window takes. */
export async function run(report: (name: string, value: number, unit: string) => void): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'qor-bench-start-'));
  process.env.XDG_CONFIG_HOME = join(folder, 'config');
  try {
    await fillVault(join(folder, 'user'));
    // Copied after XDG_CONFIG_HOME is set above, so the program gets that folder too.
    const environment = {
      ...process.env,
      QOR_USER_DATA: join(folder, 'user'),
      QOR_DEVTOOLS_PORT: String(PORT),
    };
    // Chromium refuses to start as root with its sandbox on, and getuid doesn't exist on Windows.
    // The page at the end holds the one paragraph for which the selector 'p' waits.
    const flags = [
      '--headless=new',
      '--no-first-run',
      ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
      `--remote-debugging-port=${PORT}`,
      `--user-data-dir=${join(folder, 'browser')}`,
      'data:text/html,<p>',
    ];
    const own: number[] = [];
    const bare: number[] = [];
    // The two take turns, so a slow spell of the machine doesn't fall on one of them alone.
    for (let round = 0; round < ROUNDS; round++) {
      bare.push(await timeOf(() => spawn(browserPath()!, flags, { stdio: 'ignore' }), 'p'));
      own.push(
        await timeOf(
          () => spawn(process.execPath, ['dist/main/index.js'], { stdio: 'ignore', env: environment }),
          FIRST_SCREEN,
        ),
      );
    }
    report("the window's first script, compressed (under 300)", firstScriptSize(), 'KB');
    report('bare browser: an empty page', median(bare), 'ms');
    report('QOR: the first screen with 10,000 tasks', median(own), 'ms');
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}
