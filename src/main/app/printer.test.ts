/*
 * Checks how a print job becomes a PDF page and a paper job, with printers and window replaced by
 * small fakes. Sizes go in as points, and come out as inches for the PDF and as a paper's name or
 * microns for the printer. The last test sorts the ways in which printing can end.
 */
import { DEFAULT_PRINT_OPTIONS } from '@qor/core/print-options';
import { expect, it } from 'vitest';
import type { PaperJob } from '../platform/port';
import { createPrinter, type PrintJob, paperOf } from './printer';

const job: PrintJob = {
  title: 'Báo cáo',
  width: 842,
  height: 595,
  printer: 'HP',
  withSystemDialog: false,
  copies: 2,
  isCollated: true,
  options: { ...DEFAULT_PRINT_OPTIONS, duplex: 'longEdge', isColor: false },
};

/**
 * `print` sees each job that reaches the system, and may throw to play a failure. `pages` collects
 * the sizes that were asked of `toPdf`.
 */
function printerThat(print: (job: PaperJob) => void) {
  const pages: unknown[] = [];
  const printer = createPrinter({
    printers: {
      // The empty display name makes `list` fall back on the name.
      list: async () => [{ name: 'HP', displayName: '' }],
      print: async (_pdf, sent) => print(sent),
    },
    getContents: () => ({
      toPdf: async (page) => {
        pages.push(page);
        return new Uint8Array();
      },
      printWithDialog: async () => {},
    }),
  });
  return { printer, pages };
}

// A size that matches no named paper is given in microns: 600 points × 352.778 = 211,666.8,
// rounded to 211,667.
it.each([
  [595, 842, 'A4'],
  [612, 1008, 'Legal'],
  [515.91, 728.5, { width: 182002, height: 256999 }],
  [600, 800, { width: 211667, height: 282222 }],
])('prints a page of %d × %d points on its paper', (width, height, paper) => {
  expect(paperOf(width, height)).toEqual(paper);
});

it('sends the pages with the wishes for paper and copies', async () => {
  const sent: PaperJob[] = [];
  const { printer, pages } = printerThat((paperJob) => sent.push(paperJob));
  expect(await printer.list()).toEqual([{ name: 'HP', displayName: 'HP' }]);
  expect(await printer.print(job)).toEqual({ canceled: false });
  expect(sent).toEqual([
    {
      printer: 'HP',
      title: 'Báo cáo',
      copies: 2,
      isCollated: true,
      isColor: false,
      duplex: 'longEdge',
      paper: 'A4',
    },
  ]);
  // The page stays landscape, while the paper above is plain A4: `paperOf` is given the shorter
  // side first, whichever way the page lies.
  expect(pages).toEqual([{ width: 842 / 72, height: 595 / 72 }]);
});

it('tells a missing printer, a cancelled job and a failure apart', async () => {
  const failWith = (message: string) =>
    printerThat(() => {
      throw new Error(message);
    }).printer;
  // Names are compared exactly, so 'hp' is not 'HP'. The job is refused before it is sent, and 'no
  // paper' never comes up.
  await expect(failWith('no paper').print({ ...job, printer: 'hp' })).rejects.toMatchObject({
    code: 'PRINTER_MISSING',
  });
  // An empty name means the default printer and skips the search, so the failure comes from
  // printing itself.
  await expect(failWith('no paper').print({ ...job, printer: '' })).rejects.toMatchObject({
    code: 'PRINT_FAILED',
    message: 'Printing failed: no paper',
  });
  expect(await failWith('Job Cancelled').print(job)).toEqual({ canceled: true });
});
