import { mkdir, readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { toDateKey, toTimeKey } from '@qor/core/dates';
import { renameWithRetry } from '../base/atomic-write';
import { fileErrorCode } from '../base/file-errors';
import type { AppPaths } from '../base/paths';
import { sha256 } from '../security/sealed-box';

export const BackupKind = Object.freeze({
  AUTOMATIC: 'automatic',
  MANUAL: 'manual',
  UPDATE: 'update',
} as const);
export type BackupKind = (typeof BackupKind)[keyof typeof BackupKind];

export interface BackupFileInfo {
  /** What the window gets in place of the path. */
  id: string;
  kind: BackupKind;
  fileName: string;
  path: string;
  sizeBytes: number;
  createdAt: number;
}

const BACKUP_EXTENSION = 'qorbackup';
const AUTOMATIC = /^qor-auto-.*\.qorbackup$/;
const BACKUP = /\.qorbackup$/;
/** A copy of the database from before a migration, with the time when it was made. */
const SNAPSHOT = /^pre-migration-v\d+-(\d+)\.db$/;
/** Left behind when the power went while a backup was written. */
const UNFINISHED = /^qor-.*\.qorbackup\.tmp$/;
const KEPT_SNAPSHOTS = 2;

/** Names of one prefix sort in the order of their times. */
export function backupFileName(nowMs: number, prefix = 'qor'): string {
  const date = new Date(nowMs);
  const seconds = String(date.getSeconds()).padStart(2, '0');
  const time = toTimeKey(date).replace(':', '') + seconds;
  return `${prefix}-${toDateKey(date)}-${time}.${BACKUP_EXTENSION}`;
}

export function opaqueId(name: string): string {
  return sha256(name).toString('hex').slice(0, 32);
}

/** The backups of this computer, wherever earlier versions put them. */
export class BackupFolders {
  readonly #paths: AppPaths;
  readonly #homes: Readonly<Record<BackupKind, string>>;

  constructor(paths: AppPaths) {
    this.#paths = paths;
    this.#homes = {
      [BackupKind.AUTOMATIC]: paths.automaticBackups,
      [BackupKind.MANUAL]: paths.manualBackups,
      [BackupKind.UPDATE]: paths.updateSnapshots,
    };
  }

  /** Earlier versions kept all files in one folder. A file that is in use stays there until a later start. */
  async tidy(): Promise<void> {
    for (const home of Object.values(this.#homes)) await mkdir(home, { recursive: true });
    for (const name of await namesIn(this.#paths.backups)) {
      const kind = kindOf(name);
      if (!kind || (await namesIn(this.#homes[kind])).includes(name)) continue;
      await renameWithRetry(join(this.#paths.backups, name), join(this.#homes[kind], name)).catch(() => {});
    }
    for (const folder of this.#folders()) {
      const unfinished = (await namesIn(folder)).filter((name) => UNFINISHED.test(name));
      await Promise.all(unfinished.map((name) => rm(join(folder, name)).catch(() => {})));
    }
  }

  /** Newest first. */
  async entries(): Promise<BackupFileInfo[]> {
    const found: BackupFileInfo[] = [];
    for (const folder of this.#folders()) {
      const files = await Promise.all((await namesIn(folder)).map((name) => this.#describe(folder, name)));
      found.push(...files.filter((file) => file !== null));
    }
    return found.sort((a, b) => b.createdAt - a.createdAt);
  }

  /** The backup counts as one of the user's own from now on, which nothing removes by itself. */
  async keep({ path, fileName }: BackupFileInfo): Promise<void> {
    await mkdir(this.#paths.manualBackups, { recursive: true });
    await renameWithRetry(path, join(this.#paths.manualBackups, fileName.replace('qor-auto', 'qor')));
  }

  async removeAll(entries: Iterable<BackupFileInfo>): Promise<void> {
    for (const { path } of entries) await rm(path, { force: true });
  }

  async pruneSnapshots(): Promise<void> {
    const snapshots = (await this.entries()).filter(({ kind }) => kind === BackupKind.UPDATE);
    await this.removeAll(snapshots.slice(KEPT_SNAPSHOTS));
  }

  #folders(): string[] {
    return [this.#paths.backups, ...Object.values(this.#homes)];
  }

  /** Null for what is no backup, or went away since the folder was listed. */
  async #describe(folder: string, fileName: string): Promise<BackupFileInfo | null> {
    const kind = kindOf(fileName);
    if (!kind) return null;
    const path = join(folder, fileName);
    const file = await stat(path).catch(() => null);
    if (!file?.isFile()) return null;
    return {
      id: opaqueId(path.slice(this.#paths.backups.length)),
      kind,
      fileName,
      path,
      sizeBytes: file.size,
      createdAt: Number(SNAPSHOT.exec(fileName)?.[1] ?? Math.round(file.mtimeMs)),
    };
  }
}

/** By its name alone, wherever the file lies. */
function kindOf(fileName: string): BackupKind | null {
  if (AUTOMATIC.test(fileName)) return BackupKind.AUTOMATIC;
  if (BACKUP.test(fileName)) return BackupKind.MANUAL;
  return SNAPSHOT.test(fileName) ? BackupKind.UPDATE : null;
}

async function namesIn(folder: string): Promise<string[]> {
  try {
    return await readdir(folder);
  } catch (error) {
    if (fileErrorCode(error) === 'ENOENT') return [];
    throw error;
  }
}
