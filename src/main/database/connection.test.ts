/*
 * Exercises encrypted connections on real files: opening under a key, changing the key, copying,
 * checking for damage, and switching change capture. The tests share one temporary folder until
 * the end, so each uses file names of its own. Most start from a small database with a single
 * known row, and closing and opening the file again shows what really reached the disk.
 */
import { copyFileSync, existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { copyFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import { formatStamp, HybridClock, parseStamp } from '../base/hlc';
import {
  changeKey,
  checkIntegrity,
  copyDatabase,
  type Database,
  openDatabase,
  schemaVersion,
  setSyncClock,
  snapshotDatabase,
  withoutCapture,
} from './connection';

// With `spy: true` the real functions still run, so files are copied as usual except where a test
// replaces a single call.
vi.mock('node:fs/promises', { spy: true });

const KEY = Buffer.alloc(32, 1);
const OTHER_KEY = Buffer.alloc(32, 2);

let folder: string;
beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), 'qor-database-'));
});
afterAll(() => rmSync(folder, { recursive: true }));

/**
 * The row is committed in write-ahead mode, so while this connection is open it may be only in the
 * log. Closing the last connection brings it into the database file, which is why tests that read
 * the bytes close first.
 */
function makeDatabase(fileName: string): Database {
  const db = openDatabase(join(folder, fileName), KEY);
  db.exec(`
    CREATE TABLE parents (id TEXT PRIMARY KEY);
    CREATE TABLE children (parent_id TEXT REFERENCES parents (id));
    INSERT INTO parents VALUES ('a secret name');`);
  return db;
}

const parentsOf = (db: Database) => db.prepare<string>('SELECT id FROM parents').pluck().all();
/**
 * Each call draws a new stamp and so moves the clock of the connection on.
 */
const stampOf = (db: Database) => db.prepare<string>('SELECT qor_sync_stamp()').pluck().get()!;
const capturing = (db: Database) => db.prepare<number>('SELECT qor_sync_capturing()').pluck().get();

describe('opening a database', () => {
  it('makes a missing file only when that is wanted', () => {
    const filePath = join(folder, 'missing.db');
    expect(() => openDatabase(filePath, KEY, { fileMustExist: true })).toThrow(
      expect.objectContaining({ code: 'SQLITE_CANTOPEN' }),
    );
    expect(existsSync(filePath)).toBe(false);
    const db = openDatabase(filePath, KEY);
    expect(schemaVersion(db)).toBe(0);
    db.close();
  });

  it('refuses a wrong key and leaves the file as it was', () => {
    makeDatabase('keyed.db').close();
    const filePath = join(folder, 'keyed.db');
    const before = readFileSync(filePath);
    // The row holds this word as plain text, so finding it in the bytes would mean that the pages
    // are not encrypted.
    expect(before.includes('secret')).toBe(false);
    expect(() => openDatabase(filePath, OTHER_KEY)).toThrow(
      expect.objectContaining({ code: 'SQLITE_NOTADB' }),
    );
    expect(readFileSync(filePath)).toEqual(before);
  });

  it('moves a file from one key to another', () => {
    const db = makeDatabase('moved.db');
    // openDatabase sets write-ahead mode each time, and the key cannot be changed in that mode.
    db.pragma('journal_mode = DELETE');
    changeKey(db, OTHER_KEY);
    db.close();
    expect(() => openDatabase(join(folder, 'moved.db'), KEY)).toThrow();
    const moved = openDatabase(join(folder, 'moved.db'), OTHER_KEY);
    expect(parentsOf(moved)).toEqual(['a secret name']);
    moved.close();
  });
});

describe('a snapshot', () => {
  it('holds what is committed but still in the write-ahead log, under the same key', () => {
    const db = makeDatabase('source.db');
    // The few pages written so far are well below the 1,000 at which SQLite checkpoints by itself,
    // so the row is still in the log. VACUUM INTO reads through the connection and therefore sees
    // it.
    snapshotDatabase(db, join(folder, 'snapshot.db'));
    db.close();
    const snapshot = openDatabase(join(folder, 'snapshot.db'), KEY, { fileMustExist: true });
    expect(parentsOf(snapshot)).toEqual(['a secret name']);
    snapshot.close();
  });

  it('is of the moment of the call, whatever is written until the file is copied', async () => {
    const db = makeDatabase('written.db');
    // Puts a commit and a checkpoint between the call and the copying of the file. The open reader
    // keeps that checkpoint from writing to the file, so 'later' stays in the log and out of the
    // copy. As the busy timeout is 0 by then, the checkpoint gives up at once instead of blocking
    // the thread.
    vi.mocked(copyFile).mockImplementationOnce(async (from, to) => {
      db.exec(`INSERT INTO parents VALUES ('later')`);
      db.pragma('wal_checkpoint(TRUNCATE)');
      copyFileSync(from, to);
    });
    await copyDatabase(db, KEY, join(folder, 'copy.db'));
    const copy = openDatabase(join(folder, 'copy.db'), KEY, { fileMustExist: true });
    expect(checkIntegrity(copy)).toBe(true);
    expect([parentsOf(copy), parentsOf(db)]).toEqual([['a secret name'], ['a secret name', 'later']]);
    copy.close();
    // Nothing holds up the log any more.
    expect(db.pragma('wal_checkpoint(TRUNCATE)')).toEqual([{ busy: 0, log: 0, checkpointed: 0 }]);
    db.close();
  });

  it('never replaces a file', () => {
    const db = makeDatabase('busy.db');
    const taken = join(folder, 'taken.db');
    // VACUUM INTO accepts an empty file, so this one needs content. As it was there before the
    // call, the cleanup after the failure must not remove it either.
    writeFileSync(taken, 'kept');
    expect(() => snapshotDatabase(db, taken)).toThrow();
    expect(readFileSync(taken, 'utf8')).toBe('kept');
    db.close();
  });
});

describe('the integrity check', () => {
  it('finds a changed page and a reference without a parent', () => {
    const db = makeDatabase('sound.db');
    expect(checkIntegrity(db)).toBe(true);
    // With enforcement on, the next insert would be refused. The check looks for rows without a
    // parent whether enforcement is on or not.
    db.pragma('foreign_keys = OFF');
    db.exec(`INSERT INTO children VALUES ('nobody')`);
    expect(checkIntegrity(db)).toBe(false);
    // With the orphan gone the data is sound again, so only the changed byte can make the second
    // check fail.
    db.exec('DELETE FROM children');
    db.close();

    const filePath = join(folder, 'sound.db');
    const bytes = readFileSync(filePath);
    // Flips one bit in the last page, which then no longer fits its authentication code. Opening
    // reads only the start of the file, so it still succeeds and the damage shows in the full
    // check.
    bytes[bytes.length - 1000]! ^= 1;
    writeFileSync(filePath, bytes);
    const damaged = openDatabase(filePath, KEY);
    expect(checkIntegrity(damaged)).toBe(false);
    damaged.close();
  });
});

describe('change capture on a connection', () => {
  it('stamps with a clock of its own until it is given one', () => {
    const db = openDatabase(join(folder, 'clock.db'), KEY);
    // No clock has been set, so the first stamp makes one with node '0'. Both stamps come from it,
    // and the later one is greater when compared as plain text.
    const [first, second] = [stampOf(db), stampOf(db)];
    expect(parseStamp(first)?.node).toBe('0');
    expect(second > first).toBe(true);
    setSyncClock(db, new HybridClock({ node: 'abc', now: () => 5 }));
    expect(stampOf(db)).toBe(formatStamp(5, 0, 'abc'));
    db.close();
  });

  it('is off only while the given write runs, and only on that connection', () => {
    const db = openDatabase(join(folder, 'one.db'), KEY);
    const other = openDatabase(join(folder, 'two.db'), KEY);
    // The switch is kept per connection: during the write the first answers 0, while the second
    // still answers 1.
    expect(withoutCapture(db, () => [capturing(db), capturing(other)])).toEqual([0, 1]);
    expect(() =>
      withoutCapture(db, () => {
        // The switch is turned back in a `finally`, so a write that throws must not leave later
        // changes unrecorded.
        throw new Error('failed');
      }),
    ).toThrow('failed');
    expect(capturing(db)).toBe(1);
    db.close();
    other.close();
  });
});
