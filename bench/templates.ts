/*
 * Measures how the running program copes with a template: the preview of its form, a large paste
 * into the batch grid, typing there, and the filing of the whole batch. The vault is filled and
 * the program launched first; then a generated form is imported, and its address leads to both
 * screens. Most of the timing happens in scripts passed to the page as strings, so that the trip
 * between the two processes isn't counted. The batch is run on the rows that the paste has put
 * into the grid.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { cell, docxOf, paragraph, row, table } from '@qor/office/docx/test-file';
import type { Page } from 'puppeteer-core';
import { launchProgram } from '../tests/running-program';
import { fillVault } from './office/filled-vault';
import { median } from './office/typical';

const FIELDS = 30;
/**
 * Also part of the closing message that runBatch waits for, so the grid has to hold exactly this
 * many rows.
 */
const ROWS = 200;
/**
 * Each key makes the field's text longer, so a preview of the text before it doesn't pass for the
 * new one. With eleven keys the median is the sixth time in order.
 */
const KEYS = 'abcdefghijk';
/** What the form waits after the last key before it asks for the preview. */
const QUIET_MS = 250;

/** A form of two pages: a table of labels and marks between paragraphs of running text. */
function form(): Uint8Array {
  const text = paragraph(
    'Căn cứ nhu cầu công tác và đề nghị của các phòng ban, chúng tôi kính trình xem xét. '.repeat(4),
  );
  // Each row has a mark with a name of its own, from {{mục 0}} to {{mục 29}}, which makes 30
  // separate fields.
  const rows = Array.from({ length: FIELDS }, (_, index) =>
    row([cell(`Mục ${index}`), cell(`{{mục ${index}}}`)]),
  );
  return docxOf(text.repeat(6) + table([3000, 6000], rows) + text.repeat(6));
}

/** Answers the address of the template's screens. */
function importForm(page: Page): Promise<string> {
  // The script is a string, so the bytes of the form are written into it as a list of decimal
  // numbers, from which the page builds the file again.
  return page.evaluate(`(async () => {
    const [{ id: workspaceId }] = (await qor.workspaces.list()).data;
    const files = [{ fileName: 'Tờ trình.docx', bytes: new Uint8Array([${form().join()}]) }];
    const [{ id }] = (await qor.templates.importDropped({ workspaceId, files })).data.results;
    return '#/w/' + workspaceId + '/templates/' + id;
  })()`) as Promise<string>;
}

/** From each key to the end of the first frame in which `isShown` holds for what the field then contains. */
async function timesOfKeys(page: Page, field: string, isShown: string): Promise<number[]> {
  await page.locator(field).click();
  const times: number[] = [];
  for (const key of KEYS) {
    // The listener has to be in place before the key is pressed. The void keeps evaluate from
    // waiting for the promise, which can't resolve until then. The condition is checked once per
    // frame, with `field` as the element that got the key, and the timeout inside the frame runs
    // after it has been drawn.
    await page.evaluate(`void (window.timed = new Promise((resolve) => {
      addEventListener('keydown', ({ timeStamp, target: field }) => {
        const look = () => (${isShown} ? setTimeout(() => resolve(performance.now() - timeStamp)) : requestAnimationFrame(look));
        requestAnimationFrame(look);
      }, { once: true });
    }))`);
    await page.keyboard.type(key);
    // Here the promise is awaited; the key's own timestamp is the start, so the delay of this call
    // doesn't matter.
    times.push((await page.evaluate('timed')) as number);
  }
  return times;
}

function pasteTable(page: Page, field: string): Promise<number> {
  const cells = (line: number) => Array.from({ length: FIELDS }, (_, column) => `Giá trị ${line}.${column}`);
  // Tabs part the columns and line breaks the rows, as in text copied from a spreadsheet: 200
  // lines of 30 values are 6,000 cells.
  const text = Array.from({ length: ROWS }, (_, line) => cells(line).join('\t')).join('\n');
  // Handlers of a dispatched event run before dispatchEvent returns, so the time covers them and
  // the frame after them. The selector stands between single quotes in the script and must not
  // contain any.
  return page.evaluate(`new Promise((resolve) => {
    const clipboardData = new DataTransfer();
    clipboardData.setData('text/plain', ${JSON.stringify(text)});
    const start = performance.now();
    document.querySelector('${field}').dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true }));
    requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - start)));
  })`) as Promise<number>;
}

/** The whole run, and the longest time in it for which the window drew nothing. */
function runBatch(page: Page): Promise<[total: number, longestFrame: number]> {
  // Looks at the page in every frame and keeps the longest gap between two looks; the first gap
  // starts before the click. The run is over when the status has exactly the expected text.
  return page.evaluate(`new Promise((resolve) => {
    const start = performance.now();
    let last = start;
    let longest = 0;
    const look = () => {
      longest = Math.max(longest, performance.now() - last);
      last = performance.now();
      const isDone = document.querySelector('.batch-footer__status').textContent === 'Đã tạo ${ROWS} tờ trình.';
      if (isDone) resolve([last - start, longest]);
      else requestAnimationFrame(look);
    };
    document.querySelector('.batch-footer > .button--primary').click();
    requestAnimationFrame(look);
  })`) as Promise<[number, number]>;
}

/** Filling a form and a batch in the running program, in a vault that holds a year of work. */
export async function run(report: (name: string, value: number, unit: string) => void): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'qor-bench-templates-'));
  process.env.XDG_CONFIG_HOME = join(folder, 'user-config');
  await fillVault(join(folder, 'user'));
  const { page, end } = await launchProgram(join(folder, 'user'));
  try {
    await page.setViewport({ width: 1280, height: 820 });
    await page.waitForSelector('main h1');
    const address = await importForm(page);

    await page.evaluate(`location.hash = '${address}/new'`);
    await page.waitForSelector('.value-mark');
    // Evaluated in the page by timesOfKeys, which supplies `field`.
    const isInPreview = "document.querySelector('.page-svg').textContent.includes(field.value)";
    const previews = await timesOfKeys(page, '.field-entry input', isInPreview);
    // The form's own pause is taken off: a median of 310 ms is reported as 60.
    report('the preview of a form, after the quiet time', median(previews) - QUIET_MS, 'ms');

    await page.evaluate(`location.hash = '${address}/batch'`);
    const firstValue = '[data-row="0"][data-column="2"] input';
    await page.waitForSelector(firstValue);
    report(`${ROWS} rows of ${FIELDS} fields pasted`, await pasteTable(page, firstValue), 'ms');
    // The condition is always met, so this is the time to the end of the first frame after the
    // key.
    report('a key typed into that grid', median(await timesOfKeys(page, firstValue, 'true')), 'ms');

    const [total, longestFrame] = await runBatch(page);
    report(`${ROWS} documents filed`, total / 1000, 's');
    report('the longest wait for a frame meanwhile', longestFrame, 'ms');
  } finally {
    // The program has to end before the folder with its vault is removed.
    await end();
    rmSync(folder, { recursive: true, force: true });
  }
}
