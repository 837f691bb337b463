import type { Color } from '@qor/core/colors';
import type { StorageKind } from '@qor/core/storage';

export interface SizeCount {
  count: number;
  bytes: number;
}

/** Whose file a stored file is. */
export type StoredFileKind = 'task' | 'document' | 'template' | 'report';

interface StorageFileOwner {
  ownerId: string;
  ownerTitle: string;
  /** Null for a report template's file. */
  workspaceName: string | null;
}

export interface LargestFile extends StorageFileOwner {
  kind: StoredFileKind;
  id: string;
  fileName: string;
  sizeBytes: number;
  createdAt: number;
}

export interface StorageSummary {
  totalBytes: number;
  filesBytes: number;
  /** What encryption adds to the stored files. */
  overheadBytes: number;
  databaseBytes: number;
  database: {
    fileBytes: number;
    walBytes: number;
    overheadBytes: number;
    freeBytes: number;
    canCompact: boolean;
  };
  backups: SizeCount;
  earlierBytes: number;
  disk: { totalBytes: number; freeBytes: number } | null;
  kinds: Record<StoredFileKind | 'removed', SizeCount>;
  /** Some removed task or paper has no file, and can only be found in the list of removed items. */
  hasFilelessRemoved: boolean;
  workspaces: ({ id: string; name: string; color: Color } & SizeCount)[];
  largest: LargestFile[];
  /** What could be deleted without losing anything in use. */
  unused: Record<'versions' | 'removed' | 'snapshots' | 'earlier' | 'orphans' | 'database', SizeCount>;
}

interface StorageFile {
  id: string;
  /** Empty for a removed task or paper without a file. */
  fileName: string;
  sizeBytes: number;
  createdAt: number;
  /** A template cannot do without it. */
  isCurrent: boolean;
}

export type StorageFileEntry =
  | (StorageFile &
      StorageFileOwner & {
        kind: Exclude<StorageKind, 'backup' | 'earlier' | 'orphan'>;
        fileKind: StoredFileKind;
        /** False in a removed workspace, which only a backup brings back, and for a stage of a removed task. */
        canRestoreOwner: boolean;
      })
  | (StorageFile & { kind: 'backup'; fileKind: 'automatic' | 'manual' | 'update'; isNewest: boolean })
  | (StorageFile & { kind: 'earlier'; fileKind: 'previous' | 'failed' | 'unfinished' })
  | (StorageFile & { kind: 'orphan'; fileKind: 'orphan' });

export interface StorageFilePage {
  items: StorageFileEntry[];
  /** Both cover every matching file, not only this page. */
  total: number;
  bytes: number;
}

export interface StorageRemoval {
  removed: number;
  bytes: number;
  failed: number;
}
