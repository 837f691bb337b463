/**
 * The main process prints what the window shows in print mode. So a job draws its sheets into a root of their own,
 * gives each a CSS page of its size, and asks for the print when they are painted.
 */
import type { PrintOptions } from '@qor/core/print-options';
import { placeOnSheet, type Size, sheetSize } from '@qor/core/printing';
import type { RenderedPage } from '@qor/office/page-model';
import { useState } from 'react';
import { createPortal } from 'react-dom';
import './printing.css';
import type { IpcPayload } from '../../../shared/ipc-contract';
import type { SaveResult } from '../../../shared/records/dialogs';
import { ipcClient } from '../../client/ipc-client';
import type { PlacedPage } from '../../client/placed-page';
import { useUiStore } from '../../client/ui-state';
import { useAction } from '../../client/use-action';
import { uiTexts } from '../../texts/ui-texts';
import { type PageImages, SheetSvg } from '../pages/page-svg';

/** A minimised window gets no frames and decodes no pictures, yet its print comes out whole. */
const FRAME_MS = 100;
const DECODING_MS = 5000;

export interface Printable {
  pages: RenderedPage[];
  images: PageImages;
}

type PaperJob = Omit<IpcPayload<'print', 'paper'>, 'title' | 'width' | 'height'>;

/** All pages on one kind of sheet, which the options choose for the first of them. */
export function placePages(pages: readonly RenderedPage[], options: PrintOptions): PlacedPage[] {
  if (!pages[0]) return [];
  const sheet = sheetSize(options, pages[0]);
  return pages.map((page) => ({ page, sheet, placement: placeOnSheet(page, sheet, options) }));
}

function pagesAsSheets(pages: readonly RenderedPage[]): PlacedPage[] {
  return pages.map((page) => ({
    page,
    sheet: { width: page.width, height: page.height },
    placement: { x: 0, y: 0, scale: 1, isTurned: false, isCut: false },
  }));
}

function printPageCss(sheets: readonly PlacedPage[]): string {
  const box = ({ sheet }: PlacedPage) => `{ size: ${sheet.width}pt ${sheet.height}pt; margin: 0; }`;
  const named = sheets.map((sheet, n) => `@page p${n} ${box(sheet)} .print-page-${n} { page: p${n}; }`);
  return [`@page ${box(sheets[0]!)}`, ...named].join(' ');
}

const atMost = (ms: number, work: Promise<unknown>) =>
  Promise.race([work, new Promise((resolve) => setTimeout(resolve, ms))]);

async function whenPainted(): Promise<void> {
  await atMost(FRAME_MS, new Promise(requestAnimationFrame));
  await atMost(FRAME_MS, new Promise(requestAnimationFrame));
  await document.fonts.ready;
  // Chromium gives the pictures of a drawing the `decode` of those in a text.
  const pictures = document.querySelectorAll<SVGImageElement & Pick<HTMLImageElement, 'decode'>>(
    '.print-root image',
  );
  await atMost(DECODING_MS, Promise.allSettled([...pictures].map((picture) => picture.decode())));
}

/** Of the pictures on these sheets. Those that are made only when needed are made now. */
async function addressesOf(
  sheets: readonly PlacedPage[],
  images: PageImages,
): Promise<Record<string, string>> {
  const ids = new Set(
    sheets.flatMap(({ page }) => page.items.flatMap((item) => (item.type === 'image' ? item.image : []))),
  );
  const entries = Array.from(ids, async (id) => {
    const picture = images[id];
    return [id, typeof picture === 'function' ? await picture() : picture];
  });
  return Object.fromEntries(await Promise.all(entries));
}

let lastJob: Promise<unknown> = Promise.resolve();

/** Jobs take turns: one that waits for its save dialog must find its own sheets in the root when that closes. */
function printSheets<Result>(
  sheets: readonly PlacedPage[],
  images: Record<string, string>,
  run: () => Promise<Result>,
): Promise<Result> {
  const job = lastJob.then(async () => {
    const { setPrinting } = useUiStore.getState();
    // Constructed, because the content security policy allows no style element.
    const pageRules = new CSSStyleSheet();
    pageRules.replaceSync(printPageCss(sheets));
    document.adoptedStyleSheets = [...document.adoptedStyleSheets, pageRules];
    try {
      setPrinting({ sheets, images });
      await whenPainted();
      return await run();
    } finally {
      setPrinting(null);
      document.adoptedStyleSheets = document.adoptedStyleSheets.filter((rules) => rules !== pageRules);
    }
  });
  lastJob = job.catch(() => {});
  return job;
}

/** The sheets of the running job, seen only in print. */
export function PrintRoot() {
  const job = useUiStore((state) => state.printing);
  if (!job) return null;
  return createPortal(
    <div className="print-root">
      {job.sheets.map((item, n) => (
        <SheetSvg
          // biome-ignore lint/suspicious/noArrayIndexKey: a sheet is known by its number
          key={n}
          item={item}
          images={job.images}
          width={`${item.sheet.width}pt`}
          height={`${item.sheet.height}pt`}
          className={`print-page print-page-${n}`}
        />
      ))}
    </div>,
    document.body,
  );
}

export function usePrinting() {
  const run = useAction();
  const [isBusy, setIsBusy] = useState(false);

  async function runJob(
    sheets: readonly PlacedPage[],
    images: PageImages,
    call: (sheet: Size) => Promise<SaveResult>,
    doneText: string,
  ): Promise<boolean> {
    setIsBusy(true);
    const answer = await run(async () =>
      printSheets(sheets, await addressesOf(sheets, images), () => call(sheets[0]!.sheet)),
    );
    setIsBusy(false);
    if (!answer || answer.canceled) return false;
    useUiStore.getState().showToast({ text: doneText });
    return true;
  }

  return {
    isBusy,
    /** Whether the job went to the printer. */
    print(
      title: string,
      sheets: readonly PlacedPage[],
      images: PageImages,
      extra: PaperJob,
    ): Promise<boolean> {
      const call = (sheet: Size) => ipcClient.print.paper({ title, ...sheet, ...extra });
      return runJob(sheets, images, call, uiTexts.pages.dialog.sent);
    },
    savePdf(title: string, { pages, images }: Printable): Promise<boolean> {
      const call = (sheet: Size) => ipcClient.print.pdf({ title, ...sheet });
      return runJob(pagesAsSheets(pages), images, call, uiTexts.pages.pdfSaved);
    },
  };
}
