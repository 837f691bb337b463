/*
 * Builds the table that answers the IPC calls: one entry per namespace, with one function per
 * method below it. Where a service can answer all methods of a namespace itself, delegate gets the
 * whole list from IPC_METHODS. The other namespaces have a factory that adds dialogs, printing,
 * the shell or the session around the services. Services are looked up call by call, so one table
 * serves while the vault is opened and locked.
 */
import { IPC_METHODS } from '../../shared/ipc-channels';
import type { IpcHandlers } from './call-types';
import type { HandlerParts } from './handler-parts';
import { aboutHandlers, appHandlers, updateHandlers } from './handlers/app';
import { backupHandlers } from './handlers/backup';
import { documentHandlers } from './handlers/documents';
import { attachmentHandlers, documentFileHandlers } from './handlers/files';
import { lanHandlers } from './handlers/lan';
import { printHandlers } from './handlers/print';
import { reportTemplateHandlers } from './handlers/report-templates';
import { statusHandlers } from './handlers/statuses';
import { tableHandlers } from './handlers/tables';
import { templateHandlers } from './handlers/templates';
import { vaultHandlers } from './handlers/vault';
import { delegate } from './services';

/** One handler for every call of the contract. */
export function createHandlers(parts: HandlerParts): IpcHandlers {
  // delegate gets the session and not its services, because session.services can change after the
  // table is made. A service taken out here would outlive the lock.
  const { session } = parts;
  // The return type has a key for every namespace, so one that is left out doesn't compile. A
  // method added to IPC_METHODS.tasks is delegated without a change here, while a factory that
  // lists its methods by hand needs the new one added.
  return {
    app: appHandlers(parts),
    about: aboutHandlers(parts),
    update: updateHandlers(parts),
    vault: vaultHandlers(parts),
    settings: delegate(session, 'settings', IPC_METHODS.settings),
    workspaces: delegate(session, 'workspaces', IPC_METHODS.workspaces),
    statuses: statusHandlers(parts),
    tags: delegate(session, 'tags', IPC_METHODS.tags),
    classifications: delegate(session, 'classifications', IPC_METHODS.classifications),
    classificationOptions: delegate(session, 'classificationOptions', IPC_METHODS.classificationOptions),
    tasks: delegate(session, 'tasks', IPC_METHODS.tasks),
    attachments: attachmentHandlers(parts),
    documentTypes: delegate(session, 'documentTypes', IPC_METHODS.documentTypes),
    documents: documentHandlers(parts),
    documentStatuses: delegate(session, 'documentStatuses', IPC_METHODS.documentStatuses),
    choiceLists: delegate(session, 'choiceLists', IPC_METHODS.choiceLists),
    documentReminders: delegate(session, 'documentReminders', IPC_METHODS.documentReminders),
    tables: tableHandlers(parts),
    reports: delegate(session, 'reports', IPC_METHODS.reports),
    reportTemplates: reportTemplateHandlers(parts),
    documentFiles: documentFileHandlers(parts),
    templates: templateHandlers(parts),
    account: delegate(session, 'account', IPC_METHODS.account),
    storage: delegate(session, 'storage', IPC_METHODS.storage),
    lan: lanHandlers(parts),
    print: printHandlers(parts),
    dashboard: delegate(session, 'dashboard', IPC_METHODS.dashboard),
    activity: delegate(session, 'activity', IPC_METHODS.activity),
    focus: delegate(session, 'focus', IPC_METHODS.focus),
    backup: backupHandlers(parts),
  };
}
