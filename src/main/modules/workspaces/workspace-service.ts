/*
 * Creates, changes and removes workspaces and their task statuses, and guards the rules between
 * them: the personal workspace is permanent, and the last to-do or done status of a workspace
 * can't be removed. Both ways of making a workspace meet in one private insert, which adds the
 * default statuses and document types. Operations that write several rows run in a transaction, so
 * a failure halfway leaves nothing behind. Removed rows are marked with a time and stay in their
 * tables, which is why the queries ask for a null deleted_at.
 */
import { DomainError, ErrorCode } from '@qor/core/errors';
import { StatusCategory } from '@qor/core/tasks';
import { PERSONAL_KIND, type WorkspaceKind } from '@qor/core/workspaces';
import type { ValidPayload } from '../../../shared/ipc-contract';
import type { WorkspaceChange, WorkspaceDetails, WorkspaceRecord } from '../../../shared/records/workspaces';
import type { Database } from '../../database/connection';
import { insertRecord, nextSortOrder, requireRecord, softDelete, updateRecord } from '../../database/records';
import { prepared } from '../../database/statements';
import type { DocumentTypeService } from '../labels/document-type-service';
import { DEFAULT_PERSONAL, DEFAULT_STATUSES, defaultDocumentTypes } from './workspace-defaults';
import { countWaitingReminders, listWorkspaces, workspaceDetails } from './workspace-queries';

/** What goes with a removed workspace. Subtasks carry its id like their tasks. */
const REMOVED_WITH_WORKSPACE = ['tasks', 'documents', 'document_templates'];

/**
 * Another device turns sharing on here only with a higher version. So a switch raises the version by more than a
 * device that has not heard of it will edit, and at least to the present time, which outruns every earlier switch.
 */
const SWITCH_LEAP = 10_000;

/**
 * The kind is typed anew so that ensurePersonal can send the personal kind through the same insert
 * as create.
 */
interface NewWorkspace extends Omit<ValidPayload<'workspaces', 'create'>, 'kind'> {
  kind: WorkspaceKind;
}

interface StatusRow {
  id: string;
  workspaceId: string;
  category: StatusCategory;
}

/**
 * Keeps no records in memory: each call reads the database again. The time comes from the given
 * clock alone, so tests can set it.
 */
export class WorkspaceService {
  readonly #db: Database;
  readonly #now: () => number;
  readonly #documentTypes: DocumentTypeService;

  constructor({
    db,
    now,
    documentTypes,
  }: {
    db: Database;
    now: () => number;
    documentTypes: DocumentTypeService;
  }) {
    this.#db = db;
    this.#now = now;
    this.#documentTypes = documentTypes;
  }

  list(): WorkspaceRecord[] {
    return listWorkspaces(this.#db, this.#now());
  }

  details({ id }: { id: string }): WorkspaceDetails {
    return workspaceDetails(this.#db, id);
  }

  /** Runs at every opening, for restored and imported data may have come without a personal workspace. */
  ensurePersonal(): void {
    // Only a live row counts. Once one exists, further calls change nothing.
    const personal = prepared(this.#db, 'SELECT 1 FROM workspaces WHERE kind = ? AND deleted_at IS NULL').get(
      PERSONAL_KIND,
    );
    if (!personal) this.#insert({ ...DEFAULT_PERSONAL, kind: PERSONAL_KIND });
  }

  create(payload: ValidPayload<'workspaces', 'create'>): { id: string } {
    refusePersonalKind(payload.kind);
    return this.#insert(payload);
  }

  update({ id, ...changes }: ValidPayload<'workspaces', 'update'>): WorkspaceChange {
    // The presence of a field decides, not its value, so the personal workspace refuses even the
    // kind it already has. Its name, colour and description can still change.
    if (changes.kind !== undefined || changes.isArchived !== undefined) {
      this.#requireRemovable(id);
      refusePersonalKind(changes.kind);
    }
    this.#db.transaction(() => {
      const now = this.#now();
      updateRecord(this.#db, 'workspaces', id, changes, now);
      // This leaves only the transaction function, so the method still goes on to its answer
      // below.
      if (changes.syncEnabled === undefined) return;
      // With a stored version of 40, the leap gives 10_040, which is far below the present time in
      // milliseconds, so the time wins. A version already past the time grows by 10_000 instead,
      // so it never falls. Being in the same transaction, the switch can't be stored without its
      // new version.
      const leap = 'UPDATE workspaces SET version = max(version + ?, ?) WHERE id = ?';
      prepared(this.#db, leap).run(SWITCH_LEAP, now, id);
    })();
    // Counted once the change is committed, and only when archiving; any other update answers 0
    // without a query.
    return { waitingReminders: changes.isArchived ? countWaitingReminders(this.#db, id) : 0 };
  }

  remove({ id }: { id: string }): void {
    this.#db.transaction(() => {
      // Comes before the first write, so a refusal leaves every row as it was.
      this.#requireRemovable(id);
      const now = this.#now();
      softDelete(this.#db, 'workspaces', id, now);
      // The rows get the same moment as the workspace, while those removed earlier keep theirs, so
      // the two removals can still be told apart. The table names are put into the SQL as text and
      // come only from the constant above.
      for (const table of REMOVED_WITH_WORKSPACE) {
        prepared(
          this.#db,
          `UPDATE ${table} SET deleted_at = :now, updated_at = :now, version = version + 1
           WHERE workspace_id = :id AND deleted_at IS NULL`,
        ).run({ now, id });
      }
    })();
  }

  createStatus(payload: ValidPayload<'statuses', 'create'>): { id: string } {
    const { workspaceId, name, category, color } = payload;
    // Refuses an id without a workspace record before a status is made for it.
    requireRecord(this.#db, 'workspaces', workspaceId);
    const sortOrder = nextSortOrder(this.#db, 'task_statuses', 'workspace_id = ?', workspaceId);
    const status = { workspaceId, name, category, color, sortOrder };
    return { id: insertRecord(this.#db, 'task_statuses', status, this.#now()) };
  }

  /**
   * The category is not among the changes passed on. Changing it here would go round the check in
   * #requireReplaceable and leave the completion times of the tasks out of step.
   */
  updateStatus({ id, name, color }: ValidPayload<'statuses', 'update'>): void {
    updateRecord(this.#db, 'task_statuses', id, { name, color }, this.#now());
  }

  reorderStatuses({ workspaceId, orderedIds }: ValidPayload<'statuses', 'reorder'>): void {
    const { statuses } = this.details({ id: workspaceId });
    // Equal length and every stored id being present together mean that each status is named
    // exactly once. For statuses a, b and c, the list a, a, b has the right length but lacks c.
    // Without this, an outdated list could leave two statuses with the same sort order.
    const isSameList =
      statuses.length === orderedIds.length && statuses.every(({ id }) => orderedIds.includes(id));
    if (!isSameList) throw new DomainError(ErrorCode.CONFLICT, 'The status list has changed');
    this.#db.transaction(() => {
      for (const [index, id] of orderedIds.entries()) {
        updateRecord(this.#db, 'task_statuses', id, { sortOrder: index + 1 }, this.#now());
      }
    })();
  }

  removeStatus({ id, moveToStatusId }: ValidPayload<'statuses', 'remove'>): void {
    this.#db.transaction(() => {
      const status = requireRecord<StatusRow>(this.#db, 'task_statuses', id);
      const target = requireRecord<StatusRow>(this.#db, 'task_statuses', moveToStatusId);
      // Moving tasks to the status itself would leave them in the one about to be removed, and a
      // target elsewhere would tie them to another workspace's status.
      if (target.workspaceId !== status.workspaceId || target.id === status.id) {
        throw new DomainError(ErrorCode.VALIDATION, 'Choose another status of the same workspace');
      }
      this.#requireReplaceable(status);
      const now = this.#now();
      // The tasks move before the status goes, within one transaction, so none is left pointing at
      // a removed status.
      this.#moveTasks(status, target, now);
      softDelete(this.#db, 'task_statuses', id, now);
    })();
  }

  #insert({ name, kind, color, description = '' }: NewWorkspace): { id: string } {
    // A workspace without any status row is treated as not being here and is left out of the list,
    // so it must not be stored without its statuses.
    return this.#db.transaction(() => {
      const now = this.#now();
      const sortOrder = nextSortOrder(this.#db, 'workspaces', 'deleted_at IS NULL');
      const workspace = { name, kind, color, description, sortOrder, syncEnabled: true };
      const workspaceId = insertRecord(this.#db, 'workspaces', workspace, now);
      for (const [index, status] of DEFAULT_STATUSES.entries()) {
        insertRecord(this.#db, 'task_statuses', { workspaceId, ...status, sortOrder: index + 1 }, now);
      }
      for (const type of defaultDocumentTypes(kind)) this.#documentTypes.create({ workspaceId, ...type });
      return { id: workspaceId };
    })();
  }

  /** The personal workspace stays what it is for the whole life of the vault. */
  #requireRemovable(id: string): void {
    const { kind } = requireRecord<{ kind: WorkspaceKind }>(this.#db, 'workspaces', id);
    if (kind === PERSONAL_KIND) {
      throw new DomainError(ErrorCode.INVALID_STATE, 'The personal workspace is permanent');
    }
  }

  /** New tasks begin in a to-do status and finished ones end in a done status, so one of each must stay. */
  #requireReplaceable({ id, workspaceId, category }: StatusRow): void {
    // A workspace may do without an in-progress status, so its last one can go.
    if (category === StatusCategory.IN_PROGRESS) return;
    // Leaves out the status being removed, so a single row found proves that another of its
    // category stays. The target of the move may be of any category.
    const other = prepared(
      this.#db,
      'SELECT 1 FROM task_statuses WHERE workspace_id = ? AND category = ? AND id <> ? AND deleted_at IS NULL',
    ).get(workspaceId, category, id);
    if (!other) {
      throw new DomainError(
        ErrorCode.CONFLICT,
        'A workspace needs at least one to-do status and one done status',
      );
    }
  }

  /** Removed tasks move too: they can be restored later. */
  #moveTasks(from: StatusRow, to: StatusRow, now: number): void {
    // Moving to a done status keeps a completion time that is there and fills in a missing one: a
    // task completed at 3_000 and moved at 5_000 keeps 3_000, one without a time gets 5_000. Any
    // other target clears it. The text put into the SQL is one of these two literals.
    const completedAt = to.category === StatusCategory.DONE ? 'coalesce(completed_at, :now)' : 'NULL';
    prepared(
      this.#db,
      `UPDATE tasks SET status_id = :to, completed_at = ${completedAt}, updated_at = :now, version = version + 1
       WHERE status_id = :from`,
    ).run({ from: from.id, to: to.id, now });
  }
}

function refusePersonalKind(kind: string | undefined): void {
  // An undefined kind passes, so update can hand over a change that doesn't name one.
  if (kind === PERSONAL_KIND) {
    throw new DomainError(ErrorCode.VALIDATION, 'There is only one personal workspace');
  }
}
