import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { BrowserPage, MAX_LOADS } from './browser-page';
import { Devtools } from './devtools';
import { windowFlags } from './flags';
import { COOKIE_NAME, HOST_NAME, LOADING_MS, type Loopback } from './loopback';

/** Offers that a browser makes by itself and that no flag turns off. */
const PREFERENCES = {
  autofill: { credit_card_enabled: false, profile_enabled: false },
  browser: { enable_spellchecking: false },
  credentials_enable_service: false,
  // Takes the offer to import passwords out of a field's menu.
  password_manager: { password_manager_blocklist: ['*'] },
  payments: { can_make_payment_enabled: false },
  profile: { password_manager_enabled: false, password_manager_leak_detection: false },
  translate: { enabled: false },
};

/** The window keeps nothing in its profile, so every start may set the preferences anew. */
function prepareProfile(folder: string): void {
  mkdirSync(join(folder, 'Default'), { recursive: true, mode: 0o700 });
  writeFileSync(join(folder, 'Default', 'Preferences'), JSON.stringify(PREFERENCES));
}

/** The user's close request is answered by the program. What asks the page itself whether it may go isn't trusted. */
const HOLD_PAGE = `addEventListener('beforeunload', (event) => event.isTrusted && event.preventDefault());`;

/**
 * When the network changes, the browser drops what it is loading, even from this computer. A page that lacks one of the
 * scripts and style sheets it begins with would stay empty, so it loads itself again. What it asks for later, such as
 * another screen, is no reason: somebody may be typing.
 */
const LOAD_WHOLE = `{
  const loads = Number(sessionStorage.loads ?? 1);
  sessionStorage.removeItem('loads');
  let first = null;
  // Before the scripts run, which add their own.
  document.addEventListener('readystatechange', () => {
    first ??= new Set(document.querySelectorAll('script, link'));
  });
  addEventListener('error', ({ target }) => {
    const isFirst = !first || first.has(target);
    if (!isFirst || !target.matches?.('script, [rel=stylesheet]') || loads >= ${MAX_LOADS}) return;
    // Security software adds scripts of its own, which the page refuses each time.
    if (!(target.src ?? target.href).startsWith(location.origin)) return;
    sessionStorage.loads = loads + 1;
    // A page that is connected again has its cookie, and all that it asked for before has come.
    qor.app.info().then(() => location.reload());
  }, true);
}`;

function removeProfile(folder: string): void {
  try {
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  } catch {
    // The next start tries again.
  }
}

/** A browser that opens its window late still needs its request for the page. */
const STARTING_MS = LOADING_MS - 10_000;
/** A browser that may not be steered asks for its page without ever telling of it. All others tell first, however slow. */
const TELLING_MS = 10_000;
const LEAVING_MS = 1_000;
const MAX_STARTS = 3;
const TOOLS_ADDRESS = 'devtools://';

/** The first that can show a popover, as menus and messages are. */
const OLDEST_VERSION = 114;

export class OldBrowserError extends Error {}

export interface BrowserOptions {
  /** The preferred one first. */
  browsers: readonly string[];
  profileFolder: string;
  bridgeFile: string;
  loopback: Loopback;
  isHeadless: boolean;
  /** Whether the browser's developer tools may be opened. */
  hasTools: boolean;
  devtoolsPort: number | null;
}

interface Target {
  targetId: string;
  type: string;
  url: string;
}

interface StartedBrowser {
  browser: ChildProcess;
  devtools: Devtools;
  targetId: string;
}

interface Way {
  executablePath: string;
  profileFolder: string;
  isPrivate: boolean;
}

/** How the window may open, the best way first. No browser takes the profile of a newer one, so each has its own. */
function waysToOpen({ browsers, profileFolder }: BrowserOptions): Way[] {
  const privately = browsers.map((executablePath, index) => ({
    executablePath,
    profileFolder: index === 0 ? profileFolder : `${profileFolder}-${index + 1}`,
    isPrivate: true,
  }));
  // Edge 134 to 136 crashes when the window of a program is to be private.
  const openly = browsers.slice(0, 1).map((executablePath) => ({
    executablePath,
    profileFolder: `${profileFolder}-open`,
    isPrivate: false,
  }));
  return [...privately, ...openly];
}

/** Starts a browser and gives its page everything that the program's own page needs. Nothing is loaded yet. */
export async function launchBrowser(options: BrowserOptions): Promise<BrowserPage> {
  const bridge = await readFile(options.bridgeFile, 'utf8');
  const ways = waysToOpen(options);
  // One that was killed may have left what was typed.
  for (const { isPrivate, profileFolder } of ways) if (!isPrivate) removeProfile(profileFolder);
  let failure = new Error('No browser of this computer opens a window');
  for (const way of ways) {
    const started = await startBrowser(options, way);
    if (!started) continue;
    try {
      return await preparePage(options, started, bridge);
    } catch (error) {
      // It may also crash while its window comes up.
      if (error instanceof OldBrowserError) failure = error;
      started.browser.kill('SIGKILL');
    }
  }
  throw failure;
}

/**
 * The browser of a program that was just killed may still hold the profile. A new one then hands its address to that
 * one and leaves, and the old one goes on ending: so it is started again. Null when it opens no window.
 */
async function startBrowser(
  options: BrowserOptions,
  { executablePath, profileFolder, isPrivate }: Way,
): Promise<StartedBrowser | null> {
  const { loopback } = options;
  const address = `${loopback.origin}/`;
  prepareProfile(profileFolder);
  for (let start = 0; start < MAX_STARTS; start++) {
    const asked = loopback.expectWindow();
    const browser = spawn(executablePath, windowFlags({ ...options, address, profileFolder, isPrivate }), {
      // The protocol takes the two places after the usual ones.
      stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
      // Ctrl+C in a terminal is for the program, which ends its browser in good order.
      detached: process.platform !== 'win32',
      // On Linux the browser takes the language of its date fields from here, elsewhere from its flag.
      env: { ...process.env, LANGUAGE: 'vi' },
    });
    // One that cannot be started closes the pipe too.
    browser.on('error', () => {});
    const ended = once(browser, 'exit').catch(() => [null]);
    if (!isPrivate) ended.then(() => removeProfile(profileFolder));
    const devtools = new Devtools(browser.stdio[3] as Writable, browser.stdio[4] as Readable);
    const targetId = await firstPage(devtools, asked);
    if (targetId) return { browser, devtools, targetId };
    // One that hangs, or that may not be steered, would stay with a window of its own.
    const timer = setTimeout(() => browser.kill('SIGKILL'), LEAVING_MS);
    const [exitCode] = await ended;
    clearTimeout(timer);
    // One that hands over leaves in good order.
    if (exitCode !== 0) return null;
  }
  return null;
}

/** Null when the browser leaves first, hangs, or may not be steered. `asked` answers when it asks for its page. */
function firstPage(devtools: Devtools, asked: Promise<void>): Promise<string | null> {
  return new Promise((resolve) => {
    const leave = () => resolve(null);
    setTimeout(leave, STARTING_MS).unref();
    asked.then(() => setTimeout(leave, TELLING_MS).unref());
    devtools.on<{ targetInfo: Target }>('Target.targetCreated', ({ targetInfo }) => {
      if (targetInfo.type === 'page') resolve(targetInfo.targetId);
    });
    devtools.closed.then(leave);
    devtools.send('Target.setDiscoverTargets', { discover: true }).catch(leave);
  });
}

async function preparePage(
  { loopback, hasTools }: BrowserOptions,
  { browser, devtools, targetId }: StartedBrowser,
  bridge: string,
): Promise<BrowserPage> {
  const { product } = await devtools.send<{ product: string }>('Browser.getVersion');
  const [, version] = /\/(\d+)/.exec(product) ?? [];
  if (Number(version) < OLDEST_VERSION) throw new OldBrowserError(`${product} is too old`);
  const { sessionId: session } = await devtools.send<{ sessionId: string }>('Target.attachToTarget', {
    targetId,
    flatten: true,
  });
  closeOtherPages(devtools, targetId, hasTools);
  const { origin, secret, ticket } = loopback;
  refuseOtherAddresses(devtools, session, origin);
  const source = `{const QOR_TICKET=${JSON.stringify(ticket)};${bridge}}${HOLD_PAGE}${LOAD_WHOLE}`;
  const cookie = { name: COOKIE_NAME, value: secret, domain: HOST_NAME, path: '/' };
  const plantCookie = () =>
    devtools.send('Network.setCookie', { ...cookie, httpOnly: true, sameSite: 'Strict' }, session);
  loopback.onCookieLost(() => plantCookie().catch(() => {}));
  await Promise.all([
    devtools.send('Page.enable', {}, session),
    devtools.send('Page.setDownloadBehavior', { behavior: 'deny' }, session),
    devtools.send('Fetch.enable', { patterns: [{ resourceType: 'Document' }] }, session),
    plantCookie(),
    devtools.send('Page.addScriptToEvaluateOnNewDocument', { source }, session),
  ]);
  return new BrowserPage({ browser, devtools, targetId, session });
}

/** No key, menu or link may open a second window. The browser's own switch against its tools would end our pipe too. */
function closeOtherPages(devtools: Devtools, ownId: string, hasTools: boolean): void {
  const close = (targetId: string) => devtools.send('Target.closeTarget', { targetId }).catch(() => {});
  // The print dialog and the tools are made as targets of another type, and become pages only later.
  devtools.on<{ targetInfo: Target }>('Target.targetCreated', ({ targetInfo: { targetId, type } }) => {
    if (type === 'page' && targetId !== ownId) close(targetId);
  });
  devtools.on<{ targetInfo: Target }>('Target.targetInfoChanged', ({ targetInfo: { targetId, url } }) => {
    if (!hasTools && url.startsWith(TOOLS_ADDRESS)) close(targetId);
  });
}

function refuseOtherAddresses(devtools: Devtools, session: string, origin: string): void {
  devtools.on<{ requestId: string; request: { url: string } }>(
    'Fetch.requestPaused',
    ({ requestId, request }) => {
      const answer =
        new URL(request.url).origin === origin
          ? devtools.send('Fetch.continueRequest', { requestId }, session)
          : devtools.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' }, session);
      // The page may be gone by now.
      answer.catch(() => {});
    },
  );
}
