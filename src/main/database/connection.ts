import { closeSync, existsSync, fsyncSync, openSync, rmSync } from 'node:fs';
import { copyFile } from 'node:fs/promises';
import BetterSqlite3 from 'better-sqlite3-multiple-ciphers';
import { type ClockStamp, HybridClock } from '../base/hlc';

const BUSY_TIMEOUT_MS = 5_000;
/** Every page that is read again from the disk is decrypted again, which costs more than the query itself. */
const CACHE_KIB = 128 * 1024;

/** The length of the write-ahead log at which SQLite copies it into the database: its own, and that for bulk writes. */
const CHECKPOINT_PAGES = { usual: 1_000, bulk: 16_000 };
/** A write-ahead log that a bulk write made longer shrinks to this again. */
const WAL_BYTES = 8 * 1024 * 1024;

export type SqlValue = string | number | bigint | Uint8Array | null;
/** Values in the order of the question marks, or one object for the named parameters. */
type SqlParameters = SqlValue[] | [Readonly<Record<string, SqlValue>>];

export interface Statement<Row> {
  run(...parameters: SqlParameters): { changes: number };
  get(...parameters: SqlParameters): Row | undefined;
  all(...parameters: SqlParameters): Row[];
  iterate(...parameters: SqlParameters): IterableIterator<Row>;
  /** From now on a row is the value of its first column. */
  pluck(): Statement<Row>;
  /** From now on a row is the list of its values. */
  raw(): Statement<Row>;
}

interface Transaction<Parameters extends unknown[], Result> {
  (...parameters: Parameters): Result;
  /** Takes the write lock at the start, not at the first write. */
  immediate(...parameters: Parameters): Result;
}

/** One open connection. Everything on it is synchronous. */
export interface Database {
  readonly inTransaction: boolean;
  prepare<Row = unknown>(sql: string): Statement<Row>;
  /** Runs several statements without parameters. */
  exec(sql: string): unknown;
  /** The rows that a pragma answers, or with `simple` the first value of the first row. */
  pragma(source: string, options?: { simple?: boolean }): unknown;
  /** Wraps work so that all of it is written or nothing; inside another transaction it becomes a savepoint. */
  transaction<Parameters extends unknown[], Result>(
    work: (...parameters: Parameters) => Result,
  ): Transaction<Parameters, Result>;
  function(name: string, work: (...values: unknown[]) => unknown): unknown;
  close(): unknown;
}

interface Capture {
  clock?: HybridClock;
  isOff: boolean;
  /** The stamp of the change that the write under way only amends. */
  amended?: ClockStamp | undefined;
}

const captures = new WeakMap<Database, Capture>();

function captureOf(db: Database): Capture {
  const capture = captures.get(db) ?? { isOff: false };
  captures.set(db, capture);
  return capture;
}

/** The functions that the triggers of the change log call. */
export function registerSyncFunctions(db: Database): void {
  const capture = captureOf(db);
  db.function('qor_sync_stamp', () => {
    capture.clock ??= new HybridClock({ node: '0' });
    return capture.amended ? capture.clock.amend(capture.amended) : capture.clock.stamp();
  });
  db.function('qor_sync_capturing', () => (capture.isOff ? 0 : 1));
}

export function setSyncClock(db: Database, clock: HybridClock): void {
  captureOf(db).clock = clock;
}

/** Writes without recording changes: for rows of other devices, and for copies that nobody syncs. */
export function withoutCapture<Result>(db: Database, write: () => Result): Result {
  const capture = captureOf(db);
  capture.isOff = true;
  try {
    return write();
  } finally {
    capture.isOff = false;
  }
}

/** For what the program notes in one row by itself: that must not win over what the user did to it elsewhere. */
export function asAmendment(db: Database, table: string, key: string, write: () => void): void {
  const lastStamp = db.prepare<ClockStamp>('SELECT hlc FROM sync_rows WHERE table_name = ? AND row_key = ?');
  amending(db, lastStamp.pluck().get(table, key), write);
}

/** The same for rows that another device may make too: all that is written is dated right after `stamp`. */
export function amending<Result>(db: Database, stamp: ClockStamp | undefined, write: () => Result): Result {
  const capture = captureOf(db);
  capture.amended = stamp;
  try {
    return write();
  } finally {
    capture.amended = undefined;
  }
}

/** For one of many large transactions in a row, which change the same pages: each checkpoint encrypts them again. */
export function inBulk<Result>(db: Database, write: () => Result): Result {
  db.pragma(`wal_autocheckpoint = ${CHECKPOINT_PAGES.bulk}`);
  try {
    return write();
  } finally {
    db.pragma(`wal_autocheckpoint = ${CHECKPOINT_PAGES.usual}`);
  }
}

const rawKey = (key: Uint8Array) => `"x'${Buffer.from(key).toString('hex')}'"`;

/** Opens an encrypted database file under its 32-byte key. A wrong key fails with SQLITE_NOTADB. */
export function openDatabase(filePath: string, key: Uint8Array, { fileMustExist = false } = {}): Database {
  const db: Database = new BetterSqlite3(filePath, { fileMustExist, timeout: BUSY_TIMEOUT_MS });
  try {
    db.pragma("cipher = 'sqlcipher'");
    db.pragma('legacy = 4');
    db.pragma(`key = ${rawKey(key)}`);
    // Nothing is read before this, so only here does a wrong key show.
    db.prepare('SELECT count(*) FROM sqlite_master').get();
    registerSyncFunctions(db);
    db.pragma('foreign_keys = ON');
    db.pragma('temp_store = MEMORY');
    db.pragma(`cache_size = -${CACHE_KIB}`);
    db.pragma('journal_mode = WAL');
    db.pragma(`journal_size_limit = ${WAL_BYTES}`);
    db.pragma('synchronous = FULL');
    db.pragma('secure_delete = ON');
    return db;
  } catch (error) {
    db.close();
    throw error;
  }
}

/** Encrypts the whole file under another key. Its journal must not be a write-ahead log at that time. */
export function changeKey(db: Database, key: Uint8Array): void {
  db.pragma(`rekey = ${rawKey(key)}`);
}

export function schemaVersion(db: Database): number {
  return db.pragma('user_version', { simple: true }) as number;
}

/**
 * Copies what is committed at the call into a new file under the same key, while everybody reads and writes on.
 *
 * Once all of the write-ahead log is in the database file, a read transaction that begins reads only that file and holds
 * WAL_READ_LOCK(0). Until it ends, no checkpoint writes to the file: later commits stay in the log.
 */
export async function copyDatabase(db: Database, key: Uint8Array, destination: string): Promise<void> {
  const [state] = db.pragma('wal_checkpoint(PASSIVE)') as { log: number; checkpointed: number }[];
  if (state?.log !== state?.checkpointed) throw new Error('The write-ahead log is still read');
  const [{ file }] = db.pragma('database_list') as [{ file: string }];
  const reader = openDatabase(file, key, { fileMustExist: true });
  try {
    reader.exec('BEGIN; SELECT count(*) FROM sqlite_master');
    // A checkpoint that waits for the reader holds up this thread, and so the reader's end.
    db.pragma('busy_timeout = 0');
    // On Linux and macOS this gives up the locks of the whole process on the file (`fcntl`). They would only keep other
    // programs away, and no second QOR opens this vault.
    await copyFile(file, destination);
  } finally {
    reader.close();
    db.pragma(`busy_timeout = ${BUSY_TIMEOUT_MS}`);
  }
}

/** The same at once, for when nobody can use the program yet, and without the free pages. */
export function snapshotDatabase(db: Database, destination: string): void {
  const isNew = !existsSync(destination);
  try {
    db.prepare('VACUUM INTO ?').run(destination);
    const file = openSync(destination, 'r+');
    try {
      fsyncSync(file);
    } finally {
      closeSync(file);
    }
  } catch (error) {
    // A copy cut short by a full disk must not pass for a good one later.
    if (isNew) rmSync(destination, { force: true });
    throw error;
  }
}

export function checkIntegrity(db: Database): boolean {
  return (
    db.pragma('integrity_check', { simple: true }) === 'ok' &&
    (db.pragma('foreign_key_check') as unknown[]).length === 0
  );
}
