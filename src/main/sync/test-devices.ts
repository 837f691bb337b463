/*
 * Runs several simulated devices in one process, each with its own database, services and file
 * contents in memory, and replicates rows between them by direct calls. A device is opened new or
 * from a backup; a pull then reads the receiver's cursor, asks the sender for one batch after
 * another and applies each. Settling repeats such pulls among a group until nothing more is
 * written, after which the rows of two devices can be compared as text. The devices draw their
 * time from one shared counter, so the order in which they act decides their times. Pulls carry
 * rows only, not the contents of stored files.
 */
import { createHash, randomUUID } from 'node:crypto';
import { DomainError, ErrorCode } from '@qor/core/errors';
import { createFontMetrics } from '@qor/office/font-metrics';
import { allBytes, type ByteSource } from '../base/byte-source';
import { Mutex } from '../base/mutex';
import { createPaths } from '../base/paths';
import { AppStateStore } from '../database/app-state-store';
import type { Database } from '../database/connection';
import { imageOf, openTestDatabase } from '../database/test-database';
import { FileStore, type StoredFile } from '../files/file-store';
import { listStoredFiles } from '../files/stored-files';
import { AttachmentService } from '../modules/attachments/attachment-service';
import { DocumentFileService } from '../modules/documents/document-file-service';
import { DocumentRepository } from '../modules/documents/document-repository';
import { DocumentService } from '../modules/documents/document-service';
import { ChoiceListService } from '../modules/labels/choice-list-service';
import { ClassificationOptionService } from '../modules/labels/classification-option-service';
import { ClassificationService } from '../modules/labels/classification-service';
import { DocumentTypeService } from '../modules/labels/document-type-service';
import { TagService } from '../modules/labels/tag-service';
import { AccountService } from '../modules/settings/account-service';
import { StorageService } from '../modules/storage/storage-service';
import { TaskRepository } from '../modules/tasks/task-repository';
import { TaskService } from '../modules/tasks/task-service';
import { ReportTemplateService } from '../modules/templates/report-template-service';
import { TemplateService } from '../modules/templates/template-service';
import { WorkspaceService } from '../modules/workspaces/workspace-service';
import type { SyncBatch } from './change-log';
import type { BatchLimits } from './outgoing-batch';
import { forgetEpoch, SyncStore } from './sync-store';
import { SYNC_TABLES } from './sync-tables';

/**
 * A fixed start, so that times do not depend on when a test runs.
 */
let ticks = Date.UTC(2026, 0, 15);

/**
 * Moves the time of every open device at once, as each adds its own offset to the same counter.
 */
export function passTime(ms: number): void {
  ticks += ms;
}

/** The stored files of a test, without their encryption and without a disk. */
class FilesInMemory extends FileStore {
  readonly contents: Map<string, Buffer>;

  constructor(contents: Iterable<[string, Buffer]> = []) {
    super({ filesDir: '', fileKey: Buffer.of(), fileLock: new Mutex() });
    this.contents = new Map(contents);
  }

  /** Nobody looks into these files, so the name of one does for its content. */
  override add<T>(sourcePath: string, register: (file: StoredFile) => T | Promise<T>): Promise<T> {
    // The path serves as name and as bytes, so two files added from the same path have equal
    // hashes but different ids.
    return this.addContent(sourcePath, Buffer.from(sourcePath), register);
  }

  override async addContent<T>(
    fileName: string,
    bytes: Uint8Array,
    register: (file: StoredFile) => T | Promise<T>,
  ): Promise<T> {
    const sha256 = createHash('sha256').update(bytes).digest('hex');
    const file = { id: randomUUID(), fileName, sizeBytes: bytes.length, sha256 };
    // Registered before the content is kept: if `register` throws, no content without a row stays
    // behind. While it runs, `has` still answers false for the new id.
    const result = await register(file);
    // A copy, so that a caller who reuses its bytes does not alter the stored file.
    this.contents.set(file.id, Buffer.from(bytes));
    return result;
  }

  override async put(id: string, plain: ByteSource): Promise<void> {
    // Keeps the id it is given, where `addContent` draws a new one, and replaces content already
    // under that id.
    this.contents.set(id, await allBytes(plain));
  }

  override async has(id: string): Promise<boolean> {
    return this.contents.has(id);
  }

  override async read(id: string): Promise<Buffer> {
    const content = this.contents.get(id);
    // Only a missing id gets here. An empty file is still a Buffer, which is truthy.
    if (!content) throw new DomainError(ErrorCode.FILE_CORRUPTED, 'The file is damaged or missing');
    return content;
  }

  override async *plain(id: string) {
    // One single chunk. For a missing file the error comes with the first chunk asked for, not
    // with the call.
    yield await this.read(id);
  }

  override async discard(ids: Iterable<string>): Promise<void> {
    for (const id of ids) this.contents.delete(id);
  }
}

/** What a backup of a test device holds. */
interface TestBackup {
  image: Buffer;
  contents: [string, Buffer][];
  /** The user put the files in place, and not the program. */
  isCopied?: true;
}

/**
 * A computer with a vault in memory, new or restored from a backup. All share one time that moves whenever it is
 * read, each `aheadMs` off.
 */
export function openTestDevice(id: string, aheadMs = 0, backup?: TestBackup) {
  // Two readings never agree: at a counter of 100, a device 5000 ahead reads 5101, and the next
  // one without an offset reads 102.
  const now = () => ++ticks + aheadMs;
  const db = openTestDatabase({ image: backup?.image });
  // Must precede the `SyncStore`, whose constructor draws a new epoch where none is stored. A
  // copied backup keeps its epoch, so the store has to notice from other devices that its numbers
  // began again.
  if (backup && !backup.isCopied) forgetEpoch(db);
  const stateStore = new AppStateStore(db);
  const sync = new SyncStore({ db, stateStore, now, node: id });
  const documentTypes = new DocumentTypeService({ db, now });
  const workspaces = new WorkspaceService({ db, now, documentTypes });
  // Before `personalId` is read below, which counts on the workspace being there.
  workspaces.ensurePersonal();
  const taskRepository = new TaskRepository({ db, now });
  const documentRepository = new DocumentRepository({ db, now });
  const documents = new DocumentService({ db, now, repository: documentRepository });

  const fileStore = new FilesInMemory(backup?.contents);
  const withFiles = { db, now, fileStore, metrics: () => createFontMetrics(() => null) };
  const attachments = new AttachmentService({ ...withFiles, taskRepository });
  const documentFiles = new DocumentFileService({ ...withFiles, documents, documentRepository });
  const account = new AccountService({ stateStore });
  const choiceLists = new ChoiceListService({ db, now });
  const namedFiles = () => new Set(listStoredFiles(db).map((file) => file.id));
  return {
    id,
    aheadMs,
    db,
    now,
    sync,
    personalId: sync.personalId()!,
    workspaces,
    documentTypes,
    tags: new TagService({ db, now }),
    classifications: new ClassificationService({ db, now }),
    options: new ClassificationOptionService({ db, now }),
    tasks: new TaskService({ db, now, repository: taskRepository }),
    documents,
    fileStore,
    attachments,
    documentFiles,
    templates: new TemplateService({ ...withFiles, documents, documentFiles, account, choiceLists }),
    reportTemplates: new ReportTemplateService(withFiles),
    storage: new StorageService({
      ...withFiles,
      paths: createPaths(''),
      fileLock: new Mutex(),
      attachments,
      documentFiles,
    }),
    /** The first column of what a query finds. */
    column: <Value = string>(sql: string, ...values: string[]) =>
      db
        .prepare<Value>(sql)
        .pluck()
        .all(...values),
    backUp: (): TestBackup => {
      // Contents that no row names are left out. Nothing is awaited between this and the image, so
      // both show the same state.
      const named = namedFiles();
      return { image: imageOf(db), contents: [...fileStore.contents].filter(([file]) => named.has(file)) };
    },
    namedFiles,
  };
}
export type TestDevice = ReturnType<typeof openTestDevice>;
type Side = Pick<TestDevice, 'id' | 'sync'>;

/** The batches that answer one pull, each made only when it is asked for, as they are after their way as JSON. */
export function* batchesFor(to: Side, from: Side, limits?: BatchLimits): Generator<SyncBatch> {
  // `more` starts as true, so even a receiver that is up to date gets one batch, and applying it
  // records the time of the pull.
  for (let cursor = to.sync.received(from.id), more = true; more; ) {
    const batch = from.sync.changesSince(cursor, limits);
    // Gives the receiver objects of its own and drops undefined fields, as a real transfer would.
    yield JSON.parse(JSON.stringify(batch));
    // The epoch has to come from the batch. If the sender's is new, the old one would make each
    // request start from zero again, and a limited pull might never end. With 55 entries and a
    // first batch up to 40, the second request asks since 40 and ends the loop.
    cursor = { epoch: batch.epoch, since: batch.upTo };
    more = batch.more;
  }
}

/** One whole pull. Answers how many changes it wrote. */
export function pull(to: Side, from: Side, limits?: BatchLimits): number {
  let applied = 0;
  // Each batch is applied before the generator makes the next one.
  for (const batch of batchesFor(to, from, limits)) applied += to.sync.apply(from.id, batch).applied;
  return applied;
}

/** Everybody pulls from everybody until a round writes nothing. */
export function settle(...devices: Side[]): void {
  for (let round = 0; round < 10; round++) {
    // Pulls run one after another, so later ones in a round already see what earlier ones wrote.
    // Three devices make six pulls.
    const written = devices.flatMap((to) => devices.map((from) => (to === from ? 0 : pull(to, from))));
    // Rest shows only in a round that writes nothing, so at most nine of the ten rounds may write.
    if (written.every((count) => count === 0)) return;
  }
  throw new Error('The devices keep sending each other changes');
}

/** Every synchronised row with all its columns, in a form that is the same on devices that are in step. */
export function contentOf(db: Database, exceptWorkspaces: readonly string[] = []): Record<string, string[]> {
  // Each device has its own id for this workspace, so it is replaced by one word wherever it
  // occurs in a row's text, before the rows are sorted; otherwise it could change their order.
  const personalId = db.prepare<string>("SELECT id FROM workspaces WHERE kind = 'personal'").pluck().get()!;
  // Tells the workspace of rows that have no `workspace_id` column. Table and key are joined
  // without a separator, and the lookup below has to join them alike.
  const log = db.prepare<[string, string]>('SELECT table_name || row_key, workspace_id FROM sync_rows').raw();
  const workspaceOf = new Map(log.all());
  // The last two tables travel inside their tasks and so are missing from `SYNC_TABLES`, yet have
  // to agree as well.
  const names = [...SYNC_TABLES.map(({ name }) => name), 'task_tags', 'task_options'];
  const rowsOf = (table: string) =>
    db
      .prepare<{ id?: string; document_id?: string; workspace_id?: string }>(`SELECT * FROM ${table}`)
      .all()
      .filter((row) => {
        // The row's own column goes first, then the log, by `document_id` where a table has no
        // `id`. A row found in neither way counts as belonging to no workspace.
        const home = row.workspace_id ?? workspaceOf.get(table + (row.id ?? row.document_id));
        return !exceptWorkspaces.includes(home ?? '');
      })
      .map((row) => JSON.stringify(row).replaceAll(personalId, 'personal'))
      .sort();
  return Object.fromEntries(names.map((name) => [name, rowsOf(name)]));
}
