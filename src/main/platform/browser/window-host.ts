/*
 * Serves the program's page over loopback and shows it in a browser, with calls and events passing
 * over web sockets. All windows of one host share the handlers, the open sockets and the stored
 * answers. A call from a page goes through `answerCalls` to its handler, while an event from a
 * window goes out to every connected page. The browser may be started before a window asks for it,
 * and `close` takes everything down in order, the loopback last.
 */
import type { WebSocket } from 'ws';
import { encodeMessage } from '../../../shared/messages';
import type { CallHandler, ContentReader, WindowHost } from '../port';
import type { BrowserPage } from './browser-page';
import { BrowserWindow } from './browser-window';
import { type BrowserOptions, launchBrowser } from './launch-browser';
import { listenOnLoopback } from './loopback';
import { type Answers, answerCalls } from './page-socket';

export interface WindowHostOptions extends Omit<BrowserOptions, 'loopback'> {
  read: ContentReader;
  /** The window will soon be shown: its browser starts while the program loads. */
  isSoonShown: boolean;
}

/** The computer's browser as the program's window. */
export async function createWindowHost({
  read,
  isSoonShown,
  ...options
}: WindowHostOptions): Promise<WindowHost> {
  const handlers = new Map<string, CallHandler>();
  const pages = new Set<WebSocket>();
  const answers: Answers = new Map();
  const loopback = await listenOnLoopback({
    read,
    onPage(socket) {
      pages.add(socket);
      socket.on('close', () => pages.delete(socket));
      answerCalls(socket, handlers, { sender: { url: `${loopback.origin}/`, isTopFrame: true } }, answers);
    },
  });
  // Null until a launch has succeeded, then the process of the latest one.
  let processId: number | null = null;
  async function launch() {
    const page = await launchBrowser({ ...options, loopback });
    processId = page.processId;
    // A call whose number is still in the map gets the stored answer, so leftovers could answer
    // calls of the next browser.
    page.closed.then(() => answers.clear());
    return page;
  }
  let prepared: Promise<BrowserPage> | null = isSoonShown ? launch() : null;
  // Whoever shows the window hears of the failure.
  prepared?.catch(() => {});
  const windows: BrowserWindow[] = [];

  return {
    origin: loopback.origin,
    get processId() {
      return processId;
    },
    handle(channel, handler) {
      handlers.set(channel, handler);
    },
    createWindow(windowOptions) {
      const window = new BrowserWindow({
        ...windowOptions,
        address: `${loopback.origin}/`,
        whenLoaded: loopback.whenLoaded,
        launch() {
          // The first window to launch takes the browser started ahead, or its failure. Later
          // launches start one of their own.
          const page = prepared ?? launch();
          prepared = null;
          return page;
        },
        send(channel, payload) {
          // Events aren't queued: one sent while no page is connected is lost.
          if (pages.size === 0) return;
          const message = encodeMessage({ channel, payload });
          for (const socket of pages) socket.send(message);
        },
      });
      windows.push(window);
      return window;
    },
    async close() {
      // Still set when no window took the browser started ahead, so no window would close it. A
      // failed start leaves nothing to close.
      await (await prepared?.catch(() => null))?.close();
      await Promise.all(windows.map((window) => window.destroy()));
      // What a page sent last may still be on its way.
      await Promise.all([...pages].map((page) => new Promise((resolve) => page.once('close', resolve))));
      loopback.close();
    },
  };
}
