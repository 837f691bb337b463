import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'puppeteer-core';
import { launchProgram } from '../tests/running-program';
import { fillVault } from './office/filled-vault';
import { median, type Report } from './office/typical';

const ROUNDS = 7;
/** A screen that stays the same for so long is whole. */
const QUIET_MS = 400;
/** The window loads the scripts of all screens in its first idle moments. */
const WARM_UP_MS = 3000;

/**
 * An element by its selector, and by its text or accessible name where that isn't enough. A screen that draws what
 * lies below the fold later counts as shown once it has a new element of the selector `shows`.
 */
type Target = readonly [selector: string, name?: string, shows?: string];

const link = (name: string): Target => ['a', name];
const button = (name: string): Target => ['button', name];

const ARCHIVE = link('Kho giấy tờ');
const FOCUS = link('Tập trung');
const WORKSPACE = link('Kế toán An Bình');
const CLOSE: Target = ['dialog button', 'Đóng'];

/** The clicks that lead to a screen; the last one is measured. */
const SCREENS: Readonly<Record<string, readonly Target[]>> = {
  'the overview': [FOCUS, link('Tổng quan')],
  'a tick in its agenda': [['.day-agenda [role="checkbox"]']],
  'the activity': [['a.card-link', 'Xem chi tiết']],
  'the archive as a table': [ARCHIVE, button('Xem dạng bảng'), FOCUS, ARCHIVE],
  'the archive as cards': [button('Xem dạng thẻ'), FOCUS, ARCHIVE],
  'the archive by month': [button('Xem theo tháng'), FOCUS, ARCHIVE],
  'the drawer of a document': [['main .record-row__open']],
  'a step of its status line': [['.status-step__button:not([aria-current])']],
  "a workspace's documents": [CLOSE, WORKSPACE, link('Danh sách'), link('Giấy tờ')],
  'its task list': [link('Danh sách')],
  'a tick in that list': [['.workspace-task [role="checkbox"]']],
  'reports: this week': [['a', 'Báo cáo', '.line-chart']],
  'reports: this month': [['.period-picker button', 'Tháng', '.line-chart']],
  'reports: this year': [['.period-picker button', 'Năm', '.line-chart']],
  'reports: this week, with the lists below the fold': [FOCUS, link('Báo cáo')],
  'reports: this year, with the lists below the fold': [['.period-picker button', 'Năm']],
  'the storage tab': [['.user-menu button'], link('Cài đặt'), button('Dung lượng')],
  'the stored files of documents': [button('Tệp giấy tờ')],
  'the focus timer': [CLOSE, FOCUS],
};

/** Runs in the page: from a click until the last change that it brings has been painted. */
const TIME_CLICK = `(target, shows, quietMs) => new Promise((resolve) => {
  const before = shows && document.querySelector(shows);
  let isShown = false;
  const start = performance.now();
  let painted = start;
  let timer = setTimeout(end, quietMs);
  const observer = new MutationObserver(() => {
    if (!isShown) requestAnimationFrame(() => setTimeout(() => (painted = performance.now())));
    isShown ||= Boolean(shows) && ![null, before].includes(document.querySelector(shows));
    clearTimeout(timer);
    timer = setTimeout(end, quietMs);
  });
  function end() {
    if (shows && !isShown) return;
    observer.disconnect();
    resolve(painted - start);
  }
  observer.observe(document.body, { subtree: true, childList: true, attributes: true, characterData: true });
  target.click();
})`;

/** Runs in the page. What is drawn only near the view is scrolled to. */
const FIND = `async (selector, name, quietMs) => {
  for (let screens = 0; screens < 5; screens++) {
    const target = [...document.querySelectorAll(selector)].find(
      (element) => !name || (element.ariaLabel ?? element.textContent).startsWith(name),
    );
    if (target) return target;
    document.querySelector('main').scrollBy(0, innerHeight);
    await new Promise((resolve) => setTimeout(resolve, 2 * quietMs));
  }
  throw new Error('Nothing to click: ' + selector + ' ' + name);
}`;

async function timeOf(page: Page, clicks: readonly Target[]): Promise<number> {
  let time = 0;
  for (const [selector, name = '', shows = ''] of clicks) {
    const found = `(${FIND})(...${JSON.stringify([selector, name, QUIET_MS])})`;
    const timed = `(target) => (${TIME_CLICK})(target, ...${JSON.stringify([shows, QUIET_MS])})`;
    time = (await page.evaluate(`${found}.then(${timed})`)) as number;
  }
  return time;
}

/** How long people wait after a click, with a year of tasks and documents: usually, and the first time after a start. */
export async function run(report: Report): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'qor-bench-screens-'));
  const userData = join(folder, 'user');
  process.env.XDG_CONFIG_HOME = `${userData}-config`;
  await fillVault(userData);
  const { page, end } = await launchProgram(userData);
  try {
    await page.waitForSelector('main h1');
    await wait(WARM_UP_MS);
    const times = new Map(Object.keys(SCREENS).map((name) => [name, [] as number[]]));
    for (let round = 0; round < ROUNDS; round++) {
      for (const [name, clicks] of Object.entries(SCREENS)) {
        times.get(name)!.push(await timeOf(page, clicks));
      }
    }
    for (const [name, rounds] of times) {
      report(name, median(rounds), `ms, at first ${Math.round(rounds[0]!)}`);
    }
  } finally {
    await end();
    rmSync(folder, { recursive: true, force: true });
  }
}
