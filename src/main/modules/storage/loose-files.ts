import { join } from 'node:path';
import type { StorageFileEntry } from '../../../shared/records/storage';
import { type BackupFolders, BackupKind, opaqueId } from '../../backup/backup-folders';
import type { Mutex } from '../../base/mutex';
import type { AppPaths } from '../../base/paths';
import type { Database } from '../../database/connection';
import type { FileStore } from '../../files/file-store';
import { listStoredFiles } from '../../files/stored-files';
import { entriesOf, measureFiles, measureFolder } from './disk-sizes';

/** What lies on the disk without a row in the database. */
export type LooseKind = 'backup' | 'earlier' | 'orphan';
type LooseEntry = Extract<StorageFileEntry, { kind: LooseKind }>;
/** The path never leaves the main process. */
export type LooseFile = LooseEntry & { path: string };

const EARLIER_VAULT = /^vault\.(previous|failed|unfinished)-(\d+)$/;
const STORED_FILE = /^([\da-f-]{36})\.qorfile$/;

export async function listBackups(folders: BackupFolders): Promise<LooseFile[]> {
  const seen = new Set<BackupKind>();
  return (await folders.entries()).map(({ kind, ...file }) => {
    const isNewest = !seen.has(kind);
    seen.add(kind);
    return { ...file, kind: 'backup', fileKind: kind, isCurrent: false, isNewest };
  });
}

/** Copies from before an update are of no use once a newer one is there. */
export function isUnused(file: LooseFile): boolean {
  return file.kind !== 'backup' || (file.fileKind === BackupKind.UPDATE && !file.isNewest);
}

/** The vaults that a restore put aside, and those that never came to use. */
export async function listEarlierVaults({ root }: AppPaths): Promise<LooseFile[]> {
  const vaults: LooseFile[] = [];
  for (const entry of await entriesOf(root)) {
    const [fileName, fileKind, setAsideAt] = EARLIER_VAULT.exec(entry.name) ?? [];
    if (!fileName || !entry.isDirectory()) continue;
    const path = join(root, fileName);
    vaults.push({
      kind: 'earlier',
      fileKind: fileKind as 'previous' | 'failed' | 'unfinished',
      id: opaqueId(fileName),
      fileName,
      path,
      sizeBytes: (await measureFolder(path)).bytes,
      createdAt: Number(setAsideAt),
      isCurrent: false,
    });
  }
  return vaults;
}

interface StoredFiles {
  db: Database;
  paths: AppPaths;
  fileStore: FileStore;
  fileLock: Mutex;
}

/** Stored files that no row names. Under the lock none is half removed. */
export function listOrphans({
  db,
  paths: { files },
  fileStore,
  fileLock,
}: StoredFiles): Promise<LooseFile[]> {
  return fileLock.run(async () => {
    const entries = await entriesOf(files);
    // Asked only now: each of these files has got its row since, or is still being added.
    const named = new Set(listStoredFiles(db).map(({ id }) => id));
    const orphans = entries.flatMap(({ name }) => {
      const id = STORED_FILE.exec(name)?.[1];
      const isOrphan = id && !named.has(id) && !fileStore.isAdding(id);
      return isOrphan ? [{ id, fileName: name, path: join(files, name) }] : [];
    });
    const measured = await measureFiles(orphans.map(({ path }) => path));
    return orphans.map((orphan, index) => {
      const { sizeBytes, changedAt } = measured[index]!;
      const kind = 'orphan' as const;
      return { ...orphan, kind, fileKind: kind, sizeBytes, createdAt: changedAt, isCurrent: false };
    });
  });
}
