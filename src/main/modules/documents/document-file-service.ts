import { lstat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { DocumentStatus, titleFromFileName } from '@qor/core/documents';
import { DomainError, ErrorCode } from '@qor/core/errors';
import { extensionOf, fileNameFromTitle } from '@qor/core/file-names';
import type { FontMetrics } from '@qor/office/font-metrics';
import type { ValidPayload } from '../../../shared/ipc-contract';
import type { DocumentExport, DocumentImport, FileFailure } from '../../../shared/records/documents';
import type { DocumentFileRecord, StoredFileView } from '../../../shared/records/files';
import { choiceError, fileErrorCode, isDiskFull } from '../../base/file-errors';
import type { Database } from '../../database/connection';
import { type AuditedRecord, insertRecord, requireRecord, softDelete } from '../../database/records';
import { prepared } from '../../database/statements';
import { sanitizeFileName } from '../../files/file-names';
import type { FileStore, StoredFile } from '../../files/file-store';
import { viewFile } from '../attachments/view-file';
import type { DocumentRepository } from './document-repository';
import type { DocumentService } from './document-service';

/** Older records of a made document do not name its file, which was written at the same moment. */
const SAME_MOMENT_MS = 1000;

const LIST_SQL = `
SELECT file.id, file.file_name AS fileName, file.size_bytes AS sizeBytes, file.created_at AS createdAt,
  made.document_id IS NOT NULL AND CASE WHEN made.file_id IS NULL
    THEN abs(file.created_at - made.created_at) <= ${SAME_MOMENT_MS}
    ELSE made.file_id = file.id END AS isMade
FROM document_files AS file LEFT JOIN generated_documents AS made ON made.document_id = file.document_id
WHERE file.document_id = ? AND file.deleted_at IS NULL
ORDER BY file.created_at DESC, file.rowid DESC`;

type StoredDocumentFile = Omit<DocumentFileRecord, 'isMade'> & { isMade: number };

/** The files of a document, newest first. */
function listDocumentFiles(db: Database, documentId: string): DocumentFileRecord[] {
  return prepared<StoredDocumentFile>(db, LIST_SQL)
    .all(documentId)
    .map((file) => ({ ...file, isMade: file.isMade === 1 }));
}

/** The first path for a name in a folder that no file has: "a.pdf", "a (2).pdf", "a (3).pdf" and so on. */
async function freePath(folder: string, fileName: string): Promise<string> {
  const extension = extensionOf(fileName);
  const base = fileName.slice(0, fileName.length - extension.length);
  let path = join(folder, fileName);
  for (let number = 2; await exists(path); number++) path = join(folder, `${base} (${number})${extension}`);
  return path;
}

const exists = (path: string) =>
  lstat(path).then(
    () => true,
    () => false,
  );

interface DocumentFileRow extends AuditedRecord {
  documentId: string;
  fileName: string;
  sizeBytes: number;
  sha256: string;
}

interface Dependencies {
  db: Database;
  now: () => number;
  documents: DocumentService;
  documentRepository: DocumentRepository;
  fileStore: FileStore;
  metrics: () => FontMetrics;
}

/** The files of documents. A new version of a letter is one more file. */
export class DocumentFileService {
  readonly #db: Database;
  readonly #now: () => number;
  readonly #documents: DocumentService;
  readonly #documentRepository: DocumentRepository;
  readonly #fileStore: FileStore;
  readonly #metrics: () => FontMetrics;
  #imports = 0;

  constructor({ db, now, documents, documentRepository, fileStore, metrics }: Dependencies) {
    this.#db = db;
    this.#now = now;
    this.#documents = documents;
    this.#documentRepository = documentRepository;
    this.#fileStore = fileStore;
    this.#metrics = metrics;
  }

  /** Whether papers are being taken over: those that are still to come would be missing. */
  get isImporting(): boolean {
    return this.#imports > 0;
  }

  list({ documentId }: { documentId: string }): DocumentFileRecord[] {
    return listDocumentFiles(this.#db, documentId);
  }

  require(id: string): DocumentFileRow {
    return requireRecord<DocumentFileRow>(this.#db, 'document_files', id);
  }

  async add(documentId: string, path: string): Promise<{ id: string }> {
    this.#documentRepository.require(documentId);
    return this.#fileStore.add(path, (file) => this.register(documentId, file));
  }

  /** Gives a stored file to a document, as a part of the transaction of whoever stored it. */
  register(documentId: string, file: StoredFile): { id: string } {
    return this.#db.transaction(() => {
      const document = this.#documentRepository.require(documentId);
      insertRecord(this.#db, 'document_files', { ...file, documentId }, this.#now());
      this.#documentRepository.addHistory(document, { action: 'file_added', newValue: file.fileName });
      return { id: file.id };
    })();
  }

  /** Takes existing papers over: every file becomes an archived document. */
  async importFiles(
    payload: ValidPayload<'documents', 'importFiles'>,
    paths: readonly string[],
  ): Promise<DocumentImport> {
    const ids: string[] = [];
    const failed: FileFailure[] = [];
    this.#imports += 1;
    try {
      for (const path of paths) {
        // The stored name is cut, and with it what tells one annex from the next.
        const title = titleFromFileName(basename(path));
        try {
          ids.push(
            await this.#fileStore.add(path, (file) => this.#createDocument({ ...payload, title }, file)),
          );
        } catch (error) {
          const code = importFailure(error, path);
          if (!code) throw error;
          failed.push({ fileName: basename(path), code });
        }
      }
    } finally {
      this.#imports -= 1;
    }
    return { ids, failed };
  }

  /** A copy is named after its document, which says more than the name of a scan. */
  exportFile(id: string): { fileName: string } {
    const { documentId, fileName } = this.require(id);
    const { title } = this.#documentRepository.require(documentId);
    // Another computer may have sent a name with folders in it.
    return { fileName: fileNameFromTitle(title, extensionOf(sanitizeFileName(fileName))) };
  }

  async view({ id }: { id: string }): Promise<StoredFileView> {
    const { documentId, fileName, sizeBytes } = this.require(id);
    const { title } = this.#documentRepository.require(documentId);
    const file = { fileStore: this.#fileStore, metrics: this.#metrics, id, fileName, sizeBytes };
    return { title, ...(await viewFile(file)) };
  }

  async saveAs(id: string, destination: string): Promise<void> {
    this.require(id);
    await this.#fileStore.saveAs(id, destination);
  }

  /** Copies every file of the documents into a folder, past those that fail and without replacing any there. */
  async exportAll(documentIds: readonly string[], folder: string): Promise<DocumentExport> {
    let count = 0;
    const failed: FileFailure[] = [];
    for (const documentId of documentIds) {
      for (const { id, fileName } of this.list({ documentId })) {
        try {
          await this.saveAs(id, await freePath(folder, this.exportFile(id).fileName));
          count += 1;
        } catch (error) {
          const reason = choiceError(error, folder);
          const other = isDiskFull(reason) ? ErrorCode.DISK_FULL : ErrorCode.FILE_UNREADABLE;
          failed.push({ fileName, code: reason instanceof DomainError ? reason.code : other });
        }
      }
    }
    return { count, failed };
  }

  /** The content is gone for good, unlike that of a removed document. */
  async remove({ id }: { id: string }): Promise<void> {
    const { documentId, fileName } = this.require(id);
    const document = this.#documentRepository.require(documentId);
    const unregister = this.#db.transaction(() => {
      softDelete(this.#db, 'document_files', id, this.#now());
      this.#documentRepository.addHistory(document, { action: 'file_removed', oldValue: fileName });
    });
    await this.#fileStore.remove(id, () => unregister());
  }

  #createDocument(
    fields: ValidPayload<'documents', 'importFiles'> & { title: string },
    file: StoredFile,
  ): string {
    return this.#db.transaction(() => {
      const { id } = this.#documents.create({ ...fields, status: DocumentStatus.ARCHIVED });
      this.register(id, file);
      return id;
    })();
  }
}

/** Null for a failure that is none of a file. */
function importFailure(error: unknown, path: string): ErrorCode | null {
  if (error instanceof DomainError) return error.code;
  // The files before it are in: whoever is told only to make room and try again would have them twice.
  if (isDiskFull(error)) return ErrorCode.DISK_FULL;
  const { path: failedPath, syscall } = (error ?? {}) as NodeJS.ErrnoException;
  // Storing a file reads nothing but its source.
  const isOfSource = fileErrorCode(error) !== null && (failedPath === path || syscall === 'read');
  return isOfSource ? ErrorCode.FILE_UNREADABLE : null;
}
