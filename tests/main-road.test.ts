import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { docxOf, paragraph, textsOf } from '@qor/office/docx/test-file';
import { workbookFaults } from '@qor/office/tables/test-checks';
import { contentsOf } from '@qor/office/xlsx/test-file';
import { Workbook } from '@qor/office/xlsx/workbook';
import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs';
import type { Page } from 'puppeteer-core';
import { expect, it, onTestFinished, vi } from 'vitest';
import { click, fill, finishSetup, press, shows } from './pointer';
import { PATIENCE_MS, startProgram } from './running-program';

const HEADING = 'GIẤY GIỚI THIỆU';
const PERSON = 'Trần Thị Mỹ Hạnh';
const TITLE = 'Giấy giới thiệu đến Cục Thuế';
const TASK = 'Nộp hồ sơ hoàn thuế';

/** Stands in for the desktop's file dialog: the user picks the path that is written beside it. */
const ZENITY = '#!/bin/sh\ncat "$0.answer"\n';

/** A program of its own, with the folder in which its user keeps files. */
async function startComputer() {
  const home = mkdtempSync(join(tmpdir(), 'qor-road-'));
  const bin = join(home, 'bin');
  mkdirSync(bin);
  writeFileSync(join(bin, 'zenity'), ZENITY, { mode: 0o755 });
  const program = await startProgram(join(home, 'user'), [], {
    PATH: `${bin}${delimiter}${process.env.PATH}`,
    XDG_CURRENT_DESKTOP: '',
  });
  onTestFinished(async () => {
    await program.end();
    rmSync(home, { recursive: true, force: true });
  }, PATIENCE_MS);

  const errors: unknown[] = [];
  program.page.on('pageerror', (error) => errors.push(error));
  // Without motion, nothing moves away under a click.
  await program.page.emulateMediaFeatures([{ name: 'prefers-reduced-motion', value: 'reduce' }]);
  await finishSetup(program.page);

  /** Answers the next file dialog. */
  function choose(name: string): string {
    writeFileSync(join(bin, 'zenity.answer'), join(home, name));
    return join(home, name);
  }
  /** The file that `save` has the program write. It appears whole or not at all. */
  async function saved(name: string, save: () => Promise<void>): Promise<Uint8Array> {
    const path = choose(name);
    await save();
    await vi.waitUntil(() => existsSync(path), PATIENCE_MS);
    return new Uint8Array(readFileSync(path));
  }
  return { page: program.page, errors, choose, saved };
}

/** The warning that a file outside the vault isn't encrypted repeats the button that raised it. */
async function pressAndConfirm(page: Page, name: string): Promise<void> {
  await press(page, name);
  await click(page, '.confirm-dialog__buttons button:last-child');
}

async function openDevices(page: Page): Promise<void> {
  await click(page, '.user-menu__toggle');
  await press(page, 'Cài đặt', 'link');
  await press(page, 'Thiết bị');
}

/** By address: a search listens for a fixed time, which a busy machine may let pass. */
async function pair(visible: Page, joining: Page): Promise<void> {
  await Promise.all([openDevices(visible), openDevices(joining)]);
  await press(visible, 'Cho phép tìm thấy và ghép');
  const code = await visible
    .locator('.devices__digits')
    .map((digits) => digits.textContent)
    .wait();
  const port = await visible.evaluate('qor.lan.state().then(({ data }) => data.self.port)');
  await fill(joining, 'Địa chỉ IP', '127.0.0.1');
  await fill(joining, 'Cổng', String(port));
  await press(joining, 'Kết nối');
  await press(joining, 'Ghép');
  await click(joining, 'dialog input');
  await joining.keyboard.type(`${code.replace(/\D/g, '')}\n`);
  await press(visible, 'Đồng ý');
  await Promise.all([visible, joining].map((page) => shows(page, 'Đang kết nối, tự động đồng bộ')));
}

/** Without blanks: where a PDF has them depends on the fonts of the machine. */
async function lettersOf(pdf: Uint8Array): Promise<string[]> {
  const document = await getDocument({ data: pdf, verbosity: 0 }).promise;
  const pages: string[] = [];
  for (let number = 1; number <= document.numPages; number++) {
    const { items } = await (await document.getPage(number)).getTextContent();
    pages.push(letters(items.map((item) => ('str' in item ? item.str : '')).join('')));
  }
  await document.destroy();
  return pages;
}

const letters = (text: string) => text.replace(/\s/g, '').normalize();

// Only on Linux are the file dialogs a program that a script can stand in for.
it.runIf(process.platform === 'linux')(
  'takes a form of the office to a document, to paper and to a second computer',
  async () => {
    const office = await startComputer();
    const { page } = office;

    const form = docxOf(paragraph(HEADING) + paragraph(`Ông (bà): ${'.'.repeat(40)}`));
    writeFileSync(office.choose('Giấy giới thiệu.docx'), form);
    await press(page, 'Cá nhân', 'link');
    await press(page, 'Mẫu', 'link');
    await press(page, 'Chọn tệp');

    await click(page, '.place--blank');
    await fill(page, 'Tên hiển thị', 'Người được cử');
    await press(page, 'Lưu và tạo tờ trình');

    await fill(page, 'Người được cử', PERSON);
    await fill(page, 'Tên tờ trình', TITLE);
    await shows(page, 'Hạnh', '.generation__preview');
    await press(page, 'Tạo tờ trình');

    await press(page, 'Xem, in');
    await shows(page, 'Hạnh', '.pages-dialog');
    const pdf = await office.saved('in.pdf', () => pressAndConfirm(page, 'Lưu PDF'));
    expect(await lettersOf(pdf)).toEqual([letters(`${HEADING} Ông (bà): ${PERSON}`)]);
    const file = await office.saved('gửi đi.docx', () => press(page, 'Xuất tệp'));
    expect(textsOf(file)).toEqual([HEADING, `Ông (bà): ${PERSON}`]);
    await press(page, 'Đóng');
    await press(page, 'Đóng');

    await press(page, 'Công việc mới');
    await click(page, 'dialog input');
    await page.keyboard.type(`${TASK}\n`);
    await press(page, 'Báo cáo', 'link');
    await shows(page, TASK, 'main');
    await press(page, 'Xuất báo cáo');
    const workbook = await office.saved('báo cáo.xlsx', () => press(page, 'Lưu ra Excel'));
    expect(await workbookFaults(workbook)).toEqual([]);
    const [, work] = Workbook.open(workbook).sheets;
    expect(Object.values(contentsOf(work!))).toContain(TASK);

    const laptop = await startComputer();
    await pair(page, laptop.page);
    await press(laptop.page, 'Kho giấy tờ', 'link');
    await click(laptop.page, `::-p-text(${TITLE})`);
    await press(laptop.page, 'Xem, in');
    await shows(laptop.page, 'Hạnh', '.pages-dialog');
    expect(await laptop.saved('nhận.docx', () => press(laptop.page, 'Xuất tệp'))).toEqual(file);
    expect([...office.errors, ...laptop.errors]).toEqual([]);
  },
  300_000,
);
