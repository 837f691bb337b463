import BetterSqlite3 from 'better-sqlite3-multiple-ciphers';
import { HybridClock } from '../base/hlc';
import { type Database, registerSyncFunctions, schemaVersion, setSyncClock } from './connection';
import { CURRENT_SCHEMA_VERSION, migrations } from './migrator';

/** Takes the steps up to a version and no further, for tests that begin with an old database. */
export function migrateTo(db: Database, lastVersion: number): void {
  for (const { version, up } of migrations) {
    if (version <= schemaVersion(db) || version > lastVersion) continue;
    up(db);
    db.pragma(`user_version = ${version}`);
  }
}

let migrated: Buffer | undefined;

function migratedImage(): Buffer {
  const db = new BetterSqlite3(':memory:');
  registerSyncFunctions(db);
  migrateTo(db, CURRENT_SCHEMA_VERSION);
  const image = db.serialize();
  db.close();
  return image;
}

interface TestDatabaseOptions {
  /** What the stamps of its change log follow. */
  now?: () => number;
  /** The content of an earlier database, as `imageOf` gave it. */
  image?: Buffer | undefined;
}

export const imageOf = (db: Database) => (db as unknown as { serialize(): Buffer }).serialize();

/** A database in memory for a test, empty unless it gets the content of an earlier one. */
export function openTestDatabase({ now, image }: TestDatabaseOptions = {}): Database {
  // Running the migrations once for all tests of a file makes each further database in under a millisecond.
  migrated ??= migratedImage();
  const db: Database = new BetterSqlite3(image ?? migrated);
  registerSyncFunctions(db);
  if (now) setSyncClock(db, new HybridClock({ node: '0', now }));
  db.pragma('foreign_keys = ON');
  return db;
}
