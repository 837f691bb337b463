import type { ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { SETTLE_EVENT } from '../../../shared/settling';
import type { PdfPage } from '../port';
import type { Devtools } from './devtools';

/** A browser that hangs must not keep the program from ending. */
const CLOSING_MS = 5_000;
/** More often than a network changes while a page loads. One that lacks a file for good must not load for ever. */
export const MAX_LOADS = 15;

interface Navigation {
  navigationType?: string;
  disposition?: string;
}

export interface BrowserPageParts {
  browser: ChildProcess;
  devtools: Devtools;
  targetId: string;
  session: string;
}

/** A running browser and its one page. */
export class BrowserPage {
  /** The user closed the window, or the browser ended by itself. */
  readonly closed: Promise<unknown>;
  /** Where the page has gone since it was loaded. */
  address: string | null = null;
  readonly #parts: BrowserPageParts;
  /** Shows the window again that Windows has hidden. */
  #unhide: (() => Promise<void>) | null = null;

  constructor(parts: BrowserPageParts) {
    const { devtools, targetId } = parts;
    this.#parts = parts;
    const isDestroyed = new Promise<void>((resolve) => {
      devtools.on<{ targetId: string }>('Target.targetDestroyed', (gone) => {
        if (gone.targetId === targetId) resolve();
      });
    });
    devtools.on<{ frameId: string; url: string }>('Page.navigatedWithinDocument', ({ frameId, url }) => {
      if (frameId === targetId) this.address = url;
    });
    this.closed = Promise.race([isDestroyed, devtools.closed]);
  }

  get processId(): number | null {
    return this.#parts.browser.pid ?? null;
  }

  async load(url: string): Promise<void> {
    for (let loads = 1; ; loads++) {
      const { errorText } = await this.#send<{ errorText?: string }>('Page.navigate', { url });
      if (!errorText) break;
      if (loads === MAX_LOADS) throw new Error(`The window did not load: ${errorText}`);
    }
    // The browser asks only a page that somebody has used before it closes its window.
    await this.#send('Runtime.evaluate', { expression: '0', userGesture: true });
  }

  async bringToFront(): Promise<void> {
    await this.#unhide?.();
    this.#unhide = null;
    if ((await this.#window()).bounds.windowState === 'minimized') await this.#setWindowState('normal');
    await this.#send('Page.bringToFront');
  }

  /**
   * The page never lets its window close by itself: `onClose` hears that the user asked for it. A page that goes
   * somewhere or is loaded anew is asked in the same way, and may.
   */
  holdWindow(onClose: () => void): void {
    const { devtools } = this.#parts;
    let isLeaving = false;
    const follow = (event: string, leaves: (params: Navigation) => boolean) =>
      devtools.on<Navigation>(event, (params) => {
        isLeaving = leaves(params);
      });
    // A link that is dropped on the window asks for a tab, which it doesn't get.
    follow('Page.frameRequestedNavigation', ({ disposition }) => disposition === 'currentTab');
    // It also tells of steps within the page.
    follow('Page.frameStartedNavigating', ({ navigationType }) => !/sameDocument/i.test(navigationType!));
    follow('Page.frameNavigated', () => false);
    follow('Page.frameStoppedLoading', () => false);
    devtools.on<{ type: string }>('Page.javascriptDialogOpening', ({ type }) => {
      if (type !== 'beforeunload') return;
      const accept = isLeaving;
      // The user may have been faster.
      this.#send('Page.handleJavaScriptDialog', { accept }).catch(() => {});
      if (!accept) onClose();
    });
  }

  async hide(): Promise<void> {
    if (process.platform === 'win32') {
      const { hideWindow } = await import('../desktop/windows/owner-window');
      // Asked twice, it finds nothing the second time.
      this.#unhide = (await hideWindow(this.processId)) ?? this.#unhide;
    }
    // Elsewhere nobody but the browser itself reaches its window.
    if (!this.#unhide) await this.#setWindowState('minimized');
  }

  async ignoreInput(ignore: boolean): Promise<void> {
    // The window may have been closed behind a dialog.
    await this.#send('Input.setIgnoreInputEvents', { ignore }).catch(() => {});
    // A page that ignores input doesn't take the focus back when the dialog closes, and what is typed next would be lost.
    if (!ignore) await this.#send('Page.bringToFront').catch(() => {});
  }

  async toPdf({ width, height }: PdfPage): Promise<Uint8Array> {
    await this.#send('Runtime.evaluate', {
      expression: 'document.fonts.ready.then(() => {})',
      awaitPromise: true,
    });
    const { data } = await this.#send<{ data: string }>('Page.printToPDF', {
      printBackground: true,
      generateTaggedPDF: true,
      preferCSSPageSize: true,
      paperWidth: width,
      paperHeight: height,
      marginTop: 0,
      marginBottom: 0,
      marginLeft: 0,
      marginRight: 0,
    });
    return Buffer.from(data, 'base64');
  }

  async printWithDialog(): Promise<void> {
    await this.#send('Runtime.evaluate', { expression: 'print()' });
  }

  /** Has the text saved that somebody is just typing: a call that is answered shows that all before it have come. */
  async settle(): Promise<void> {
    const expression = `{
      const detail = [];
      dispatchEvent(new CustomEvent('${SETTLE_EVENT}', { detail }));
      document.activeElement?.blur();
      Promise.allSettled(detail).then(() => qor.app.info());
    }`;
    await this.#send('Runtime.evaluate', { expression, awaitPromise: true });
  }

  /** Whether the page would ask before its window closes. */
  async holdsUnsent(): Promise<boolean> {
    const expression = `!dispatchEvent(new Event('beforeunload', { cancelable: true }))`;
    const { result } = await this.#send<{ result: { value?: boolean } }>('Runtime.evaluate', { expression });
    return result.value === true;
  }

  /** Ends the browser without asking anybody. */
  async close(): Promise<void> {
    const { browser, devtools } = this.#parts;
    if (browser.exitCode !== null || browser.signalCode !== null) return;
    const ended = once(browser, 'exit');
    const timer = setTimeout(() => browser.kill('SIGKILL'), CLOSING_MS);
    devtools.send('Browser.close').catch(() => {});
    await ended;
    clearTimeout(timer);
  }

  #window(): Promise<{ windowId: number; bounds: { windowState: string } }> {
    const { devtools, targetId } = this.#parts;
    return devtools.send('Browser.getWindowForTarget', { targetId });
  }

  async #setWindowState(windowState: 'normal' | 'minimized'): Promise<void> {
    const { windowId } = await this.#window();
    await this.#parts.devtools.send('Browser.setWindowBounds', { windowId, bounds: { windowState } });
  }

  #send<Result>(method: string, params?: object): Promise<Result> {
    return this.#parts.devtools.send<Result>(method, params, this.#parts.session);
  }
}
