import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { AppPaths } from '../base/paths';
import { type Database, openDatabase, snapshotDatabase } from '../database/connection';
import { migrate } from '../database/migrator';
import type { Vault } from '../security/vault';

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
