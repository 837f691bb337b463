/*
 * Builds the services that work on an unlocked vault, and starts and stops those that run by the
 * clock. AppSession calls createServices once its database is open, passes the result to
 * startTimers, and hands it to stopServices before it closes that database. Shared pieces such as
 * the state store, the file store and the task repository are built first and passed into the
 * services that need them, so the order of construction follows the dependencies. Events,
 * notifications and errors leave through optional hooks; without a hook they are dropped.
 */
import { DeveloperService } from '../account/developer-service';
import { BackupService } from '../backup/backup-service';
import { Mutex } from '../base/mutex';
import type { AppNotification } from '../base/notification';
import type { AppPaths } from '../base/paths';
import { AppStateStore } from '../database/app-state-store';
import type { Database } from '../database/connection';
import { FileStore } from '../files/file-store';
import type { LanOptions } from '../lan/lan-service';
import { ActivityService } from '../modules/activity/activity-service';
import { AttachmentService } from '../modules/attachments/attachment-service';
import { DashboardService } from '../modules/dashboard/dashboard-service';
import { DocumentFileService } from '../modules/documents/document-file-service';
import { DocumentReminderService } from '../modules/documents/document-reminder-service';
import { DocumentRepository } from '../modules/documents/document-repository';
import { DocumentService } from '../modules/documents/document-service';
import { FocusService } from '../modules/focus/focus-service';
import { ChoiceListService } from '../modules/labels/choice-list-service';
import { ClassificationOptionService } from '../modules/labels/classification-option-service';
import { ClassificationService } from '../modules/labels/classification-service';
import { DocumentStatusService } from '../modules/labels/document-status-service';
import { DocumentTypeService } from '../modules/labels/document-type-service';
import { TagService } from '../modules/labels/tag-service';
import { ReminderScheduler } from '../modules/reminders/reminder-scheduler';
import { ReportService } from '../modules/reports/report-service';
import { AccountService } from '../modules/settings/account-service';
import { PrintService } from '../modules/settings/print-service';
import { SettingsService } from '../modules/settings/settings-service';
import { StorageService } from '../modules/storage/storage-service';
import { TableService } from '../modules/tables/table-service';
import { TaskRepository } from '../modules/tasks/task-repository';
import { TaskService } from '../modules/tasks/task-service';
import { ReportTemplateService } from '../modules/templates/report-template-service';
import { TemplateService } from '../modules/templates/template-service';
import { WorkspaceService } from '../modules/workspaces/workspace-service';
import { createSystemFontMetrics } from '../office/system-fonts';
import type { ScryptParams } from '../security/password-key';
import type { SecureStorage, Vault } from '../security/vault';
import type { SessionHooks } from './session';
import { createLan, shareFocus } from './session-lan';

/**
 * The database must be open and the vault unlocked by now. Both still belong to the caller: when
 * createServices rejects, AppSession closes the database and locks the keys.
 */
export interface ServiceParts {
  db: Database;
  vault: Vault;
  paths: AppPaths;
  now: () => number;
  appVersion: string;
  scryptParams: ScryptParams | undefined;
  accountClient: ConstructorParameters<typeof DeveloperService>[0]['client'];
  secureStorage: SecureStorage;
  lanOptions: LanOptions;
  hooks: SessionHooks;
  /**
   * A function and not a value, because the lock can come and go many times while the same
   * services live on.
   */
  isUnlocked(): boolean;
  isScreenLocked(): boolean;
}

/**
 * Derived from the returned object, so a service added there shows up on the session without a
 * second list to keep in step.
 */
export type SessionServices = Awaited<ReturnType<typeof createServices>>;

/** Every service of the open vault, around one database and one file lock. */
export async function createServices(parts: ServiceParts) {
  const { db, vault, paths, now, appVersion, scryptParams, accountClient, hooks, isUnlocked } = parts;
  // Shared by the file store, the backups and the storage service. It is also returned, because
  // closing queues an empty task on it to wait for whatever still holds it.
  const fileLock = new Mutex();
  const stateStore = new AppStateStore(db);
  const settings = new SettingsService({ stateStore });
  const taskRepository = new TaskRepository({ db, now });
  // Asks the vault for its file key at once, which is why unlocking has to come before this
  // function.
  const fileStore = new FileStore({ filesDir: paths.files, fileKey: vault.fileKey(), fileLock });
  // Finished before the store is handed to a service. A failure here makes the whole opening fail.
  await fileStore.initialize();

  const labels = { db, now };
  // The function itself is handed on here, not the result of a call.
  const metrics = createSystemFontMetrics;
  const documentTypes = new DocumentTypeService(labels);
  const documentRepository = new DocumentRepository({ db, now });
  const documents = new DocumentService({ db, now, repository: documentRepository });
  const workspaces = new WorkspaceService({ db, now, documentTypes });
  // A new database has to leave here with a workspace in it, since tasks are created inside one.
  workspaces.ensurePersonal();
  const tasks = new TaskService({ db, now, repository: taskRepository });
  const dashboard = new DashboardService({ db, now, taskRepository, documentRepository, settings });
  // Settings are read at the moment of the notification, so a change counts from the next one on.
  // Without a notify hook they are not read at all.
  const notify = (notification: AppNotification) => hooks.notify?.(notification, settings.get());
  const documentFiles = new DocumentFileService({
    db,
    now,
    documents,
    documentRepository,
    fileStore,
    metrics,
  });
  const account = new AccountService({ stateStore });
  const choiceLists = new ChoiceListService(labels);
  const attachments = new AttachmentService({ db, now, taskRepository, fileStore, metrics });
  const backup = new BackupService({
    db,
    vault,
    paths,
    settings,
    fileLock,
    now,
    appVersion,
    scryptParams,
    onProgress: (progress) => hooks.emit?.('backup:progress', progress),
    // A scheduled backup fails with no caller waiting for it, so the error goes to the log.
    onError(error) {
      hooks.logError?.('scheduled-backup', error);
      // The window asks again whether there is something to tell.
      hooks.emit?.('data:changed', undefined);
    },
  });
  // Comes after the backup service, which it is given. The answer may be empty, hence the checks
  // on `lan` further down.
  const lan = await createLan({ ...parts, stateStore, fileStore, backup });
  const focus = new FocusService({
    db,
    now,
    stateStore,
    settings,
    taskRepository,
    tasks,
    // The timer runs on behind a lock, but its state is not sent to the window. A start while
    // locked emits nothing; a pause after the unlock emits `focus:changed`.
    onChange: (state) => {
      if (isUnlocked()) hooks.emit?.('focus:changed', state);
    },
    // Not held back by the lock, unlike the state above: the end of a phase is passed to the
    // notify hook either way.
    onPhaseEnd: (phase, { continues }) => notify({ type: 'phase_end', phase, continues }),
    onSuspended: () => notify({ type: 'focus_suspended' }),
  });
  if (lan) shareFocus(focus, lan);

  return {
    db,
    fileLock,
    fileStore,
    settings,
    account,
    developer: new DeveloperService({ stateStore, client: accountClient, now }),
    activity: new ActivityService({ db }),
    attachments,
    documents,
    documentTypes,
    documentFiles,
    printing: new PrintService({ stateStore }),
    reports: new ReportService({ db, now }),
    documentStatuses: new DocumentStatusService(labels),
    documentReminders: new DocumentReminderService({ db, now, repository: documentRepository }),
    choiceLists,
    tables: new TableService({ metrics }),
    templates: new TemplateService({
      db,
      now,
      fileStore,
      documents,
      documentFiles,
      account,
      metrics,
      choiceLists,
    }),
    reportTemplates: new ReportTemplateService({ db, now, fileStore, metrics }),
    storage: new StorageService({ db, now, paths, fileStore, fileLock, attachments, documentFiles }),
    workspaces,
    tags: new TagService(labels),
    classifications: new ClassificationService(labels),
    classificationOptions: new ClassificationOptionService(labels),
    tasks,
    dashboard,
    focus,
    reminders: new ReminderScheduler({ db, now, settings, notify, isScreenLocked: parts.isScreenLocked }),
    backup,
    lan,
    sync: lan?.sync ?? null,
  };
}

/** Starts everything that works by the clock. Answers the end of the backup schedule's first round. */
export function startTimers(
  { focus, reminders, lan, backup }: SessionServices,
  hooks: SessionHooks,
): Promise<void> {
  // By now the session already holds the services, so an error thrown from here would reject the
  // opening with the vault open. That is why the failures of reminders and lan below are logged
  // instead.
  focus.startTicking();
  try {
    reminders.start();
  } catch (error) {
    // On a full disk no reminder can be marked as shown; the next look tries again.
    hooks.logError?.('reminders', error);
  }
  // Not awaited: opening the vault does not wait for the network, and a late failure ends in the
  // log.
  lan?.start().catch((error) => hooks.logError?.('lan', error));
  // The session keeps this promise as `scheduledBackup` and awaits it when closing, so the
  // database is not closed under a first round that is still running.
  return backup.startSchedule();
}

/** The focus timer goes last: it saves itself paused. */
export function stopServices({ lan, reminders, backup, focus }: SessionServices): void {
  // Nothing is awaited here, because closeNow closes the database directly after this call. The
  // database must still be open, as the focus timer writes to it.
  lan?.dispose();
  reminders.dispose();
  backup.dispose();
  focus.dispose();
}
