import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { Settings } from '@qor/core/settings';
import type { BackupListItem, BackupResult, BackupState } from '../../shared/records/backups';
import { fileErrorCode, isDatabaseDamaged, isDiskFull } from '../base/file-errors';
import type { Mutex } from '../base/mutex';
import type { AppPaths } from '../base/paths';
import { AppStateStore } from '../database/app-state-store';
import { copyDatabase, type Database, schemaVersion } from '../database/connection';
import { requireRecord } from '../database/records';
import { listStoredFiles } from '../files/stored-files';
import type { ScryptParams } from '../security/password-key';
import { randomKey } from '../security/sealed-box';
import type { Vault } from '../security/vault';
import { wipeSecrets } from '../security/vault-keys';
import { type BackupFileInfo, BackupFolders, BackupKind, backupFileName } from './backup-folders';
import { readBackupHeader, WORKSPACE_KIND } from './backup-header';
import { type FoundFiles, findFiles, findStoredFile } from './found-files';
import { isBackupDue, isBackupLate, outdatedBackups } from './retention';
import { makeWorkFolder, removeWorkFolder } from './work-folder';
import { copyWorkspace } from './workspace-copy';
import { type BackupProgress, writeBackup } from './write-backup';

const CHECK_EVERY_MS = 600_000;
/** The ids of the stored files that were there at the last automatic backup. */
const HELD_KEY = 'backup.heldFiles';
const LAST_KEY = 'backup.lastAutomatic';

/** Known also while the drive with the backups is away. */
interface LastAutomatic {
  madeAt: number | null;
  /** The ids of the stored files that have vanished since an earlier one. */
  lost: string[];
}

export interface BackupServiceOptions {
  db: Database;
  vault: Vault;
  paths: AppPaths;
  settings: { get(): Settings };
  /** Held while a backup is written, so that its rows and its files belong together. */
  fileLock: Mutex;
  now: () => number;
  appVersion: string;
  scryptParams?: ScryptParams | undefined;
  onProgress: (progress: BackupProgress) => void;
  /** Hears what goes wrong on schedule, when nobody waits for an answer. */
  onError: (error: unknown) => void;
}

export interface WorkspaceBackupOptions {
  workspaceId: string;
  passphrase?: string | undefined;
}

export class BackupService {
  readonly #options: BackupServiceOptions;
  readonly #folders: BackupFolders;
  readonly #stateStore: AppStateStore;
  /** Why the last automatic backup failed; null when it did not. */
  #failure: unknown = null;
  #timer: NodeJS.Timeout | null = null;

  constructor(options: BackupServiceOptions) {
    this.#options = options;
    this.#folders = new BackupFolders(options.paths);
    this.#stateStore = new AppStateStore(options.db);
  }

  /** Settles when the first check, and the backup that it may have made, is done. */
  async startSchedule(): Promise<void> {
    const { fileLock, onError } = this.#options;
    this.#timer ??= setInterval(() => this.runScheduled(), CHECK_EVERY_MS);
    try {
      // Under the lock: a backup that is just being written looks like one that was left unfinished.
      await fileLock.run(() => this.#folders.tidy());
      await this.#folders.pruneSnapshots();
    } catch (error) {
      onError(error);
    }
    await this.runScheduled();
  }

  dispose(): void {
    if (this.#timer) clearInterval(this.#timer);
    this.#timer = null;
  }

  async runScheduled(): Promise<void> {
    const { settings, now, onError } = this.#options;
    try {
      if (!settings.get().autoBackupEnabled) return;
      if (!isBackupDue(await this.#automaticBackups(), now(), settings.get())) return;
      await this.create({ automatic: true });
      this.#failure = null;
      const automatic = await this.#automaticBackups();
      await this.#folders.removeAll(outdatedBackups(automatic, now(), settings.get()));
    } catch (error) {
      this.#failure = error;
      onError(error);
    }
  }

  async state(): Promise<BackupState> {
    const { settings, now } = this.#options;
    const { madeAt, lost } = this.#lastAutomatic();
    const stillNamed = lost.length === 0 ? [] : this.#namedFiles().filter((id) => lost.includes(id));
    const lostFiles = (await this.#findFiles(stillNamed)).missingFiles.length;
    const isExpected = settings.get().autoBackupEnabled && isBackupLate(madeAt, now(), settings.get());
    const hasStopped = this.#failure !== null && isExpected;
    return { stopped: hasStopped ? { since: madeAt, cause: causeOf(this.#failure) } : null, lostFiles };
  }

  suggestedFileName(prefix?: string): string {
    return backupFileName(this.#options.now(), prefix);
  }

  /** The backups of this computer that can be restored, newest first. */
  async list(): Promise<BackupListItem[]> {
    const backups = await this.#readableBackups();
    return backups.map(({ fileName, sizeBytes, createdAt, kind }) => ({
      fileName,
      sizeBytes,
      createdAt,
      isAutomatic: kind === BackupKind.AUTOMATIC,
    }));
  }

  async create({ automatic = false } = {}): Promise<BackupResult> {
    const { automaticBackups, manualBackups } = this.#options.paths;
    const folder = automatic ? automaticBackups : manualBackups;
    await mkdir(folder, { recursive: true });
    const destination = join(folder, this.suggestedFileName(automatic ? 'qor-auto' : 'qor'));
    if (!automatic) return this.writeTo(destination);

    await this.#keepLostFiles();
    const result = await this.writeTo(destination);
    this.#stateStore.set(LAST_KEY, { ...this.#lastAutomatic(), madeAt: this.#options.now() });
    return result;
  }

  /** Backs the whole vault up. The recovery key always opens it, and the passphrase too when there is one. */
  writeTo(
    destination: string,
    { passphrase }: { passphrase?: string | undefined } = {},
  ): Promise<BackupResult> {
    const { vault } = this.#options;
    return this.#inWorkFolder(async (folder) => {
      const databasePath = join(folder, 'qor.db');
      // Of the same moment as the copy: a row that goes meanwhile is still in there.
      const named = this.#namedFiles();
      await this.#copyDatabase(databasePath);
      const { files, missingFiles } = await this.#findFiles(named);
      const secrets = vault.exportSecrets();
      try {
        const manifest = {
          ...this.#metadata(),
          vaultId: await vault.vaultId(),
          vaultKey: secrets.vaultKey.toString('base64'),
          recoveryKey: secrets.recoveryKey.toString('base64'),
          fileCount: files.length,
          missingFiles,
        };
        const { recoveryKey } = secrets;
        return await this.#write(destination, { manifest, databasePath, files, recoveryKey, passphrase });
      } finally {
        wipeSecrets(secrets);
      }
    });
  }

  /** Backs one workspace up under a key of its own, so that its receiver can open nothing else of the vault. */
  writeWorkspace(
    destination: string,
    { workspaceId, passphrase }: WorkspaceBackupOptions,
  ): Promise<BackupResult> {
    const { db, vault, paths } = this.#options;
    return this.#inWorkFolder(async (folder) => {
      const { name } = requireRecord<{ name: string }>(db, 'workspaces', workspaceId);
      const databasePath = join(folder, 'qor.db');
      await this.#copyDatabase(databasePath);
      const newVaultKey = randomKey();
      const secrets = vault.exportSecrets();
      try {
        const { files, missingFiles } = await copyWorkspace({
          workspaceId,
          databasePath,
          filesDir: paths.files,
          folder,
          vaultKey: secrets.vaultKey,
          newVaultKey,
        });
        const manifest = {
          ...this.#metadata(),
          kind: WORKSPACE_KIND,
          workspaceName: name,
          vaultKey: newVaultKey.toString('base64'),
          fileCount: files.length,
          missingFiles,
        } as const;
        const { recoveryKey } = secrets;
        return await this.#write(destination, { manifest, databasePath, files, recoveryKey, passphrase });
      } finally {
        newVaultKey.fill(0);
        wipeSecrets(secrets);
      }
    });
  }

  async #copyDatabase(destination: string): Promise<void> {
    const { db, vault } = this.#options;
    const key = vault.databaseKey();
    try {
      await copyDatabase(db, key, destination);
    } finally {
      key.fill(0);
    }
  }

  #namedFiles(): string[] {
    return listStoredFiles(this.#options.db).map(({ id }) => id);
  }

  #findFiles(ids: readonly string[]): Promise<FoundFiles> {
    return findFiles(ids, (id) => findStoredFile(this.#options.paths.files, id));
  }

  #lastAutomatic(): LastAutomatic {
    return (this.#stateStore.get(LAST_KEY) as LastAutomatic | null) ?? { madeAt: null, lost: [] };
  }

  /** What vanishes from the disk, as when a virus scanner takes it, is in no later backup. */
  async #keepLostFiles(): Promise<void> {
    const [newest] = await this.#automaticBackups();
    const { madeAt, lost } = this.#lastAutomatic();
    const { files, missingFiles } = await this.#findFiles(this.#namedFiles());
    const held = new Set((this.#stateStore.get(HELD_KEY) as string[] | null) ?? []);
    if (newest && missingFiles.some((id) => held.has(id))) await this.#folders.keep(newest);
    const known = new Set([...held, ...lost]);
    this.#stateStore.set(LAST_KEY, { madeAt, lost: missingFiles.filter((id) => known.has(id)) });
    this.#stateStore.set(
      HELD_KEY,
      files.map(({ id }) => id),
    );
  }

  #metadata() {
    const { db, now, appVersion } = this.#options;
    return { createdAt: now(), appVersion, schemaVersion: schemaVersion(db) };
  }

  #write(
    destination: string,
    content: Omit<Parameters<typeof writeBackup>[1], 'scryptParams' | 'onProgress'>,
  ): Promise<BackupResult> {
    const { scryptParams, onProgress } = this.#options;
    return writeBackup(destination, { ...content, scryptParams, onProgress });
  }

  #inWorkFolder<T>(work: (folder: string) => Promise<T>): Promise<T> {
    const { fileLock, paths } = this.#options;
    return fileLock.run(async () => {
      const folder = await makeWorkFolder(paths.temp, 'backup-');
      try {
        return await work(folder);
      } finally {
        await removeWorkFolder(folder);
      }
    });
  }

  async #automaticBackups(): Promise<BackupFileInfo[]> {
    return (await this.#readableBackups()).filter(({ kind }) => kind === BackupKind.AUTOMATIC);
  }

  /** Dated by their headers: a file that was copied has the date of the copy. */
  async #readableBackups(): Promise<BackupFileInfo[]> {
    const files = (await this.#folders.entries()).filter(({ kind }) => kind !== BackupKind.UPDATE);
    const readable = files.map(async (file) => {
      try {
        const { header } = await readBackupHeader(file.path);
        return { ...file, createdAt: header.createdAt };
      } catch {
        return null;
      }
    });
    const backups = (await Promise.all(readable)).filter((file) => file !== null);
    return backups.sort((a, b) => b.createdAt - a.createdAt);
  }
}

function causeOf(error: unknown): NonNullable<BackupState['stopped']>['cause'] {
  if (isDiskFull(error)) return 'disk_full';
  if (isDatabaseDamaged(error)) return 'database_damaged';
  return fileErrorCode(error) === null ? 'unknown' : 'folder';
}
