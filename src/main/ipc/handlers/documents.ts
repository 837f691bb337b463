/*
 * Passes the plain document calls to the documents service. Import and export go through a dialog
 * to the documentFiles service instead, and take the chosen paths or folder with them.
 */
import type { CallsOf } from '../call-types';
import { withChoice } from '../dialogs';
import type { HandlerParts } from '../handler-parts';
import { delegate, serviceOf } from '../services';

export function documentHandlers({ session, dialogs }: HandlerParts): CallsOf<'documents'> {
  return {
    ...delegate(session, 'documents', ['list', 'get', 'create', 'update', 'remove', 'restore', 'history']),
    importFiles: async (payload) => {
      // Looked up before the dialog, so nobody chooses files for a vault that is locked.
      const files = serviceOf(session, 'documentFiles');
      return withChoice(dialogs.openFiles({}), (paths) => files.importFiles(payload, paths));
    },
    exportFiles: async ({ ids }) => {
      const files = serviceOf(session, 'documentFiles');
      return withChoice(dialogs.openFolder(), (folder) => files.exportAll(ids, folder));
    },
  };
}
