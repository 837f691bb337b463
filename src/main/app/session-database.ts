import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { AppPaths } from '../base/paths';
import { type Database, openDatabase, snapshotDatabase } from '../database/connection';
import { migrate } from '../database/migrator';
import type { Vault } from '../security/vault';
import { databaseKeyOf } from '../security/vault-keys';
import { forgetEpoch } from '../sync/sync-store';

/** Opens the database of an unlocked vault and brings it to the present schema, with a copy of what it was before. */
export function openVaultDatabase(paths: AppPaths, vault: Vault, now: () => number): Database {
  const key = vault.databaseKey();
  let db: Database;
  try {
    db = openDatabase(paths.database, key);
  } finally {
    key.fill(0);
  }
  try {
    mkdirSync(paths.updateSnapshots, { recursive: true });
    migrate(db, {
      beforeMigrate: (version) =>
        snapshotDatabase(db, join(paths.updateSnapshots, `pre-migration-v${version}-${now()}.db`)),
    });
    return db;
  } catch (error) {
    db.close();
    throw error;
  }
}

/** Before the swap, so that not even a crash leaves restored data in place under the numbers that others know. */
export function forgetStagedEpoch(directory: string, vaultKey: Uint8Array): void {
  const key = databaseKeyOf(vaultKey);
  let db: Database | undefined;
  try {
    db = openDatabase(join(directory, 'qor.db'), key, { fileMustExist: true });
    forgetEpoch(db);
  } finally {
    db?.close();
    key.fill(0);
  }
}
