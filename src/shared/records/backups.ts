export interface BackupListItem {
  fileName: string;
  sizeBytes: number;
  createdAt: number;
  isAutomatic: boolean;
}

/** What the user has to know of the automatic backups. */
export interface BackupState {
  /** None has succeeded for several intervals. */
  stopped: {
    /** When the newest one was made, if any. */
    since: number | null;
    cause: 'disk_full' | 'database_damaged' | 'folder' | 'unknown';
  } | null;
  /** Stored files that vanished from the disk since they were last backed up. That backup is kept. */
  lostFiles: number;
}

export interface BackupResult {
  sizeBytes: number;
  fileCount: number;
  /** Stored files that were not on the disk and are not in the backup. */
  missingFiles: number;
}

/** What a backup file says about itself before it was opened. */
export interface RestoreSelection {
  createdAt: number;
  appVersion: string;
  isOfWorkspace: boolean;
  sizeBytes: number;
  hasPassphrase: boolean;
}

/** What an opened and checked backup holds. */
export interface RestoreSummary {
  createdAt: number;
  /** Null for a backup of the whole vault. */
  workspaceName: string | null;
  workspaces: number;
  tasks: number;
  documents: number;
  attachments: number;
  damagedAttachments: number;
}

export interface RestoreResult {
  /** The data that was there before is still on the disk. */
  previousDataKept: boolean;
}

export interface WorkspaceImportResult {
  workspaceId: string;
  /** Files that could not be read or stored; the records that describe them are there all the same. */
  damagedFiles: number;
}
