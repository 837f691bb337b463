import { join } from 'node:path';

export interface AppPaths {
  readonly root: string;
  readonly vault: string;
  readonly keystore: string;
  readonly database: string;
  readonly files: string;
  readonly backups: string;
  /** The program makes these by itself and removes them again. */
  readonly automaticBackups: string;
  /** Somebody asked for these; the program never removes them. */
  readonly manualBackups: string;
  readonly updateSnapshots: string;
  readonly updates: string;
  readonly updateState: string;
  /** Who this computer is and which others it trusts: outside the vault, and in no backup. */
  readonly lan: string;
  /** Emptied at every start. */
  readonly temp: string;
  readonly logs: string;
}

export function createPaths(root: string): AppPaths {
  const vault = join(root, 'vault');
  const backups = join(root, 'backups');
  return {
    root,
    vault,
    keystore: join(vault, 'keystore.json'),
    database: join(vault, 'qor.db'),
    files: join(vault, 'files'),
    backups,
    automaticBackups: join(backups, 'automatic'),
    manualBackups: join(backups, 'manual'),
    updateSnapshots: join(backups, 'before-update'),
    updates: join(root, 'updates'),
    updateState: join(root, 'update.json'),
    lan: join(root, 'lan.json'),
    temp: join(root, 'temp'),
    logs: join(root, 'logs'),
  };
}
