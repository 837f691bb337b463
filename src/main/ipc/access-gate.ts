import { DomainError, ErrorCode } from '@qor/core/errors';
import type { IpcCallName, IpcMethod, IpcNamespace } from '../../shared/ipc-channels';
import type { SessionStatus } from '../../shared/records/session';

/** Method names that never change data, in any namespace. */
const READ_METHODS: ReadonlySet<string> = new Set<IpcMethod<IpcNamespace>>([
  'list',
  'get',
  'history',
  'state',
  'status',
  'info',
  'details',
]);

/** Calls of the data namespaces that store nothing. A design is only a draft until it is saved. */
const READS: ReadonlySet<string> = new Set<IpcCallName>([
  'templates.design',
  'templates.keepDesign',
  'templates.edit',
  'templates.editWord',
  'templates.undo',
  'templates.redo',
  'templates.discardDesign',
  'templates.preview',
  'templates.render',
  'templates.entered',
  'templates.versions',
  'reportTemplates.design',
  'reportTemplates.keepDesign',
  'reportTemplates.edit',
  'reportTemplates.undo',
  'reportTemplates.redo',
  'reportTemplates.discardDesign',
  'reportTemplates.preview',
  'reportTemplates.versions',
  'reportTemplates.render',
  'reportTemplates.exportReport',
  'reportTemplates.saveFile',
  'documents.exportFiles',
  'templates.saveAs',
  'documentFiles.view',
  'documentFiles.saveAs',
  'attachments.view',
  'attachments.saveAs',
]);

const DATA_NAMESPACES: ReadonlySet<string> = new Set<IpcNamespace>([
  'workspaces',
  'statuses',
  'tags',
  'classifications',
  'classificationOptions',
  'tasks',
  'attachments',
  'documentTypes',
  'documents',
  'documentFiles',
  'documentStatuses',
  'documentReminders',
  'choiceLists',
  'templates',
  'reportTemplates',
  'account',
]);

/** Calls of other namespaces that change the user's data. */
const DATA_METHODS: ReadonlySet<string> = new Set<IpcCallName>([
  'storage.remove',
  'focus.complete',
  'backup.importWorkspace',
]);

const ALLOWED_WHILE_LOCKED: ReadonlySet<string> = new Set<IpcCallName>([
  'app.info',
  'vault.status',
  'vault.create',
  'vault.unlock',
  'vault.recover',
]);

/** Allowed while there is no vault, or none that this computer can open. */
const RESTORE_METHODS: ReadonlySet<string> = new Set<IpcCallName>([
  'backup.chooseFile',
  'backup.verify',
  'backup.restore',
  'backup.cancelRestore',
]);

export function changesData(namespace: string, method: string): boolean {
  const name = `${namespace}.${method}`;
  if (DATA_METHODS.has(name)) return true;
  return DATA_NAMESPACES.has(namespace) && !READ_METHODS.has(method) && !READS.has(name);
}

export interface GuardedSession {
  readonly isUnlocked: boolean;
  status(): Promise<SessionStatus>;
}

/** `method` is the full name, such as "tasks.create". */
export async function assertAccessAllowed(session: GuardedSession, method: string): Promise<void> {
  if (session.isUnlocked || ALLOWED_WHILE_LOCKED.has(method)) return;
  if (RESTORE_METHODS.has(method)) {
    const { state } = await session.status();
    if (state === 'uninitialized' || state === 'recovery_required') return;
  }
  throw new DomainError(ErrorCode.LOCKED, 'QOR is locked');
}
