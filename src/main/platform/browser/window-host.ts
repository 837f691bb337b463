import type { WebSocket } from 'ws';
import { encodeMessage } from '../../../shared/messages';
import type { CallHandler, ContentReader, WindowHost, WindowOptions } from '../port';
import { BrowserWindow } from './browser-window';
import { listenOnLoopback } from './loopback';
import { answerCalls } from './page-socket';

export interface WindowHostOptions {
  executablePath: string;
  profileFolder: string;
  bridgeFile: string;
  read: ContentReader;
  isHeadless: boolean;
  devtoolsPort: number | null;
}

/** The computer's browser as the program's window. */
export async function createWindowHost({ read, ...options }: WindowHostOptions): Promise<WindowHost> {
  const handlers = new Map<string, CallHandler>();
  const pages = new Set<WebSocket>();
  const loopback = await listenOnLoopback({
    read,
    onPage(socket) {
      pages.add(socket);
      socket.on('close', () => pages.delete(socket));
      answerCalls(socket, handlers, { sender: { url: `${loopback.origin}/`, isTopFrame: true } });
    },
  });
  const windows: BrowserWindow[] = [];

  return {
    origin: loopback.origin,
    handle(channel, handler) {
      handlers.set(channel, handler);
    },
    createWindow(windowOptions: WindowOptions) {
      const window = new BrowserWindow({
        ...options,
        ...windowOptions,
        loopback,
        send(channel, payload) {
          if (pages.size === 0) return;
          const message = encodeMessage({ channel, payload });
          for (const socket of pages) socket.send(message);
        },
      });
      windows.push(window);
      return window;
    },
    async close() {
      await Promise.all(windows.map((window) => window.destroy()));
      // What a page sent last may still be on its way.
      await Promise.all([...pages].map((page) => new Promise((resolve) => page.once('close', resolve))));
      loopback.close();
    },
  };
}
