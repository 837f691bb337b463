/*
 * Measures how long the main database operations take on a workspace of 10,000 tasks and reports
 * each figure under its label. The steps build on each other in one temporary folder: the ids from
 * the insert feed both rounds of updates, the filled database is copied, the copy is cut down to
 * its workspace, and that workspace is read back into the first database. A second database,
 * migrated only part of the way, then shows what the remaining migrations cost when tasks already
 * exist.
 */
import { mkdtempSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import {
  insertWorkspace,
  keepWorkspace,
  planWorkspace,
  readWorkspace,
} from '../src/main/backup/workspace-data';
import { type Database, openDatabase, snapshotDatabase } from '../src/main/database/connection';
import { migrate } from '../src/main/database/migrator';
import { insertRecord, updateRecord } from '../src/main/database/records';
import { migrateTo } from '../src/main/database/test-database';

const TASKS = 10_000;
const COMMITS = 100;
/**
 * Handed to migrateTo so that old.db stops at this point and the later migrate call still has the
 * rest to do.
 */
const BEFORE_CHANGE_LOG = 18;
const KEY = Buffer.alloc(32, 1);

function addWorkspace(db: Database): string {
  const look = { color: 'blue', sortOrder: 1 };
  const workspaceId = insertRecord(db, 'workspaces', { name: 'W', kind: 'company', ...look }, 0);
  insertRecord(db, 'task_statuses', { workspaceId, name: 'S', category: 'todo', ...look }, 0);
  return workspaceId;
}

/**
 * Takes the first status that the query gives, whatever its workspace, so addWorkspace must have
 * run on this database before.
 */
function addTasks(db: Database, workspaceId: string): string[] {
  const statusId = db.prepare<string>('SELECT id FROM task_statuses').pluck().get()!;
  const notes = 'Gửi bản đã ký cho phòng kế toán trước khi nộp. '.repeat(4);
  const addTask = (sortOrder: number) => {
    const title = `Nộp báo cáo quý ${sortOrder}`;
    const values = { workspaceId, statusId, title, notes, searchText: title + notes, sortOrder };
    return insertRecord(db, 'tasks', { ...values, dueDate: '2027-01-15' }, 0);
  };
  // The transaction wrapper returns a function, and the last pair of brackets runs it. All inserts
  // share one commit, and the ids come back in the order of sortOrder, 0 to 9,999.
  return db.transaction(() => Array.from({ length: TASKS }, (_, index) => addTask(index)))();
}

export async function run(report: (name: string, value: number, unit: string) => void): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'qor-bench-'));
  const open = (name: string) => openDatabase(join(folder, name), KEY);
  const timed = <T>(name: string, work: () => T): T => {
    const start = performance.now();
    const result = work();
    report(name, performance.now() - start, 'ms');
    return result;
  };
  try {
    const db = open('vault.db');
    timed('A new database with all its tables', () => migrate(db));
    const workspaceId = addWorkspace(db);
    const ids = timed('10,000 tasks inserted with change capture', () => addTasks(db, workspaceId));
    timed('10,000 tasks changed with change capture', () =>
      db.transaction(() => {
        for (const id of ids) updateRecord(db, 'tasks', id, { priority: 1 }, 1);
      })(),
    );
    // No transaction surrounds this loop, so the cost of a commit comes back with every update
    // instead of once for all. Priority 2 differs from the 1 set above, so each update has a real
    // change to write.
    timed('100 changes, each safe on the disk', () => {
      for (const id of ids.slice(0, COMMITS)) updateRecord(db, 'tasks', id, { priority: 2 }, 2);
    });

    const copyPath = join(folder, 'copy.db');
    timed('A copy of the database', () => snapshotDatabase(db, copyPath));
    report('Size of that copy', statSync(copyPath).size / 1024 ** 2, 'MiB');
    // The cutting happens in the copy, so db keeps its full workspace for the next step.
    const copy = open('copy.db');
    timed('A workspace of 10,000 tasks cut out', () => keepWorkspace(copy, workspaceId));
    // The time covers reading from the copy and planning as well as the inserts, into a database
    // that still holds the original tasks.
    timed('A workspace of 10,000 tasks added', () =>
      insertWorkspace(db, planWorkspace(readWorkspace(copy)), 3),
    );

    const old = open('old.db');
    migrateTo(old, BEFORE_CHANGE_LOG);
    addTasks(old, addWorkspace(old));
    timed('10,000 tasks entered into a new change log', () => migrate(old));
    for (const opened of [db, copy, old]) opened.close();
  } finally {
    rmSync(folder, { recursive: true });
  }
}
