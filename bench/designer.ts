import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { cellName } from '@qor/core/cells';
import { createFontMetrics } from '@qor/office/font-metrics';
import { type TestCells, workbookOf } from '@qor/office/xlsx/calculation/test-workbook';
import { editWorkbook } from '@qor/office/xlsx/edit';
import type { KeyInput, Page } from 'puppeteer-core';
import { uiTexts } from '../src/renderer/texts/ui-texts';
import { attach, freePort, spawnProgram } from '../tests/running-program';
import { contract } from './office/contract';
import { median, timeOf } from './office/typical';

type Report = (name: string, value: number, unit: string) => void;

const EDITS = 9;
const DRAG_STEPS = 80;
/** A frame with less than this only carries the measuring. */
const IDLE_SCRIPT_MS = 0.5;
const NEXT_FRAME = 'new Promise((done) => requestAnimationFrame(() => setTimeout(done)))';
const GRID_AT_REST = `(async () => {
  let quiet = 0;
  const observer = new MutationObserver(() => (quiet = 0));
  observer.observe(document.querySelector('.sheet-grid tbody'), { subtree: true, childList: true });
  for (; quiet < 4; quiet += 1) await ${NEXT_FRAME};
  observer.disconnect();
})()`;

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
  const tools = { now: new Date(), metrics: createFontMetrics(() => null) };
  return editWorkbook(bytes, 'Sheet1', { kind: 'format', range, border: 'all' }, tools);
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
      }).observe(document.querySelector('${changed(row)}'), { subtree: true, characterData: true, childList: true });
    }))`);
    await page.keyboard.press('Enter');
    times.push((await page.evaluate('shown')) as number);
  }
  return median(times);
}

interface TraceEvent {
  name: string;
  pid: number;
  tid: number;
  /** Its start, its length and the processor time of its thread, in microseconds. */
  ts: number;
  dur: number;
  tdur?: number;
}

/** Milliseconds of the page's own thread: other programs don't count. `script` holds the `collector`'s pauses in it. */
interface Frame {
  script: number;
  collector: number;
  drawing: number;
}

const SCRIPT = /^(EventDispatch|FunctionCall|RunMicrotasks)$/;
const COLLECTOR = /^(MajorGC|MinorGC|V8.GC_MC_INCREMENTAL)$/;
const DRAWING = /^(UpdateLayoutTree|Layout|PrePaint|Paint|Layerize)$/;

/** A frame ends when its layers are made. A layout that a script asks for early is drawing all the same. */
function framesOf(trace: TraceEvent[]): Frame[] {
  const { pid, tid } = trace.find(({ name }) => name === 'Layerize')!;
  const events = trace.filter((event) => event.tdur && event.pid === pid && event.tid === tid);
  const frames: Frame[] = [{ script: 0, collector: 0, drawing: 0 }];
  const ends = { script: 0, collector: 0, drawing: 0 };
  for (const { name, ts, dur, tdur } of events.sort(
    (one, other) => one.ts - other.ts || other.dur - one.dur,
  )) {
    const frame = frames.at(-1)!;
    const kind = SCRIPT.test(name)
      ? 'script'
      : COLLECTOR.test(name)
        ? 'collector'
        : DRAWING.test(name) && 'drawing';
    const isInScript = ts < ends.script;
    if (!kind || ts < ends[kind] || (kind === 'collector' && (!isInScript || ts < ends.drawing))) continue;
    ends[kind] = ts + dur;
    frame[kind] += tdur! / 1000;
    if (kind === 'drawing' && isInScript) frame.script -= tdur! / 1000;
    if (name === 'Layerize') frames.push({ script: 0, collector: 0, drawing: 0 });
  }
  return frames;
}

/** Every frame counts, also those in which the grid still catches up after the last step. */
async function reportFrames(page: Page, report: Report, name: string, act: () => Promise<void>) {
  await page.tracing.start({ categories: ['devtools.timeline', 'v8.execute'] });
  await act();
  await page.evaluate(GRID_AT_REST);
  const frames = framesOf(JSON.parse(Buffer.from((await page.tracing.stop())!).toString()).traceEvents);
  const worst = (time: (frame: Frame) => number) => Math.max(...frames.map(time));
  report(
    `${name}: worst frame's script (under 16)`,
    worst(({ script }) => script),
    'ms',
  );
  report(
    '  without pauses of the garbage collector',
    worst(({ script, collector }) => script - collector),
    'ms',
  );
  report(
    '  a usual frame with layout and paint',
    median(
      frames.filter(({ script }) => script > IDLE_SCRIPT_MS).map(({ script, drawing }) => script + drawing),
    ),
    'ms',
  );
}

/** Presses keys in turn, one in each frame; `rest` is awaited after each. */
async function press(page: Page, keys: KeyInput[], modifier?: KeyInput, rest = NEXT_FRAME): Promise<void> {
  if (modifier) await page.keyboard.down(modifier);
  for (const key of keys) {
    await page.keyboard.press(key);
    await page.evaluate(rest);
  }
  if (modifier) await page.keyboard.up(modifier);
}

const held = (key: KeyInput, count: number) => Array<KeyInput>(count).fill(key);

/** Each is long enough to scroll, and starts where the one before it ended. */
const KEY_RUNS: [name: string, keys: KeyInput[], modifier?: KeyInput, rest?: string][] = [
  ['ArrowDown held', held('ArrowDown', 150)],
  ['ArrowRight held', held('ArrowRight', 99)],
  ['ArrowUp held', held('ArrowUp', 150)],
  ['ArrowLeft held', held('ArrowLeft', 99)],
  ['Shift+arrows', [...held('ArrowRight', 70), ...held('ArrowDown', 110)], 'Shift'],
  ['PageDown, PageUp', [...held('PageDown', 20), ...held('PageUp', 20)]],
  ['Ctrl+arrows', ['ArrowRight', 'ArrowDown', 'ArrowLeft', 'ArrowUp'], 'Control', GRID_AT_REST],
];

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
  await reportFrames(page, report, '300 x 100, dragging', async () => {
    for (let step = 0; step < DRAG_STEPS; step += 1) {
      const share = step / DRAG_STEPS;
      await page.mouse.move(x + 30 + (width - 60) * share, y + 20 + (height / 2) * share);
      await page.evaluate(NEXT_FRAME);
    }
  });
  await page.mouse.up();
  await press(page, ['Home'], 'Control');
  for (const [name, ...run] of KEY_RUNS) {
    await reportFrames(page, report, `300 x 100, ${name}`, () => press(page, ...run));
  }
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
