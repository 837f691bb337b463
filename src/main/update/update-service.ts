/*
 * Holds the state of updating and moves it between idle, checking, available, downloading, ready
 * and installing. A start settles how the last installation went, clears old installers and sets
 * the timers; a check may lead straight on to a download. Installing verifies the file, waits for
 * a backup, records the attempt and asks the program to quit. The installer runs only when
 * launchPending is called, unless cancelPending came first. Phase changes go through one method
 * that also emits, and the store carries the attempt across the restart.
 */
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { HOUR_MS, MINUTE_MS } from '@qor/core/dates';
import { DomainError, ErrorCode } from '@qor/core/errors';
import type { UpdatePhase, UpdateState } from '../../shared/records/updates';
import { isDiskFull } from '../base/file-errors';
import { fetchInstaller, isComplete, isNewerInstaller, tidy } from './installer-file';
import type { UpdateManifest } from './manifest';
import { type Fetch, findUpdate } from './update-server';
import type { UpdateSource } from './update-source';
import type { UpdateStore, UpdateStoreData } from './update-store';
import { channelOf, isNewer } from './versions';

const FIRST_CHECK_MS = MINUTE_MS;
const CHECK_EVERY_MS = 6 * HOUR_MS;
const SPARE_BYTES = 512 * 1024 * 1024;
/** Silent, over the present installation, and starts the program when it is done. */
const INSTALLER_ARGS = Object.freeze(['/S', '--updated', '--force-run']);

/**
 * A check that arrives in one of these phases returns the present state instead of starting a
 * second run.
 */
const BUSY: ReadonlySet<UpdatePhase> = new Set(['checking', 'downloading', 'installing']);
/** A computer without a network, or with a full disk, is no fault worth a line in the log. */
const UNLOGGED: ReadonlySet<ErrorCode> = new Set([ErrorCode.UPDATE_OFFLINE, ErrorCode.DISK_FULL]);

export interface UpdateHooks {
  emit(state: UpdateState): void;
  notify(update: { version: string }): void;
  logError(scope: string, error: unknown): void;
  /**
   * Awaited before quitting; a rejection keeps the program running and the update ready.
   */
  beforeInstall(): Promise<void>;
  quit(): void;
  launch(path: string, args: readonly string[]): void;
}

export interface UpdateServiceOptions {
  store: UpdateStore;
  folder: string;
  currentVersion: string;
  platform: string;
  arch: string;
  isSupported: boolean;
  /**
   * Null leaves the service unconfigured: start sets no timers, and a manual check throws.
   */
  source: UpdateSource | null;
  fetch: Fetch;
  now: () => number;
  freeBytes(folder: string): Promise<number>;
  hooks: UpdateHooks;
}

/**
 * This part lives in memory and starts afresh with the program; automatic, updated and failed come
 * from the store.
 */
type Progress = Pick<UpdateState, 'phase' | 'checkedAt' | 'error' | 'progress' | 'isSnoozed'>;

/**
 * A disk that fills up while writing gets the same code as too little space found beforehand.
 */
function codeOf(error: unknown): ErrorCode {
  if (error instanceof DomainError) return error.code;
  return isDiskFull(error) ? ErrorCode.DISK_FULL : ErrorCode.INTERNAL;
}

/** Finds new versions, fetches them, and has them installed when the program quits. */
export class UpdateService {
  readonly #options: UpdateServiceOptions;
  /**
   * Aborted once and never renewed, so a transfer begun after dispose ends at once.
   */
  readonly #stopped = new AbortController();
  /**
   * Versions announced in this run, so that fetching one a second time does not notify again.
   */
  readonly #notified = new Set<string>();
  #timers: NodeJS.Timeout[] = [];
  /**
   * Set from the phase available onwards, and kept when a later check fails.
   */
  #manifest: UpdateManifest | null = null;
  /**
   * The path of the verified installer from install until the program ends; null means there is
   * nothing to launch.
   */
  #pending: string | null = null;
  #progress: Progress = { phase: 'idle', checkedAt: null, error: null, progress: null, isSnoozed: false };

  constructor(options: UpdateServiceOptions) {
    // Addresses are built by adding a slash and a path, so slashes at the end are cut off here
    // once for both manifest and installer.
    const { source } = options;
    this.#options = {
      ...options,
      source: source && { ...source, baseUrl: source.baseUrl.replace(/\/+$/, '') },
    };
  }

  /**
   * Put together anew on each call. Being configured takes support and at least one public key, as
   * without a key no manifest could be verified.
   */
  state(): UpdateState {
    const { store, currentVersion, source } = this.#options;
    const { automatic, updated, failed } = store.data;
    const manifest = this.#manifest;
    return {
      ...this.#progress,
      isSupported: this.#isSupported,
      isConfigured: this.#isSupported && (source?.publicKeys.length ?? 0) > 0,
      version: currentVersion,
      channel: channelOf(currentVersion),
      automatic,
      updated,
      failed,
      update: manifest && {
        version: manifest.version,
        releasedAt: manifest.releasedAt,
        notes: manifest.notes,
        size: manifest.file.size,
      },
    };
  }

  async start(): Promise<void> {
    const { folder, currentVersion } = this.#options;
    // Comes before the test for a configured source, so the outcome of an installation is recorded
    // even where no further checks will run.
    await this.#settleInstallation();
    // An installer newer than this version stays, so that it need not be fetched again. A folder
    // that cannot be tidied is logged and does not stop the start.
    await tidy(folder, (name) => isNewerInstaller(name, currentVersion)).catch((error) =>
      this.#log('tidy', error),
    );
    // dispose may have been called during the awaits above; timers set after it would never be
    // cleared.
    if (!this.state().isConfigured || this.#stopped.signal.aborted) return;
    const check = () => {
      // What went wrong stands in the state.
      if (this.#options.store.data.automatic) this.check({ isManual: false }).catch(() => {});
    };
    // The interval counts from the start as well, so checks fall at one minute, six hours, twelve
    // hours and so on. Whether automatic is on is read when a timer fires, so a change needs no
    // restart.
    this.#timers = [setTimeout(check, FIRST_CHECK_MS), setInterval(check, CHECK_EVERY_MS)];
  }

  dispose(): void {
    // In Node clearTimeout ends an interval as well.
    for (const timer of this.#timers) clearTimeout(timer);
    this.#stopped.abort();
  }

  async check({ isManual }: { isManual: boolean }): Promise<UpdateState> {
    if (!this.state().isConfigured) {
      if (isManual) throw new DomainError(ErrorCode.UPDATE_UNAVAILABLE, 'This build has no update channel');
      return this.state();
    }
    // Remembered so that a failed check can put it back: an update that was ready stays ready when
    // the network is gone.
    const { phase } = this.#progress;
    if (BUSY.has(phase)) return this.state();
    // No await stands between the test above and this change, so two calls cannot both get past
    // it.
    this.#change({ phase: 'checking', error: null });
    let found: UpdateManifest | null;
    try {
      found = await this.#findUpdate();
    } catch (error) {
      if (codeOf(error) !== ErrorCode.UPDATE_OFFLINE) this.#log('check', error);
      this.#change({ phase, error: codeOf(error), checkedAt: this.#options.now() });
      // A manual check has a caller to tell; a timed one leaves the error in the state.
      if (isManual) throw error;
      return this.state();
    }
    await this.#offer(found, phase);
    return this.state();
  }

  async download(): Promise<UpdateState> {
    const manifest = this.#manifest;
    if (this.#progress.phase === 'ready') return this.state();
    if (!manifest || this.#progress.phase !== 'available') {
      throw new DomainError(ErrorCode.UPDATE_NOT_READY, 'There is no update to fetch');
    }
    const { folder, hooks } = this.#options;
    this.#change({ phase: 'downloading', error: null, progress: { received: 0, total: manifest.file.size } });
    try {
      await this.#fetch(manifest);
      // Older installers go only once the new one is whole. A failure here counts as a failed
      // download, but the finished file stays and is found complete at the next attempt.
      await tidy(folder, (name) => name === manifest.file.name);
    } catch (error) {
      if (!UNLOGGED.has(codeOf(error))) this.#log('download', error);
      this.#change({ phase: 'available', progress: null, error: codeOf(error) });
      throw error;
    }
    this.#change({ phase: 'ready', progress: null });
    if (!this.#notified.has(manifest.version)) {
      this.#notified.add(manifest.version);
      hooks.notify({ version: manifest.version });
    }
    return this.state();
  }

  async install(): Promise<UpdateState> {
    const manifest = this.#manifest;
    if (!manifest || this.#progress.phase !== 'ready') {
      throw new DomainError(ErrorCode.UPDATE_NOT_READY, 'The update has not been fetched');
    }
    const { store, hooks } = this.#options;
    const path = this.#pathOf(manifest);
    this.#change({ phase: 'installing', error: null });
    try {
      // Hashed again right before use, since the file may have changed while it lay on the disk.
      if (!(await isComplete(path, manifest.file.sha512))) {
        throw new DomainError(ErrorCode.UPDATE_INVALID, 'The installer changed after it was fetched');
      }
      // The backup comes before the record. Were it the other way round, a failed backup would
      // leave an attempt in the store that the next start takes for a failed installation.
      await this.#backUp();
      await store.update({ installing: { version: manifest.version, notes: manifest.notes } });
    } catch (error) {
      const code = codeOf(error);
      // A changed file must be fetched again, hence available. After other failures the file is
      // still good, and install can simply be repeated.
      this.#change({ phase: code === ErrorCode.UPDATE_INVALID ? 'available' : 'ready', error: code });
      throw error;
    }
    // Set before quit, in case quitting reaches launchPending within that very call.
    this.#pending = path;
    hooks.quit();
    return this.state();
  }

  async setAutomatic({ automatic }: { automatic: boolean }): Promise<UpdateState> {
    // Awaited only at the end, so the download need not wait for the write, yet a failed write
    // still rejects this call.
    const saved = this.#options.store.update({ automatic });
    this.#emit();
    // Catches up on an update that was found while automatic was off. It is not awaited, and its
    // failure stands in the state.
    if (automatic && this.#progress.phase === 'available') this.download().catch(() => {});
    await saved;
    return this.state();
  }

  /** Not now: the next version, or the next start, offers again. */
  later(): UpdateState {
    this.#change({ isSnoozed: true });
    return this.state();
  }

  async dismiss(): Promise<UpdateState> {
    const saved = this.#options.store.update({ updated: null, failed: null });
    this.#emit();
    await saved;
    return this.state();
  }

  /** The program goes on after all. */
  async cancelPending(): Promise<void> {
    if (!this.#pending) return;
    this.#pending = null;
    this.#change({ phase: 'ready' });
    // Without this the next start would report the version as failed, although its installer never
    // ran.
    await this.#options.store.update({ installing: null });
  }

  /** Called when nothing is open any more. */
  launchPending(): boolean {
    if (!this.#pending) return false;
    try {
      this.#options.hooks.launch(this.#pending, INSTALLER_ARGS);
      return true;
    } catch (error) {
      this.#log('launch', error);
      return false;
    }
  }

  get #isSupported(): boolean {
    return this.#options.isSupported && this.#options.platform === 'win32';
  }

  #emit(): void {
    this.#options.hooks.emit(this.state());
  }

  #change(progress: Partial<Progress>): void {
    this.#progress = { ...this.#progress, ...progress };
    this.#emit();
  }

  #log(step: string, error: unknown): void {
    this.#options.hooks.logError(`update-${step}`, error);
  }

  #pathOf({ file }: UpdateManifest): string {
    return join(this.#options.folder, file.name);
  }

  /** How the last installation went shows in the version that runs now. */
  async #settleInstallation(): Promise<void> {
    const { store, currentVersion } = this.#options;
    const { installing, lastVersion } = store.data;
    // Nothing to settle: no attempt is recorded and the version is the same as last time.
    if (!installing && lastVersion === currentVersion) return;
    // Clearing the attempt in every outcome makes sure that it is reported only once.
    const patch: Partial<UpdateStoreData> = { lastVersion: currentVersion, installing: null };
    // With 1.1.0 recorded, running 1.1.0 is a success and running 1.0.0 a failure. Running 1.2.0
    // is neither, as the program is already past the attempt.
    if (installing?.version === currentVersion) {
      patch.updated = { from: lastVersion, to: currentVersion, notes: installing.notes };
    } else if (installing) {
      if (isNewer(installing.version, currentVersion)) patch.failed = installing.version;
    } else if (lastVersion && isNewer(currentVersion, lastVersion)) {
      // The version grew without a recorded attempt, so no notes are known. A first start, where
      // lastVersion is null, and a step back to an older version report nothing.
      patch.updated = { from: lastVersion, to: currentVersion, notes: [] };
    }
    if (patch.updated) patch.failed = null;
    await store.update(patch);
    this.#emit();
  }

  #findUpdate(): Promise<UpdateManifest | null> {
    const { source, fetch, platform, arch, currentVersion, store } = this.#options;
    // The source cannot be null here, because check turns back earlier when the service is not
    // configured.
    return findUpdate(
      { source: source!, fetch, system: { platform, arch } },
      { currentVersion, installId: store.data.installId },
    );
  }

  async #offer(found: UpdateManifest | null, previousPhase: UpdatePhase): Promise<void> {
    const checkedAt = this.#options.now();
    const isSame = found !== null && found.version === this.#manifest?.version;
    // The installer is already fetched and stays ready; only the time of the check changes.
    if (isSame && previousPhase === 'ready') {
      this.#change({ phase: 'ready', checkedAt });
      return;
    }
    this.#manifest = found;
    if (!found) {
      this.#change({ phase: 'idle', progress: null, checkedAt });
      return;
    }
    // Snoozing outlasts a check that finds the same version again and ends when another version is
    // found.
    const isSnoozed = isSame && this.#progress.isSnoozed;
    this.#change({ phase: 'available', progress: null, isSnoozed, checkedAt });
    // With automatic off, an installer left whole by an earlier run still goes through download,
    // which finds it complete and makes it ready without fetching it.
    const isWanted =
      this.#options.store.data.automatic || (await isComplete(this.#pathOf(found), found.file.sha512));
    // A failed download stands in the state; the check itself went well.
    if (isWanted) await this.download().catch(() => {});
  }

  async #fetch(manifest: UpdateManifest): Promise<void> {
    const { folder, freeBytes, source, fetch } = this.#options;
    const { file, channel } = manifest;
    const path = this.#pathOf(manifest);
    // Made first, because the free space can only be asked for a folder that exists.
    await mkdir(folder, { recursive: true });
    // Comes before the space check, so a full disk does not hold up an installer that is already
    // there.
    if (await isComplete(path, file.sha512)) return;
    if ((await freeBytes(folder)) < file.size + SPARE_BYTES) {
      throw new DomainError(ErrorCode.DISK_FULL, 'Not enough space for the update');
    }
    await fetchInstaller({
      address: `${source!.baseUrl}/${channel}/${file.name}`,
      path,
      file,
      fetch,
      signal: this.#stopped.signal,
      onProgress: (received) => this.#change({ progress: { received, total: file.size } }),
    });
  }

  async #backUp(): Promise<void> {
    try {
      await this.#options.hooks.beforeInstall();
    } catch (error) {
      // Logged here because the error thrown next does not carry the original one.
      this.#log('backup', error);
      throw new DomainError(ErrorCode.UPDATE_BACKUP_FAILED, 'No backup could be made before updating');
    }
  }
}
