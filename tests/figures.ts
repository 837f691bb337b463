/*
 * Pairs figures from the dashboard and report services with the same figures from `Recount`, for a
 * caller to compare. `checkFigures` goes through all workspaces together and then each one, and
 * through several periods for each, handing those to `checkPeriod` and `checkReport`. All are
 * generators, so the queries run as the caller asks for the next pair. Both sides read the same
 * database at the same fixed instant.
 */
import { addDays, type DateRange, monthBounds, startOfDay, toDateKey } from '@qor/core/dates';
import { AppStateStore } from '../src/main/database/app-state-store';
import type { Database } from '../src/main/database/connection';
import { DashboardService } from '../src/main/modules/dashboard/dashboard-service';
import { DocumentRepository } from '../src/main/modules/documents/document-repository';
import { ReportService } from '../src/main/modules/reports/report-service';
import { SettingsService } from '../src/main/modules/settings/settings-service';
import { TaskRepository } from '../src/main/modules/tasks/task-repository';
import { Recount } from './recount';

/**
 * Both values need the same shape, since they are compared as wholes; `name` tells which figure
 * differs.
 */
export interface FigureCheck {
  name: string;
  shown: unknown;
  recounted: unknown;
}

/**
 * Leaves out options that no task in the period has, so their zeros are not recounted.
 */
const isNamed = ({ total }: { total: number }) => total > 0;

/** Every figure of the dashboard and of reports, as the program shows it and as it is counted a second way. */
export function* checkFigures(db: Database, at: number): Generator<FigureCheck> {
  // A fixed clock keeps "today" and "overdue" the same for the services and the recount.
  const now = () => at;
  const dashboard = new DashboardService({
    db,
    now,
    taskRepository: new TaskRepository({ db, now }),
    documentRepository: new DocumentRepository({ db, now }),
    settings: new SettingsService({ stateStore: new AppStateStore(db) }),
  });
  const reports = new ReportService({ db, now });
  const recount = new Recount(db, at);
  const workspaceIds = db.prepare<string>('SELECT id FROM workspaces').pluck().all();

  // `undefined` stands for all workspaces together and comes first.
  for (const workspaceId of [undefined, ...workspaceIds]) {
    const place = workspaceId ?? 'all workspaces';
    const { dueSoon, focus, series } = workspaceId
      ? dashboard.workspace({ workspaceId })
      : dashboard.overview();
    yield {
      name: `the overview of ${place}`,
      shown: { dueSoon, todayMs: focus.todayMs, weekMs: focus.weekMs, series },
      recounted: recount.overview(workspaceId),
    };
    const { statuses, expiring } = dashboard.documents({ workspaceId });
    yield {
      name: `the documents of ${place}`,
      shown: { statuses, expiring },
      recounted: recount.documentsPanel(workspaceId),
    };
    for (const period of periodsAround(toDateKey(new Date(at)))) {
      const name = `${place} from ${period.from} to ${period.to}`;
      const scope = { ...period, workspaceId };
      // A period that is over is judged as of its last millisecond, a current or coming one as of
      // `at`. With `at` on 2026-06-17 at 15:20, November 2025 is recounted as of the end of
      // November 30, but today as of 15:20.
      const told = new Recount(db, Math.min(at, startOfDay(addDays(period.to, 1)) - 1));
      yield* checkPeriod(name, dashboard.period(scope), told, scope);
      yield* checkReport(name, reports.get(scope), told, scope);
    }
  }
}

/** Today, this month, one long past and one to come, and everything. */
function periodsAround(today: string): DateRange[] {
  // From 2026-06-17, 200 days back is 2025-11-29, so the past month is November 2025. Periods
  // after today check that nothing is counted too early.
  return [
    { from: today, to: today },
    monthBounds(today.slice(0, 7)),
    monthBounds(addDays(today, -200).slice(0, 7)),
    { from: addDays(today, 1), to: addDays(today, 60) },
    { from: addDays(today, -400), to: addDays(today, 100) },
  ];
}

interface Scope extends DateRange {
  workspaceId: string | undefined;
}

function* checkPeriod(
  name: string,
  { counts, workspaces, classifications }: ReturnType<DashboardService['period']>,
  recount: Recount,
  { workspaceId, ...period }: Scope,
): Generator<FigureCheck> {
  yield { name: `the work of ${name}`, shown: counts, recounted: recount.counts(period, workspaceId) };
  for (const { id, total, done, overdue } of workspaces) {
    const { todo: _, inProgress: __, ...recounted } = recount.counts(period, id);
    yield { name: `the work of workspace ${id} in ${name}`, shown: { total, done, overdue }, recounted };
  }
  // Options belong to one workspace, so the `!` below relies on `classifications` having no
  // counted options when the scope is all workspaces.
  for (const { id, total, done, overdue } of classifications
    .flatMap(({ options }) => options)
    .filter(isNamed)) {
    yield {
      name: `the work of option ${id} in ${name}`,
      shown: { total, done, overdue },
      recounted: recount.optionCounts(period, workspaceId!, id),
    };
  }
}

function* checkReport(
  name: string,
  { current, series, workspaces, work }: ReturnType<ReportService['get']>,
  recount: Recount,
  { workspaceId, ...period }: Scope,
): Generator<FigureCheck> {
  yield { name: `the report of ${name}`, shown: current, recounted: recount.summary(period, workspaceId) };

  for (const [index, { key, ...shown }] of series.points.entries()) {
    const next = series.points[index + 1];
    // Rebuilds the days of a point from its neighbour: keys 2026-06-01 and 2026-06-08 give June 1
    // to 7. The last point has no neighbour and ends with the period, even in the middle of a week
    // or month.
    const span = { from: key, to: next ? addDays(next.key, -1) : period.to };
    const { tasks, focus, documents } = recount.summary(span, workspaceId);
    const { completed, created } = tasks;
    const recounted = { completed, created, documents: documents.created, focusMs: focus.ms };
    yield { name: `the point ${key} of ${name}`, shown, recounted };
  }
  // Name and colour are no figures and are dropped, so that the rest can be compared as a whole.
  for (const { id, name: _, color: __, ...shown } of workspaces) {
    const { tasks, focus, documents } = recount.summary(period, id);
    const { counted, done, completed, overdue, completionRate } = tasks;
    const figures = { counted, done, completed, overdue, completionRate };
    const recounted = { ...figures, focusMs: focus.ms, documents: documents.created };
    yield { name: `workspace ${id} in the report of ${name}`, shown, recounted };
  }
  const listed = recount.listedWork(period, workspaceId);
  // The report lists at most 500 pieces of work: 620 found give [500, true], exactly 500 give
  // [500, false].
  yield {
    name: `the length of the list of ${name}`,
    shown: [work.items.length, work.isTruncated],
    recounted: [Math.min(500, listed.size), listed.size > 500],
  };
  // Looks up each listed id in the recount, so an item that doesn't belong there meets `undefined`
  // and fails. The order is not checked, because both sides follow the report's own.
  yield {
    name: `the list of ${name}`,
    shown: work.items.map(({ id, focusMs, progress }) => [id, { focusMs, progress }]),
    recounted: work.items.map(({ id }) => [id, listed.get(id)]),
  };
}
