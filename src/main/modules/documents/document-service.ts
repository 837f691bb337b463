/*
 * Applies the rules for creating, changing, removing and restoring documents. Each of these writes
 * runs in one transaction together with its history entries, so a failure at any step leaves
 * neither. A write first checks that the references belong to the workspace, then settles the
 * status, then the dates that follow from it. Reading goes through the repository, and an update
 * compares the record read before the write with the one read after it to learn what to record.
 */
import { dayOf } from '@qor/core/dates';
import { DocumentStatus, datesForStatus, IS_UNSENT, type StatusDates } from '@qor/core/documents';
import { notFound } from '@qor/core/errors';
import type { DocumentFields } from '@qor/core/payloads';
import { normalizeSearchText } from '@qor/core/text';
import type { ValidPayload } from '../../../shared/ipc-contract';
import type { DocumentDetails, DocumentList, DocumentWithNotes } from '../../../shared/records/documents';
import type { HistoryEntry } from '../../../shared/records/history';
import type { Database } from '../../database/connection';
import { definedOnly, insertRecord, requireRecord, softDelete, updateRecord } from '../../database/records';
import type { RecordedChange } from '../activity/history-rows';
import { requireOwned } from '../workspaces/owned-records';
import type { DocumentRepository } from './document-repository';

/** The fields whose values the history keeps, in the order in which it tells them. */
const TRACKED = {
  title: 'title',
  number: 'number',
  status: 'status',
  documentDate: 'document_date',
  submittedOn: 'submitted_on',
  completedOn: 'completed_on',
  expiresOn: 'expires_on',
} as const;

/** What a reference to another record is told by. */
const REFERENCES = [
  { action: 'type', id: 'typeId', name: 'typeName' },
  { action: 'custom_status', id: 'customStatusId', name: 'customStatusName' },
  { action: 'task', id: 'taskId', name: 'taskTitle' },
] as const;

/**
 * Both records must come from the database, for the names of type, status and task are joined in
 * on reading. Fields outside TRACKED and REFERENCES, such as the location, change without an
 * entry.
 */
function changesBetween(before: DocumentWithNotes, after: DocumentWithNotes): RecordedChange[] {
  const changes: RecordedChange[] = [];
  for (const [key, action] of Object.entries(TRACKED)) {
    const oldValue = before[key as keyof typeof TRACKED];
    const newValue = after[key as keyof typeof TRACKED];
    if (oldValue !== newValue) changes.push({ action, oldValue, newValue });
  }
  for (const { action, id, name } of REFERENCES) {
    // The ids decide whether there is a change and the names are what is told, so a type that was
    // merely renamed gives no entry.
    if (before[id] !== after[id]) changes.push({ action, oldValue: before[name], newValue: after[name] });
  }
  // Notes are long: only that they changed is kept.
  if (before.notes !== after.notes) changes.push({ action: 'notes' });
  return changes;
}

/** History entries and changes of status read at once. */
const HISTORY_LIMIT = 100;

/** The user's record of official papers. Nobody else approves anything: a status tells what happened. */
export class DocumentService {
  readonly #db: Database;
  readonly #now: () => number;
  readonly #repository: DocumentRepository;

  constructor({ db, now, repository }: { db: Database; now: () => number; repository: DocumentRepository }) {
    this.#db = db;
    this.#now = now;
    this.#repository = repository;
  }

  list(filter: ValidPayload<'documents', 'list'>): DocumentList {
    return this.#repository.list(filter);
  }

  get({ id }: { id: string }): DocumentDetails {
    const document = this.#repository.require(id);
    return { ...document, statusTrail: this.#repository.statusTrail(id, HISTORY_LIMIT) };
  }

  history({ id }: { id: string }): HistoryEntry[] {
    return this.#repository.history(id, HISTORY_LIMIT);
  }

  create({ workspaceId, ...given }: ValidPayload<'documents', 'create'>): { id: string } {
    return this.#db.transaction(() => {
      requireRecord(this.#db, 'workspaces', workspaceId);
      this.#requireReferences(workspaceId, given);
      // One reading serves both the creation time and today. Around midnight two readings could
      // give different days, and isSubmittedByStatus would take a day brought by the status for a
      // typed one.
      const now = this.#now();
      const today = dayOf(now);
      // A document created with neither status nor name begins as a draft; a name brings its own
      // fixed status.
      const { status = DocumentStatus.DRAFT, customStatusId } = this.#chooseStatus(workspaceId, given);
      const { submittedOn = null, completedOn = null, documentDate = today } = given;
      // The later entries replace what was given: datesForStatus has the last word on the dates,
      // so a draft created with a completion day ends up without it.
      const values = {
        ...given,
        workspaceId,
        documentDate,
        status,
        customStatusId,
        ...datesForStatus(status, { submittedOn, completedOn }, today),
        searchText: documentSearchText(given),
      };
      const id = insertRecord(this.#db, 'documents', values, now);
      this.#repository.addHistory({ id, workspaceId }, { action: 'created', newValue: given.title });
      return { id };
    })();
  }

  update({ id, ...given }: ValidPayload<'documents', 'update'>): void {
    this.#db.transaction(() => {
      // Has to be read before the write: it is the old side of the comparison and tells the
      // workspace against which references are checked.
      const before = this.#repository.require(id);
      this.#requireReferences(before.workspaceId, given);
      const now = this.#now();
      const { status, customStatusId } = this.#chooseStatus(before.workspaceId, given);
      // Dates follow only a real change of status, and the given fields come after them, so a
      // typed day wins: approved on the 20th with the 18th typed keeps the 18th. Fields left out
      // must not appear as undefined, or they would cover the derived ones; a null is kept and
      // clears its field.
      const changes = {
        ...(status !== undefined && status !== before.status
          ? datesForStatus(status, this.#datesBehind(status, before), dayOf(now))
          : {}),
        ...definedOnly({ ...given, status, customStatusId }),
      };
      // An update may carry a single field, so the search text is built from the old record with
      // the changes laid over it, or the other fields could no longer be found.
      const written = { ...changes, searchText: documentSearchText({ ...before, ...changes }) };
      updateRecord(this.#db, 'documents', id, written, now);
      // Read again after the write to catch the derived dates and the names of new references,
      // which the payload does not hold.
      this.#repository.addHistory(before, ...changesBetween(before, this.#repository.require(id)));
    })();
  }

  /** Files and reminders stay with the document, for it can come back. */
  remove({ id }: { id: string }): void {
    this.#db.transaction(() => {
      // Fails for a document already removed, so no second 'deleted' entry is written; it also
      // gives the workspace that the entry needs.
      const document = this.#repository.require(id);
      softDelete(this.#db, 'documents', id, this.#now());
      this.#repository.addHistory(document, { action: 'deleted' });
    })();
  }

  restore({ id }: { id: string }): void {
    this.#db.transaction(() => {
      const document = this.#repository.findDeleted(id);
      if (!document) throw notFound('document');
      // A document in a removed workspace would stay hidden from findDocument even after its
      // return, so the restore is refused.
      requireRecord(this.#db, 'workspaces', document.workspaceId);
      this.#repository.revive(id);
      this.#repository.addHistory(document, { action: 'restored' });
    })();
  }

  /** Whoever goes back behind the submission takes the day along that it had brought, but none that was typed. */
  #datesBehind(status: DocumentStatus, document: DocumentWithNotes): StatusDates {
    // The history is read only if the new status is an unsent one. Submitted by status on the 15th
    // and put back to pending, a document loses that day; a day typed as the 12th stays.
    const isTakenBack = IS_UNSENT.has(status) && this.#repository.isSubmittedByStatus(document);
    return isTakenBack ? { ...document, submittedOn: null } : document;
  }

  /**
   * Null and undefined are both passed over: clearing a reference needs no check.
   */
  #requireReferences(workspaceId: string, { typeId, taskId }: DocumentFields): void {
    if (typeId) requireOwned(this.#db, 'document_types', typeId, workspaceId);
    if (taskId) requireOwned(this.#db, 'tasks', taskId, workspaceId);
  }

  /** A named status brings the fixed one that it stands for; a fixed status alone takes the name away. */
  #chooseStatus(workspaceId: string, { status, customStatusId }: DocumentFields) {
    if (customStatusId) {
      // Also refuses a named status of another workspace, before its fixed status is used.
      const named = requireOwned<{ workspaceId: string; baseStatus: DocumentStatus }>(
        this.#db,
        'document_statuses',
        customStatusId,
        workspaceId,
      );
      return { status: named.baseStatus, customStatusId };
    }
    // A fixed status gives null and so removes the name. Without one, customStatusId passes
    // through: null takes away only the name, and undefined leaves both as they are.
    return { status, customStatusId: status === undefined ? customStatusId : null };
  }
}

const SEARCHED = ['title', 'number', 'people', 'location', 'notes'] as const;

/**
 * Empty and absent fields are dropped before joining, so they leave no stray spaces: the title 'Tờ
 * trình' and the number '01' give 'Tờ trình 01', which is then normalized.
 */
function documentSearchText(document: { [Key in (typeof SEARCHED)[number]]?: string | undefined }): string {
  const texts = SEARCHED.map((key) => document[key]).filter(Boolean);
  return normalizeSearchText(texts.join(' '));
}
