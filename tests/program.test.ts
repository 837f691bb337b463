/*
 * Runs the real program on one data folder and drives it both by pointer and keyboard and by
 * direct calls to the page's `qor` bridge. The tests build on each other and must keep their
 * order: the first sets up the vault and stores a task, which later ones open, extend and finally
 * search for in the files on disk. `program` is replaced whenever a test ends the process and
 * starts it again on the same folder, so a test takes its page from there anew. Only the test of
 * the full disk has a folder of its own.
 */
import { once } from 'node:events';
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { request } from 'node:http';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { toDateKey } from '@qor/core/dates';
import { docxOf, paragraph } from '@qor/office/docx/test-file';
import { packageOf } from '@qor/office/xlsx/test-file';
import axe from 'axe-core';
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, describe, expect, it, onTestFinished } from 'vitest';
import WebSocket from 'ws';
import { errors } from '../src/renderer/texts/errors';
import { click, finishSetup, press, shows } from './pointer';
import { type RunningProgram, spawnProgram, startProgram } from './running-program';

const TITLE = 'Nộp tờ khai thuế giá trị gia tăng quý IV';

/**
 * Goes into the title wherever the click puts the caret, which is why the test that types it only
 * asks that the title contains it.
 */
const TYPED = ' và đóng dấu';

/** What lies below the window's edge may wait until somebody scrolls to it. */
const IS_LOADED = `[...document.querySelectorAll('.skeleton')].every((part) => part.getBoundingClientRect().top > innerHeight)`;

const folder = mkdtempSync(join(tmpdir(), 'qor-program-'));
let program: RunningProgram;

beforeAll(async () => {
  program = await startProgram(folder);
});

afterAll(async () => {
  // Still undefined if the first start failed; the folders are then removed all the same.
  await program?.end();
  rmSync(folder, { recursive: true, force: true });
  rmSync(`${folder}-config`, { recursive: true, force: true });
});

/** One call through the bridge, as the page itself makes it. */
const call = (page: Page, expression: string) =>
  page.evaluate(`qor.${expression}`) as Promise<{ ok: boolean; data: never }>;

async function addForms(page: Page, workspaceId: string) {
  // The bytes travel as decimal numbers inside the expression, since `call` evaluates text and
  // passes no arguments. The name is put between single quotes as it is, so it must not contain
  // one.
  async function addTemplate(fileName: string, bytes: Uint8Array): Promise<string> {
    const file = `{ fileName: '${fileName}', bytes: new Uint8Array([${bytes.join()}]) }`;
    const added = await call(
      page,
      `templates.importDropped({ workspaceId: '${workspaceId}', files: [${file}] })`,
    );
    return (added.data as { results: [{ id: string }] }).results[0].id;
  }
  // An inline string keeps the text in the cell itself, so the workbook needs no table of shared
  // strings.
  const cell = '<row r="1"><c r="A1" t="inlineStr"><is><t>{{hoTen}}</t></is></c></row>';
  return {
    excel: await addTemplate('Phiếu chi.xlsx', packageOf([`<sheetData>${cell}</sheetData>`]).save()),
    word: await addTemplate('Đơn.docx', docxOf(paragraph('Họ tên: {{hoTen}}'))),
  };
}

/**
 * Gives the screens a Word form, a workbook and a document to show. Each is a path, perhaps with a text to click there
 * and what that opens.
 */
async function screensOf(page: Page): Promise<string[][]> {
  const [{ id: workspaceId }] = (await call(page, 'workspaces.list()')).data as [{ id: string }];
  const workspace = `/w/${workspaceId}`;
  const { excel, word } = await addForms(page, workspaceId);
  // The screens below find this document by its title. The values stay empty, as only its being
  // there matters.
  const document = { id: word, title: 'Đơn xin nghỉ', documentDate: toDateKey(new Date()), values: {} };
  expect(await call(page, `templates.generate(${JSON.stringify(document)})`)).toMatchObject({ ok: true });

  const settings = ['general', 'focus', 'notifications', 'security', 'backup', 'devices', 'storage', 'about'];
  const tabs = ['list', 'board', 'documents', 'templates', 'settings'];
  // A row is the path, the text to click and the selector to wait for. `[path]` alone leaves the
  // last two to the defaults of the loop that reads it. The rows come to 6 + 8 + 5 + 4 + 2 + 3 =
  // 28, and each is checked in two themes, which is why that test has a long time limit.
  return [
    ...['/', '/focus', '/documents', '/reports', '/activity', '/account'].map((path) => [path]),
    ...settings.map((tab) => [`/settings?tab=${tab}`]),
    ...tabs.map((tab) => [`${workspace}/${tab}`]),
    ...[word, excel, `${word}/new`, `${word}/batch`].map((path) => [`${workspace}/templates/${path}`]),
    ...[word, excel].map((id) => [`${workspace}/templates/${id}`, 'Chỉnh sửa', '[role="toolbar"]']),
    [`${workspace}/list`, TITLE, '.drawer-title'],
    ['/documents', document.title, '.drawer-title'],
    ['/reports', 'Cấu hình mẫu xuất', 'dialog'],
  ];
}

describe('the program', () => {
  it('takes a newcomer from the first window to a task that outlives being killed', async () => {
    const { page } = program;
    await finishSetup(page);
    await press(page, 'Công việc mới');
    await page.locator('dialog input').fill(TITLE);
    await page.keyboard.press('Enter');
    // The text alone would also be found in the field, before anything is stored.
    await page.waitForSelector('dialog', { hidden: true });
    await shows(page, TITLE, 'main');

    // SIGKILL leaves no chance to save on the way out, so the task must have been on the disk once
    // the dialog had closed.
    await program.end('SIGKILL');
    program = await startProgram(folder);
    const answer = await call(program.page, 'tasks.list({})');
    // An array in `toMatchObject` must also match in length, so a task that was stored twice would
    // fail here.
    expect(answer).toMatchObject({ ok: true, data: { items: [{ title: TITLE }] } });
  });

  it('loses no change and makes none twice when the browser loses its connection and its cookies', async () => {
    const { page } = program;
    // A window that is still empty would be loaded again.
    await shows(page, 'Công việc mới');
    const [{ id: workspaceId }] = (await call(page, 'workspaces.list()')).data as [{ id: string }];
    const names = Array.from({ length: 200 }, (_, index) => `Nhãn ${index}`);
    // Process information is answered only to a session with the browser itself, not to one with a
    // page.
    const browser = await page.browser().target().createCDPSession();
    const { processInfo } = await browser.send('SystemInfo.getProcessInfo');
    // Not awaited yet: the 200 calls have to be under way when the network process is killed on
    // the next lines.
    const made = page.evaluate(`Promise.all(${JSON.stringify(names)}.map((name) =>
      qor.tags.create({ workspaceId: '${workspaceId}', name, color: 'blue' })))`);
    process.kill(processInfo.find(({ type }) => type.startsWith('network'))!.id, 'SIGKILL');
    const answers = (await made) as { ok: boolean }[];
    // Comparing with an empty list makes a failure print the answers that went wrong.
    expect(answers.filter(({ ok }) => !ok)).toEqual([]);
    const details = await call(page, `workspaces.details({ id: '${workspaceId}' })`);
    const tags = (details.data as { tags: { name: string }[] }).tags.map(({ name }) => name);
    // The calls may finish in any order, so both sides are sorted. Comparing whole lists finds a
    // lost tag, 199 names, as well as one made twice by a repeated call, 201 names. It also means
    // that no earlier test may leave tags in this workspace.
    expect(tags.toSorted()).toEqual(names.toSorted());
  });

  it('runs once: later starts leave, also several at once, and the first window stays', async () => {
    // All four are started before any is awaited, so they compete with each other as well as with
    // the running program.
    const others = Array.from({ length: 4 }, () => once(spawnProgram(folder, []), 'exit'));
    expect((await Promise.all(others)).map(([code]) => code)).toEqual([0, 0, 0, 0]);
    expect(await call(program.page, 'app.info()')).toMatchObject({ ok: true });
  });

  // Only there a device is always full, and the box a program that a script can stand in for.
  it.runIf(process.platform === 'linux')(
    'says that the disk is full when it cannot start for that',
    async () => {
      const home = mkdtempSync(join(tmpdir(), 'qor-full-'));
      onTestFinished(() => rmSync(home, { recursive: true }));
      const user = join(home, 'user');
      const logs = join(user, 'data', 'logs');
      const profile = join(user, 'window', 'Default');
      for (const path of [logs, profile]) mkdirSync(path, { recursive: true });
      // Each write to `/dev/full` fails with ENOSPC, so the links give a full disk without filling
      // one.
      symlinkSync('/dev/full', join(logs, 'main.log'));
      symlinkSync('/dev/full', join(profile, 'Preferences'));
      const zenity = join(home, 'zenity');
      // Writes each argument on a line of its own into `zenity.shown`, beside the script.
      writeFileSync(zenity, `#!/bin/sh\nprintf '%s\\n' "$@" > "$0.shown"\n`, { mode: 0o755 });

      // The folder of the script comes first, so it is found before an installed zenity.
      const PATH = `${home}${delimiter}${process.env.PATH}`;
      const [code] = await once(spawnProgram(user, [], { PATH, XDG_CURRENT_DESKTOP: '' }), 'exit');
      expect(code).toBe(1);
      // The message is a single argument with line breaks in it. The last break is the one that
      // `printf` adds, so the argument has to end with the folder of the logs.
      expect(readFileSync(`${zenity}.shown`, 'utf8')).toContain(
        `--text=${errors.DISK_FULL}\nDữ liệu của bạn chưa bị thay đổi.\nChi tiết được ghi tại: ${logs}\n`,
      );
    },
  );

  it('shows strangers on the loopback address nothing at all', async () => {
    const { port, host } = new URL(program.page.url());
    const ask = (path: string, headers: Record<string, string>) =>
      new Promise((resolve, reject) => {
        // The connection goes to the loopback address whatever the Host header says, so the two
        // can differ.
        const asked = request({ host: '127.0.0.1', port, path, headers }, (response) => {
          let size = 0;
          // Reading the chunks is also what lets `end` arrive; an unread response would stay
          // paused.
          response.on('data', (chunk) => {
            size += chunk.length;
          });
          response.on('end', () => resolve([response.statusCode, size]));
        });
        asked.on('error', reject).end();
      });
    const cookie = `qor=${'0'.repeat(64)}`;
    // From no headers at all to ones close to the page's own. Without a given host, Node fills in
    // the address and port it connects to.
    const strangers: Record<string, string>[] = [
      {},
      { host },
      { host, cookie },
      { host: 'evil.example', cookie },
    ];
    for (const headers of strangers) {
      expect(await ask('/', headers)).toEqual([404, 0]);
    }
    const socket = new WebSocket(`ws://127.0.0.1:${port}/calls`, {
      headers: { host, cookie },
      origin: `http://${host}`,
    });
    // `ws` reports a refused upgrade as an error that names the status, so the socket never opens.
    expect(String((await once(socket, 'error'))[0])).toContain('404');
  });

  it('gives frames inside its page no bridge, and stays where it is', async () => {
    const { page } = program;
    const address = page.url();
    // The type is read before the page tries to leave, and the last expression of the block is
    // what `evaluate` answers. An empty frame shares the page's origin, so its window can be
    // looked into.
    const inFrame = await page.evaluate(`{
      const frame = document.body.appendChild(document.createElement('iframe'));
      const type = typeof frame.contentWindow.qor;
      frame.remove();
      location.href = 'https://example.com/';
      type;
    }`);
    expect(inFrame).toBe('undefined');
    // Setting `location.href` only begins a navigation; looking at the address at once would pass
    // too early.
    await wait(300);
    expect(page.url()).toBe(address);
  });

  it('has on its screens nothing that a checker of accessibility finds serious, and no link with an address', async () => {
    const { page } = program;
    const found: string[] = [];
    await page.emulateMediaFeatures([{ name: 'prefers-reduced-motion', value: 'reduce' }]);
    for (const [path, text = '', opened = 'main'] of await screensOf(page)) {
      // Loaded anew, so that the screen before cannot pass for one that has not arrived yet.
      await page.evaluate(`location.hash = '${path}'`);
      await page.reload();
      await page.waitForSelector('main h1');
      if (text) await click(page, `::-p-text(${text})`);
      await page.waitForSelector(opened);
      await page.waitForFunction(IS_LOADED);
      // The browser would show a link's address in a bubble, and open it in a window of its own at a middle click.
      const addresses = await page.$$eval('a[href]', (links) => links.map(({ outerHTML }) => outerHTML));
      // Findings are collected over all screens and compared at the end, so one run lists them
      // together.
      found.push(...addresses.map((link) => `${path} ${text}: ${link}`));
      // Needed on each screen, because the reload has dropped the script. Both themes then use the
      // same copy.
      await page.evaluate(axe.source);
      for (const theme of ['light', 'dark']) {
        await page.evaluate(`document.documentElement.dataset.theme = '${theme}'`);
        const { violations } = (await page.evaluate('axe.run()')) as axe.AxeResults;
        const serious = violations.filter(({ impact }) => impact === 'serious' || impact === 'critical');
        found.push(...serious.map(({ id, nodes }) => `${theme} ${path} ${text}: ${id} ${nodes[0]!.html}`));
      }
    }
    expect(found).toEqual([]);
    // Leaves the start page for the tests that follow; the reload also drops the theme that was
    // set on the document.
    await page.evaluate(`location.hash = '/'`);
    await page.reload();
  }, 300_000);

  it('loses nothing that is being typed in a designer when the screen locks', async () => {
    const { page } = program;
    const password = 'mật khẩu dài';
    const [{ id: workspaceId }] = (await call(page, 'workspaces.list()')).data as [{ id: string }];
    const { excel, word } = await addForms(page, workspaceId);
    await call(page, `vault.setPassword({ newPassword: '${password}' })`);
    const editMode = '::-p-text(Chỉnh sửa)';
    // A template, then the selectors to click one after the other. The last click puts the caret
    // where the text is typed.
    const places = [
      [excel, editMode, '[data-cell="B2"]'],
      [excel, editMode, '.formula-bar__text'],
      [word, editMode, '[data-paragraph] rect'],
      [word, editMode, '[data-paragraph] rect', '.word-ribbon__text textarea'],
      [excel, '.field-column__properties summary', '.field-column__properties input'],
    ];
    for (const [id, ...way] of places) {
      // Changes the address without a `hashchange` event, so the page first opens the template
      // when it is reloaded.
      await page.evaluate(`history.replaceState(null, '', '#/w/${workspaceId}/templates/${id}')`);
      await page.reload();
      for (const selector of way) await click(page, selector);
      await page.keyboard.type('dở dang');
      // Follows the typing without a pause, so text that is not stored yet has to be stored on
      // account of the lock.
      await call(page, 'vault.lock()');
      await page.waitForSelector('input[type="password"]');
      await call(page, `vault.unlock({ password: '${password}' })`);
      // The text ends up in the fields or in the draft of the file, depending on the place, so
      // both are searched as one string.
      const draft = () =>
        Promise.all([
          call(page, `templates.design({ id: '${id}' })`),
          call(page, `templates.preview({ id: '${id}', isDraft: true })`),
        ]).then(JSON.stringify);
      await expect.poll(draft, { message: way.at(-1) }).toContain('dở dang');
      // The same two templates serve several rows. A draft left behind would already contain the
      // text and let the next row pass without storing anything.
      await call(page, `templates.discardDesign({ id: '${id}' })`);
    }
    // The next test starts the program again and reads the tasks without entering a password.
    await call(page, `vault.removePassword({ currentPassword: '${password}' })`);
    await page.evaluate(`history.replaceState(null, '', '#/')`);
    await page.reload();
  }, 300_000);

  it('ends in order when the system asks it to, with the text that was just being typed', async () => {
    const { page } = program;
    await click(page, `::-p-text(${TITLE})`);
    await page.locator('.drawer-title').click();
    await page.keyboard.type(TYPED);
    // No pause after typing here either: the title has to be stored during the exit, which must
    // still finish with code 0.
    expect(await program.end()).toBe(0);
    program = await startProgram(folder);
    const answer = await call(program.page, 'tasks.list({})');
    expect(answer).toMatchObject({ data: { items: [{ title: expect.stringContaining(TYPED) }] } });
  });

  it('leaves nothing of the work readable on the disk', () => {
    // Four byte patterns, two texts in two encodings, since a file may hold text as UTF-8 or with
    // two bytes to a unit.
    const written = [TITLE, TYPED].flatMap((text) => [Buffer.from(text), Buffer.from(text, 'utf16le')]);
    const files = readdirSync(folder, { recursive: true, withFileTypes: true })
      .filter((entry) => entry.isFile())
      .map((entry) => join(entry.parentPath, entry.name));
    // Files are searched as raw bytes, whatever their format, and a failure names the ones that
    // hold a text.
    expect(files.filter((file) => written.some((text) => readFileSync(file).includes(text)))).toEqual([]);
  });
});
