/*
 * Measures the sync between two computers of the program: a laptop on this thread and an office on
 * a worker thread. The module plays both parts, since the run starts a worker from this same file,
 * which then finds a parentPort and serves calls by name. The steps build on each other: the
 * office is filled, the two are paired, single changes and a large file go across, and at last the
 * idle link is watched.
 */
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { monitorEventLoopDelay } from 'node:perf_hooks';
import { setTimeout as wait } from 'node:timers/promises';
import { parentPort, Worker } from 'node:worker_threads';
import { type Computer, openComputer, until } from '../src/main/app/test-computers';
import { insertRecord } from '../src/main/database/records';
import { MAX_FILE_BYTES } from '../src/main/files/file-store';
import type { Report } from './office/typical';
import { timeOf } from './office/typical';
import { addYearOfPapers } from './year-of-papers';
import { makeYearOfWork } from './year-of-work';

const CHANGES = 8;
const IDLE_MS = 10_000;

/** The computer that has a year of work. It runs on a thread of its own, as it would on another machine. */
function officeOf({ session, services, lan, place, next, close }: Computer) {
  const { db, tasks, fileStore } = services;
  const addTask = () => tasks.create({ workspaceId: lan.sync.personalId()!, title: 'Việc mới' }).id;
  return {
    async fill() {
      await session.scheduledBackup;
      addYearOfPapers(db, makeYearOfWork(db));
      // Their contents were never stored, and a link that asks for them again is not yet idle.
      db.exec('UPDATE document_files SET deleted_at = 1');
      return db.prepare<number>('SELECT count(*) FROM sync_rows').pluck().get()!;
    },
    async invite() {
      const { code, self } = await lan.setVisible({ visible: true });
      // Not awaited, because the request comes only once the laptop has the code that this method
      // returns. Awaiting it here would block both sides.
      void next('lan:request').then(({ requestId }) => lan.answer({ requestId, accept: true }));
      return { ...place, port: self.port, code: code! };
    },
    maxSeq: () => lan.sync.maxSeq(),
    addTask,
    // The row of the attachment, and the task it belongs to, are made in the callback that
    // receives the stored file's data.
    addFile: () =>
      fileStore.addContent('a.pdf', randomBytes(MAX_FILE_BYTES), (file) =>
        insertRecord(db, 'attachments', { ...file, taskId: addTask() }, Date.now()),
      ),
    close,
  };
}
type Office = ReturnType<typeof officeOf>;

// Holds only in the worker. A message is the name of a method, and the reply is its awaited
// result, which must be something that can be cloned between threads.
if (parentPort) {
  const office = officeOf(await openComputer('Văn phòng'));
  parentPort.on('message', async (name: keyof Office) => parentPort!.postMessage(await office[name]()));
}

export async function run(report: Report): Promise<void> {
  const worker = new Worker(new URL(import.meta.url));
  // Replies carry no mark of the call they belong to, so a call may begin only after the one
  // before it has been answered.
  async function office<Name extends keyof Office>(name: Name): Promise<Awaited<ReturnType<Office[Name]>>> {
    worker.postMessage(name);
    return (await once(worker, 'message'))[0];
  }
  const laptop = await openComputer('Laptop');
  try {
    report('Rows of a year of work', await office('fill'), 'rows');
    // Watches the event loop of this thread, so it shows the pauses of the laptop and not those of
    // the office. Its values are in nanoseconds: 25,000,000 become 25 ms in the report.
    const pauses = monitorEventLoopDelay();
    pauses.enable();
    const firstSync = await timeOf(async () => {
      const { device } = await laptop.lan.pair(await office('invite'));
      // The laptop is level once it has received up to the office's highest number, which is asked
      // for again at each check.
      await until(async () => (await office('maxSeq')) === laptop.lan.sync.received(device.id).since);
    });
    pauses.disable();
    report('Paired, and all of them on the other computer', firstSync / 1_000, 's');
    report('The longest wait of a call there meanwhile', pauses.max / 1e6, 'ms');

    const delays: number[] = [];
    for (let change = 0; change < CHANGES; change++) {
      // At another point of the link's second each time.
      await wait(2_000 + change * 100);
      // The laptop begins to listen before the office is told to add the task, so the event can't
      // slip by.
      delays.push(await timeOf(() => Promise.all([laptop.next('data:changed'), office('addTask')])));
    }
    report('A change shown on the other computer, at worst', Math.max(...delays), 'ms');

    // The change event comes first, and only then does the clock start for the content.
    const [, fileId] = await Promise.all([laptop.next('data:changed'), office('addFile')]);
    const arrival = await timeOf(() => until(() => laptop.services.fileStore.has(fileId)));
    report('A file of 100 MiB, from its row to its content', arrival, 'ms');
    // Lets the work that follows the file die down, as idleQueries would count it.
    await wait(3_000);
    report('Queries of a computer with an idle link', await idleQueries(laptop), 'a second');
  } finally {
    await Promise.all([office('close'), laptop.close()]);
    await worker.terminate();
  }
}

/** Counts every read of the computer's database, so the look for due reminders is among them. */
async function idleQueries({ services: { db } }: Computer): Promise<number> {
  type Read = (this: { database: unknown }, ...values: unknown[]) => unknown;
  // Statements share this prototype, so replacing its methods also catches those prepared long
  // ago. It serves other connections on this thread as well, hence the check of the database in
  // the wrapper.
  const statement: Record<'get' | 'all', Read> = Object.getPrototypeOf(db.prepare('SELECT 1'));
  const originals = { get: statement.get, all: statement.all };
  let count = 0;
  for (const name of ['get', 'all'] as const) {
    statement[name] = function (...values) {
      if (this.database === db) count += 1;
      return originals[name].apply(this, values);
    };
  }
  await wait(IDLE_MS);
  // Puts the real methods back, so later reads no longer pass through the counter.
  Object.assign(statement, originals);
  return count / (IDLE_MS / 1_000);
}
