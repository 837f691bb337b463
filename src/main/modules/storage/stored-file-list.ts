/*
 * Joins the four file tables with their owners into one SQL source and answers the queries of the
 * storage page from it. The queries are put together from text: `FILES` supplies the rows under
 * the alias `file`, `KIND_SQL` narrows them and `ORDERS` sorts them, so the pieces fit only with
 * that alias and those column names. File rows marked as deleted are left out, while files of a
 * removed owner stay in and carry `isRemoved`. Ids are bound as parameters; kinds and orders only
 * pick a fixed piece of text.
 */
import type { StorageKind } from '@qor/core/storage';
import { matchesSearch } from '@qor/core/text';
import type {
  LargestFile,
  SizeCount,
  StorageFileEntry,
  StorageSummary,
  StoredFileKind,
} from '../../../shared/records/storage';
import type { Database } from '../../database/connection';
import type { RecordTable } from '../../database/records';
import { prepared } from '../../database/statements';
import { HERE_SQL } from '../workspaces/workspace-scope';

/** The kinds of the storage page that lie in the database; the others are found on the disk. */
export type DatabaseKind = Exclude<StorageKind, 'backup' | 'earlier' | 'orphan'>;

/** The table that holds the files of each kind of owner. */
export const FILE_TABLES: Readonly<Record<StoredFileKind, RecordTable>> = {
  task: 'attachments',
  document: 'document_files',
  template: 'template_files',
  report: 'report_template_files',
};

/**
 * These are pieces of SQL, not values: `isCurrent` and `workspaceId` are expressions over the
 * aliases `file` and `owner`.
 */
interface Owners {
  table: string;
  key: string;
  title: string;
  /** Which files an owner cannot do without. */
  isCurrent: string;
  /**
   * NULL for report templates, so their files match no workspace and have no workspace name.
   */
  workspaceId: string;
}

/**
 * Tasks and documents can do without any file, hence the constant 0: none of their files is held
 * back from deletion.
 */
const WORK = { title: 'title', isCurrent: '0', workspaceId: 'owner.workspace_id' };
/**
 * A template needs its files with the role `source` and the workbook it points at, a report
 * template just the file it points at. Their other files may be deleted while the owner lives.
 */
const OWNERS: Readonly<Record<StoredFileKind, Owners>> = {
  task: { ...WORK, table: 'tasks', key: 'task_id' },
  document: { ...WORK, table: 'documents', key: 'document_id' },
  template: {
    table: 'document_templates',
    key: 'template_id',
    title: 'name',
    isCurrent: `(file.role = 'source' OR file.id = owner.workbook_file_id)`,
    workspaceId: 'owner.workspace_id',
  },
  report: {
    table: 'report_templates',
    key: 'template_id',
    title: 'name',
    isCurrent: 'file.id = owner.file_id',
    workspaceId: 'NULL',
  },
};

/**
 * UNION ALL matches columns by position, so a new column must go to the same place in each SELECT,
 * `FILELESS_ROWS` included. The inner join leaves out a file whose owner has no row at all.
 */
const FILE_ROWS = Object.entries(OWNERS)
  .map(
    ([kind, { table, key, title, isCurrent, workspaceId }]) => `
  SELECT '${kind}' AS fileKind, file.id, file.file_name AS fileName, file.size_bytes AS sizeBytes,
    file.created_at AS createdAt, owner.id AS ownerId, owner.${title} AS ownerTitle,
    ${workspaceId} AS workspaceId, owner.deleted_at IS NOT NULL AS isRemoved, ${isCurrent} AS isCurrent
  FROM ${FILE_TABLES[kind as StoredFileKind]} AS file JOIN ${table} AS owner ON owner.id = file.${key}
  WHERE file.deleted_at IS NULL`,
  )
  .join(' UNION ALL ');

/** Every file that a live row names, with its owner, which may be removed. */
const FILES = `(${FILE_ROWS}) AS file`;

/** A removed workspace comes back only from a backup, and a stage with its task. */
const canRestore = (
  ownerId: string,
  workspace: string,
) => `${workspace}.deleted_at IS NULL AND ${ownerId} NOT IN (
  SELECT stage.id FROM tasks AS stage JOIN tasks AS task ON task.id = stage.parent_id
  WHERE task.deleted_at IS NOT NULL)`;

/** Removed tasks and papers that have no file, but can come back as well: each is a row without a file name. */
const FILELESS_ROWS = (['task', 'document'] as const)
  .map(
    (kind) => `
  SELECT '${kind}' AS fileKind, owner.id, '' AS fileName, 0 AS sizeBytes, owner.deleted_at AS createdAt,
    owner.id AS ownerId, owner.title AS ownerTitle, owner.workspace_id AS workspaceId, 1 AS isRemoved, 0 AS isCurrent
  FROM ${OWNERS[kind].table} AS owner JOIN workspaces AS home ON home.id = owner.workspace_id
  WHERE owner.deleted_at IS NOT NULL AND ${canRestore('owner.id', 'home')} AND NOT EXISTS (
    SELECT 1 FROM ${FILE_TABLES[kind]} AS own WHERE own.${OWNERS[kind].key} = owner.id AND own.deleted_at IS NULL)`,
  )
  .join(' UNION ALL ');

/**
 * The kinds don't overlap: once its owner is removed, a file counts as `removed` alone, whatever
 * its `fileKind`. Files of report templates are listed under `template`.
 */
const KIND_SQL: Readonly<Record<DatabaseKind, string>> = {
  document: `NOT file.isRemoved AND file.fileKind = 'document'`,
  task: `NOT file.isRemoved AND file.fileKind = 'task'`,
  template: `NOT file.isRemoved AND file.fileKind IN ('template', 'report')`,
  removed: 'file.isRemoved',
};

/**
 * The id settles ties. Without it, files of equal size could change places between two requests,
 * and one at the edge of a page could show up twice or not at all.
 */
const ORDERS = {
  size: 'file.sizeBytes DESC, file.id',
  newest: 'file.createdAt DESC, file.id',
  oldest: 'file.createdAt, file.id',
} as const;
export type FileOrder = keyof typeof ORDERS;

/**
 * In SQL a sum over no rows is NULL, which the coalesce turns into 0.
 */
const COUNT = 'count(*) AS count, coalesce(sum(file.sizeBytes), 0) AS bytes';
/**
 * Several kinds can share this one object, so it must not be written to.
 */
const NOTHING: Readonly<SizeCount> = { count: 0, bytes: 0 };
const LARGEST = 10;

/**
 * SQLite has no booleans, so the flags are numbers. `isCurrent` may be set for a file of a removed
 * owner here, unlike in `listFiles`, so callers must look at both flags.
 */
export interface StoredFileRow {
  fileKind: StoredFileKind;
  sizeBytes: number;
  isRemoved: number;
  isCurrent: number;
}

/** The file of an id, when it is of that kind of the storage page. */
export function findFile(db: Database, kind: DatabaseKind, id: string): StoredFileRow | undefined {
  return prepared<StoredFileRow>(
    db,
    `SELECT file.fileKind, file.sizeBytes, file.isRemoved, file.isCurrent
     FROM ${FILES} WHERE file.id = ? AND ${KIND_SQL[kind]}`,
  ).get(id);
}

/**
 * Files of removed owners count as named, since the owner may come back; rows marked as deleted do
 * not.
 */
export function isNamedByRow(db: Database, id: string): boolean {
  return prepared(db, `SELECT 1 FROM ${FILES} WHERE file.id = ?`).get(id) !== undefined;
}

/** All files of a kind that match, in order. `unusedOnly` leaves out what a template needs. */
export function listFiles(
  db: Database,
  kind: DatabaseKind,
  { unusedOnly, search = '', sort }: { unusedOnly: boolean; search?: string | undefined; sort: FileOrder },
): StorageFileEntry[] {
  type Row = Extract<StorageFileEntry, { kind: DatabaseKind }>;
  // Only `removed` adds the rows without a file. The left join keeps files that have no workspace:
  // `w.deleted_at` is then NULL, which passes the workspace part of `canRestore`. A file counts as
  // current here only while its owner is not removed.
  const rows = prepared<
    Omit<Row, 'kind' | 'isCurrent' | 'canRestoreOwner'> & { isCurrent: number; canRestoreOwner: number }
  >(
    db,
    `SELECT file.fileKind, file.id, file.fileName, file.sizeBytes, file.createdAt, file.ownerId, file.ownerTitle,
       w.name AS workspaceName, file.isCurrent AND NOT file.isRemoved AS isCurrent,
       ${canRestore('file.ownerId', 'w')} AS canRestoreOwner
     FROM ${kind === 'removed' ? `(${FILE_ROWS} UNION ALL ${FILELESS_ROWS}) AS file` : FILES}
     LEFT JOIN workspaces AS w ON w.id = file.workspaceId
     WHERE ${KIND_SQL[kind]} ${unusedOnly ? 'AND NOT file.isCurrent' : ''} ORDER BY ${ORDERS[sort]}`,
  ).all();
  // The owner's title is searched as well, so that a removed task without a file, whose file name
  // is empty, can still be found.
  return rows
    .filter((file) => !search || matchesSearch(search, [file.fileName, file.ownerTitle, file.workspaceName]))
    .map((file) => ({
      ...file,
      kind,
      isCurrent: file.isCurrent === 1,
      canRestoreOwner: file.canRestoreOwner === 1,
    }));
}

/**
 * Live task files of 10 and 20 bytes and a 5-byte file of a removed task give `task` 2 files and
 * 30 bytes, and `removed` 1 file and 5 bytes. Report files have a count of their own here.
 */
export function countKinds(db: Database): StorageSummary['kinds'] {
  const rows = prepared<SizeCount & { kind: keyof StorageSummary['kinds'] }>(
    db,
    `SELECT iif(file.isRemoved, 'removed', file.fileKind) AS kind, ${COUNT} FROM ${FILES} GROUP BY 1`,
  ).all();
  // The grouping yields no row for a kind without files, so each kind starts from zero.
  const kinds = { document: NOTHING, task: NOTHING, template: NOTHING, report: NOTHING, removed: NOTHING };
  return { ...kinds, ...Object.fromEntries(rows.map(({ kind, ...size }) => [kind, size])) };
}

/**
 * `countKinds` reads files alone, so it cannot tell that the removed list has such entries.
 */
export function hasFilelessRemoved(db: Database): boolean {
  return prepared(db, `SELECT 1 FROM (${FILELESS_ROWS}) LIMIT 1`).get() !== undefined;
}

/** The versions of templates that newer ones took the place of. */
export function countOldVersions(db: Database): SizeCount {
  // An aggregate without GROUP BY gives one row even when nothing matches, so the result is there
  // to assert.
  return prepared<SizeCount>(
    db,
    `SELECT ${COUNT} FROM ${FILES} WHERE ${KIND_SQL.template} AND NOT file.isCurrent`,
  ).get()!;
}

export function countWorkspaces(db: Database): StorageSummary['workspaces'] {
  // The left join keeps workspaces without files, with zeros. Files without a workspace form a
  // group under NULL that joins to none, so these figures can add up to less than those of the
  // kinds.
  return prepared<StorageSummary['workspaces'][number]>(
    db,
    `SELECT w.id, w.name, w.color, coalesce(used.count, 0) AS count, coalesce(used.bytes, 0) AS bytes
     FROM workspaces AS w LEFT JOIN (
       SELECT file.workspaceId, ${COUNT} FROM ${FILES} WHERE NOT file.isRemoved GROUP BY file.workspaceId
     ) AS used ON used.workspaceId = w.id
     WHERE w.deleted_at IS NULL AND ${HERE_SQL} ORDER BY bytes DESC, w.sort_order, w.id`,
  ).all();
}

export function largestFiles(db: Database): LargestFile[] {
  // Files of report templates take part as well, with null as their workspace name.
  return prepared<LargestFile>(
    db,
    `SELECT file.fileKind AS kind, file.id, file.fileName, file.sizeBytes, file.createdAt, file.ownerId,
       file.ownerTitle, w.name AS workspaceName
     FROM ${FILES} LEFT JOIN workspaces AS w ON w.id = file.workspaceId
     WHERE NOT file.isRemoved ORDER BY ${ORDERS.size} LIMIT ${LARGEST}`,
  ).all();
}
