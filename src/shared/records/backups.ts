export interface BackupListItem {
  fileName: string;
  sizeBytes: number;
  createdAt: number;
  isAutomatic: boolean;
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
