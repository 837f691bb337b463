import { readFile } from 'node:fs/promises';
import puppeteer, { type Browser, type CDPSession, type Page } from 'puppeteer-core';
import type { HostWindow, PdfPage, WindowOptions } from '../port';
import { windowFlags } from './flags';
import { COOKIE_NAME, HOST_NAME, type Loopback } from './loopback';

/** A browser that won't end must not keep the program from it. */
const CLOSING_MS = 5_000;

export interface BrowserWindowOptions extends WindowOptions {
  executablePath: string;
  profileFolder: string;
  bridgeFile: string;
  loopback: Loopback;
  isHeadless: boolean;
  devtoolsPort: number | null;
  send(channel: string, payload: unknown): void;
}

interface Launched {
  page: Page;
  /** Called when the page has its cookie and asks again. */
  planted(): void;
}

/** The program's one window: a browser in application mode, started when the window is shown and gone with it. */
export class BrowserWindow implements HostWindow {
  readonly #options: BrowserWindowOptions;
  #launching: Promise<Launched> | null = null;
  #opening: Promise<Page> | null = null;
  #browser: Browser | null = null;
  #isEnding = false;

  constructor(options: BrowserWindowOptions) {
    this.#options = options;
  }

  prepare(): void {
    if (this.#isEnding || this.#launching) return;
    this.#launching = this.#launch();
    // Whoever shows the window hears of the failure.
    this.#launching.catch(() => {});
  }

  async show(): Promise<void> {
    if (this.#isEnding) return;
    if (this.#opening) {
      const page = await this.#opening;
      await restore(page);
      await page.bringToFront();
      return;
    }
    this.prepare();
    this.#opening = this.#load(this.#launching!);
    try {
      await this.#opening;
    } catch (error) {
      this.#forget();
      throw error;
    }
  }

  send(channel: string, payload: unknown): void {
    this.#options.send(channel, payload);
  }

  async toPdf({ width, height }: PdfPage): Promise<Uint8Array> {
    const page = await this.#page();
    return page.pdf({
      width: `${width}in`,
      height: `${height}in`,
      printBackground: true,
      preferCSSPageSize: true,
      margin: { top: 0, right: 0, bottom: 0, left: 0 },
      timeout: 0,
    });
  }

  async printWithDialog(): Promise<void> {
    const page = await this.#page();
    await page.evaluate('print()');
  }

  /** Ends the browser without asking anybody. */
  async destroy(): Promise<void> {
    this.#isEnding = true;
    await this.#launching?.catch(() => {});
    const browser = this.#browser;
    const timer = setTimeout(() => browser?.process()?.kill('SIGKILL'), CLOSING_MS);
    await browser?.close().catch(() => {});
    clearTimeout(timer);
  }

  #page(): Promise<Page> {
    if (!this.#opening) throw new Error('The window is not open');
    return this.#opening;
  }

  #forget(): void {
    this.#browser = null;
    this.#launching = null;
    this.#opening = null;
  }

  /** A browser with an empty page that has everything the program's own page needs. */
  async #launch(): Promise<Launched> {
    const { loopback, isHeadless, executablePath, profileFolder, width, height, devtoolsPort } =
      this.#options;
    const planted = loopback.expectWindow();
    const browser = await puppeteer.launch({
      executablePath,
      pipe: true,
      headless: isHeadless,
      defaultViewport: null,
      // With these events on, the browser copies every byte of the calls into the pipe.
      networkEnabled: false,
      issuesEnabled: false,
      ignoreDefaultArgs: true,
      // Quitting is the program's own business: see the main script.
      handleSIGINT: false,
      handleSIGTERM: false,
      handleSIGHUP: false,
      // On Linux the browser takes the language of its date fields from here, elsewhere from its flag.
      env: { ...process.env, LANGUAGE: 'vi' },
      args: [
        ...windowFlags({ address: `${loopback.origin}/`, profileFolder, devtoolsPort }),
        ...(isHeadless ? ['--headless=new', `--window-size=${width},${height}`] : ['--start-maximized']),
      ],
    });
    this.#browser = browser;
    const page = (await browser.pages())[0] ?? (await browser.newPage());
    browser.on('disconnected', () => this.#closed(browser));
    page.on('close', () => this.#closed(browser));
    const session = await page.createCDPSession();
    await guard(session, loopback.origin);
    closeOtherPages(browser, page, devtoolsPort !== null);
    await session.send('Network.setCookie', {
      name: COOKIE_NAME,
      value: loopback.secret,
      domain: HOST_NAME,
      path: '/',
      httpOnly: true,
      sameSite: 'Strict',
    });
    const bridge = await readFile(this.#options.bridgeFile, 'utf8');
    await page.evaluateOnNewDocument(`{const QOR_TICKET=${JSON.stringify(loopback.ticket)};${bridge}}`);
    return { page, planted };
  }

  async #load(launching: Promise<Launched>): Promise<Page> {
    const { page, planted } = await launching;
    planted();
    await page.goto(`${this.#options.loopback.origin}/`, { waitUntil: 'domcontentloaded' });
    return page;
  }

  /** The user closed the window, or the browser ended by itself. */
  async #closed(browser: Browser): Promise<void> {
    if (this.#browser !== browser) return;
    this.#forget();
    await browser.close().catch(() => {});
    if (this.#isEnding) return;
    const answer = await this.#options.onCloseRequest();
    if (answer === 'stay') await this.show();
    else if (answer === 'close') this.#options.onClosed();
  }
}

async function restore(page: Page): Promise<void> {
  const session = await page.createCDPSession();
  try {
    const { windowId, bounds } = await session.send('Browser.getWindowForTarget');
    if (bounds.windowState === 'minimized') {
      await session.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'normal' } });
    }
  } finally {
    await session.detach();
  }
}

function closeOtherPages(browser: Browser, page: Page, hasDriver: boolean): void {
  browser.on('targetcreated', async (target) => {
    // A browser driver that attached to a development build may open pages of its own.
    if (target.type() !== 'page' || (hasDriver && !target.opener())) return;
    const opened = await target.page().catch(() => null);
    if (opened && opened !== page) await opened.close().catch(() => {});
  });
}

/** No download, and no address but the program's own. */
async function guard(session: CDPSession, origin: string): Promise<void> {
  await session.send('Page.setDownloadBehavior', { behavior: 'deny' });
  session.on('Fetch.requestPaused', ({ requestId, request }) => {
    const isOwn = new URL(request.url).origin === origin;
    const answer = isOwn
      ? session.send('Fetch.continueRequest', { requestId })
      : session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
    // The page may be gone by now.
    answer.catch(() => {});
  });
  await session.send('Fetch.enable', { patterns: [{ resourceType: 'Document' }] });
}
