import { DomainError, ErrorCode } from '@qor/core/errors';
import type { IpcCallName, IpcMethod, IpcNamespace } from '../../shared/ipc-channels';
import type { SessionStatus } from '../../shared/records/session';

/**
 * Whether a call changes data, upon which the window loads everything again. Were a call that only reads named as a
 * change, the window would load for ever. A design is only a draft until it is saved.
 */
const CHANGES_DATA: { readonly [N in IpcNamespace]: Readonly<Record<IpcMethod<N>, boolean>> } = {
  app: { info: false, startup: false },
  about: { get: false, open: false },
  update: {
    state: false,
    check: false,
    download: false,
    install: false,
    later: false,
    dismiss: false,
    setAutomatic: false,
  },
  vault: {
    status: false,
    create: false,
    confirmRecoveryKey: false,
    unlock: false,
    recover: false,
    lock: false,
    setPassword: false,
    removePassword: false,
    revealRecoveryKey: false,
  },
  settings: { get: false, update: false },
  workspaces: { list: false, create: true, update: true, remove: true, details: false },
  statuses: { create: true, update: true, reorder: true, remove: true },
  tags: { create: true, update: true, remove: true },
  classifications: { create: true, update: true, remove: true },
  classificationOptions: { create: true, update: true, remove: true },
  tasks: {
    list: false,
    get: false,
    create: true,
    update: true,
    move: true,
    remove: true,
    restore: true,
    history: false,
  },
  attachments: { list: false, add: true, view: false, saveAs: false, remove: true },
  documentTypes: { create: true, update: true, remove: true },
  documents: {
    list: false,
    get: false,
    create: true,
    update: true,
    remove: true,
    restore: true,
    history: false,
    importFiles: true,
    exportFiles: false,
  },
  documentStatuses: { create: true, update: true, remove: true },
  choiceLists: { list: false, create: true, update: true, addItem: true, remove: true },
  documentReminders: { list: false, add: true, remove: true },
  tables: { read: false, render: false, save: false },
  reports: { get: false, log: false, task: false },
  reportTemplates: {
    list: false,
    design: false,
    keepDesign: false,
    edit: false,
    undo: false,
    redo: false,
    save: true,
    discardDesign: false,
    preview: false,
    add: true,
    replaceFile: true,
    versions: false,
    restoreVersion: true,
    clearVersions: true,
    remove: true,
    saveFile: false,
    render: false,
    exportReport: false,
  },
  documentFiles: { list: false, add: true, view: false, saveAs: false, remove: true },
  templates: {
    list: false,
    get: false,
    preview: false,
    importFiles: true,
    importDropped: true,
    replaceFile: true,
    useOriginal: true,
    convert: true,
    duplicate: true,
    versions: false,
    restoreVersion: true,
    clearVersions: true,
    design: false,
    keepDesign: false,
    edit: false,
    editWord: false,
    undo: false,
    redo: false,
    save: true,
    discardDesign: false,
    render: false,
    update: true,
    remove: true,
    restore: true,
    saveAs: false,
    entered: false,
    generate: true,
    regenerate: true,
  },
  account: { get: false, updateProfile: true },
  storage: { get: false, files: false, remove: true, compact: false },
  lan: {
    state: false,
    setVisible: false,
    newCode: false,
    rename: false,
    setReceive: false,
    discover: false,
    scan: false,
    cancelScan: false,
    firewall: false,
    openFirewall: false,
    probe: false,
    pair: false,
    answer: false,
    forget: false,
    sendWorkspace: false,
  },
  print: { setup: false, paper: false, pdf: false },
  dashboard: { overview: false, documents: false, workspace: false, period: false, calendar: false },
  activity: { list: false },
  focus: {
    state: false,
    start: false,
    pause: false,
    stop: false,
    skip: false,
    selectPhase: false,
    linkTask: false,
    complete: true,
    rest: false,
    queue: false,
    history: false,
  },
  backup: {
    list: false,
    state: false,
    create: false,
    exportTo: false,
    exportWorkspace: false,
    importWorkspace: true,
    chooseFile: false,
    verify: false,
    restore: false,
    cancelRestore: false,
    openFolder: false,
  },
};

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
  const calls: Readonly<Record<string, Readonly<Record<string, boolean>>>> = CHANGES_DATA;
  return calls[namespace]?.[method] ?? false;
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
