/*
 * Times the queries behind the document, dashboard, report and activity screens on a temporary
 * database with a year of tasks and papers. The run fills the database, collects named calls from
 * one function per screen, and reports the typical time of each. The calls run one after another
 * on the same connection, so what one of them changes is there for those after it. All clocks
 * given to the services stand still at the moment at which the data was made.
 */
import { randomBytes } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { addDays, toDateKey } from '@qor/core/dates';
import { periodBounds } from '@qor/core/periods';
import { AppStateStore } from '../src/main/database/app-state-store';
import { type Database, openDatabase } from '../src/main/database/connection';
import { migrate } from '../src/main/database/migrator';
import { ActivityService } from '../src/main/modules/activity/activity-service';
import { DashboardService } from '../src/main/modules/dashboard/dashboard-service';
import { DocumentRepository } from '../src/main/modules/documents/document-repository';
import { DocumentService } from '../src/main/modules/documents/document-service';
import { ReportService } from '../src/main/modules/reports/report-service';
import { SettingsService } from '../src/main/modules/settings/settings-service';
import { TaskRepository } from '../src/main/modules/tasks/task-repository';
import { type Report, typical } from './office/typical';
import { addYearOfPapers } from './year-of-papers';
import { makeYearOfWork } from './year-of-work';

/**
 * The argument is the number of the run: 0 for the untimed warm-up, then 1 to 50. The calls must
 * do their work synchronously, because nothing awaits a promise that they return.
 */
type Calls = Record<string, (run: number) => unknown>;

export async function run(report: Report): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'qor-bench-'));
  const db = openDatabase(join(folder, 'vault.db'), randomBytes(32));
  try {
    migrate(db);
    // One moment serves both the making of the data and the queries, so the days asked for stay
    // the same however long the filling takes.
    const until = Date.now();
    const year = makeYearOfWork(db, { until });
    // Starts after the year of work is made, so that only the papers are in this time.
    const start = performance.now();
    addYearOfPapers(db, year, { until });
    report('3,000 documents with their changes', (performance.now() - start) / 1_000, 's');

    const workspaceId = year.workspaces[0]!.details.id;
    const taskId = year.taskIds.at(-1)!;
    // The order of the spreads is the order of the runs: the changed statuses come after the
    // document lists and before the dashboard.
    const calls = {
      ...documentCalls(db, until),
      ...dashboardCalls(db, until, workspaceId),
      ...reportCalls(db, until, workspaceId, taskId),
      ...activityCalls(db),
    };
    for (const [name, call] of Object.entries(calls)) report(name, typical(call), 'ms');
  } finally {
    // The database is closed before its folder goes, also when a call has thrown.
    db.close();
    rmSync(folder, { recursive: true, force: true });
  }
}

function documentCalls(db: Database, at: number): Calls {
  const now = () => at;
  const repository = new DocumentRepository({ db, now });
  const documents = new DocumentService({ db, now, repository });
  // Each run updates a document of its own, so this first page has to hold at least 51. Run 0
  // approves changed[0], run 1 submits changed[1], run 2 approves changed[2], and so on. The page
  // is read once, outside the measured time.
  const changed = repository.list({}).items;
  return {
    'Documents: the newest': () => repository.list({}),
    'Documents: by title, 500 at once': () => repository.list({ sort: 'title', limit: 500 }),
    'Documents: typed words': () => repository.list({ search: 'hợp đồng minh phát' }),
    'Documents: a changed status': (run) =>
      documents.update({ id: changed[run]!.id, status: run % 2 === 0 ? 'approved' : 'submitted' }),
  };
}

function dashboardCalls(db: Database, at: number, workspaceId: string): Calls {
  const now = () => at;
  const dashboard = new DashboardService({
    db,
    now,
    taskRepository: new TaskRepository({ db, now }),
    documentRepository: new DocumentRepository({ db, now }),
    settings: new SettingsService({ stateStore: new AppStateStore(db) }),
  });
  const month = periodBounds('month', toDateKey(new Date(at)))!;
  return {
    'Dashboard: overview': () => dashboard.overview(),
    'Dashboard: a month of all workspaces': () => dashboard.period(month),
    'Dashboard: a month of one workspace': () => dashboard.period({ ...month, workspaceId }),
    'Dashboard: documents': () => dashboard.documents({}),
  };
}

function reportCalls(db: Database, at: number, workspaceId: string, taskId: string): Calls {
  const reports = new ReportService({ db, now: () => at });
  const today = toDateKey(new Date(at));
  // A month that lies wholly in the past: for 2026-07-01 it goes from 2026-05-02 to 2026-06-01.
  const month = { from: addDays(today, -60), to: addDays(today, -30) };
  const year = { from: addDays(today, -365), to: today };
  return {
    'Report: a month': () => reports.get(month),
    'Report: a month of one workspace': () => reports.get({ ...month, workspaceId }),
    'Report: the whole year': () => reports.get(year),
    'Report: one task': () => reports.task({ id: taskId }),
    'Work log: the first page of a month': () => reports.log({ ...month, limit: 50, offset: 0 }),
    'Work log: the last page of a year': () => reports.log({ ...year, limit: 500, offset: 1_500 }),
  };
}

function activityCalls(db: Database): Calls {
  const activity = new ActivityService({ db });
  return {
    'Activity: the newest': () => activity.list({ limit: 50 }),
    'Activity: typed words that nothing has': () => activity.list({ limit: 50, search: 'không có gì' }),
  };
}
