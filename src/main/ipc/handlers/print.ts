/*
 * Prints on paper or into a PDF file. The printer and options of a finished job go to the printing
 * service, and setup reads them back.
 */
import { fileNameFromTitle } from '@qor/core/file-names';
import { USUAL_RIGHTS, writeAtomically } from '../../base/atomic-write';
import type { CallsOf } from '../call-types';
import { PDF_FILTER, saveTo } from '../dialogs';
import type { HandlerParts } from '../handler-parts';
import { serviceOf } from '../services';

export function printHandlers({ session, dialogs, printer }: HandlerParts): CallsOf<'print'> {
  return {
    setup: async () => {
      // Read first: with a locked vault the call fails before the printers are listed.
      const remembered = serviceOf(session, 'printing').remembered();
      return { printers: await printer.list(), remembered };
    },
    paper: async (job) => {
      const result = await printer.print(job);
      // A print that fails throws above, so it isn't remembered either.
      if (!result.canceled) serviceOf(session, 'printing').remember(job.printer, job.options);
      return result;
    },
    pdf: ({ title, width, height }) => {
      const defaultPath = fileNameFromTitle(title, '.pdf');
      // Rendering waits for the path, so a closed dialog costs no PDF.
      return saveTo(dialogs.saveFile({ defaultPath, filters: PDF_FILTER }), async (path) =>
        writeAtomically(path, [await printer.toPdf({ width, height })], USUAL_RIGHTS),
      );
    },
  };
}
