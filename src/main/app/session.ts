import { existsSync, mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { DomainError, ErrorCode } from '@qor/core/errors';
import type { Settings } from '@qor/core/settings';
import type { IpcEvents } from '../../shared/ipc-answers';
import type { RestoreResult, WorkspaceImportResult } from '../../shared/records/backups';
import type { SessionState, SessionStatus, ShownRecoveryKey } from '../../shared/records/session';
import type { AccountClient } from '../account/account-client';
import type { BackupManifest } from '../backup/backup-file';
import { RestoreService } from '../backup/restore-service';
import { emptyWorkFolder } from '../backup/work-folder';
import { importWorkspace } from '../backup/workspace-import';
import { Mutex } from '../base/mutex';
import type { AppNotification } from '../base/notification';
import type { AppPaths } from '../base/paths';
import type { Database } from '../database/connection';
import type { LanOptions } from '../lan/lan-service';
import type { ScryptParams } from '../security/password-key';
import { type SecureStorage, Vault } from '../security/vault';
import { forgetStagedEpoch, openVaultDatabase } from './session-database';
import { createServices, type SessionServices, startTimers, stopServices } from './session-services';
import { createSwap, finishSwap, setUnfinishedAside } from './vault-folders';

export interface SessionHooks {
  emit?<Name extends keyof IpcEvents>(event: Name, payload: IpcEvents[Name]): void;
  notify?(notification: AppNotification, settings: Settings): void;
  /** While the window's calls are still taken. */
  beforeLock?(): Promise<void>;
  logError?(scope: string, error: unknown): void;
  onSettings?(settings: Settings, change: { isUserChange: boolean }): void;
}

export interface SessionOptions {
  paths: AppPaths;
  secureStorage: SecureStorage;
  appVersion: string;
  hooks?: SessionHooks;
  now?: () => number;
  scryptParams?: ScryptParams;
  lan?: LanOptions;
  account?: { client: AccountClient | null };
}

/** What waits for the password: the window alone, which was only closed, or all that a locked screen keeps from others. */
type Lock = 'window' | 'screen';

const isInvalidState = (error: unknown) =>
  error instanceof DomainError && error.code === ErrorCode.INVALID_STATE;

/** Everything that needs an open vault, from the first start to the last write before the program ends. */
export class AppSession {
  readonly paths: AppPaths;
  readonly restore: RestoreService;
  readonly #options: SessionOptions;
  readonly #now: () => number;
  /** Two quick clicks must not open one vault twice. */
  readonly #changes = new Mutex();
  vault: Vault;
  services: SessionServices | null = null;
  scheduledBackup: Promise<unknown> = Promise.resolve();
  #needsRecovery = false;
  #lock: Lock | null = null;

  constructor(options: SessionOptions) {
    this.#options = options;
    this.#now = options.now ?? Date.now;
    this.paths = options.paths;
    this.vault = this.#createVault(this.paths.keystore);
    this.restore = new RestoreService({ paths: this.paths });
  }

  get hooks(): SessionHooks {
    return this.#options.hooks ?? {};
  }

  get isUnlocked(): boolean {
    return this.#state() === 'unlocked';
  }

  get isScreenLocked(): boolean {
    return this.#lock === 'screen';
  }

  async status(): Promise<SessionStatus> {
    const state = this.#state();
    if (state === 'uninitialized') return { state };
    return {
      state,
      hasPassword: await this.vault.hasPassword(),
      recoveryKeyConfirmed: await this.vault.isRecoveryKeyConfirmed(),
    };
  }

  start(): Promise<void> {
    return this.#changes.run(async () => {
      // On a full disk the asynchronous one says that a folder is missing.
      mkdirSync(this.paths.root, { recursive: true });
      await finishSwap(this.paths);
      await emptyWorkFolder(this.paths.temp);
      await this.vault.removeUnfinished();
      await this.#openWithoutPassword();
    });
  }

  create(): Promise<ShownRecoveryKey> {
    return this.#changes.run(async () => {
      if (existsSync(this.paths.database)) {
        throw new DomainError(ErrorCode.INVALID_STATE, 'A database already exists on this device');
      }
      mkdirSync(this.paths.vault, { recursive: true });
      await this.vault.create();
      try {
        await this.vault.unlock();
        await this.#open();
      } catch (error) {
        await this.#setUnfinishedAside();
        throw error;
      }
      this.#emitVaultChanged();
      return { recoveryKey: await this.vault.revealRecoveryKey() };
    });
  }

  confirmRecoveryKey(): Promise<void> {
    return this.withVault(async (vault) => {
      await this.#waitForDurableKey();
      await vault.confirmRecoveryKey();
    });
  }

  /** For whatever may write the keystore: beside a restore, the old keys would land in the restored folder. */
  withVault<T>(task: (vault: Vault) => Promise<T>): Promise<T> {
    return this.#changes.run(() => task(this.vault));
  }

  unlock({ password }: { password: string }): Promise<void> {
    return this.#changes.run(async () => {
      if (this.services) {
        await this.vault.verifyPassword(password);
      } else {
        await this.#unlockVault(password);
        await this.#open();
      }
      this.#lock = null;
      this.#emitVaultChanged();
    });
  }

  recover({ recoveryKey, newPassword }: { recoveryKey: string; newPassword?: string }): Promise<void> {
    return this.#changes.run(async () => {
      await this.#waitForDurableKey();
      await this.vault.recover(recoveryKey, newPassword);
      this.#needsRecovery = false;
      this.#lock = null;
      if (!this.services) await this.#open();
      this.#emitVaultChanged();
    });
  }

  /** Covers the screen. The database stays open, so that reminders and backups go on. */
  lock(): Promise<void> {
    return this.#lockAs('screen');
  }

  /** For a window that is closed while the program runs on: sync goes on too, and reminders say what they are about. */
  lockWindow(): Promise<void> {
    return this.#lockAs('window');
  }

  close(): Promise<void> {
    return this.#changes.run(() => this.#close());
  }

  /** For the end of the user's session at the computer, which waits for nobody. */
  closeNow(): void {
    const { services } = this;
    if (!services) return;
    this.services = null;
    stopServices(services);
    this.#closeDatabase(services);
  }

  /** Replaces the vault by the backup that was verified. A vault that cannot be opened then never stays in place. */
  applyRestore(): Promise<RestoreResult> {
    return this.#changes.run(async () => {
      await this.#waitForDurableKey();
      const { directory, manifest } = this.restore.takeStaged();
      const swap = createSwap(this.paths, directory, this.#now());
      try {
        await this.#protectStaged(directory, manifest);
        await this.#close();
        const result = await swap.apply();
        this.vault = this.#createVault(this.paths.keystore);
        await this.vault.unlock();
        await this.#open();
        await finishSwap(this.paths);
        this.#needsRecovery = false;
        this.#lock = null;
        return result;
      } catch (error) {
        // On a full disk the last checkpoint fails too; the database is closed all the same.
        await this.#close().catch((failure) => this.hooks.logError?.('restore', failure));
        await swap.undo();
        this.vault = this.#createVault(this.paths.keystore);
        this.#lock = null;
        await this.#openWithoutPassword();
        throw error;
      } finally {
        this.#emitVaultChanged();
      }
    });
  }

  /** Adds the workspace of the backup that was verified; everything that is there stays as it is. */
  async importWorkspace(): Promise<WorkspaceImportResult> {
    const { services } = this;
    if (!services) throw new DomainError(ErrorCode.LOCKED, 'QOR is locked');
    const staged = this.restore.takeStaged('workspace');
    return importWorkspace({ db: services.db, fileStore: services.fileStore, now: this.#now }, staged);
  }

  async #lockAs(lock: Lock): Promise<void> {
    if (!this.services || !(await this.vault.hasPassword())) return;
    if (this.isUnlocked) await this.hooks.beforeLock?.();
    const wasUnlocked = this.isUnlocked;
    if (!this.isScreenLocked) this.#lock = lock;
    if (wasUnlocked) this.#emitVaultChanged();
  }

  readonly #createVault = (keystorePath: string): Vault => {
    const { secureStorage, scryptParams } = this.#options;
    return new Vault({ keystorePath, secureStorage, scryptParams, now: this.#now });
  };

  #state(): SessionState {
    if (!this.vault.isInitialized) return 'uninitialized';
    if (this.#needsRecovery) return 'recovery_required';
    return this.services && !this.#lock ? 'unlocked' : 'locked';
  }

  #emitVaultChanged(): void {
    this.hooks.emit?.('vault:changed', undefined);
  }

  async #openWithoutPassword(): Promise<void> {
    if (!this.vault.isInitialized || (await this.vault.hasPassword())) return;
    // Only what the vault itself says may lead to the recovery key: the database refuses a newer schema with the same code.
    try {
      await this.vault.unlock();
    } catch (error) {
      if (!isInvalidState(error)) throw error;
      if (await this.vault.isRecoveryKeyConfirmed()) {
        this.#needsRecovery = true;
        return;
      }
      await this.#setUnfinishedAside();
      return;
    }
    await this.#open();
  }

  /** The setup begins anew: nobody was asked to keep the recovery key of this vault. */
  async #setUnfinishedAside(): Promise<void> {
    await setUnfinishedAside(this.paths, this.#now());
    this.vault = this.#createVault(this.paths.keystore);
  }

  async #unlockVault(password: string): Promise<void> {
    try {
      await this.vault.unlock(password);
    } catch (error) {
      if (isInvalidState(error)) {
        this.#needsRecovery = true;
        this.#emitVaultChanged();
      }
      throw error;
    }
  }

  async #waitForDurableKey(): Promise<void> {
    const isDurable = (await this.#options.secureStorage.whenDurable?.()) ?? true;
    if (!isDurable)
      throw new DomainError(ErrorCode.KEY_NOT_SAVED, 'The operating system has not saved its key');
  }

  async #open(): Promise<void> {
    const { appVersion, scryptParams, account, secureStorage, lan = {} } = this.#options;
    let db: Database | null = null;
    try {
      db = await openVaultDatabase(this.paths, this.vault, this.#now);
      this.services = await createServices({
        db,
        vault: this.vault,
        paths: this.paths,
        now: this.#now,
        appVersion,
        scryptParams,
        accountClient: account?.client ?? null,
        secureStorage,
        lanOptions: lan,
        hooks: this.hooks,
        isUnlocked: () => this.isUnlocked,
        isScreenLocked: () => this.isScreenLocked,
      });
    } catch (error) {
      db?.close();
      this.vault.lockKeys();
      throw error;
    }
    this.#followSettings(this.services);
    this.scheduledBackup = startTimers(this.services, this.hooks);
  }

  #followSettings({ settings }: SessionServices): void {
    const { onSettings, logError } = this.hooks;
    // An entry for the start with the system that cannot be written is no reason to leave the vault half open.
    try {
      onSettings?.(settings.get(), { isUserChange: false });
    } catch (error) {
      logError?.('startup-entry', error);
    }
    settings.onChange((changed) => onSettings?.(changed, { isUserChange: true }));
  }

  async #close(): Promise<void> {
    const { services } = this;
    if (!services) return;
    // From here on every call is refused, so nothing new begins while the running work ends.
    this.services = null;
    stopServices(services);
    await this.scheduledBackup;
    await services.fileStore.finishAdding();
    await services.fileLock.run(async () => {});
    this.#closeDatabase(services);
  }

  #closeDatabase({ db, fileStore }: SessionServices): void {
    try {
      db.pragma('wal_checkpoint(TRUNCATE)');
    } finally {
      db.close();
      fileStore.close();
      this.vault.lockKeys();
    }
  }

  /** Seals the keys of a restored vault for this computer, before anything is moved. */
  async #protectStaged(directory: string, { vaultKey, recoveryKey, vaultId }: BackupManifest): Promise<void> {
    const secrets = {
      vaultKey: Buffer.from(vaultKey, 'base64'),
      recoveryKey: Buffer.from(recoveryKey, 'base64'),
    };
    try {
      await this.#createVault(join(directory, 'keystore.json')).adopt(secrets, vaultId);
      forgetStagedEpoch(directory, secrets.vaultKey);
    } finally {
      secrets.vaultKey.fill(0);
      secrets.recoveryKey.fill(0);
    }
  }
}
