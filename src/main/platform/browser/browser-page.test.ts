/*
 * Tests how a page tells a window that closes from a page that goes elsewhere, with an event
 * emitter in place of the browser and a list of the commands sent to it.
 */
import { EventEmitter } from 'node:events';
import { expect, it } from 'vitest';
import { BrowserPage, type BrowserPageParts } from './browser-page';

it.each([
  { disposition: 'newTab', isHeard: true },
  { disposition: 'currentTab', isHeard: false },
])(
  'after a link for the $disposition, a request to close the window is heard: $isHeard',
  ({ disposition, isHeard }) => {
    const events = new EventEmitter();
    const sent: unknown[] = [];
    const devtools = {
      on: events.on.bind(events),
      send: async (method: string, params: object) => sent.push([method, params]),
      closed: new Promise(() => {}),
    };
    const page = new BrowserPage({ devtools } as unknown as BrowserPageParts);
    let closings = 0;
    page.holdWindow(() => {
      closings += 1;
    });
    events.emit('Page.frameRequestedNavigation', { disposition });
    events.emit('Page.javascriptDialogOpening', { type: 'beforeunload' });
    // For currentTab the page is leaving, so accept is true and the callback stays silent; for
    // newTab accept is false and the callback runs once.
    expect(sent).toEqual([['Page.handleJavaScriptDialog', { accept: !isHeard }]]);
    expect(closings).toBe(Number(isHeard));
  },
);
