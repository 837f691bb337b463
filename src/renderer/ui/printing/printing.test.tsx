/*
 * Checks printing in a real browser, from the buttons down to the calls that reach a fake bridge.
 * Each test renders the buttons together with the root that holds the printed sheets, then works
 * the dialog as a user would, by its Vietnamese labels. The sheets exist only while a job runs, so
 * their sizes are read inside the bridge's answers and compared afterwards. The UI store is shared
 * by the tests and is reset before each one.
 */
import { DEFAULT_PRINT_OPTIONS } from '@qor/core/print-options';
import { beforeEach, expect, it } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { button, toasts } from '../../testing/finders';
import '../base.css';
import type { PrintSetup } from '../../../shared/records/printing';
import { useUiStore } from '../../client/ui-state';
import { type FakeAnswers, installFakeBridge, refuse } from '../../testing/fake-bridge';
import { PrintButtons } from './print-buttons';
import { PrintRoot } from './print-job';

/**
 * A4 in points, upright and on its side: 595.28 × 841.89 points are 210 × 297 mm.
 */
const UPRIGHT = { width: 595.28, height: 841.89, items: [] };
const ACROSS = { width: 841.89, height: 595.28, items: [] };
/**
 * The page in the middle lies across, so a job that gave every page the size of the first would
 * show up.
 */
const RENDERED = { pages: [UPRIGHT, ACROSS, UPRIGHT], images: {} };
/**
 * The printer "sold" is remembered first but is no longer installed, so the dialog has to pass
 * over it and take "hp" with its offset of 2.
 */
const SETUP: PrintSetup = {
  printers: [
    { name: 'canon', displayName: 'Canon' },
    { name: 'hp', displayName: 'HP' },
  ],
  remembered: [
    { name: 'sold', options: { ...DEFAULT_PRINT_OPTIONS, paper: 'A3' } },
    { name: 'hp', options: { ...DEFAULT_PRINT_OPTIONS, offsetX: 2 } },
  ],
};

const field = (name: string) => page.getByLabelText(name, { exact: true });

/** The paper of each sheet that would be printed now, by the page rule that its element names. */
function printedSizes(): string[] {
  // The page rules are looked up in the adopted style sheets, since the size of a sheet can't be
  // read from its element.
  const rules = document.adoptedStyleSheets.flatMap(({ cssRules }) => [...cssRules]);
  return [...document.querySelectorAll('body > .print-root > .print-page')].map((sheet) => {
    const name = getComputedStyle(sheet).getPropertyValue('page');
    const rule = rules.find(
      (rule) => rule instanceof CSSPageRule && rule.selectorText === name,
    ) as CSSPageRule;
    return rule.style.getPropertyValue('size');
  });
}

/**
 * The answers of a test come after the default setup, so a test can replace the setup too, as the
 * one without printers does.
 */
async function show(print: FakeAnswers['print']) {
  const bridge = installFakeBridge({ print: { setup: () => SETUP, ...print } });
  await render(
    <>
      <PrintButtons title="Báo giá" rendered={RENDERED} />
      <PrintRoot />
    </>,
  );
  return bridge;
}

beforeEach(async () => {
  useUiStore.getState().reset();
  await page.viewport(1200, 1000);
});

it('saves a PDF after a question, each page in its own size, also when the screen locks meanwhile', async () => {
  let sizes: string[] = [];
  const bridge = await show({
    pdf: async () => {
      // The reset stands for the screen lock. The timeout lets React render it before the sizes
      // are read, so sheets that went away with the dialog would be missed here.
      useUiStore.getState().reset();
      await new Promise((resolve) => setTimeout(resolve));
      sizes = printedSizes();
      return { canceled: false };
    },
  });
  await button('Lưu PDF').click();
  // The first click only opens the question; nothing may reach the bridge before it is answered.
  expect(bridge.calls).toEqual([]);
  await page.getByRole('dialog').getByRole('button', { name: 'Lưu PDF' }).click();
  await expect.poll(toasts).toEqual(['Đã lưu PDF']);
  expect(sizes).toEqual(['595.28pt 841.89pt', '841.89pt 595.28pt', '595.28pt 841.89pt']);
  // The job takes its sheets and its page rules away again, or they would leak into the next one.
  expect([printedSizes(), document.adoptedStyleSheets.length]).toEqual([[], 0]);
});

it('prints the chosen pages on the last printer that is still there, and stays open after a failure', async () => {
  let sizes: string[] = [];
  const bridge = await show({ paper: () => refuse('PRINT_FAILED') });
  await button('In…').click();
  await field('Trang').fill('2-3');
  await field('Số bản').fill('2');
  await page.getByText('Căn chỉnh theo máy in').click();
  await field('Dịch dọc (mm)').fill('0.3');
  // 60 is refused as an offset. The job below still carries the remembered 2, so an invalid text
  // never reaches the printer.
  await field('Dịch ngang (mm)').fill('60');
  await expect.element(field('Dịch ngang (mm)')).toHaveAttribute('aria-invalid', 'true');
  await button('Tờ sau').click();
  // The second sheet of "2-3" is page 3, which is upright by itself, yet its paper lies across
  // like that of page 2.
  await expect.element(page.getByText('Giấy 297 × 210 mm, tỉ lệ 100%, xoay ngang')).toBeVisible();
  await button('In').click();
  await expect.poll(toasts).toEqual(['Không in được. Hãy kiểm tra máy in rồi thử lại.']);
  await expect.element(button('In')).toBeEnabled();
  // A failed job leaves no sheets behind, though the dialog stays open for another try.
  expect(printedSizes()).toEqual([]);

  bridge.answer({
    print: {
      paper() {
        sizes = printedSizes();
        return { canceled: false };
      },
    },
  });
  // The click only puts the focus into a field, from where Enter sends the form.
  await field('Trang').click();
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  // One job has one paper size, so page 3 goes onto a sheet as wide as that of page 2.
  expect(sizes).toEqual(['841.89pt 595.28pt', '841.89pt 595.28pt']);
  // Index 1 is the second try; index 0 is the one that was refused.
  expect(bridge.sent('print.paper')[1]).toEqual({
    title: 'Báo giá',
    width: 841.89,
    height: 595.28,
    printer: 'hp',
    copies: 2,
    isCollated: true,
    withSystemDialog: false,
    options: { ...DEFAULT_PRINT_OPTIONS, offsetX: 2, offsetY: 0.3 },
  });
});

// There are three pages, so page 4 does not exist; copies must be a whole number, and 100 is too
// many.
it.each([
  ['Trang', '4'],
  ['Số bản', '1.5'],
  ['Số bản', '100'],
])('does not print with %s %s', async (name, text) => {
  await show({});
  await button('In…').click();
  await field(name).fill(text);
  await expect.element(button('In')).toBeDisabled();
});

it('shows the options of another printer, and prints its test page upright without closing', async () => {
  const bridge = await show({ paper: () => ({ canceled: false }) });
  await button('In…').click();
  await page.getByRole('combobox', { name: 'Máy in' }).selectOptions('Canon');
  await page.getByRole('combobox', { name: 'Hướng giấy' }).selectOptions('Ngang');
  await page.getByText('Căn chỉnh theo máy in').click();
  // Nothing is remembered for "canon", so its offset is 0 and not the 2 of "hp".
  await expect.element(field('Dịch ngang (mm)')).toHaveValue(0);
  await button('In trang căn chỉnh').click();
  await expect.poll(toasts).toEqual(['Đã gửi tới máy in']);
  // The width stays 595.28 although the paper was just turned across: the test page ignores that
  // choice.
  expect(bridge.sent('print.paper')).toMatchObject([
    { title: 'Trang căn chỉnh QOR', printer: 'canon', width: 595.28 },
  ]);
  await expect.element(button('In')).toBeEnabled();
});

it('prints nothing where no printer is installed', async () => {
  await show({ setup: () => ({ printers: [], remembered: [] }) });
  await button('In…').click();
  await expect.element(page.getByText('Không tìm thấy máy in nào.')).toBeVisible();
  await expect.element(button('In')).toBeDisabled();
});
