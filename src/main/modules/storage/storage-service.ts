/*
 * Adds up what the database, the stored files, backups and other loose files take on the disk,
 * lists them in pages and deletes the chosen ones. Kinds kept in rows go through SQL helpers,
 * while backups, earlier vaults and orphans are listed from the disk on every request. A removal
 * gets only a kind and an id and looks the item up again, so the size it reports comes from that
 * lookup. The write-ahead log is emptied before `get` measures and after `compact` rebuilds, since
 * pages waiting in it would distort the figures.
 */
import { rm } from 'node:fs/promises';
import { DomainError, ErrorCode } from '@qor/core/errors';
import { matchesSearch } from '@qor/core/text';
import type { ValidPayload } from '../../../shared/ipc-contract';
import type {
  SizeCount,
  StorageFileEntry,
  StorageFilePage,
  StorageRemoval,
  StorageSummary,
} from '../../../shared/records/storage';
import { BackupFolders } from '../../backup/backup-folders';
import { fileErrorCode } from '../../base/file-errors';
import type { Mutex } from '../../base/mutex';
import type { AppPaths } from '../../base/paths';
import type { Database } from '../../database/connection';
import { softDelete } from '../../database/records';
import type { FileStore } from '../../files/file-store';
import type { AttachmentService } from '../attachments/attachment-service';
import type { DocumentFileService } from '../documents/document-file-service';
import { measureDrive, measureFiles, measureFolder } from './disk-sizes';
import {
  isUnused,
  type LooseFile,
  type LooseKind,
  listBackups,
  listEarlierVaults,
  listOrphans,
} from './loose-files';
import {
  countKinds,
  countOldVersions,
  countWorkspaces,
  type DatabaseKind,
  FILE_TABLES,
  type FileOrder,
  findFile,
  hasFilelessRemoved,
  isNamedByRow,
  largestFiles,
  listFiles,
} from './stored-file-list';

/** Rebuilding the database for less than this is not worth the wait. */
const MIN_COMPACT_BYTES = 256 * 1024;
/**
 * Node heeds this count only together with `recursive`, and then retries errors such as EBUSY or
 * EPERM.
 */
const BUSY_RETRIES = 3;

/**
 * The keys are those of the SQL orders, so one `sort` value serves both sources. Files that tie
 * keep the order of their listing, because the sort is stable.
 */
const LOOSE_ORDERS: Readonly<Record<FileOrder, (a: LooseFile, b: LooseFile) => number>> = {
  size: (a, b) => b.sizeBytes - a.sizeBytes,
  newest: (a, b) => b.createdAt - a.createdAt,
  oldest: (a, b) => a.createdAt - b.createdAt,
};

interface Dependencies {
  db: Database;
  now: () => number;
  paths: AppPaths;
  fileStore: FileStore;
  fileLock: Mutex;
  attachments: AttachmentService;
  documentFiles: DocumentFileService;
}

type Item = ValidPayload<'storage', 'remove'>['items'][number];

/**
 * Where this is false, the kind narrows to one that lies in the database, which `listFiles` and
 * `#removeStored` need.
 */
const isLoose = (kind: Item['kind']): kind is LooseKind =>
  kind === 'backup' || kind === 'earlier' || kind === 'orphan';

/**
 * An empty list gives zeros; files of 3 and 5 bytes give a count of 2 and 8 bytes.
 */
function sizeOf(files: readonly { sizeBytes: number }[]): SizeCount {
  return { count: files.length, bytes: files.reduce((sum, { sizeBytes }) => sum + sizeBytes, 0) };
}

/** Tells how much room the user's data takes on this computer, and gives some of it back. */
export class StorageService {
  readonly #dependencies: Dependencies;
  readonly #backups: BackupFolders;

  constructor(dependencies: Dependencies) {
    this.#dependencies = dependencies;
    this.#backups = new BackupFolders(dependencies.paths);
  }

  /**
   * The disk is measured first, side by side. The database queries then run without an await
   * between them, so no other code of this process can change the rows from one query to the next.
   */
  async get(): Promise<StorageSummary> {
    const { db, paths } = this.#dependencies;
    this.#emptyLog();
    // This relies on the sizes coming back in the order of `#databaseFiles`: the database first,
    // then its log and index.
    const [[file, ...log], files, backups, earlier, orphans, disk] = await Promise.all([
      measureFiles(this.#databaseFiles()),
      measureFolder(paths.files),
      this.#listLoose('backup'),
      this.#listLoose('earlier'),
      this.#listLoose('orphan'),
      measureDrive(paths.root),
    ]);
    const kinds = countKinds(db);
    // Orphans have no row and so are in none of the kinds; without them their bytes would pass for
    // overhead.
    const plainBytes = Object.values(kinds).reduce((sum, { bytes }) => sum + bytes, sizeOf(orphans).bytes);
    // With 1,000 bytes in the folder, 900 in rows and 50 in orphans, the overhead is 50. Rows can
    // also add up to more than the folder holds, which gives 0.
    const overheadBytes = Math.max(0, files.bytes - plainBytes);
    const fileBytes = file!.sizeBytes;
    // The index of the log is counted in here too.
    const walBytes = sizeOf(log).bytes;
    const freeBytes = this.#freeBytes();
    // This is the bound that `compact` checks: 262,144 free bytes are enough, 262,143 are not.
    const canCompact = freeBytes >= MIN_COMPACT_BYTES;
    return {
      totalBytes: fileBytes + walBytes + files.bytes + sizeOf(backups).bytes + sizeOf(earlier).bytes,
      filesBytes: files.bytes,
      overheadBytes,
      databaseBytes: fileBytes + walBytes,
      database: { fileBytes, walBytes, overheadBytes, freeBytes, canCompact },
      backups: sizeOf(backups),
      earlierBytes: sizeOf(earlier).bytes,
      disk,
      kinds,
      hasFilelessRemoved: hasFilelessRemoved(db),
      workspaces: countWorkspaces(db),
      largest: largestFiles(db),
      unused: {
        versions: countOldVersions(db),
        removed: kinds.removed,
        snapshots: sizeOf(backups.filter(isUnused)),
        earlier: sizeOf(earlier),
        orphans: sizeOf(orphans),
        database: { count: 1, bytes: canCompact ? freeBytes : 0 },
      },
    };
  }

  async files(payload: ValidPayload<'storage', 'files'>): Promise<StorageFilePage> {
    const { kind, limit, offset } = payload;
    const files: StorageFileEntry[] = isLoose(kind)
      ? await this.#matchingLoose(kind, payload)
      : listFiles(this.#dependencies.db, kind, payload);
    // The totals cover all matches, before the page is cut: of 25 matches, an offset of 20 and a
    // limit of 10 give 5 items and a total of 25.
    const { count: total, bytes } = sizeOf(files);
    return { items: files.slice(offset, offset + limit), total, bytes };
  }

  /** Deletes for good. What cannot be deleted is counted, and the rest goes on. */
  async remove({ items }: ValidPayload<'storage', 'remove'>): Promise<StorageRemoval> {
    const result = { removed: 0, bytes: 0, failed: 0 };
    // Filled at the first item of a kind and reused for the later ones, so that many items take
    // one listing.
    const listed = new Map<LooseKind, LooseFile[]>();
    for (const { kind, id } of items) {
      try {
        if (isLoose(kind) && !listed.has(kind)) listed.set(kind, await this.#listLoose(kind));
        // The old sum is read before the await, which works because items are handled one after
        // another; side by side they would overwrite each other's sums. A removal that throws
        // leaves the sum as it was.
        result.bytes += isLoose(kind)
          ? await this.#removeLoose(listed.get(kind)!.find((file) => file.id === id))
          : await this.#removeStored(kind, id);
        result.removed += 1;
      } catch (error) {
        // An item that is gone or still needed, or an error with a file code, counts as failed.
        // Anything else ends the call, and what was deleted before it stays deleted.
        if (!(error instanceof DomainError) && fileErrorCode(error) === null) throw error;
        result.failed += 1;
      }
    }
    return result;
  }

  /** Rebuilds the database without its free pages; everything else waits meanwhile. */
  async compact(): Promise<{ bytes: number }> {
    if (this.#freeBytes() < MIN_COMPACT_BYTES) {
      throw new DomainError(ErrorCode.INVALID_STATE, 'There is nothing to compact');
    }
    const before = sizeOf(await measureFiles(this.#databaseFiles()));
    try {
      // The rebuilt pages go to the log first, so the database file shrinks only with the
      // checkpoint below. SQLite refuses VACUUM inside an open transaction.
      this.#dependencies.db.exec('VACUUM');
    } finally {
      // One that ran out of room has filled the disk with it.
      this.#emptyLog();
    }
    const after = sizeOf(await measureFiles(this.#databaseFiles()));
    return { bytes: Math.max(0, before.bytes - after.bytes) };
  }

  /** The database, its write-ahead log and the index of that log. */
  #databaseFiles(): string[] {
    const { database } = this.#dependencies.paths;
    // SQLite itself forms the other two names with these endings. The database must stay first, as
    // `get` picks it by position.
    return [database, `${database}-wal`, `${database}-shm`];
  }

  /** Moves everything from the log into the database, so that sizes are those of the data. */
  #emptyLog(): void {
    try {
      // TRUNCATE also cuts the log file to zero bytes, where the other checkpoint modes leave its
      // length.
      this.#dependencies.db.pragma('wal_checkpoint(TRUNCATE)');
    } catch (error) {
      // On a full disk the log stays, and the figures that help to make room are needed most.
      if ((error as { code?: unknown }).code !== 'SQLITE_FULL') throw error;
    }
  }

  /**
   * Free pages still take room in the file though they hold no data: 100 pages of 4,096 bytes give
   * 409,600.
   */
  #freeBytes(): number {
    const value = (pragma: string) => this.#dependencies.db.pragma(pragma, { simple: true }) as number;
    return value('freelist_count') * value('page_size');
  }

  #listLoose(kind: LooseKind): Promise<LooseFile[]> {
    if (kind === 'backup') return listBackups(this.#backups);
    return kind === 'earlier' ? listEarlierVaults(this.#dependencies.paths) : listOrphans(this.#dependencies);
  }

  /**
   * The path is dropped last, after filtering and sorting; a later removal finds it again through
   * the id.
   */
  async #matchingLoose(
    kind: LooseKind,
    { unusedOnly, search = '', sort }: ValidPayload<'storage', 'files'>,
  ): Promise<StorageFileEntry[]> {
    return (await this.#listLoose(kind))
      .filter((file) => (!unusedOnly || isUnused(file)) && matchesSearch(search, [file.fileName]))
      .sort(LOOSE_ORDERS[sort])
      .map(({ path: _, ...file }) => file);
  }

  async #removeLoose(file: LooseFile | undefined): Promise<number> {
    if (!file) throw fileIsGone();
    // Orphans lie in the file store and must go through its lock. For the others, `force` lets a
    // path pass that has vanished since the listing.
    if (file.kind === 'orphan') await this.#removeOrphan(file.id);
    else await rm(file.path, { recursive: true, force: true, maxRetries: BUSY_RETRIES });
    return file.sizeBytes;
  }

  /** A row may have come for the file since it was listed. */
  #removeOrphan(id: string): Promise<void> {
    const { db, fileStore, fileLock } = this.#dependencies;
    // The check and the discard share one hold of the lock, so other work that takes the lock
    // cannot add a row between them.
    return fileLock.run(async () => {
      if (!isNamedByRow(db, id)) await fileStore.discard([id]);
    });
  }

  async #removeStored(kind: DatabaseKind, id: string): Promise<number> {
    const { db, now, fileStore, attachments, documentFiles } = this.#dependencies;
    // The kind is checked along with the id: a task file whose task has been removed since it was
    // listed is now of the kind `removed`, and is not found as `task`.
    const file = findFile(db, kind, id);
    if (!file) throw fileIsGone();
    const { fileKind, sizeBytes, isRemoved, isCurrent } = file;
    // Once its owner is removed, even a current file may go.
    if (isCurrent && !isRemoved) {
      throw new DomainError(ErrorCode.INVALID_STATE, 'A template needs this file');
    }
    // These two write the history of their task or document.
    if (!isRemoved && fileKind === 'task') await attachments.remove({ id });
    else if (!isRemoved && fileKind === 'document') await documentFiles.remove({ id });
    else await fileStore.remove(id, () => softDelete(db, FILE_TABLES[fileKind], id, now()));
    return sizeBytes;
  }
}

/**
 * Each call makes a new error with its own stack. Standing below the class is fine, as the methods
 * run only after the module has loaded.
 */
const fileIsGone = () => new DomainError(ErrorCode.NOT_FOUND, 'The file is not there');
