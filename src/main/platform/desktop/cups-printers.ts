/*
 * Lists printers with `lpstat` and prints a PDF with `lp`, whose arguments `printArguments` builds
 * from the job. A failure while listing gives an empty list, but one while printing is thrown, so
 * that a lost job doesn't go unnoticed.
 */
import type { Paper, PaperJob, Printers } from '../port';
import { runProgram } from './run-program';

const SIDES: Readonly<Record<PaperJob['duplex'], string>> = {
  simplex: 'one-sided',
  longEdge: 'two-sided-long-edge',
  shortEdge: 'two-sided-short-edge',
};
const MICRONS_PER_MM = 1000;

/**
 * A named paper passes as it is. A width of 182002 and a height of 256999 become
 * `Custom.182.002x256.999mm`.
 */
function mediaOf(paper: Paper): string {
  if (typeof paper === 'string') return paper;
  return `Custom.${paper.width / MICRONS_PER_MM}x${paper.height / MICRONS_PER_MM}mm`;
}

export function printArguments({
  printer,
  title,
  copies,
  isCollated,
  isColor,
  duplex,
  paper,
}: PaperJob): string[] {
  const options = [
    `collate=${isCollated}`,
    `sides=${SIDES[duplex]}`,
    `print-color-mode=${isColor ? 'color' : 'monochrome'}`,
    `media=${mediaOf(paper)}`,
    // The pages have their size already.
    'print-scaling=none',
  ];
  // Without a printer `-d` is left out, and `lp` takes its default one.
  return [
    ...(printer ? ['-d', printer] : []),
    ...['-t', title, '-n', String(copies)],
    ...options.flatMap((option) => ['-o', option]),
  ];
}

/** The printing system of Linux and macOS. */
export const cupsPrinters: Printers = {
  async list() {
    const end = await runProgram('lpstat', ['-e']);
    // The output ends with a line break, whose empty last piece must not become a printer.
    const names = end?.code === 0 ? end.output.split('\n').filter(Boolean) : [];
    return names.map((name) => ({ name, displayName: name }));
  },
  async print(pdf, job) {
    const end = await runProgram('lp', printArguments(job), pdf);
    if (!end) throw new Error('This computer has no printing system');
    if (end.code !== 0) throw new Error(end.errors.trim() || `lp ended with ${end.code}`);
  },
};
