import { mkdir, stat, statfs } from 'node:fs/promises';
import { DomainError, ErrorCode } from '@qor/core/errors';
import type { RestoreSelection, RestoreSummary } from '../../shared/records/backups';
import type { AppPaths } from '../base/paths';
import { CURRENT_SCHEMA_VERSION } from '../database/migrator';
import { parseRecoveryKey } from '../security/recovery-key';
import { backupTooNew } from './backup-errors';
import type { AnyManifest, BackupManifest, WorkspaceBackupManifest } from './backup-file';
import { openBackupKey, readBackupHeader, WORKSPACE_KIND } from './backup-header';
import { examineBackup, unpackBackup } from './staged-backup';
import { makeWorkFolder, removeWorkFolder } from './work-folder';

const FREE_SPACE_MARGIN = 1.1;

/** A verified backup, unpacked into a folder laid out like a vault, which now belongs to the receiver. */
export interface StagedBackup<Manifest = AnyManifest> {
  directory: string;
  manifest: Manifest;
}

export interface RestoreSecrets {
  /** As it was typed. When it is given, the passphrase is not tried. */
  recoveryKey?: string | undefined;
  passphrase?: string | undefined;
}

/** Opens one backup at a time, beside the vault and without touching it. */
export class RestoreService {
  readonly #temp: string;
  #selected: string | null = null;
  #staged: StagedBackup | null = null;

  constructor({ paths }: { paths: AppPaths }) {
    this.#temp = paths.temp;
  }

  async select(filePath: string): Promise<RestoreSelection> {
    await this.cancel();
    const { header } = await readBackupHeader(filePath);
    if (header.schemaVersion > CURRENT_SCHEMA_VERSION) throw backupTooNew();
    const { size } = await stat(filePath);
    this.#selected = filePath;
    return {
      createdAt: header.createdAt,
      appVersion: header.appVersion,
      isOfWorkspace: header.kind === WORKSPACE_KIND,
      sizeBytes: size,
      hasPassphrase: Boolean(header.slots.passphrase),
    };
  }

  /** Unpacks and checks the whole backup. After a failure the selection stays, for another key to be tried. */
  async verify({ recoveryKey, passphrase }: RestoreSecrets): Promise<RestoreSummary> {
    const filePath = this.#selected;
    if (filePath === null) throw invalidState('Choose a backup first');
    await this.#discardStaged();
    const { header, headerBytes } = await readBackupHeader(filePath);
    const backupKey = await openBackupKey(header, {
      recoveryKey: recoveryKey ? parseRecoveryKey(recoveryKey) : undefined,
      passphrase,
    });
    try {
      await this.#requireSpace(filePath);
      const directory = await makeWorkFolder(this.#temp, 'restore-');
      try {
        const manifest = await unpackBackup(directory, { filePath, headerBytes, backupKey });
        const summary = await examineBackup(directory, manifest);
        // Somebody may have cancelled, or chosen another file, in the meantime.
        if (this.#selected !== filePath) throw invalidState('Choose a backup first');
        this.#staged = { directory, manifest };
        return summary;
      } catch (error) {
        await removeWorkFolder(directory);
        throw error;
      }
    } finally {
      backupKey.fill(0);
    }
  }

  /** Hands the verified backup over, once: a whole vault, or with "workspace" one workspace. */
  takeStaged(): StagedBackup<BackupManifest>;
  takeStaged(kind: typeof WORKSPACE_KIND): StagedBackup<WorkspaceBackupManifest>;
  takeStaged(kind?: typeof WORKSPACE_KIND): StagedBackup {
    const staged = this.#staged;
    if (!staged) throw invalidState('Verify the backup first');
    if (staged.manifest.kind !== kind) throw invalidState('The backup is of another kind');
    this.#staged = null;
    this.#selected = null;
    return staged;
  }

  async cancel(): Promise<void> {
    this.#selected = null;
    await this.#discardStaged();
  }

  async #discardStaged(): Promise<void> {
    const staged = this.#staged;
    this.#staged = null;
    if (staged) await removeWorkFolder(staged.directory);
  }

  async #requireSpace(filePath: string): Promise<void> {
    await mkdir(this.#temp, { recursive: true });
    const [{ size }, disk] = await Promise.all([stat(filePath), statfs(this.#temp)]);
    if (disk.bavail * disk.bsize >= size * FREE_SPACE_MARGIN) return;
    throw new DomainError(ErrorCode.DISK_FULL, 'Not enough free disk space');
  }
}

function invalidState(message: string): DomainError {
  return new DomainError(ErrorCode.INVALID_STATE, message);
}
