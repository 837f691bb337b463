import { AppStateStore } from '../database/app-state-store';
import type { Database } from '../database/connection';
import { openTestDatabase } from '../database/test-database';
import { DocumentRepository } from '../modules/documents/document-repository';
import { DocumentService } from '../modules/documents/document-service';
import { ClassificationOptionService } from '../modules/labels/classification-option-service';
import { ClassificationService } from '../modules/labels/classification-service';
import { DocumentTypeService } from '../modules/labels/document-type-service';
import { TagService } from '../modules/labels/tag-service';
import { TaskRepository } from '../modules/tasks/task-repository';
import { TaskService } from '../modules/tasks/task-service';
import { WorkspaceService } from '../modules/workspaces/workspace-service';
import type { SyncBatch } from './change-log';
import type { BatchLimits } from './outgoing-batch';
import { SyncStore } from './sync-store';
import { SYNC_TABLES } from './sync-tables';

let ticks = Date.UTC(2026, 0, 15);

export function passTime(ms: number): void {
  ticks += ms;
}

/** A computer with a new vault in memory. All share one time that moves whenever it is read, each `aheadMs` off. */
export function openTestDevice(id: string, aheadMs = 0) {
  const now = () => ++ticks + aheadMs;
  const db = openTestDatabase();
  const sync = new SyncStore({ db, stateStore: new AppStateStore(db), now, node: id });
  const documentTypes = new DocumentTypeService({ db, now });
  const workspaces = new WorkspaceService({ db, now, documentTypes });
  workspaces.ensurePersonal();
  return {
    id,
    db,
    now,
    sync,
    personalId: sync.personalId()!,
    workspaces,
    documentTypes,
    tags: new TagService({ db, now }),
    classifications: new ClassificationService({ db, now }),
    options: new ClassificationOptionService({ db, now }),
    tasks: new TaskService({ db, now, repository: new TaskRepository({ db, now }) }),
    documents: new DocumentService({ db, now, repository: new DocumentRepository({ db, now }) }),
    /** The first column of what a query finds. */
    column: <Value = string>(sql: string, ...values: string[]) =>
      db
        .prepare<Value>(sql)
        .pluck()
        .all(...values),
  };
}
export type TestDevice = ReturnType<typeof openTestDevice>;

/** The batches that answer one pull, each made only when it is asked for, as they are after their way as JSON. */
export function* batchesFor(to: TestDevice, from: TestDevice, limits?: BatchLimits): Generator<SyncBatch> {
  for (let cursor = to.sync.received(from.id), more = true; more; ) {
    const batch = from.sync.changesSince(cursor, limits);
    yield JSON.parse(JSON.stringify(batch));
    cursor = { epoch: batch.epoch, since: batch.upTo };
    more = batch.more;
  }
}

/** One whole pull. Answers how many changes it wrote. */
export function pull(to: TestDevice, from: TestDevice, limits?: BatchLimits): number {
  let applied = 0;
  for (const batch of batchesFor(to, from, limits)) applied += to.sync.apply(from.id, batch).applied;
  return applied;
}

/** Everybody pulls from everybody until a round writes nothing. */
export function settle(...devices: TestDevice[]): void {
  for (let round = 0; round < 10; round++) {
    const written = devices.flatMap((to) => devices.map((from) => (to === from ? 0 : pull(to, from))));
    if (written.every((count) => count === 0)) return;
  }
  throw new Error('The devices keep sending each other changes');
}

/** Every synchronised row with all its columns, in a form that is the same on devices that are in step. */
export function contentOf(db: Database, exceptWorkspace = 'none'): Record<string, string[]> {
  const personalId = db.prepare<string>("SELECT id FROM workspaces WHERE kind = 'personal'").pluck().get()!;
  const names = [...SYNC_TABLES.map(({ name }) => name), 'task_tags', 'task_options'];
  const rowsOf = (table: string) =>
    db
      .prepare<{ workspace_id?: string }>(`SELECT * FROM ${table}`)
      .all()
      .filter((row) => row.workspace_id !== exceptWorkspace)
      .map((row) => JSON.stringify(row).replaceAll(personalId, 'personal'))
      .sort();
  return Object.fromEntries(names.map((name) => [name, rowsOf(name)]));
}
