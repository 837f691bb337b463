import { DomainError, ErrorCode } from '@qor/core/errors';
import type { PrintOptions } from '@qor/core/print-options';
import { PAPERS, type Size } from '@qor/core/printing';
import { POINTS_PER_INCH } from '@qor/core/units';
import type { SaveResult } from '../../shared/records/dialogs';
import type { PrinterRecord } from '../../shared/records/printing';
import type { HostWindow, Paper, Printers } from '../platform/port';

const MICRONS_PER_POINT = 352.778;
const TOLERANCE_POINTS = 3;
/** Not B5: printers take that name for another size than the one that is sold here. */
const NAMED = ['A3', 'A4', 'A5', 'Letter', 'Legal'] as const;

export interface PrintJob extends Size {
  title: string;
  /** Empty for the system's default printer. */
  printer: string;
  withSystemDialog: boolean;
  copies: number;
  isCollated: boolean;
  options: Pick<PrintOptions, 'isColor' | 'duplex'>;
}

export interface Printer {
  list(): Promise<PrinterRecord[]>;
  print(job: PrintJob): Promise<SaveResult>;
  toPdf(page: Size): Promise<Uint8Array>;
  /** Answers when the system has everything that was printed. Never fails. */
  whenDone(): Promise<unknown>;
}

export interface PrinterOptions {
  printers: Printers;
  /** The main window, whose page is what gets printed. */
  getContents(): Pick<HostWindow, 'toPdf' | 'printWithDialog'>;
}

/** The paper that a page fits on, `width` being its shorter side. */
export function paperOf(width: number, height: number): Paper {
  const isSize = (paper: Size) =>
    Math.abs(paper.width - width) < TOLERANCE_POINTS && Math.abs(paper.height - height) < TOLERANCE_POINTS;
  const toMicrons = (points: number) => Math.round(points * MICRONS_PER_POINT);
  return NAMED.find((name) => isSize(PAPERS[name])) ?? { width: toMicrons(width), height: toMicrons(height) };
}

/** Prints what the window's page shows in print mode. The margins are part of its pages. */
export function createPrinter({ printers, getContents }: PrinterOptions): Printer {
  let jobs: Promise<unknown> = Promise.resolve();

  async function list(): Promise<PrinterRecord[]> {
    const installed = await printers.list();
    return installed.map(({ name, displayName }) => ({ name, displayName: displayName || name }));
  }

  const toPdf = ({ width, height }: Size) =>
    getContents().toPdf({ width: width / POINTS_PER_INCH, height: height / POINTS_PER_INCH });

  async function send(job: PrintJob): Promise<void> {
    const { printer, title, copies, isCollated, options, width, height } = job;
    await printers.print(await toPdf(job), {
      printer,
      title,
      copies,
      isCollated,
      isColor: options.isColor,
      duplex: options.duplex,
      paper: paperOf(Math.min(width, height), Math.max(width, height)),
    });
  }

  return {
    list,
    toPdf,
    whenDone: () => jobs,
    async print(job) {
      if (job.printer && !(await list()).some(({ name }) => name === job.printer)) {
        throw new DomainError(ErrorCode.PRINTER_MISSING, 'The printer is not there');
      }
      try {
        if (job.withSystemDialog) {
          await getContents().printWithDialog();
          // The dialog doesn't tell how it was closed, and nobody is to wait for a paper that never comes.
          return { canceled: true };
        }
        const sending = send(job);
        jobs = Promise.allSettled([jobs, sending]);
        await sending;
        return { canceled: false };
      } catch (error) {
        const reason = error instanceof Error ? error.message : String(error);
        if (/cancel/i.test(reason)) return { canceled: true };
        throw new DomainError(ErrorCode.PRINT_FAILED, `Printing failed: ${reason}`);
      }
    },
  };
}
