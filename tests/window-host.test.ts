/*
 * Tests the window host against a real browser, which runs headless with a profile in a temporary
 * folder. Each test opens its own host through one helper, whose content reader stands in for the
 * program and whose mocks record requests to close. The tests then steer the page through the
 * devtools port, or replace the browser by a small script to see how the host copes with one that
 * fails.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, it, onTestFinished, vi } from 'vitest';
import { OldBrowserError } from '../src/main/platform/browser/launch-browser';
import { createWindowHost } from '../src/main/platform/browser/window-host';
import { browserPath } from '../src/main/platform/browser-path.js';
import type { CloseAnswer, ContentReader } from '../src/main/platform/port';
import { attach, freePort } from './running-program';

/** All that the host needs of a bridge: the page reports that it is there. */
const BRIDGE = `globalThis.qor = { app: { info: async () => {} } };
  new WebSocket('ws://' + location.host + '/calls').onopen = ({ target }) => target.send(QOR_TICKET);`;

const HTML = { status: 200, headers: { 'Content-Type': 'text/html' }, body: '<h1>QOR</h1>' };

/** The real browser as a window, with an empty page in it. */
async function openWindow(browsers = [browserPath()!], read: ContentReader = async () => HTML) {
  const folder = mkdtempSync(join(tmpdir(), 'qor-host-'));
  const bridgeFile = join(folder, 'bridge.js');
  writeFileSync(bridgeFile, BRIDGE);
  const devtoolsPort = await freePort();
  // The reader answers whatever the page requests, so a test can count, delay or refuse requests
  // by passing its own.
  const host = await createWindowHost({
    browsers,
    profileFolder: join(folder, 'window'),
    bridgeFile,
    read,
    isHeadless: true,
    isSoonShown: false,
    hasTools: false,
    devtoolsPort,
  });
  // The host is closed first, since its browser still uses the profile in this folder. The retries
  // allow for files that are released a little later.
  onTestFinished(async () => {
    await host.close();
    rmSync(folder, { recursive: true, force: true, maxRetries: 10 });
  });
  // By default a request to close only hides the window. A test that wants it gone changes the
  // answer on this mock.
  const onCloseRequest = vi.fn((): CloseAnswer => 'hide');
  const onClosed = vi.fn();
  const window = host.createWindow({ onOpened() {}, onCloseRequest, onClosed });
  // Attaching succeeds only once the page has the qor object that the bridge file defines, so a
  // caller gets a page that is ready. Each call makes a new connection, and with it a new page
  // object.
  async function show() {
    await window.show();
    return attach(devtoolsPort);
  }
  return { devtoolsPort, host, origin: host.origin, onCloseRequest, onClosed, window, show };
}

it('a window that was closed comes back where it was left', async () => {
  const { origin, onCloseRequest, show } = await openWindow();
  const { page } = await show();
  // The address changes without a request, so the host can learn of it only from the running page.
  await page.evaluate(`history.pushState(null, '', '#/w/1/board?task=2')`);
  // The browser may end before it answers.
  page.close().catch(() => {});
  await expect.poll(() => onCloseRequest).toHaveBeenCalled();
  const again = await show();
  await expect.poll(() => again.page.url()).toBe(`${origin}/#/w/1/board?task=2`);
});

it('whoever clicks the icon twice and closes the window while it loads meets no failure', async () => {
  // The reader closes the page through the devtools address while the page still waits for this
  // very answer, which places the closing in the middle of loading.
  const { devtoolsPort, onCloseRequest, window } = await openWindow(undefined, async () => {
    const pages = `http://127.0.0.1:${devtoolsPort}/json`;
    const [page] = (await (await fetch(pages)).json()) as { id: string }[];
    await fetch(`${pages}/close/${page!.id}`);
    return HTML;
  });
  // Both calls have to resolve, as either one failing would reject the whole.
  await Promise.all([window.show(), window.show()]);
  await expect.poll(() => onCloseRequest).toHaveBeenCalled();
});

it.each(['/', '/first.js', '/first.css'])(
  'a window whose %s the browser drops is loaded until it is whole, and then no more',
  async (dropped) => {
    const files: Record<string, [type: string, body: string]> = {
      '/': [
        'text/html',
        // Security software adds the second script, which the browser never gets.
        '<link rel="stylesheet" href="first.css"><script type="module" src="first.js"></script><script src="http://added.example/main.js"></script>',
      ],
      '/first.css': ['text/css', 'body { color: red }'],
      '/first.js': ['text/javascript', `document.title = getComputedStyle(document.body).color`],
    };
    // Counts the requests for the document, the failed ones included. The chosen file is refused
    // during loads 1 to 4 and served in the fifth.
    let loads = 0;
    const { onCloseRequest, show } = await openWindow(undefined, async ({ pathname }) => {
      if (pathname === '/') loads += 1;
      // Unknown paths such as later.js have no entry and fail as well, which the check after
      // loading relies on.
      const file = files[pathname];
      // The page has been told meanwhile that somebody uses it, and would ask before it goes.
      await wait(50);
      // The connection then ends without an answer.
      if (!file || (pathname === dropped && loads < 5)) throw new Error('Dropped');
      return { status: 200, headers: { 'Content-Type': file[0] }, body: file[1] };
    });
    const { page } = await show();
    // The script sets the title from the colour in the stylesheet, so this value proves that the
    // document, the script and the style have all arrived.
    await expect.poll(() => page.title()).toBe('rgb(255, 0, 0)');
    // Fails when the page goes.
    await page.evaluate(`new Promise((resolve) => {
      const later = document.head.appendChild(document.createElement('script'));
      later.onerror = () => setTimeout(resolve, 300);
      later.src = 'later.js';
    })`);
    // Exactly five: neither the added script, which never loads, nor the one that fails afterwards
    // may cause a sixth load.
    expect(loads).toBe(5);
    // Loading anew must not be mistaken for a user who closes the window.
    expect(onCloseRequest).not.toHaveBeenCalled();
  },
);

it('a window takes the keyboard back when the dialog before it closes', async () => {
  const { window, show } = await openWindow();
  const { page } = await show();
  const hasFocus = () => page.evaluate('document.hasFocus()');
  const devtools = await page.createCDPSession();
  const { windowId } = await devtools.send('Browser.getWindowForTarget');
  // The window loses the focus and is restored while the callback still runs, so the check after
  // it sees the state once the dialog is over.
  await window.behind(async () => {
    // No other window takes the focus from one without a screen.
    await devtools.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'minimized' } });
    await expect.poll(hasFocus).toBe(false);
    await devtools.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'normal' } });
  });
  await expect.poll(hasFocus).toBe(true);
});

it('a page that its user closes is only hidden, or stays until the program ends, but may be loaded anew', async () => {
  const { onCloseRequest, onClosed, window, show } = await openWindow();
  const { page } = await show();
  // With this option the page's own handlers for leaving run, as they do when a user closes the
  // window.
  const close = () => page.close({ runBeforeUnload: true });
  const browser = await page.createCDPSession();
  const state = async () => (await browser.send('Browser.getWindowForTarget')).bounds.windowState;
  await page.evaluate(`document.title = 'Như khi được đóng'`);
  await close();
  await expect.poll(state).toBe('minimized');
  // The title set by hand is still there afterwards, which shows that the same page was brought
  // back and not loaded again.
  await show();
  expect(await state()).not.toBe('minimized');
  expect(await page.title()).toBe('Như khi được đóng');

  onCloseRequest.mockReturnValue('close');
  await close();
  await expect.poll(() => onClosed).toHaveBeenCalledOnce();
  expect(await window.holdsUnsent()).toBe(false);
  // A reload is still allowed after the host has agreed to close. It discards the title that was
  // set by script.
  await page.reload();
  expect(await page.title()).toBe('');
  // One call for each of the two closings, and none for the reload.
  expect(onCloseRequest).toHaveBeenCalledTimes(2);
});

it('what is being printed is drawn to the end before the window closes', async () => {
  const { host, window, show } = await openWindow();
  const { page } = await show();
  // Every paragraph fills a page of its own, so 500 pages keep the printing busy while the host is
  // told to close.
  await page.evaluate(`document.body.innerHTML = '<p style="break-after: page">QOR</p>'.repeat(500)`);
  // The promise is deliberately not awaited here, since the closing has to begin while it is
  // pending.
  const pdf = window.toPdf({ width: 8, height: 11 });
  await host.close();
  // A PDF ends with this marker, so a file that was cut off lacks it. Latin-1 turns each byte into
  // one character, which makes binary data searchable.
  expect(Buffer.from(await pdf).toString('latin1')).toContain('%%EOF');
});

it('every other page that the browser opens is closed, and the window stays', async () => {
  const { onCloseRequest, show } = await openWindow();
  const { driver, page } = await show();
  const browser = await driver.target().createCDPSession();
  const pages = async () =>
    (await browser.send('Target.getTargets')).targetInfos.filter(({ type }) => type === 'page');
  // Not by `open()`: the driver holds a new page still, and one of the same process would hold the window with it.
  await browser.send('Target.createTarget', { url: 'about:blank', newWindow: true });
  // The array must match in length too, so the extra page has to be gone and the remaining one
  // must be the window's own.
  await expect.poll(pages).toMatchObject([{ url: page.url() }]);
  expect(onCloseRequest).not.toHaveBeenCalled();
});

/** A program that takes the place of a browser. */
function browserOf(script: string): string {
  const folder = mkdtempSync(join(tmpdir(), 'qor-browser-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const path = join(folder, 'browser');
  // The mode makes the file executable, so the system starts it by its first line. Windows does
  // not do this, hence the tests that use it are skipped there.
  writeFileSync(path, script, { mode: 0o755 });
  return path;
}

it.skipIf(process.platform === 'win32')(
  'the window opens in another browser where the first crashes, and at last without the private mode that it crashes in',
  async () => {
    // Exits with code 3 whenever the private mode is among the arguments, and otherwise becomes
    // the real browser.
    const broken = browserOf(
      `#!/bin/sh\ncase "$*" in *--incognito*) exit 3;; esac\nexec "${browserPath()}" "$@"\n`,
    );
    // In the first round the second browser takes over. In the second there is no other, so the
    // window can open only if the same one is started again without the private mode.
    for (const browsers of [[broken, browserPath()!], [broken]]) {
      const { origin, show } = await openWindow(browsers);
      expect((await show()).page.url()).toBe(`${origin}/`);
    }
  },
);

it.skipIf(process.platform === 'win32')(
  'the window opens although the first browser hands over to one that is still ending, and leaves',
  async () => {
    // The first start leaves a marker file beside the script and exits at once, and the next one
    // finds it and runs the real browser. As the list holds a single browser, the host has to try
    // it again.
    const browser = browserOf(`#!/bin/sh\n[ -e "$0.left" ] && exec "${browserPath()}" "$@"\n: > "$0.left"\n`);
    const { origin, show } = await openWindow([browser]);
    expect((await show()).page.url()).toBe(`${origin}/`);
  },
);

it.skipIf(process.platform === 'win32')(
  'a browser that may not be steered gives way long before one that hangs would',
  async () => {
    // The loop takes each argument from the front and puts it back at the end unless it is a
    // debugging flag. The browser thus starts normally, with the other arguments in order, but
    // offers no connection to the host.
    const unsteered = browserOf(`#!/bin/sh
for flag; do
  shift
  case "$flag" in --remote-debugging-*) ;; *) set -- "$@" "$flag";; esac
done
exec "${browserPath()}" "$@"
`);
    // The limit of 50 seconds on this test is part of the check: a host that gave the first
    // browser the full wait for one that hangs would exceed it.
    const { origin, show } = await openWindow([unsteered, browserPath()!]);
    expect((await show()).page.url()).toBe(`${origin}/`);
  },
  50_000,
);

/** Has a page like every browser, and says that it is one of early 2023. */
const OLD_BROWSER = `#!${process.execPath}
const pipe = new (require('node:net').Socket)({ fd: 3 }).on('error', () => {}).on('close', () => process.exit());
const send = (message) => require('node:fs').writeSync(4, JSON.stringify(message) + '\\0');
pipe.on('data', (data) => {
  for (const text of data.toString().split('\\0').filter(Boolean)) {
    send({ id: JSON.parse(text).id, result: { product: 'Chrome/113.0.5672.63', sessionId: '1' } });
    send({ method: 'Target.targetCreated', params: { targetInfo: { type: 'page', targetId: '1' } } });
  }
});`;

it.skipIf(process.platform === 'win32')(
  'a browser that is too old for the window gives way to the next, or is named as the reason',
  async () => {
    const old = browserOf(OLD_BROWSER);
    const { origin, show } = await openWindow([old, browserPath()!]);
    expect((await show()).page.url()).toBe(`${origin}/`);
    // With no other browser to turn to, showing the window rejects with the specific error.
    // Creating the host still succeeds, because the browser's age is found out only when the
    // window is shown.
    await expect((await openWindow([old])).window.show()).rejects.toBeInstanceOf(OldBrowserError);
  },
);
