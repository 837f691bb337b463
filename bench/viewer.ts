import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { docxOf, paragraph } from '@qor/office/docx/test-file';
import { renderExcel } from '@qor/office/xlsx/printing/render';
import { packageOf } from '@qor/office/xlsx/test-file';
import type { Page } from 'puppeteer-core';
import { createSystemFontMetrics } from '../src/main/office/system-fonts';
import { ipcContract } from '../src/shared/ipc-contract';
import { launchProgram } from '../tests/running-program';
import { openNewVault } from './office/filled-vault';
import { type Report, typical } from './office/typical';

const ROUNDS = 5;
const ROWS_PER_PAGE = 48;
const LONG_FILE_PAGES = 200;
const TASK = 'Đọc hợp đồng';
const CLAUSE =
  'Bên B có trách nhiệm bảo mật mọi số liệu kế toán và chứng từ mà bên A đã bàn giao theo hợp đồng này. ';

const STYLES = `<styleSheet><fonts><font><sz val="11"/><name val="Calibri"/></font></fonts>
  <borders><border><left style="thin"/><right style="thin"/><top style="thin"/><bottom style="thin"/></border></borders>
  <cellXfs><xf/><xf numFmtId="3"/></cellXfs></styleSheet>`;

/** A ruled list: three names and five amounts in a row. */
function ledger(pages: number): Uint8Array {
  const rows = Array.from({ length: pages * ROWS_PER_PAGE }, (_, row) => {
    const name = `<c t="inlineStr"><is><t>Khách ${row}</t></is></c>`;
    return `<row>${name.repeat(3)}${`<c s="1"><v>${row * 97}</v></c>`.repeat(5)}</row>`;
  });
  return packageOf([`<sheetData>${rows.join('')}</sheetData>`], { 'xl/styles.xml': STYLES }).save();
}

function measureSheets(report: Report): void {
  const measure = (pages: number, runs?: number) => {
    const file = ledger(pages);
    const render = () => renderExcel(file, { metrics: createSystemFontMetrics() });
    const time = typical(render, runs);
    report(`a ruled sheet becomes ${render().pages.length} pages`, time, 'ms');
    return time;
  };
  measure(2);
  const fifty = measure(50, ROUNDS);
  report('twice the pages cost', measure(100, ROUNDS) / fifty, 'times');
}

/** Makes a vault with one task that has a long contract attached; answers the task's workspace. */
async function attachLongFile(userData: string, path: string): Promise<string> {
  const page = `${paragraph(CLAUSE.repeat(4)).repeat(7)}<w:p><w:r><w:br w:type="page"/></w:r></w:p>`;
  writeFileSync(path, docxOf(page.repeat(LONG_FILE_PAGES)));
  const { session, desktop } = await openNewVault(userData);
  const { workspaces, tasks, attachments } = session.services!;
  const workspaceId = workspaces.list()[0]!.id;
  const task = await tasks.create(ipcContract.tasks.create.parse({ workspaceId, title: TASK }));
  await attachments.add(task.id, path);
  await session.close();
  desktop.system.close();
  return workspaceId;
}

/** Runs in the window. The answer has come when the bridge begins to parse a long message. */
const VIEW_ONCE = `(async () => {
  const painted = () => new Promise((done) => requestAnimationFrame(() => setTimeout(done)));
  const until = async (isThere) => { do await painted(); while (!isThere()); await painted(); };
  const timeOf = async (act, isThere) => { const start = performance.now(); act(); await until(isThere); return performance.now() - start; };
  const { parse } = JSON;
  let answered;
  JSON.parse = (text) => { if (text.length > 1e5) answered = performance.now(); return parse(text); };
  document.querySelector('.file-row button').click();
  await until(() => document.querySelector('.paper text'));
  const first = performance.now() - answered;
  JSON.parse = parse;
  const far = document.querySelectorAll('.paper')[150];
  const jump = await timeOf(() => far.scrollIntoView(), () => far.querySelector('text'));
  const zoom = await timeOf(() => document.querySelector('.page-viewer__zoom button').click(), () => true);
  const drawn = document.querySelectorAll('.paper:has(text)').length;
  document.querySelector('.modal--full .modal__header button').click();
  await until(() => !document.querySelector('.paper'));
  return { first, jump, zoom, drawn };
})()`;

async function measureWindow(page: Page, workspaceId: string, report: Report): Promise<void> {
  await page.waitForSelector('main h1');
  await page.evaluate(`location.hash = '#/w/${workspaceId}/list'`);
  await page.locator(`main ::-p-text(${TASK})`).click();
  await page.waitForSelector('.file-row');
  const rounds: Record<string, number>[] = [];
  for (let round = 0; round < ROUNDS; round += 1)
    rounds.push((await page.evaluate(VIEW_ONCE)) as (typeof rounds)[0]);
  const best = (name: string) => Math.min(...rounds.map((figures) => figures[name]!));
  report(`the first of ${LONG_FILE_PAGES} pages shows, after the answer`, best('first'), 'ms');
  report('a jump to page 151', best('jump'), 'ms');
  report('a step of the zoom', best('zoom'), 'ms');
  report('drawn meanwhile', rounds[0]!.drawn!, 'pages');
}

/** How long people wait to see a file: for its pages to be made, and for the window to draw them. */
export async function run(report: Report): Promise<void> {
  measureSheets(report);
  const folder = mkdtempSync(join(tmpdir(), 'qor-bench-viewer-'));
  const userData = join(folder, 'user');
  process.env.XDG_CONFIG_HOME = `${userData}-config`;
  const workspaceId = await attachLongFile(userData, join(folder, 'Hợp đồng.docx'));
  const { page, end } = await launchProgram(userData);
  try {
    await measureWindow(page, workspaceId, report);
  } finally {
    await end();
    rmSync(folder, { recursive: true, force: true });
  }
}
