/*
 * Lists the installed Windows printers and prints PDFs on them. The list comes straight from the
 * print spooler, while a job goes through a file: it is written into a folder of its own below
 * tempFolder, handed to pdf-to-printer, and deleted whether printing succeeds or fails.
 */
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { fileNameFromTitle } from '@qor/core/file-names';
import koffi from 'koffi';
import pdfPrinter, { type PrintOptions } from 'pdf-to-printer';
import type { InstalledPrinter, PaperJob, Printers } from '../../port';

const LOCAL_AND_CONNECTED = 2 | 4;
/** The names alone: anything more asks every printer on the network. */
const NAMES = 4;

const PrinterInfo = koffi.struct({ name: 'str16', server: 'str16', attributes: 'uint32' });
const EnumPrintersW = koffi
  .load('winspool.drv')
  .func(
    'int __stdcall EnumPrintersW(uint32 flags, str16 server, uint32 level, _Out_ uint8_t *data, uint32 size, _Out_ uint32 *needed, _Out_ uint32 *count)',
  );

function listPrinters(): InstalledPrinter[] {
  const needed: [number] = [0];
  const count: [number] = [0];
  // Without a buffer the call only reports how many bytes it needs; the second call fills a buffer
  // of that size. Zero bytes means that there is nothing to list.
  EnumPrintersW(LOCAL_AND_CONNECTED, null, NAMES, null, 0, needed, count);
  if (needed[0] === 0) return [];
  const data = Buffer.alloc(needed[0]);
  if (!EnumPrintersW(LOCAL_AND_CONNECTED, null, NAMES, data, data.length, needed, count)) {
    throw new Error('The printers cannot be listed');
  }
  // The buffer holds the structs and also the strings that their pointers lead to, so it has to
  // stay alive until they are decoded.
  const printers: { name: string }[] = koffi.decode(data, koffi.array(PrinterInfo, count[0]));
  return printers.map(({ name }) => ({ name, displayName: name }));
}

const SIDES = { simplex: 'simplex', longEdge: 'duplexlong', shortEdge: 'duplexshort' } as const;

async function printPdf(pdf: Uint8Array, job: PaperJob, tempFolder: string): Promise<void> {
  const { printer, title, copies, isCollated, isColor, duplex, paper } = job;
  await mkdir(tempFolder, { recursive: true });
  // A fresh folder for each job keeps jobs with the same title apart.
  const folder = await mkdtemp(join(tempFolder, 'print-'));
  try {
    // The printer's queue shows the name of the file.
    const file = join(folder, fileNameFromTitle(title, '.pdf'));
    await writeFile(file, pdf);
    const options: PrintOptions = {
      printer,
      side: SIDES[duplex],
      monochrome: !isColor,
      scale: 'noscale',
      // A size without a name is taken from the pages.
      paperSize: typeof paper === 'string' ? paper : undefined,
    };
    // Collated copies are whole documents one after another.
    for (let sent = 0; sent < (isCollated ? copies : 1); sent += 1) {
      // For 3 copies, a collated job is printed three times with copies 1, any other once with
      // copies 3. Each call is awaited, so a failure stops the copies that remain.
      await pdfPrinter.print(file, { ...options, copies: isCollated ? 1 : copies });
    }
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

export function createWindowsPrinters(tempFolder: string): Printers {
  return { list: async () => listPrinters(), print: (pdf, job) => printPdf(pdf, job, tempFolder) };
}
