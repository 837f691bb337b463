/*
 * Serves report templates. The listed calls go to their service as they are, and the others put a
 * file dialog around it: a workbook to add or replace, or a place to save the template. Exporting
 * a report works the other way round, since its bytes are made before the user is asked where they
 * go.
 */
import { fileNameFromTitle } from '@qor/core/file-names';
import { USUAL_RIGHTS, writeAtomically } from '../../base/atomic-write';
import type { CallsOf } from '../call-types';
import { EXCEL_FILTER, saveTo, withWorkbook } from '../dialogs';
import type { HandlerParts } from '../handler-parts';
import { delegate, serviceOf } from '../services';
import { askForCopy } from './files';

export function reportTemplateHandlers({ session, dialogs }: HandlerParts): CallsOf<'reportTemplates'> {
  return {
    ...delegate(session, 'reportTemplates', [
      'list',
      'design',
      'keepDesign',
      'edit',
      'undo',
      'redo',
      'save',
      'discardDesign',
      'preview',
      'versions',
      'restoreVersion',
      'clearVersions',
      'remove',
      'render',
    ]),
    add: async ({ workspaceId }) => {
      const templates = serviceOf(session, 'reportTemplates');
      // Unlike withChoice alone, this adds the reason "workbook" when the service refuses the file
      // as unsupported.
      return withWorkbook(dialogs, (path) => templates.add(path, { workspaceId }));
    },
    replaceFile: async (payload) => {
      const templates = serviceOf(session, 'reportTemplates');
      return withWorkbook(dialogs, (path) => templates.replaceFile(payload, path));
    },
    saveFile: async ({ id }) => {
      const templates = serviceOf(session, 'reportTemplates');
      const { fileName } = templates.exportFile(id);
      return saveTo(askForCopy(dialogs, fileName), (path) => templates.saveFile(id, path));
    },
    // title only names the file; the remaining fields are what the template is filled with.
    exportReport: async ({ title, ...content }) => {
      // Filled first: a report that can't be made asks nothing.
      const { bytes, found } = await serviceOf(session, 'reportTemplates').fill(content);
      const defaultPath = fileNameFromTitle(title, '.xlsx');
      const saved = await saveTo(dialogs.saveFile({ defaultPath, filters: EXCEL_FILTER }), (path) =>
        writeAtomically(path, [bytes], USUAL_RIGHTS),
      );
      // found goes back even after a closed dialog, as { canceled: true, found }, because the
      // filling has already happened.
      return { ...saved, found };
    },
  };
}
