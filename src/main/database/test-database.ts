import BetterSqlite3 from 'better-sqlite3-multiple-ciphers';
import { HybridClock } from '../sync/hlc';
import { type Database, registerSyncFunctions, setSyncClock } from './connection';
import { migrate } from './migrator';

let migrated: Buffer | undefined;

function migratedImage(): Buffer {
  const db = new BetterSqlite3(':memory:');
  registerSyncFunctions(db);
  migrate(db);
  const image = db.serialize();
  db.close();
  return image;
}

/** A new empty database in memory for a test; the stamps of its change log follow `now` when that is given. */
export function openTestDatabase({ now }: { now?: () => number } = {}): Database {
  // Running the migrations once for all tests of a file makes each further database in under a millisecond.
  migrated ??= migratedImage();
  const db: Database = new BetterSqlite3(migrated);
  registerSyncFunctions(db);
  if (now) setSyncClock(db, new HybridClock({ node: '0', now }));
  db.pragma('foreign_keys = ON');
  return db;
}
