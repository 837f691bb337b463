/*
 * Declares, in types alone, what the IPC handlers can ask of the session and of the services
 * behind it. HandlerSession is the way in: its `services` is null or a full HandlerServices, and
 * serviceOf reads it anew on every call, so a handler must not keep a service from one call to the
 * next. Many services take their methods straight from CallsOf by namespace. Where a method needs
 * other arguments, such as a file path, an interface here declares it in place of the call.
 */
import type { PrintOptions } from '@qor/core/print-options';
import type { FileWarnings } from '@qor/office/page-model';
import type { ReadSheet } from '@qor/office/tables/read-table';
import type { ValidPayload } from '../../shared/ipc-contract';
import type { AboutDeveloper } from '../../shared/records/app';
import type {
  BackupListItem,
  BackupResult,
  BackupState,
  RestoreResult,
  RestoreSelection,
  RestoreSummary,
  WorkspaceImportResult,
} from '../../shared/records/backups';
import type { DocumentExport, DocumentImport } from '../../shared/records/documents';
import type { RememberedPrinter } from '../../shared/records/printing';
import type { AddedReportTemplate } from '../../shared/records/report-templates';
import type { ShownRecoveryKey } from '../../shared/records/session';
import type { ConvertedTemplate, TemplateImport } from '../../shared/records/templates';
import type { Vault } from '../security/vault';
import type { GuardedSession } from './access-gate';
import type { CallsOf } from './call-types';

interface Created {
  id: string;
}

/** A stored file as it leaves the vault: its name is proposed, then a copy is written. */
export interface CopySource {
  exportFile(id: string): { fileName: string };
  saveAs(id: string, destination: string): Promise<void>;
}

/** The files of one kind of owner. */
export interface OwnedFiles extends CopySource {
  add(ownerId: string, filePath: string): Promise<Created>;
}

type StatusCalls = CallsOf<'statuses'>;

/**
 * The calls of the 'statuses' namespace under longer names, which keep them apart from the
 * workspace calls they are joined with in `workspaces`. `delegate` keeps the method name, so it
 * would yield `createStatus` where the namespace has `create`: these need a mapping by hand.
 */
interface StatusService {
  createStatus: StatusCalls['create'];
  updateStatus: StatusCalls['update'];
  reorderStatuses: StatusCalls['reorder'];
  removeStatus: StatusCalls['remove'];
}

/**
 * Paths and folders are arguments of their own beside the payload, so `delegate`, which passes on
 * the payload and nothing else, does not fit these methods.
 */
interface DocumentFileBatches {
  importFiles(
    payload: ValidPayload<'documents', 'importFiles'>,
    filePaths: string[],
  ): Promise<DocumentImport>;
  exportAll(documentIds: string[], folder: string): Promise<DocumentExport>;
}

interface BackupCalls {
  list(): Promise<BackupListItem[]>;
  state(): Promise<BackupState>;
  create(): Promise<BackupResult>;
  suggestedFileName(): string;
  writeTo(destination: string, options: { passphrase?: string }): Promise<BackupResult>;
  writeWorkspace(
    destination: string,
    options: { workspaceId: string; passphrase?: string },
  ): Promise<BackupResult>;
}

interface TemplateFiles extends CopySource {
  importPaths(payload: { workspaceId: string }, filePaths: string[]): Promise<TemplateImport>;
  replaceFile(payload: { id: string }, filePath: string): Promise<ConvertedTemplate>;
}

/**
 * The order of arguments differs: `add` takes the path first, `replaceFile` the payload first.
 * Copies are written by `saveFile`, not `saveAs`, so this is no CopySource.
 */
interface ReportTemplateFiles {
  add(filePath: string, payload: { workspaceId: string }): Promise<AddedReportTemplate>;
  replaceFile(payload: { id: string }, filePath: string): Promise<Created>;
  exportFile(id: string): { fileName: string };
  saveFile(id: string, destination: string): Promise<void>;
  /**
   * Takes the exportReport payload without its title and no destination: the content comes back as
   * bytes, together with the warnings.
   */
  fill(
    content: Omit<ValidPayload<'reportTemplates', 'exportReport'>, 'title'>,
  ): Promise<{ bytes: Uint8Array; found: FileWarnings }>;
}

interface TableFiles {
  read(filePath: string): Promise<ReadSheet[]>;
  render: CallsOf<'tables'>['render'];
  save(destination: string, sheets: ValidPayload<'tables', 'save'>['sheets']): Promise<void>;
}

/** What the handlers need of the services of the open vault. */
export interface HandlerServices {
  readonly settings: CallsOf<'settings'>;
  readonly account: CallsOf<'account'>;
  readonly developer: {
    about(): Promise<AboutDeveloper>;
    linkFor(kind: ValidPayload<'about', 'open'>['kind']): string;
  };
  readonly activity: CallsOf<'activity'>;
  /**
   * The Omit matters: without it the intersection would turn `add` and `saveAs` into overloads,
   * and the compiler would accept the arguments of the contract's call as well as an id with a
   * path.
   */
  readonly attachments: OwnedFiles & Omit<CallsOf<'attachments'>, 'add' | 'saveAs'>;
  readonly documents: Omit<CallsOf<'documents'>, 'importFiles' | 'exportFiles'>;
  readonly documentTypes: CallsOf<'documentTypes'>;
  readonly documentFiles: OwnedFiles & DocumentFileBatches & Omit<CallsOf<'documentFiles'>, 'add' | 'saveAs'>;
  readonly documentStatuses: CallsOf<'documentStatuses'>;
  readonly documentReminders: CallsOf<'documentReminders'>;
  readonly printing: {
    remembered(): RememberedPrinter[];
    remember(name: string, options: PrintOptions): void;
  };
  readonly reports: CallsOf<'reports'>;
  readonly choiceLists: CallsOf<'choiceLists'>;
  readonly storage: CallsOf<'storage'>;
  readonly workspaces: CallsOf<'workspaces'> & StatusService;
  readonly tags: CallsOf<'tags'>;
  readonly classifications: CallsOf<'classifications'>;
  readonly classificationOptions: CallsOf<'classificationOptions'>;
  readonly tasks: CallsOf<'tasks'>;
  readonly dashboard: CallsOf<'dashboard'>;
  readonly focus: CallsOf<'focus'>;
  readonly backup: BackupCalls;
  readonly tables: TableFiles;
  readonly templates: TemplateFiles & Omit<CallsOf<'templates'>, 'importFiles' | 'replaceFile' | 'saveAs'>;
  readonly reportTemplates: ReportTemplateFiles &
    Omit<CallsOf<'reportTemplates'>, 'add' | 'replaceFile' | 'saveFile' | 'exportReport'>;
  /** Null when the store of paired devices cannot be opened. */
  readonly lan: Omit<CallsOf<'lan'>, 'firewall' | 'openFirewall'> | null;
}

/** What the handlers need of the session. */
export interface HandlerSession extends GuardedSession {
  /** Null while no vault is open; another set after every unlock and restore. */
  readonly services: HandlerServices | null;
  readonly paths: { readonly backups: string };
  /**
   * Part of the session and not of the services, so its type lets a handler reach it while
   * `services` is null. `select` needs the path alone; the secrets come with `verify`.
   */
  readonly restore: {
    select(filePath: string): Promise<RestoreSelection>;
    verify(secrets: ValidPayload<'backup', 'verify'>): Promise<RestoreSummary>;
    cancel(): Promise<void>;
  };
  create(): Promise<ShownRecoveryKey>;
  confirmRecoveryKey(): Promise<void>;
  /**
   * A handler gets the vault as the argument of its task, and T carries the task's result back to
   * it.
   */
  withVault<T>(task: (vault: Vault) => Promise<T>): Promise<T>;
  unlock(payload: ValidPayload<'vault', 'unlock'>): Promise<void>;
  recover(payload: ValidPayload<'vault', 'recover'>): Promise<void>;
  /**
   * While `services` is null, serviceOf throws LOCKED, which the router returns as the error of
   * that call.
   */
  lock(): Promise<void>;
  applyRestore(): Promise<RestoreResult>;
  importWorkspace(): Promise<WorkspaceImportResult>;
}
