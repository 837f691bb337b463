/*
 * Serves backups along two paths. Listing and writing them goes to the backup service, with a save
 * dialog where the user picks the place. Restoring goes to the session without a lookup of
 * services, since a backup can also be chosen before there is a vault.
 */
import { fileNameFromTitle } from '@qor/core/file-names';
import type { CallsOf } from '../call-types';
import { BACKUP_FILTER, withChoice } from '../dialogs';
import type { HandlerParts } from '../handler-parts';
import { serviceOf } from '../services';

export function backupHandlers({ session, dialogs, shell }: HandlerParts): CallsOf<'backup'> {
  const askDestination = (defaultPath: string) => dialogs.saveFile({ defaultPath, filters: BACKUP_FILTER });

  return {
    list: () => serviceOf(session, 'backup').list(),
    state: () => serviceOf(session, 'backup').state(),
    create: () => serviceOf(session, 'backup').create(),
    exportTo: async ({ passphrase }) => {
      const backups = serviceOf(session, 'backup');
      return withChoice(askDestination(backups.suggestedFileName()), (destination) =>
        backups.writeTo(destination, { passphrase }),
      );
    },
    exportWorkspace: async ({ workspaceId, passphrase }) => {
      const backups = serviceOf(session, 'backup');
      // Fetched before the dialog: if the workspace can't be read, the user isn't asked for a
      // place.
      const { name } = await serviceOf(session, 'workspaces').details({ id: workspaceId });
      // The suggested name becomes the ending and brings the extension along. The title "Dự án
      // A/B" with "qor.qorbackup" gives "Dự án A-B-qor.qorbackup".
      const fileName = fileNameFromTitle(name, `-${backups.suggestedFileName()}`);
      return withChoice(askDestination(fileName), (destination) =>
        backups.writeWorkspace(destination, { workspaceId, passphrase }),
      );
    },
    importWorkspace: () => session.importWorkspace(),
    chooseFile: () =>
      withChoice(dialogs.openFile({ filters: BACKUP_FILTER }), (path) => session.restore.select(path)),
    verify: (secrets) => session.restore.verify(secrets),
    restore: () => session.applyRestore(),
    cancelRestore: () => session.restore.cancel(),
    openFolder: () => shell.openFolder(session.paths.backups),
  };
}
