import { mkdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { DomainError, ErrorCode } from '@qor/core/errors';
import { isDatabaseDamaged } from '../base/file-errors';
import type { AppPaths } from '../base/paths';
import { type Database, openDatabase, schemaVersion, snapshotDatabase } from '../database/connection';
import { migrate } from '../database/migrator';
import type { Vault } from '../security/vault';
import { databaseKeyOf } from '../security/vault-keys';
import { forgetEpoch } from '../sync/sync-store';

const damaged = () => new DomainError(ErrorCode.FILE_CORRUPTED, 'The database is damaged or missing');

/**
 * Opens the database of an unlocked vault and brings it to the present schema, with a copy of what it was before.
 * Only a vault that is still being set up may have none yet: a new one in the place of the user's data would soon
 * replace it in the backups too.
 */
export async function openVaultDatabase(paths: AppPaths, vault: Vault, now: () => number): Promise<Database> {
  const isInUse = await vault.isRecoveryKeyConfirmed();
  // Asked before it is opened, which makes a new file and throws away the write-ahead log of an empty one.
  if (isInUse && !statSync(paths.database, { throwIfNoEntry: false })?.size) throw damaged();
  const key = vault.databaseKey();
  let db: Database;
  try {
    db = openDatabase(paths.database, key);
  } catch (error) {
    throw isDatabaseDamaged(error) ? damaged() : error;
  } finally {
    key.fill(0);
  }
  try {
    if (isInUse && schemaVersion(db) === 0) throw damaged();
    migrate(db, {
      beforeMigrate(version) {
        // Only now: the backups may lie on a drive that is not there today.
        mkdirSync(paths.updateSnapshots, { recursive: true });
        snapshotDatabase(db, join(paths.updateSnapshots, `pre-migration-v${version}-${now()}.db`));
      },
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
