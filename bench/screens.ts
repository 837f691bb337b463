import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'puppeteer-core';
import { attach, freePort, spawnProgram } from '../tests/running-program';
import { fillVault } from './office/filled-vault';
import type { Report } from './office/typical';

const ROUNDS = 7;
/** Lets the window finish what one click began before the next is timed. */
const PAUSE_MS = 400;

/** A walk through the window. Each step clicks something and waits for an element that wasn't there before. */
interface Step {
  /** A step without a name only leads on. */
  name?: string;
  click: string;
  shows: string;
}

const sidebarLink = (place: number) => `.sidebar__links .nav-link:nth-child(${place})`;
const periodUnit = (place: number) => `.period-picker .segmented-control__item:nth-child(${place})`;

const STEPS: readonly Step[] = [
  { click: sidebarLink(2), shows: 'main h1' },
  { name: 'reports: this week', click: sidebarLink(4), shows: '.line-chart' },
  { name: 'reports: this month', click: periodUnit(3), shows: '.line-chart' },
  { name: 'reports: this year', click: periodUnit(4), shows: '.line-chart' },
];

/** Runs in the page, whose clock doesn't count the way to it and back. */
const timeToPaint = ({ click, shows }: Step) => `(async () => {
  const frame = () => new Promise(requestAnimationFrame);
  const shown = () => document.querySelector(${JSON.stringify(shows)});
  const before = shown();
  const start = performance.now();
  document.querySelector(${JSON.stringify(click)}).click();
  do await frame(); while (!shown() || shown() === before);
  await new Promise(setTimeout);
  return performance.now() - start;
})()`;

async function walk(page: Page): Promise<number[]> {
  const times: number[] = [];
  for (const step of STEPS) {
    await wait(PAUSE_MS);
    times.push((await page.evaluate(timeToPaint(step))) as number);
  }
  return times;
}

/** From the click to the painted screen, in the running program on a year of work and papers. */
export async function run(report: Report): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'qor-bench-screens-'));
  const user = join(folder, 'user');
  process.env.XDG_CONFIG_HOME = `${user}-config`;
  await fillVault(user);
  const port = await freePort();
  const program = spawnProgram(user, [], { QOR_DEVTOOLS_PORT: String(port) });
  try {
    const { driver, page } = await attach(port);
    await page.waitForSelector('main h1');
    const rounds: number[][] = [];
    for (let round = 0; round < ROUNDS; round++) rounds.push(await walk(page));
    await driver.disconnect();
    for (const [index, { name }] of STEPS.entries()) {
      const times = rounds.map((round) => round[index]!).sort((one, other) => one - other);
      if (name) report(name, times[Math.floor(ROUNDS / 2)]!, 'ms');
    }
  } finally {
    program.kill('SIGTERM');
    await once(program, 'exit');
    rmSync(folder, { recursive: true, force: true });
  }
}
