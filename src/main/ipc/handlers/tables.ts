/*
 * Reads the sheets of a workbook that the user chooses, and saves given sheets as a new one. The
 * tables service does the reading and writing; the dialogs only supply the path.
 */
import { fileNameFromTitle } from '@qor/core/file-names';
import type { CallsOf } from '../call-types';
import { EXCEL_FILTER, saveTo, withChoice } from '../dialogs';
import type { HandlerParts } from '../handler-parts';
import { delegate, serviceOf } from '../services';

export function tableHandlers({ session, dialogs }: HandlerParts): CallsOf<'tables'> {
  return {
    ...delegate(session, 'tables', ['render']),
    read: async () => {
      const tables = serviceOf(session, 'tables');
      // The sheets are put under a key, so the window can tell this answer from { canceled: true
      // }.
      return withChoice(dialogs.openFile({ filters: EXCEL_FILTER }), async (path) => ({
        sheets: await tables.read(path),
      }));
    },
    save: async ({ title, sheets }) => {
      const tables = serviceOf(session, 'tables');
      const defaultPath = fileNameFromTitle(title, '.xlsx');
      return saveTo(dialogs.saveFile({ defaultPath, filters: EXCEL_FILTER }), (path) =>
        tables.save(path, sheets),
      );
    },
  };
}
