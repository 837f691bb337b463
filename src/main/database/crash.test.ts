/*
 * Kills a separate Node process in the middle of writing or migrating, then opens the file it left
 * and checks what survived. The program is built once into a temporary folder and started anew for
 * each case. One test lets it report every stored workspace on its output and compares that with
 * the rows; the other has it kill itself at a chosen SQL statement and finishes the migration
 * here.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { copyFileSync, mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { buildProgram } from '../../../tests/node-program';
import { checkIntegrity, type Database, openDatabase, schemaVersion } from './connection';
import { migrate } from './migrator';
import { migrateTo } from './test-database';

/**
 * Must be the same key as in crash-program.ts, which opens the files by itself.
 */
const KEY = Buffer.alloc(32, 1);

let folder: string;
let program: string;
beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'qor-crash-'));
  mkdirSync(join(folder, 'program'));
  program = await buildProgram(join(import.meta.dirname, 'crash-program.ts'), join(folder, 'program'));
});
afterAll(() => rmSync(folder, { recursive: true }));

/**
 * Only standard output is piped, since it carries the answers; errors of the program appear among
 * those of the test run.
 */
const start = (...args: string[]): ChildProcess =>
  spawn(process.execPath, [program, ...args], { stdio: ['ignore', 'pipe', 'inherit'] });

const count = (db: Database, table: string) =>
  db.prepare<number>(`SELECT count(*) FROM ${table}`).pluck().get()!;

describe('a process that is killed', () => {
  it('loses nothing that it had answered as stored, and leaves nothing half written', async () => {
    const filePath = join(folder, 'written.db');
    // The second round goes on with the same file, so the program must first open what the first
    // kill left behind and count on from there.
    for (const answers of [5, 60]) {
      const writer = start('write', filePath);
      let answered = 0;
      const lines = createInterface({ input: writer.stdout! });
      lines.on('line', (line) => {
        answered = Number(line);
        if (answered >= answers) writer.kill('SIGKILL');
      });
      // Lines written before the kill may still be in the pipe. Only when both have closed is
      // `answered` the last number reported.
      await Promise.all([once(lines, 'close'), once(writer, 'close')]);

      const db = openDatabase(filePath, KEY);
      expect(checkIntegrity(db)).toBe(true);
      const stored = count(db, 'workspaces');
      // The program can die after a commit but before it reports it. With 60 answered, 60 or 61
      // may be stored; 59 would be a loss.
      expect(stored - answered).toBeOneOf([0, 1]);
      // A workspace and its status are written in one transaction, so neither may exist without
      // the other, and each of the two rows has its entry in sync_rows.
      expect(count(db, 'task_statuses')).toBe(stored);
      expect(count(db, 'sync_rows')).toBe(2 * stored);
      db.close();
    }
  });

  it('leaves an old database at a whole version, from which the migration goes on', async () => {
    const old = join(folder, 'old.db');
    const before = openDatabase(old, KEY);
    migrateTo(before, 1);
    before.exec(`
      INSERT INTO workspaces (id, name, kind, color, sort_order, created_at, updated_at)
        VALUES ('w', 'W', 'company', 'blue', 1, 0, 0);
      INSERT INTO categories (id, workspace_id, name, name_key, color, created_at, updated_at)
        VALUES ('c', 'w', 'C', 'c', 'blue', 0, 0);`);
    before.close();

    // `version` is the last step that was completed before the text is reached. The first text
    // belongs to step 5, which has already created its tables by then, so finding version 4 shows
    // that a step and its number are stored together or not at all.
    const interrupted = [
      { text: 'INSERT INTO task_options', version: 4 },
      { text: 'INSERT INTO document_types', version: 5 },
      { text: 'SET seq = rowid WHERE', version: 18 },
      { text: 'UPDATE report_templates SET workspace_id', version: 20 },
    ];
    const finish = async ({ text, version }: (typeof interrupted)[number]) => {
      // One copy for each case, so that all of them can run at the same time.
      const filePath = join(folder, `at-${version}.db`);
      copyFileSync(old, filePath);
      const [, signal] = await once(start('migrate', filePath, text), 'exit');
      expect(signal).toBe('SIGKILL');

      const db = openDatabase(filePath, KEY);
      expect(schemaVersion(db)).toBe(version);
      migrate(db);
      expect(checkIntegrity(db)).toBe(true);
      // The results must not depend on where the migration stopped: the one category has become
      // one option, and no row is missing or there twice.
      expect([count(db, 'classification_options'), count(db, 'document_types')]).toEqual([1, 8]);
      expect(count(db, 'sync_rows')).toBe(12);
      db.close();
    };
    await Promise.all(interrupted.map(finish));
  });
});
