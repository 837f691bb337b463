import { PERSONAL_KIND } from '@qor/core/workspaces';
import { type HybridClock, isUsableStamp } from '../base/hlc';
import type { SqlValue } from '../database/connection';
import { prepared, quote } from '../database/statements';
import { type ChangeLog, type Row, type SyncChange, type TaskParts, yielding } from './change-log';
import { isLive, type RowVersion, RowWriter } from './row-writer';
import {
  keyColumn,
  PERSONAL,
  SYNC_TABLE,
  SYNC_TABLES,
  type SyncTableSpec,
  WORKSPACE_COLUMNS,
} from './sync-tables';

const UUID = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/i;

export interface AppliedBatch {
  /** How many changes were written. */
  applied: number;
  /** The live rows of stored files among them, whose contents may be missing. */
  files: string[];
}

interface Receiver {
  log: ChangeLog;
  clock: HybridClock;
  now: number;
  /** The workspaces of which changes of this sender were passed over; those met in this batch are added. */
  refused: Set<string>;
  /** The workspaces of which rows that were received, from whomever, are no longer here. */
  forgotten: Set<string>;
}

const isObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null;

export function isChange(change: unknown): change is SyncChange {
  if (!isObject(change)) return false;
  const { table, key, hlc, row } = change;
  return SYNC_TABLE.has(table as string) && typeof key === 'string' && isUsableStamp(hlc) && isObject(row);
}

/** Decides which changes of another device count here, and has them written. The caller holds the transaction. */
export function applyChanges(receiver: Receiver, received: unknown[]): AppliedBatch {
  const { log, clock, now } = receiver;
  const changes = received.filter(isChange);
  const writer = new RowWriter(log, clock, now);
  const result: AppliedBatch = { applied: 0, files: [] };
  for (const table of SYNC_TABLES) {
    const ofTable = changes.filter((change) => change.table === table.name);
    if (ofTable.length === 0) continue;
    const versions = acceptedVersions(receiver, table, ofTable);
    writer.writeAll(table, versions);
    result.applied += versions.length;
    if (table.file) result.files.push(...versions.filter(({ row }) => isLive(row)).map(({ key }) => key));
  }
  if (result.applied > 0) result.files.push(...writer.finish());
  return result;
}

function acceptedVersions(receiver: Receiver, table: SyncTableSpec, changes: SyncChange[]): RowVersion[] {
  const { log, clock } = receiver;
  const personalId = log.personalId();
  const unshared = log.unshared();
  const removed = log.removed();
  // Where a workspace is removed here too, its deletions have to be later than the work that is left in it.
  const stampOf = ({ hlc, workspaceId }: Pick<RowVersion, 'hlc' | 'workspaceId'>) =>
    table.name !== 'workspaces' && removed.has(workspaceId ?? '') ? yielding(hlc) : hlc;
  const accepted = new Map<string, RowVersion>();
  for (const change of changes) {
    clock.observe(change.hlc);
    const version = localVersion(log, table, change, personalId);
    if (!version) continue;
    const known = accepted.get(version.key) ?? log.entry(table.name, version.key);
    const isLater = !known || stampOf(version) > stampOf(known);
    const isPersonal = version.key === personalId;
    const taken =
      table.name === 'workspaces'
        ? takeWorkspace(receiver, table, version, { isLater, isPersonal })
        : isLater && isShared(receiver, table, version, unshared)
          ? version
          : null;
    if (!taken) continue;
    clock.adopt(taken.hlc);
    accepted.set(taken.key, taken);
  }
  return [...accepted.values()];
}

/** The change with the ids and columns of this device; null when its row does not fit its key. */
function localVersion(
  log: ChangeLog,
  table: SyncTableSpec,
  change: SyncChange,
  personalId: string | null,
): RowVersion | null {
  const key = table.name === 'workspaces' && change.key === PERSONAL ? personalId : change.key;
  if (key === null || change.row[keyColumn(table)] !== change.key) return null;
  // The key of a stored file becomes part of a path.
  if (table.file && !UUID.test(key)) return null;
  const columns = log.columns(table.name);
  const row: Row = {};
  for (const [column, value] of Object.entries(change.row)) {
    if (!columns.has(column) || !isSqlValue(value)) continue;
    row[column] = WORKSPACE_COLUMNS.has(column) && value === PERSONAL ? personalId : value;
  }
  row[keyColumn(table)] = key;
  const parts = table.parts && readParts(change.parts);
  return { key, workspaceId: workspaceOf(log, table, row), hlc: change.hlc, row, parts };
}

function isSqlValue(value: unknown): value is SqlValue {
  return (
    value === null || typeof value === 'string' || typeof value === 'number' || value instanceof Uint8Array
  );
}

function readParts(parts: unknown): TaskParts {
  const list = (name: string): unknown[] =>
    isObject(parts) && Array.isArray(parts[name]) ? parts[name] : [];
  return {
    tags: list('tags').filter((tag) => typeof tag === 'string'),
    options: list('options')
      .filter(isObject)
      .flatMap(({ classification_id, option_id }) =>
        typeof classification_id === 'string' && typeof option_id === 'string'
          ? { classification_id, option_id }
          : [],
      ),
  };
}

function workspaceOf({ db }: ChangeLog, { workspace }: SyncTableSpec, row: Row): string | null {
  const id = row[workspace.column];
  if (typeof id !== 'string') return null;
  if (!workspace.parent) return id;
  const sql = `SELECT workspace_id FROM ${quote(workspace.parent)} WHERE id = ?`;
  return prepared<string | null>(db, sql).pluck().get(id) ?? null;
}

/**
 * Once a change of a workspace was passed over, the later ones may point at it. They are all passed over, shared
 * again or not, until the sender's log is read from its beginning.
 */
function isShared(
  { refused }: Receiver,
  table: SyncTableSpec,
  { workspaceId }: RowVersion,
  unshared: ReadonlySet<string>,
): boolean {
  // The row's workspace is known only through its parent. A missing parent was passed over, and so is the row.
  if (workspaceId === null) return !table.workspace.parent || refused.size === 0;
  if (unshared.has(workspaceId)) refused.add(workspaceId);
  return !refused.has(workspaceId);
}

/**
 * The received row of a workspace as it is to be written; null when the present one stays. Such rows travel even if
 * the workspace isn't shared. One that brings a removed workspace back prepares the log for its work.
 */
function takeWorkspace(
  receiver: Receiver,
  table: SyncTableSpec,
  version: RowVersion,
  { isLater, isPersonal }: { isLater: boolean; isPersonal: boolean },
): RowVersion | null {
  if (!isPersonal && version.row.kind === PERSONAL_KIND) return null;
  const given = isPersonal ? withColumns(version, { kind: PERSONAL_KIND }) : version;
  const here = receiver.log.row(table, version.key);
  if (!here) return isLater ? given : null;

  // Every new vault makes a personal workspace, whose young stamp says nothing about what the user wants.
  const isEdited = Number(given.row.version) > 1;
  const wins = isPersonal && isEdited !== Number(here.version) > 1 ? isEdited : isLater;
  if (!wins) return null;
  const taken = keptSwitchedOff(receiver, given, here);
  if (taken.row.sync_enabled === 0) {
    if (here.sync_enabled === 1 && !isPersonal) forgetEmptyCopy(receiver, version.key);
    return withOwnCopy(receiver, taken, here);
  }
  if (isLive(taken.row) && !isLive(here)) takeCopyBack(receiver, taken);
  return taken;
}

const withColumns = (version: RowVersion, columns: Row): RowVersion => ({
  ...version,
  row: { ...version.row, ...columns },
});

/**
 * Switching raises the version by a leap. So a row that would share the workspace again without a higher version
 * comes from somebody who has not seen sharing go off, and only changed something else.
 */
function keptSwitchedOff({ clock }: Receiver, version: RowVersion, here: Row): RowVersion {
  const { row, hlc } = version;
  const isSameSwitch = row.sync_enabled === here.sync_enabled && row.version === here.version;
  if (here.sync_enabled !== 0 || isSameSwitch || Number(row.version) > Number(here.version)) return version;
  return { ...withColumns(version, { sync_enabled: 0, version: here.version! }), hlc: clock.amend(hlc) };
}

/**
 * Nobody else sees the work in a workspace that is not shared, so each device removes it only for itself, unless
 * there is nothing in it. The stamp stays all the same, or it would come back where it was removed.
 */
function withOwnCopy({ log }: Receiver, version: RowVersion, here: Row): RowVersion {
  const isKept = !isLive(here) || holdsWork(log, version.key);
  return isKept ? withColumns(version, { deleted_at: here.deleted_at! }) : version;
}

/**
 * Sharing was switched off elsewhere before any work came here. Nothing shows a workspace without statuses, and they
 * come again when it is shared.
 */
function forgetEmptyCopy({ log, forgotten }: Receiver, workspaceId: string): void {
  // What was removed can still be brought back.
  if (holdsWork(log, workspaceId, { evenRemoved: true })) return;
  prepared(log.db, 'DELETE FROM task_statuses WHERE workspace_id = ?').run(workspaceId);
  // The entries stay: a log whose last numbers are given again would hide changes from those who have read so far.
  const entries = "UPDATE sync_rows SET hlc = '' WHERE workspace_id = ? AND table_name = 'task_statuses'";
  prepared(log.db, entries).run(workspaceId);
  forgotten.add(workspaceId);
}

/**
 * The workspace was removed here and lives on elsewhere. All its work comes from there, from the start of the log.
 */
function takeCopyBack({ log, refused }: Receiver, { key }: RowVersion): void {
  log.yieldDeleted(key);
  refused.add(key);
}

function holdsWork({ db }: ChangeLog, workspaceId: string, { evenRemoved = false } = {}): boolean {
  const isCounted = evenRemoved ? '' : 'AND deleted_at IS NULL';
  return ['tasks', 'documents', 'document_templates', 'report_templates'].some((table) =>
    prepared(db, `SELECT 1 FROM ${table} WHERE workspace_id = ? ${isCounted}`).get(workspaceId),
  );
}
