/*
 * Gives the document service one place to read documents and their history, and to write history
 * entries. Lists and single records are handed on to the query modules with the present time where
 * they need it. Deleted documents are reached only through findDeleted and revive, in that order.
 * The history is also evidence: isSubmittedByStatus and statusTrail work out from its entries what
 * the document row alone does not tell.
 */
import { ActivitySubject } from '@qor/core/activity';
import { dayOf } from '@qor/core/dates';
import { type DocumentStatus, IS_SENT } from '@qor/core/documents';
import { notFound } from '@qor/core/errors';
import type { DocumentFilter } from '@qor/core/payloads';
import type { DocumentList, DocumentRecord, DocumentWithNotes } from '../../../shared/records/documents';
import type { HistoryEntry } from '../../../shared/records/history';
import type { Database } from '../../database/connection';
import { type AuditedRecord, camelRow } from '../../database/records';
import { prepared } from '../../database/statements';
import { addHistory, type RecordedChange, readHistory } from '../activity/history-rows';
import { SAID_ONCE_SQL } from './document-history';
import { listDocuments, recentDocuments } from './document-list';
import { findDocument } from './document-rows';

/** What the rows that belong to a document are written with. */
export interface DocumentKey {
  id: string;
  workspaceId: string;
}

/** Every query of documents. */
export class DocumentRepository {
  readonly #db: Database;
  readonly #now: () => number;

  constructor({ db, now }: { db: Database; now: () => number }) {
    this.#db = db;
    this.#now = now;
  }

  list(filter: Partial<DocumentFilter>): DocumentList {
    return listDocuments(this.#db, filter, this.#now());
  }

  recent(options: { workspaceId?: string | undefined; limit: number }): DocumentRecord[] {
    return recentDocuments(this.#db, options, this.#now());
  }

  /**
   * Finds live documents only and throws otherwise, so callers also use it as a mere check.
   */
  require(id: string): DocumentWithNotes {
    const document = findDocument(this.#db, id);
    if (!document) throw notFound('document');
    return document;
  }

  findDeleted(id: string): (AuditedRecord & DocumentKey) | null {
    return camelRow<AuditedRecord & DocumentKey>(
      prepared<object>(this.#db, 'SELECT * FROM documents WHERE id = ? AND deleted_at IS NOT NULL').get(id),
    );
  }

  /**
   * Does not look whether the document was deleted at all; the caller finds that out with
   * findDeleted first.
   */
  revive(id: string): void {
    prepared(
      this.#db,
      'UPDATE documents SET deleted_at = NULL, updated_at = ?, version = version + 1 WHERE id = ?',
    ).run(this.#now(), id);
  }

  /** Everything that one change recorded carries one instant: that is how entries are known to belong together. */
  addHistory(document: DocumentKey, ...changes: RecordedChange[]): void {
    // Read once before the loop. With a clock read for each entry, isSubmittedByStatus could no
    // longer match a day to its status by equal createdAt.
    const now = this.#now();
    for (const change of changes) addHistory(this.#db, ActivitySubject.DOCUMENT, document, change, now);
  }

  /**
   * SAID_ONCE_SQL holds back entries that another one already tells, such as the fixed status
   * behind a named one. The other readers here go without it and still see them.
   */
  history(id: string, limit: number): HistoryEntry[] {
    return readHistory(this.#db, ActivitySubject.DOCUMENT, { id, limit, condition: SAID_ONCE_SQL });
  }

  /** Whether a paper got its day of submission with its status: nobody typed it. */
  isSubmittedByStatus({ id, status, submittedOn, createdAt }: DocumentRecord): boolean {
    const changes = readHistory(this.#db, ActivitySubject.DOCUMENT, {
      id,
      limit: -1,
      condition: `entry.action IN ('status', 'submitted_on')`,
    });
    // Entries come newest first, so this is the last change of the day.
    const dated = changes.find(({ action }) => action === 'submitted_on');
    if (dated) {
      // The same instant is not enough, for a day can be typed along with the status. Submitted on
      // 2024-03-16 with 2024-03-11 typed in, the days differ and the answer is false.
      const isOfStatus = changes.some((one) => one.action === 'status' && one.createdAt === dated.createdAt);
      return isOfStatus && submittedOn === dayOf(dated.createdAt);
    }
    // The day never changed since creation, so the first status decides. It is the old value of
    // the oldest status change, which stands last, or the present status if there was no change.
    const first = changes.findLast(({ action }) => action === 'status')?.oldValue ?? status;
    // Created as submitted on 2024-03-15 with that same day gives true. A draft created with that
    // day gives false, since its status could not have brought it.
    return IS_SENT.has(first as DocumentStatus) && submittedOn === dayOf(createdAt);
  }

  /** The old and the new fixed status of each of the last changes, oldest change first. */
  statusTrail(id: string, limit: number): DocumentStatus[] {
    // The limit counts changes, and each gives two statuses: submitted to approved to reviewing
    // reads submitted, approved, approved, reviewing.
    return readHistory(this.#db, ActivitySubject.DOCUMENT, {
      id,
      limit,
      condition: `entry.action = 'status'`,
    })
      .reverse()
      .flatMap(({ oldValue, newValue }) => [oldValue, newValue] as DocumentStatus[]);
  }
}
