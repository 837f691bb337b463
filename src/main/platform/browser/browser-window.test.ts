/*
 * Tests that a window lets go of its PDFs, by holding them weakly and collecting garbage by hand.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { expect, it } from 'vitest';
import type { BrowserPage } from './browser-page';
import { BrowserWindow } from './browser-window';

// The flag has to come first: only a context made after it has a gc function.
setFlagsFromString('--expose-gc');
const collectGarbage: () => void = runInNewContext('gc');

it('keeps no PDF that it has handed out', async () => {
  const page = {
    holdWindow() {},
    closed: new Promise(() => {}),
    load: async () => {},
    toPdf: async () => new Uint8Array(1_000_000),
  };
  const window = new BrowserWindow({
    address: '',
    launch: async () => page as unknown as BrowserPage,
    whenLoaded: async () => {},
    send() {},
    onCloseRequest: () => 'close',
    onOpened() {},
    onClosed() {},
  });
  await window.show();
  const size = { width: 8, height: 12 };
  const pdfs = [new WeakRef(await window.toPdf(size)), new WeakRef(await window.toPdf(size))];
  // A new weak reference keeps its target alive until the current job ends, so a turn must pass
  // before collecting.
  await wait(0);
  collectGarbage();
  expect(pdfs.map((pdf) => pdf.deref()?.length)).toEqual([undefined, undefined]);
});
