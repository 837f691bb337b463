/*
 * Lists, adds and removes the reminders of a document. Removal goes through softDelete, and the
 * list leaves out rows that have a deleted_at.
 */
import type { ValidPayload } from '../../../shared/ipc-contract';
import type { DocumentReminderRecord } from '../../../shared/records/documents';
import type { Database } from '../../database/connection';
import { insertRecord, softDelete } from '../../database/records';
import { prepared } from '../../database/statements';
import type { DocumentRepository } from './document-repository';

export class DocumentReminderService {
  readonly #db: Database;
  readonly #now: () => number;
  readonly #repository: DocumentRepository;

  constructor({ db, now, repository }: { db: Database; now: () => number; repository: DocumentRepository }) {
    this.#db = db;
    this.#now = now;
    this.#repository = repository;
  }

  /**
   * Reminders that have fired stay in the list and differ by their firedAt. The document itself is
   * not checked, so an unknown id gives an empty list instead of an error.
   */
  list({ documentId }: { documentId: string }): DocumentReminderRecord[] {
    return prepared<DocumentReminderRecord>(
      this.#db,
      `SELECT id, remind_at AS remindAt, fired_at AS firedAt
       FROM document_reminders WHERE document_id = ? AND deleted_at IS NULL ORDER BY remind_at, id`,
    ).all(documentId);
  }

  /** A moment that has passed is shown at the next look, unlike one of a task. */
  add({ documentId, remindAt }: ValidPayload<'documentReminders', 'add'>): { id: string } {
    // Called only for its error: a removed document, or one in a removed workspace, gets no new
    // reminder.
    this.#repository.require(documentId);
    return { id: insertRecord(this.#db, 'document_reminders', { documentId, remindAt }, this.#now()) };
  }

  remove({ id }: { id: string }): void {
    softDelete(this.#db, 'document_reminders', id, this.#now());
  }
}
