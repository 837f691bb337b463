import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { cellName } from '@qor/core/cells';
import { type TestCells, workbookOf } from '@qor/office/xlsx/calculation/test-workbook';
import { editWorkbook } from '@qor/office/xlsx/edit';
import type { CDPSession, Page } from 'puppeteer-core';
import { uiTexts } from '../src/renderer/texts/ui-texts';
import { attach, freePort, spawnProgram } from '../tests/running-program';
import { contract } from './office/contract';
import { median, timeOf } from './office/typical';

type Report = (name: string, value: number, unit: string) => void;

const EDITS = 9;
const FRAMES = 80;
const NEXT_FRAME = 'new Promise((done) => requestAnimationFrame(() => setTimeout(done)))';

/** Every cell holds something and has borders; the last column works something out. */
function filledSheet(rows: number, columns: number): Uint8Array {
  const cells: TestCells = {};
  for (let row = 1; row <= rows; row += 1) {
    for (let column = 1; column < columns; column += 1) {
      cells[cellName({ row, column })] = column < 3 ? `Vật tư ${row}` : row * column;
    }
    cells[cellName({ row, column: columns })] = `=C${row}*D${row}`;
  }
  const range = `A1:${cellName({ row: Math.min(rows, 200), column: columns })}`;
  const bytes = workbookOf({ Sheet1: cells }).save();
  return editWorkbook(bytes, 'Sheet1', { kind: 'format', range, border: 'all' }, { now: new Date() });
}

/** Makes a template of the file and goes to the address of its designer. */
async function importTemplate(page: Page, fileName: string, bytes: Uint8Array): Promise<void> {
  const path = await page.evaluate(`(async () => {
    const workspaceId = (await qor.workspaces.list()).data[0].id;
    const files = [{ fileName: '${fileName}', bytes: new Uint8Array([${bytes.join()}]) }];
    const { data } = await qor.templates.importDropped({ workspaceId, files });
    return '/w/' + workspaceId + '/templates/' + data.results[0].id;
  })()`);
  await page.goto(`${page.url().split('#')[0]}#${path}`);
}

const discardDesign = (page: Page) =>
  page.evaluate(`qor.templates.discardDesign({ id: location.hash.split('/').at(-1) })`);

/** Shows a workbook in the edit pane. Gives the time that its first drawing took. */
async function openInDesigner(page: Page, workbook: Uint8Array): Promise<number> {
  await importTemplate(page, 'Mẫu.xlsx', workbook);
  const time = await timeOf(async () => {
    await page.reload();
    await page.waitForSelector('[data-cell]');
    await page.evaluate(NEXT_FRAME);
  });
  await page.click('.design-canvas__bar [aria-pressed="false"]');
  await page.waitForSelector(`[aria-label="${uiTexts.sheet.content('A1')}"]`);
  return time;
}

/** Shows a Word file in the edit pane, with one of its first paragraphs selected. */
async function openWordInDesigner(page: Page, file: Uint8Array): Promise<void> {
  await importTemplate(page, 'Hợp đồng.docx', file);
  await page.reload();
  await page.waitForSelector('.paper');
  await page.keyboard.press('Escape');
  await page.locator('.design-canvas__bar [aria-pressed="false"]').click();
  await page.locator('[data-paragraph="4"] rect').click();
}

/** From Enter in a cell or a paragraph until the frame that shows what the main process made of it. */
async function editTime(page: Page, changed = (row: number) => `[data-cell="A${row}"]`): Promise<number> {
  const times: number[] = [];
  for (let row = 1; row <= EDITS; row += 1) {
    await page.keyboard.type(`Mới ${row}`);
    await page.evaluate(`void (window.shown = new Promise((done) => {
      let start;
      addEventListener('keydown', (event) => (start = event.timeStamp), { once: true, capture: true });
      new MutationObserver(async () => {
        await ${NEXT_FRAME};
        done(performance.now() - start);
      }).observe(document.querySelector('${changed(row)}'), { subtree: true, characterData: true });
    }))`);
    await page.keyboard.press('Enter');
    times.push((await page.evaluate('shown')) as number);
  }
  return median(times);
}

/** Processor time of the page's thread so far, in milliseconds: other programs don't count. */
async function threadTimes(devtools: CDPSession): Promise<{ script: number; all: number }> {
  const { metrics } = await devtools.send('Performance.getMetrics');
  const spent = (wanted: string) => metrics.find(({ name }) => name === wanted)!.value * 1000;
  return { script: spent('ScriptDuration'), all: spent('TaskDuration') };
}

async function reportFrames(
  page: Page,
  report: Report,
  name: string,
  step: (frame: number) => Promise<void>,
) {
  const devtools = await page.createCDPSession();
  await devtools.send('Performance.enable', { timeDomain: 'threadTicks' });
  const frames = [];
  for (let frame = 0; frame < FRAMES; frame += 1) {
    const before = await threadTimes(devtools);
    await step(frame);
    await page.evaluate(NEXT_FRAME);
    const after = await threadTimes(devtools);
    frames.push({ script: after.script - before.script, all: after.all - before.all });
  }
  await devtools.detach();
  const scripts = frames.map(({ script }) => script);
  report(`${name}: script of a usual frame`, median(scripts), 'ms');
  report(`${name}: script of the worst frame (under 16)`, Math.max(...scripts), 'ms');
  report(`${name}: a usual frame with layout and paint`, median(frames.map(({ all }) => all)), 'ms');
}

async function measure(page: Page, report: Report): Promise<void> {
  await page.evaluate('qor.vault.create().then(() => qor.vault.confirmRecoveryKey())');
  await openWordInDesigner(page, contract(5));
  report(
    'a contract of 5 pages: an edit is back on screen (under 100)',
    await editTime(page, () => '.paper'),
    'ms',
  );
  await discardDesign(page);

  await openInDesigner(page, filledSheet(40, 8));
  report('a form of 40 x 8: an edit is back on screen (under 100)', await editTime(page), 'ms');
  await discardDesign(page);

  report('300 x 100: the designer opens', await openInDesigner(page, filledSheet(300, 100)), 'ms');
  const { x, y, width, height } = (await (await page.$('.sheet-grid__scroll'))!.boundingBox())!;
  await page.mouse.move(x + 30, y + 20);
  await page.mouse.down();
  await reportFrames(page, report, '300 x 100, dragging', (frame) =>
    page.mouse.move(x + 30 + ((width - 60) * frame) / FRAMES, y + 20 + ((height / 2) * frame) / FRAMES),
  );
  await page.mouse.up();
  for (const key of ['ArrowDown', 'ArrowRight'] as const) {
    await reportFrames(page, report, `300 x 100, ${key} held`, () => page.keyboard.down(key));
    await page.keyboard.up(key);
  }
  await page.keyboard.down('Control');
  await page.keyboard.press('Home');
  await page.keyboard.up('Control');
  await page.waitForSelector('[data-cell="A1"]');
  report('300 x 100: an edit is back on screen', await editTime(page), 'ms');
}

/** How the editors feel in the running program, on ordinary forms and on the largest sheet that it shows. */
export async function run(report: Report): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'qor-bench-designer-'));
  const port = await freePort();
  const program = spawnProgram(join(folder, 'user'), [], { QOR_DEVTOOLS_PORT: String(port) });
  const ended = once(program, 'exit');
  try {
    const { driver, page } = await attach(port);
    await measure(page, report).finally(() => driver.disconnect());
  } finally {
    program.kill('SIGTERM');
    await ended;
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  }
}
