import { writeSync } from 'node:fs';
import { type Database, openDatabase, type Statement } from './connection';
import { migrate } from './migrator';
import { insertRecord } from './records';

/** Run by crash.test.ts as a process of its own: `write <file>` or `migrate <file> <text>`. */
const [job, filePath = '', text = ''] = process.argv.slice(2);

/** Adds workspaces with their first status for ever, and says the number of each once it is stored. */
function write(db: Database): void {
  migrate(db);
  const addWorkspace = db.transaction((sortOrder: number) => {
    const color = 'blue';
    const workspaceId = insertRecord(db, 'workspaces', { name: 'W', kind: 'custom', color, sortOrder }, 0);
    insertRecord(db, 'task_statuses', { workspaceId, name: 'S', category: 'todo', color, sortOrder }, 0);
  });
  const first = db.prepare<number>('SELECT count(*) FROM workspaces').pluck().get() ?? 0;
  for (let number = first + 1; ; number++) {
    addWorkspace(number);
    writeSync(1, `${number}\n`);
  }
}

/** Migrates until a step comes to the statement that holds a text, and dies there. */
function migrateUntil(db: Database, text: string): void {
  const { exec, prepare } = db;
  const dieAt = (sql: string) => {
    if (sql.includes(text)) process.kill(process.pid, 'SIGKILL');
  };
  db.exec = (sql) => {
    dieAt(sql);
    return exec.call(db, sql);
  };
  db.prepare = <Row>(sql: string) => {
    dieAt(sql);
    return prepare.call(db, sql) as Statement<Row>;
  };
  migrate(db);
}

const db = openDatabase(filePath, Buffer.alloc(32, 1));
if (job === 'write') write(db);
else migrateUntil(db, text);
