import { type ChildProcess, execFile, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { promisify } from 'node:util';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { createStartup } from '../src/main/app/startup';
import { browserPath } from '../src/main/platform/browser-path.js';
import type { LoginItem } from '../src/main/platform/port';
import { attach, freePort } from './running-program';

// Only there the browser is looked for along PATH, which lets the test watch a window that offers no way in.
describe.runIf(process.platform === 'linux')('the packaged program, away from the checkout', () => {
  const home = mkdtempSync(join(tmpdir(), 'qor-packaged-'));
  const executable = join(home, 'Chương trình', 'qor');
  const data = join(home, 'data');
  let port: number;
  let program: ChildProcess | undefined;

  beforeAll(async () => {
    // Somebody may run the program from the folder of `npm run package`.
    await promisify(execFile)(process.execPath, ['scripts/package.js', dirname(executable)]);
    port = await freePort();
    mkdirSync(join(home, 'bin'));
    // The arguments are written down before the script adds its own port, so `flags` holds what
    // the program itself asked for. The program's PATH has only this folder, hence the full one is
    // given back to the real browser.
    const browser = `#!/bin/sh\necho "$*" > ${home}/flags\nPATH="${process.env.PATH}" exec "${browserPath()}" "$@" --remote-debugging-port=${port}\n`;
    writeFileSync(join(home, 'bin', 'chromium'), browser, { mode: 0o755 });
  }, 300_000);

  afterAll(() => {
    // Matters when a test failed before its `end`; a program that has already exited is not
    // affected.
    program?.kill('SIGKILL');
    rmSync(home, { recursive: true, force: true, maxRetries: 10 });
  });

  /** Without Node.js along PATH, and with settings that only a development build follows. */
  async function start(path: string, args: readonly string[]) {
    const env = { HOME: home, TMPDIR: home, PATH: join(home, 'bin'), XDG_DATA_HOME: data };
    const ignored = { QOR_USER_DATA: join(data, 'other'), QOR_DEVTOOLS_PORT: '9222' };
    program = spawn(path, args, {
      cwd: home,
      env: { ...env, ...ignored },
      stdio: ['ignore', 'ignore', 'inherit'],
    });
    // Listened for from the start, so that an exit during the test is not missed by `end`.
    const ended = once(program, 'exit');
    const { driver, page } = await attach(port);
    await page.waitForSelector('h1');
    async function end() {
      await driver.disconnect();
      program!.kill();
      // Code 0 and no signal: the program handled SIGTERM and left by itself. Had the signal
      // killed it, this would be `[null, 'SIGTERM']`.
      expect(await ended).toEqual([0, null]);
    }
    return { driver, page, end };
  }

  it('sets up a vault in the folder "QOR", and opens neither a port for tools nor the tools', async () => {
    const { driver, page, end } = await start(executable, []);
    expect(
      await page.evaluate('qor.vault.create().then(() => qor.vault.confirmRecoveryKey())'),
    ).toMatchObject({ ok: true });
    // Had the program followed QOR_USER_DATA, the folder `other` would be listed here.
    expect(readdirSync(data).filter((name) => name !== 'pki')).toEqual(['QOR']);
    expect(readFileSync(join(home, 'flags'), 'utf8')).not.toContain('--remote-debugging-port');

    const browser = await driver.target().createCDPSession();
    const targets = async () => (await browser.send('Target.getTargets')).targetInfos;
    const { targetId } = (await targets()).find(({ type }) => type === 'page')!;
    const tools = await browser.send('Target.openDevTools', { targetId });
    const isOpen = async () => (await targets()).some((target) => target.targetId === tools.targetId);
    await expect.poll(isOpen).toBe(false);
    await end();
  });

  it('starts by the command that the start-up entry holds', async () => {
    const entries: LoginItem[] = [];
    // Answers that no entry exists yet and keeps what is set, so that the recorded path and
    // arguments can be run as they are.
    const app = { get: () => null, set: (_name: string, item: LoginItem) => void entries.push(item) };
    const settings = { openAtLogin: true, startMinimized: true };
    createStartup({ app, execPath: executable, isSupported: true }).apply(settings, { isUserChange: true });
    // There is no tray here to hide in, so the window comes.
    const { page, end } = await start(entries[0]!.path, entries[0]!.args);
    // No password was set in the test before, and the vault is expected to open without asking.
    expect(await page.evaluate('qor.vault.status()')).toMatchObject({ data: { state: 'unlocked' } });
    await end();
  });

  it('carries the licences of what it ships', () => {
    const notices = readFileSync(join(home, 'Chương trình', 'THIRD-PARTY-NOTICES.txt'), 'utf8');
    for (const text of [
      'Node.js v',
      'SIL OPEN FONT LICENSE',
      'Lucide',
      'GNU GENERAL PUBLIC LICENSE',
      'react-dom',
    ]) {
      expect(notices).toContain(text);
    }
  });
});
