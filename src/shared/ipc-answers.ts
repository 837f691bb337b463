/*
 * Maps every call, by namespace and method, to the type of its successful answer, and every event
 * to what it carries. Both maps pass through a helper type that hands them back unchanged but
 * holds their keys against the channel names, so a forgotten name stops compilation. A failed call
 * has no entry of its own: it comes back as the `ok: false` side of `IpcResult`, so `ok` has to be
 * tested before `data` can be read. All of this is types, with no check of an answer at run time.
 */
import type { Profile } from '@qor/core/account';
import type { ErrorCode, ErrorDetails } from '@qor/core/errors';
import type { ReportField } from '@qor/core/report-files';
import type { Settings } from '@qor/core/settings';
import type { TemplateField } from '@qor/core/template-fields';
import type { RenderedPages } from '@qor/office/page-model';
import type { ReadSheet } from '@qor/office/tables/read-table';
import type { CalendarTable } from './calendar-table';
import type { IpcEvent, IpcMethod, IpcNamespace } from './ipc-channels';
import type { ActivityList } from './records/activity';
import type { AboutDeveloper, AppInfo, StartupStatus } from './records/app';
import type {
  BackupListItem,
  BackupResult,
  BackupState,
  RestoreResult,
  RestoreSelection,
  RestoreSummary,
  WorkspaceImportResult,
} from './records/backups';
import type { DashboardOverview, DashboardPeriod, DocumentsPanel } from './records/dashboard';
import type { DraftState, FieldProblems, TemplateVersionRecord } from './records/designs';
import type { DialogResult, SaveResult } from './records/dialogs';
import type {
  DocumentDetails,
  DocumentExport,
  DocumentImport,
  DocumentList,
  DocumentReminderRecord,
} from './records/documents';
import type { AttachmentRecord, DocumentFileRecord, StoredFileView } from './records/files';
import type { FocusQueue, FocusSessionEntry, FocusState } from './records/focus';
import type { HistoryEntry } from './records/history';
import type {
  FirewallState,
  FoundDevice,
  LanPairing,
  LanProgress,
  LanRequest,
  LanState,
  ReceivedWorkspace,
  ScanReport,
  SentWorkspace,
} from './records/lan';
import type { PrintSetup } from './records/printing';
import type {
  AddedReportTemplate,
  ReportTemplateDesign,
  ReportTemplateRecord,
} from './records/report-templates';
import type { PeriodReport, TaskReport, WorkLog } from './records/reports';
import type { SessionStatus, ShownRecoveryKey } from './records/session';
import type { SheetPreview } from './records/sheets';
import type { StorageFilePage, StorageRemoval, StorageSummary } from './records/storage';
import type { TaskChange, TaskDetails, TaskList, TaskRemoval } from './records/tasks';
import type {
  ConvertedTemplate,
  EnteredDocument,
  GeneratedDocument,
  TemplateDesign,
  TemplateDetails,
  TemplateImport,
  TemplateListItem,
  TemplatePreview,
} from './records/templates';
import type { UpdateState } from './records/updates';
import type {
  ChoiceListRecord,
  WorkspaceChange,
  WorkspaceDetails,
  WorkspaceRecord,
} from './records/workspaces';

/**
 * Only the new id travels back, not the record, so a caller that wants to show the rest has to ask
 * for it.
 */
interface Created {
  id: string;
}

/**
 * The three calls that the simple lists have in common. Namespaces with more calls add them by
 * intersection, as `statuses` does with `reorder`.
 */
interface LabelAnswers {
  create: Created;
  /**
   * `undefined` stands for success with nothing to hand back. The key is still required, because
   * every method needs an entry.
   */
  update: undefined;
  remove: undefined;
}

/** Compiles only while the answers name exactly the calls that the channels name. */
type AnswerPerCall<
  Answers extends { [N in IpcNamespace]: Record<IpcMethod<N>, unknown> } & {
    /**
     * The `Record` above demands every method that exists; this half turns away names that don't.
     * An unknown namespace or method is mapped to `never`, which an ordinary answer type,
     * `undefined` included, cannot satisfy.
     */
    [N in keyof Answers]: N extends IpcNamespace
      ? { [M in keyof Answers[N]]: M extends IpcMethod<N> ? unknown : never }
      : never;
  },
> = Answers;

/** What every call answers when it succeeds. */
export type IpcAnswers = AnswerPerCall<{
  app: { info: AppInfo; startup: StartupStatus };
  about: { get: AboutDeveloper; open: undefined };
  /**
   * Each call answers with the whole state, the same type that `update:changed` carries, so one
   * handler can serve both.
   */
  update: {
    state: UpdateState;
    check: UpdateState;
    download: UpdateState;
    install: UpdateState;
    later: UpdateState;
    dismiss: UpdateState;
    setAutomatic: UpdateState;
  };
  /**
   * `unlock`, `recover` and `lock` answer nothing; the session's state comes from `status`. A
   * recovery key is in the answer of `create` and `revealRecoveryKey` only.
   */
  vault: {
    status: SessionStatus;
    create: ShownRecoveryKey;
    confirmRecoveryKey: undefined;
    unlock: undefined;
    recover: undefined;
    lock: undefined;
    setPassword: undefined;
    removePassword: undefined;
    revealRecoveryKey: ShownRecoveryKey;
  };
  settings: { get: Settings; update: Settings };
  /**
   * `update` is taken out before it is declared anew: intersecting its `undefined` with an object
   * type would give `never`, not `WorkspaceChange`.
   */
  workspaces: Omit<LabelAnswers, 'update'> & {
    update: WorkspaceChange;
    list: WorkspaceRecord[];
    details: WorkspaceDetails;
  };
  statuses: LabelAnswers & { reorder: undefined };
  tags: LabelAnswers;
  classifications: LabelAnswers;
  classificationOptions: LabelAnswers;
  tasks: {
    list: TaskList;
    get: TaskDetails;
    create: Created;
    update: TaskChange;
    move: TaskChange;
    remove: TaskRemoval;
    restore: undefined;
    history: HistoryEntry[];
  };
  attachments: {
    list: AttachmentRecord[];
    /**
     * A `DialogResult` around the answer has to be unwrapped before the id can be read, unlike the
     * bare `Created` of `documents.create`.
     */
    add: DialogResult<Created>;
    view: StoredFileView;
    saveAs: SaveResult;
    remove: undefined;
  };
  documentTypes: LabelAnswers;
  documents: {
    list: DocumentList;
    get: DocumentDetails;
    create: Created;
    update: undefined;
    remove: undefined;
    restore: undefined;
    history: HistoryEntry[];
    importFiles: DialogResult<DocumentImport>;
    exportFiles: DialogResult<DocumentExport>;
  };
  documentStatuses: LabelAnswers;
  /**
   * `addItem` answers nothing, so the id of the new item is not known from the call itself.
   */
  choiceLists: LabelAnswers & { list: ChoiceListRecord[]; addItem: undefined };
  documentReminders: { list: DocumentReminderRecord[]; add: Created; remove: undefined };
  tables: { read: DialogResult<{ sheets: ReadSheet[] }>; render: RenderedPages; save: SaveResult };
  reports: { get: PeriodReport; log: WorkLog; task: TaskReport };
  reportTemplates: {
    list: ReportTemplateRecord[];
    design: ReportTemplateDesign;
    /**
     * The problems are keyed by field id, as in `DraftState`, but come without the fields or the
     * undo flags.
     */
    keepDesign: { problems: FieldProblems };
    /**
     * `edit`, `undo` and `redo` share one answer, so the caller can replace its draft state whole
     * after any of them. `revision` in it tells previews when to load again.
     */
    edit: DraftState<ReportField>;
    undo: DraftState<ReportField>;
    redo: DraftState<ReportField>;
    save: Created;
    discardDesign: undefined;
    preview: SheetPreview;
    add: DialogResult<AddedReportTemplate>;
    replaceFile: DialogResult<Created>;
    versions: TemplateVersionRecord[];
    restoreVersion: undefined;
    clearVersions: { removed: number };
    remove: undefined;
    saveFile: SaveResult;
    render: RenderedPages;
    exportReport: SaveResult;
  };
  documentFiles: {
    list: DocumentFileRecord[];
    add: DialogResult<Created>;
    view: StoredFileView;
    saveAs: SaveResult;
    remove: undefined;
  };
  templates: {
    list: TemplateListItem[];
    get: TemplateDetails;
    preview: TemplatePreview;
    importFiles: DialogResult<TemplateImport>;
    /**
     * The dropped files come with the call, so the import is answered directly; `importFiles` has
     * the same result inside a `DialogResult`.
     */
    importDropped: TemplateImport;
    replaceFile: DialogResult<ConvertedTemplate>;
    useOriginal: ConvertedTemplate;
    convert: ConvertedTemplate;
    duplicate: Created;
    versions: TemplateVersionRecord[];
    restoreVersion: undefined;
    clearVersions: { removed: number };
    design: TemplateDesign;
    keepDesign: { problems: FieldProblems };
    edit: DraftState<TemplateField>;
    editWord: DraftState<TemplateField>;
    undo: DraftState<TemplateField>;
    redo: DraftState<TemplateField>;
    save: Created;
    discardDesign: undefined;
    render: RenderedPages;
    update: undefined;
    remove: undefined;
    restore: undefined;
    saveAs: SaveResult;
    /**
     * Null is a regular answer here and not a failure, so callers have to handle it on the `ok`
     * side.
     */
    entered: EnteredDocument | null;
    generate: GeneratedDocument;
    regenerate: GeneratedDocument;
  };
  account: { get: { profile: Profile }; updateProfile: undefined };
  storage: {
    get: StorageSummary;
    files: StorageFilePage;
    remove: StorageRemoval;
    compact: { bytes: number };
  };
  /**
   * Calls that change this computer's own settings answer with the whole `LanState`. `lan:changed`
   * carries nothing, so after that event the state has to be asked for with `state`.
   */
  lan: {
    state: LanState;
    setVisible: LanState;
    newCode: LanState;
    rename: LanState;
    setReceive: LanState;
    discover: { devices: FoundDevice[] };
    /**
     * The same type as the `lan:scan` event, so a report can be shown alike whichever way it
     * arrives.
     */
    scan: ScanReport;
    cancelScan: undefined;
    firewall: FirewallState;
    openFirewall: undefined;
    probe: FoundDevice;
    pair: { device: FoundDevice };
    answer: undefined;
    forget: undefined;
    sendWorkspace: SentWorkspace;
  };
  print: { setup: PrintSetup; paper: SaveResult; pdf: SaveResult };
  dashboard: {
    overview: DashboardOverview;
    documents: DocumentsPanel;
    workspace: DashboardOverview;
    period: DashboardPeriod;
    calendar: CalendarTable;
  };
  activity: { list: ActivityList };
  /**
   * Every call that steers the timer answers with the full state, as `focus:changed` does; only
   * `queue` and `history` differ.
   */
  focus: {
    state: FocusState;
    start: FocusState;
    pause: FocusState;
    stop: FocusState;
    skip: FocusState;
    selectPhase: FocusState;
    linkTask: FocusState;
    complete: FocusState;
    rest: FocusState;
    queue: FocusQueue;
    history: FocusSessionEntry[];
  };
  backup: {
    list: BackupListItem[];
    state: BackupState;
    create: BackupResult;
    exportTo: DialogResult<BackupResult>;
    exportWorkspace: DialogResult<BackupResult>;
    importWorkspace: WorkspaceImportResult;
    /**
     * Describes the file before it is opened, such as whether it has a passphrase. The counts of
     * tasks and documents come with the answer of `verify`.
     */
    chooseFile: DialogResult<RestoreSelection>;
    verify: RestoreSummary;
    restore: RestoreResult;
    cancelRestore: undefined;
    openFolder: undefined;
  };
}>;

/**
 * Fails to compile when an event has no entry; one that carries nothing is still listed, as
 * `undefined`.
 */
type PayloadPerEvent<Payloads extends Record<IpcEvent, unknown>> = Payloads;

/** What every event carries. */
export type IpcEvents = PayloadPerEvent<{
  'focus:changed': FocusState;
  'vault:changed': undefined;
  'data:changed': undefined;
  'backup:progress': { percent: number };
  'navigate:task': { taskId: string };
  'navigate:document': { documentId: string };
  'lan:changed': undefined;
  'lan:request': LanRequest;
  'lan:pairing': LanPairing;
  'lan:progress': LanProgress;
  'lan:scan': ScanReport;
  'lan:received': ReceivedWorkspace;
  'update:changed': UpdateState;
  'connection:restored': undefined;
}>;

export interface IpcError {
  code: ErrorCode;
  /** English, for the log; the window has a text of its own for every code. */
  message: string;
  /**
   * May be absent, so a reader has to manage with `code` alone.
   */
  details?: ErrorDetails;
}

/** The envelope of every answer. */
export type IpcResult<Answer = unknown> = { ok: true; data: Answer } | { ok: false; error: IpcError };
