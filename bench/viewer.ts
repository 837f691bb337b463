/*
 * Measures how long people wait for a file to become visible. A ruled spreadsheet is rendered
 * directly in this process; a 200-page Word file and a 200-page PDF are then opened in the running
 * program. Both long files are generated here and attached to one task in a fresh vault, which is
 * closed again before the program starts on the same folder. Scripts handed to the page as text
 * click through the viewer and return their timings, which are gathered over several rounds and
 * passed to the report.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { docxOf, paragraph } from '@qor/office/docx/test-file';
import { renderExcel } from '@qor/office/xlsx/printing/render';
import { packageOf } from '@qor/office/xlsx/test-file';
import puppeteer, { type Page } from 'puppeteer-core';
import { createSystemFontMetrics } from '../src/main/office/system-fonts';
import { browserPath } from '../src/main/platform/browser-path.js';
import { ipcContract } from '../src/shared/ipc-contract';
import { launchProgram } from '../tests/running-program';
import { openNewVault } from './office/filled-vault';
import { median, type Report, reportPaging } from './office/typical';

const ROUNDS = 5;
const ROWS_PER_PAGE = 48;
/**
 * Must stay above 150, because the window script jumps to the paper with index 150, which is page
 * 151.
 */
const LONG_FILE_PAGES = 200;
/**
 * Serves both as the title of the created task and as the text by which the window is searched for
 * it.
 */
const TASK = 'Đọc hợp đồng';
const CLAUSE =
  'Bên B có trách nhiệm bảo mật mọi số liệu kế toán và chứng từ mà bên A đã bàn giao theo hợp đồng này. ';

const STYLES = `<styleSheet><fonts><font><sz val="11"/><name val="Calibri"/></font></fonts>
  <borders><border><left style="thin"/><right style="thin"/><top style="thin"/><bottom style="thin"/></border></borders>
  <cellXfs><xf/><xf numFmtId="3"/></cellXfs></styleSheet>`;

/** A ruled list: three names and five amounts in a row. */
function ledger(pages: number): Uint8Array {
  // Two pages ask for 96 rows, and row 10 holds the amount 970 five times. The cells carry no
  // reference, so their order within the row decides their column.
  const rows = Array.from({ length: pages * ROWS_PER_PAGE }, (_, row) => {
    const name = `<c t="inlineStr"><is><t>Khách ${row}</t></is></c>`;
    return `<row>${name.repeat(3)}${`<c s="1"><v>${row * 97}</v></c>`.repeat(5)}</row>`;
  });
  return packageOf([`<sheetData>${rows.join('')}</sheetData>`], { 'xl/styles.xml': STYLES }).save();
}

function measureSheets(report: Report): void {
  // The workbook is built when prepare is called, so the function it returns only renders. The
  // font metrics are made anew inside that function and count towards its time.
  const prepare = (pages: number) => {
    const file = ledger(pages);
    return () => renderExcel(file, { metrics: createSystemFontMetrics() });
  };
  reportPaging(report, 'a ruled sheet', prepare, { short: 2, long: 50, runs: ROUNDS });
}

function longWordFile(): Uint8Array {
  // Seven paragraphs of four clauses each, closed by a hard page break, so the number of pages
  // comes from the repeats and not from how the text happens to flow.
  const page = `${paragraph(CLAUSE.repeat(4)).repeat(7)}<w:p><w:r><w:br w:type="page"/></w:r></w:p>`;
  return docxOf(page.repeat(LONG_FILE_PAGES));
}

/** Printed by the browser, so that it has embedded fonts as real ones do. */
async function longPdf(): Promise<Uint8Array> {
  // Chromium refuses to start as root while its sandbox is on. On Windows getuid does not exist,
  // hence the optional call.
  const args = process.getuid?.() === 0 ? ['--no-sandbox'] : [];
  const browser = await puppeteer.launch({ executablePath: browserPath()!, args });
  try {
    const page = await browser.newPage();
    const sheet = `<div style="break-after: page">${`<p>${CLAUSE.repeat(4)}</p>`.repeat(7)}</div>`;
    await page.setContent(sheet.repeat(LONG_FILE_PAGES));
    // The await is needed here: without it the finally block would close the browser while the PDF
    // was still being printed.
    return await page.pdf({ format: 'a4' });
  } finally {
    await browser.close();
  }
}

/** Makes a vault with one task that has these files attached; answers the task's workspace. */
async function attach(userData: string, files: Record<string, Uint8Array>): Promise<string> {
  const { session, desktop } = await openNewVault(userData);
  const { workspaces, tasks, attachments } = session.services!;
  const workspaceId = workspaces.list()[0]!.id;
  const task = await tasks.create(ipcContract.tasks.create.parse({ workspaceId, title: TASK }));
  for (const [name, bytes] of Object.entries(files)) {
    const path = join(userData, name);
    writeFileSync(path, bytes);
    await attachments.add(task.id, path);
  }
  // The vault has to be let go here, since the caller next launches the program on this same
  // folder.
  await session.close();
  desktop.system.close();
  return workspaceId;
}

/**
 * Helper source pasted into both window scripts. A wait lets one frame pass before it first looks
 * and another once the condition holds, so each time includes the drawing and at least two frames.
 * Closing waits until no paper is left, so that the next opening cannot mistake old pages for its
 * own.
 */
const IN_WINDOW = `
  const painted = () => new Promise((done) => requestAnimationFrame(() => setTimeout(done)));
  const until = async (isThere) => { do await painted(); while (!isThere()); await painted(); };
  const timeOf = async (act, isThere) => { const start = performance.now(); act(); await until(isThere); return performance.now() - start; };
  const viewButton = (kind) => [...document.querySelectorAll('.file-row')].find((row) => row.textContent.includes(kind)).querySelector('button');
  const close = () => timeOf(() => document.querySelector('.modal--full .modal__header button').click(), () => !document.querySelector('.paper'));`;

/** The answer has come when the bridge begins to parse a long message. */
const VIEW_ONCE = `(async () => {
  ${IN_WINDOW}
  const { parse } = JSON;
  let answered;
  JSON.parse = (text) => { if (text.length > 1e5) answered = performance.now(); return parse(text); };
  viewButton('.docx').click();
  await until(() => document.querySelector('.paper text'));
  const first = performance.now() - answered;
  JSON.parse = parse;
  const far = document.querySelectorAll('.paper')[150];
  const jump = await timeOf(() => far.scrollIntoView(), () => far.querySelector('text'));
  const zoom = await timeOf(() => document.querySelector('.page-viewer__zoom button').click(), () => true);
  const drawn = document.querySelectorAll('.paper:has(text)').length;
  await close();
  return { first, jump, zoom, drawn };
})()`;

const VIEW_PDF = `(async () => {
  ${IN_WINDOW}
  const time = await timeOf(() => viewButton('.pdf').click(), () => document.querySelector('.paper image[href]'));
  await close();
  return time;
})()`;

async function measureWindow(page: Page, workspaceId: string, report: Report): Promise<void> {
  await page.waitForSelector('main h1');
  await page.evaluate(`location.hash = '#/w/${workspaceId}/list'`);
  await page.locator(`main ::-p-text(${TASK})`).click();
  await page.waitForSelector('.file-row');
  const rounds: Record<string, number>[] = [];
  // The rounds run one after another because they share one window, and each opens and closes the
  // same viewer.
  for (let round = 0; round < ROUNDS; round += 1)
    rounds.push((await page.evaluate(VIEW_ONCE)) as (typeof rounds)[0]);
  const usual = (name: string) => median(rounds.map((figures) => figures[name]!));
  report(`the first of ${LONG_FILE_PAGES} pages shows, after the answer`, usual('first'), 'ms');
  report('a jump to page 151', usual('jump'), 'ms');
  report('a step of the zoom', usual('zoom'), 'ms');
  // A count, not a time: how many papers held text after the jump and the zoom in the first round.
  // It shows whether distant pages are left undrawn.
  report('drawn meanwhile', rounds[0]!.drawn!, 'pages');
  const pdf: number[] = [];
  for (let round = 0; round < ROUNDS; round += 1) pdf.push((await page.evaluate(VIEW_PDF)) as number);
  // The first opening is given beside the median, because later rounds may profit from what it has
  // already loaded.
  report('the first page of such a PDF, after the click', median(pdf), `ms, at first ${Math.round(pdf[0]!)}`);
}

/** How long people wait to see a file: for its pages to be made, and for the window to draw them. */
export async function run(report: Report): Promise<void> {
  measureSheets(report);
  const folder = mkdtempSync(join(tmpdir(), 'qor-bench-viewer-'));
  const userData = join(folder, 'user');
  // Set before the vault is opened and the program launched. The path lies beside the user folder
  // inside the temporary one, so the cleanup below removes it too.
  process.env.XDG_CONFIG_HOME = `${userData}-config`;
  const workspaceId = await attach(userData, {
    'Hợp đồng.docx': longWordFile(),
    'Hợp đồng.pdf': await longPdf(),
  });
  const { page, end } = await launchProgram(userData);
  try {
    await measureWindow(page, workspaceId, report);
  } finally {
    // The program has to end before its data folder is deleted.
    await end();
    rmSync(folder, { recursive: true, force: true });
  }
}
