/*
 * Serves attachments and the files of documents, which share two flows: choose a file and add it
 * to its owner, or propose a stored name and save a copy where the user says. Both flows take the
 * name of the service as an argument. Templates use saveCopy as well, and report templates use
 * askForCopy with a save call of their own.
 */
import { extensionOf } from '@qor/core/file-names';
import { sanitizeFileName } from '../../files/file-names';
import type { FileDialogs } from '../../platform/port';
import type { CallsOf } from '../call-types';
import { saveTo, withChoice } from '../dialogs';
import type { HandlerParts } from '../handler-parts';
import { delegate, serviceOf } from '../services';
import type { CopySource, OwnedFiles } from '../session-port';

type OwnedFileService = 'attachments' | 'documentFiles';

/**
 * The name of a stored file may come from another computer or an imported workspace. One with folders in it would
 * open the dialog where somebody else chose.
 */
export function askForCopy(dialogs: FileDialogs, storedName: string): Promise<string | null> {
  const defaultPath = sanitizeFileName(storedName);
  // The dot is cut off, so "Plan.XLSX" gives "xlsx", and the filter shows "XLSX". Without an
  // extension there is no filter at all.
  const extension = extensionOf(defaultPath).slice(1).toLowerCase();
  // The dialog adds it to a name that is typed anew.
  const filters = extension ? [{ name: extension.toUpperCase(), extensions: [extension] }] : [];
  return dialogs.saveFile({ defaultPath, filters });
}

export async function saveCopy(
  { session, dialogs }: HandlerParts,
  service: OwnedFileService | 'templates',
  { id }: { id: string },
) {
  // CopySource narrows the three services to what is used here, exportFile and saveAs.
  const files: CopySource = serviceOf(session, service);
  // Read before the dialog, which needs the name; if this fails, no dialog opens.
  const { fileName } = files.exportFile(id);
  return saveTo(askForCopy(dialogs, fileName), (destination) => files.saveAs(id, destination));
}

/**
 * Nothing is awaited here, but async turns an error thrown by serviceOf into a rejection, as
 * callers expect from a promise.
 */
async function addFile({ session, dialogs }: HandlerParts, service: OwnedFileService, ownerId: string) {
  const files: OwnedFiles = serviceOf(session, service);
  return withChoice(dialogs.openFile({}), (path) => files.add(ownerId, path));
}

export function attachmentHandlers(parts: HandlerParts): CallsOf<'attachments'> {
  return {
    ...delegate(parts.session, 'attachments', ['list', 'view', 'remove']),
    add: ({ taskId }) => addFile(parts, 'attachments', taskId),
    saveAs: (payload) => saveCopy(parts, 'attachments', payload),
  };
}

export function documentFileHandlers(parts: HandlerParts): CallsOf<'documentFiles'> {
  return {
    ...delegate(parts.session, 'documentFiles', ['list', 'view', 'remove']),
    add: ({ documentId }) => addFile(parts, 'documentFiles', documentId),
    saveAs: (payload) => saveCopy(parts, 'documentFiles', payload),
  };
}
