/*
 * Serves document templates. Most calls go straight to their service; importing, replacing and
 * saving a copy first ask for a path. Excel and Word files are both accepted here, unlike for
 * report templates.
 */
import type { CallsOf } from '../call-types';
import { TEMPLATE_FILTER, withChoice } from '../dialogs';
import type { HandlerParts } from '../handler-parts';
import { delegate, serviceOf } from '../services';
import { saveCopy } from './files';

export function templateHandlers(parts: HandlerParts): CallsOf<'templates'> {
  const { session, dialogs } = parts;
  return {
    ...delegate(session, 'templates', [
      'list',
      'get',
      'preview',
      'importDropped',
      'useOriginal',
      'convert',
      'duplicate',
      'versions',
      'restoreVersion',
      'clearVersions',
      'design',
      'keepDesign',
      'edit',
      'editWord',
      'undo',
      'redo',
      'save',
      'discardDesign',
      'render',
      'update',
      'remove',
      'restore',
      'entered',
      'generate',
      'regenerate',
    ]),
    importFiles: async (payload) => {
      const templates = serviceOf(session, 'templates');
      // Several files can be chosen at once. An error of importPaths comes through unchanged,
      // because withChoice ties an error to a file only when a single path was chosen.
      return withChoice(dialogs.openFiles({ filters: TEMPLATE_FILTER }), (paths) =>
        templates.importPaths(payload, paths),
      );
    },
    replaceFile: async (payload) => {
      const templates = serviceOf(session, 'templates');
      // One path, so an error goes through choiceError together with it.
      return withChoice(dialogs.openFile({ filters: TEMPLATE_FILTER }), (path) =>
        templates.replaceFile(payload, path),
      );
    },
    // The same flow as for attachments, with the stored name cleaned before it is proposed.
    saveAs: (payload) => saveCopy(parts, 'templates', payload),
  };
}
