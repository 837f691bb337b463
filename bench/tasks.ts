/*
 * Times the task lists, the changes to tasks and the ticks of the focus timer on a temporary
 * database with a year of work. One Desk supplies the services and the clock for all three parts.
 * The lists come first, while the database holds just the generated year, because the changes then
 * add, move and remove tasks. The timer comes last and has a loop of its own, since a single tick
 * is too short to time alone.
 */
import { randomBytes } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { addDays, toDateKey } from '@qor/core/dates';
import type { TaskFilter } from '@qor/core/payloads';
import { periodBounds } from '@qor/core/periods';
import { type Database, openDatabase } from '../src/main/database/connection';
import { migrate } from '../src/main/database/migrator';
import { DocumentTypeService } from '../src/main/modules/labels/document-type-service';
import { WorkspaceService } from '../src/main/modules/workspaces/workspace-service';
import type { WorkspaceDetails } from '../src/shared/records/workspaces';
import { Desk } from './office/desk';
import { type Report, typical } from './office/typical';
import { makeYearOfWork } from './year-of-work';

const TICKS = 10_000;
const TICK_MS = 1_000;

export async function run(report: Report): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'qor-bench-'));
  const db = openDatabase(join(folder, 'vault.db'), randomBytes(32));
  try {
    migrate(db);
    const start = performance.now();
    const { workspaces } = makeYearOfWork(db);
    report('A year of work with 10,000 tasks', (performance.now() - start) / 1_000, 's');

    const desk = new Desk(db);
    const workspace = workspaces[0]!.details;
    desk.openOn(toDateKey(new Date()));
    measureLists(report, db, desk, workspace);
    measureChanges(report, desk, workspace);
    measureTicks(report, desk);
  } finally {
    db.close();
    rmSync(folder, { recursive: true, force: true });
  }
}

/**
 * The given values come last and win over the defaults: filter({ limit: 500 }) still counts from
 * offset 0 and sorts by due date.
 */
const filter = (values: Partial<TaskFilter>): TaskFilter => ({
  presence: 'counted',
  sort: 'due',
  limit: 100,
  offset: 0,
  ...values,
});

function measureLists(
  report: Report,
  db: Database,
  { tasks, focus, now }: Desk,
  workspace: WorkspaceDetails,
) {
  const { id: workspaceId, statuses, tags } = workspace;
  const month = periodBounds('month', toDateKey(new Date(now())))!;
  // A calendar shows whole weeks, so up to six days of the months on either side can be in view. A
  // month from 2026-07-01 to 2026-07-31 gives 2026-06-25 to 2026-08-06.
  const weeks = { activeFrom: addDays(month.from, -6), activeTo: addDays(month.to, 6) };
  const lists: Record<string, Partial<TaskFilter>> = {
    'every task': {},
    'every task, 500 at once': { limit: 500 },
    'a month of all workspaces': { parentId: null, period: month },
    'a month of a workspace, 500 at once': { workspaceId, parentId: null, period: month, limit: 500 },
    'the finished column of a board': { workspaceId, statusId: statuses.at(-1)!.id, sort: 'manual' },
    'overdue work': { parentId: null, overdueOnly: true },
    'typed words': { search: 'hóa đơn tháng' },
    'a tag': { tagId: tags[0]!.id },
    'six weeks of a calendar, 500 at once': { ...weeks, limit: 500 },
  };
  // The filter is built inside the measured call, which adds next to nothing to a query.
  for (const [name, values] of Object.entries(lists)) {
    report(
      `List: ${name}`,
      typical(() => tasks.list(filter(values))),
      'ms',
    );
  }
  report(
    'List: what to focus on next',
    typical(() => focus.queue({})),
    'ms',
  );
  const service = new WorkspaceService({ db, now, documentTypes: new DocumentTypeService({ db, now }) });
  report(
    'List: workspaces',
    typical(() => service.list()),
    'ms',
  );
}

/** Each change is safe on the disk before the next one begins. */
function measureChanges(report: Report, { tasks, now }: Desk, workspace: WorkspaceDetails) {
  const { id: workspaceId, statuses, tags } = workspace;
  // The statuses are taken by position: the first is where tasks are dragged to the top, the last
  // is the finished column.
  const [first, last] = [statuses[0]!.id, statuses.at(-1)!.id];
  const today = toDateKey(new Date(now()));
  // Filled by the first change and used by the others. The warm-up and the 50 timed runs leave 51
  // ids, so run 0 to 50 each find a task of their own.
  const ids: string[] = [];
  const create = () => {
    const { id } = tasks.create({
      workspaceId,
      title: 'Nộp tờ khai thuế GTGT',
      dueDate: addDays(today, 3),
      recurrence: { frequency: 'weekly', interval: 1 },
      tagIds: [tags[0]!.id],
      reminders: [{ offsetMinutes: 30 }],
    });
    ids.push(id);
  };
  // Looked up before anything changes, so all runs drag to a place before the same task. The
  // finished column must not be empty.
  const [top] = tasks.list(filter({ workspaceId, statusId: last, sort: 'manual', limit: 1 })).items;
  // The order of the keys matters: creating comes first because the rest need its ids, and
  // removing comes last because it takes those tasks away.
  const changes: Record<string, (run: number) => unknown> = {
    'a new task with a tag and a reminder': create,
    'a later due date': (run) => tasks.update({ id: ids[run]!, dueDate: addDays(today, 4) }),
    'dragged to the top of its column': (run) =>
      tasks.move({ id: ids[run]!, statusId: first, beforeId: ids[0]! }),
    'a repeating task dragged to the finished ones': (run) =>
      tasks.move({ id: ids[run]!, statusId: last, beforeId: top!.id }),
    'a removed task': (run) => tasks.remove({ id: ids[run]! }),
  };
  for (const [name, change] of Object.entries(changes)) report(`Change: ${name}`, typical(change), 'ms');
}

function measureTicks(report: Report, { focus, wait }: Desk) {
  // The 10,000 ticks of one second come to 10,000 s, less than the 10,800 s of this phase, so the
  // timer is still in it at the last tick.
  focus.selectPhase({ phase: 'focus', minutes: 180 });
  focus.start();
  const start = performance.now();
  for (let tick = 0; tick < TICKS; tick++) {
    wait(TICK_MS);
    focus.tick();
  }
  // Milliseconds per tick times 1,000 are microseconds: 50 ms for all ticks would be 5 µs each.
  // The calls of wait are included.
  report('A tick of the focus timer', ((performance.now() - start) / TICKS) * 1_000, 'µs');
}
