/*
 * Ties files to tasks: a database row holds the name, size and hash, while the file store holds
 * the content under the same id. Adding and removing go through the store, which is handed a
 * callback that changes the row and the task's history in one transaction. Viewing and saving look
 * the row up first and then turn to the store by id. The task is required before any change, so
 * the files of a removed task stay as they are.
 */
import type { FontMetrics } from '@qor/office/font-metrics';
import type { AttachmentRecord, StoredFileView } from '../../../shared/records/files';
import type { Database } from '../../database/connection';
import { type AuditedRecord, insertRecord, requireRecord, softDelete } from '../../database/records';
import { prepared } from '../../database/statements';
import type { FileStore, StoredFile } from '../../files/file-store';
import type { TaskRepository } from '../tasks/task-repository';
import { viewFile } from './view-file';

interface AttachmentRow extends AuditedRecord {
  taskId: string;
  fileName: string;
  sizeBytes: number;
  sha256: string;
}

interface Dependencies {
  db: Database;
  now: () => number;
  taskRepository: TaskRepository;
  fileStore: FileStore;
  /**
   * Passed on as a function, not called here, so each layout can make its own.
   */
  metrics: () => FontMetrics;
}

/** The files of tasks. */
export class AttachmentService {
  readonly #db: Database;
  readonly #now: () => number;
  readonly #taskRepository: TaskRepository;
  readonly #fileStore: FileStore;
  readonly #metrics: () => FontMetrics;

  constructor({ db, now, taskRepository, fileStore, metrics }: Dependencies) {
    this.#db = db;
    this.#now = now;
    this.#taskRepository = taskRepository;
    this.#fileStore = fileStore;
    this.#metrics = metrics;
  }

  /**
   * Oldest first. Files added at the same moment keep the order of their insertion.
   */
  list({ taskId }: { taskId: string }): AttachmentRecord[] {
    return prepared<AttachmentRecord>(
      this.#db,
      `SELECT id, file_name AS fileName, size_bytes AS sizeBytes, created_at AS createdAt
       FROM attachments WHERE task_id = ? AND deleted_at IS NULL ORDER BY created_at, rowid`,
    ).all(taskId);
  }

  require(id: string): AttachmentRow {
    return requireRecord<AttachmentRow>(this.#db, 'attachments', id);
  }

  /**
   * The early check spares the copying of a file for a task that is not there. It doesn't replace
   * the one in `#register`, because the copy takes time.
   */
  async add(taskId: string, path: string): Promise<{ id: string }> {
    this.#taskRepository.require(taskId);
    return this.#fileStore.add(path, (file) => this.#register(taskId, file));
  }

  exportFile(id: string): { fileName: string } {
    return { fileName: this.require(id).fileName };
  }

  async view({ id }: { id: string }): Promise<StoredFileView> {
    const { fileName, sizeBytes } = this.require(id);
    const file = { fileStore: this.#fileStore, metrics: this.#metrics, id, fileName, sizeBytes };
    // The name is the title even when the file can't be shown, so the window has a heading beside
    // the reason.
    return { title: fileName, ...(await viewFile(file)) };
  }

  async saveAs(id: string, destination: string): Promise<void> {
    // An unknown id fails here, before anything is written to the destination.
    this.require(id);
    await this.#fileStore.saveAs(id, destination);
  }

  /** The content is gone for good, unlike that of a removed task. */
  async remove({ id }: { id: string }): Promise<void> {
    const { taskId, fileName } = this.require(id);
    const task = this.#taskRepository.require(taskId);
    // This only prepares the transaction. It runs when the store calls back, and the row and the
    // history entry then change together or not at all.
    const unregister = this.#db.transaction(() => {
      softDelete(this.#db, 'attachments', id, this.#now());
      this.#taskRepository.addHistory(task, 'attachment_removed', fileName);
    });
    await this.#fileStore.remove(id, () => unregister());
  }

  /** The task may have been removed while its file was copied. */
  #register(taskId: string, file: StoredFile): { id: string } {
    // The task is looked up inside the transaction, so it can't vanish between the check and the
    // insert. If the lookup throws, no row and no history entry remain.
    return this.#db.transaction(() => {
      const task = this.#taskRepository.require(taskId);
      insertRecord(this.#db, 'attachments', { ...file, taskId }, this.#now());
      this.#taskRepository.addHistory(task, 'attachment_added', null, file.fileName);
      return { id: file.id };
    })();
  }
}
