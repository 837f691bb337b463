/*
 * Turns the records of a period into a report and hands the work log and the single-task report on
 * to their readers. For a period, the facts are read once, and the summary, the series and the
 * workspace figures are all worked out from that one reading, so they agree with each other. The
 * lists of work and documents come from queries of their own over the same period. The clock is
 * read once for each report and passed down, which gives its parts a common idea of what is late.
 */
import { addDays, type DateRange, dayOf, daysBetween } from '@qor/core/dates';
import { periodBounds } from '@qor/core/periods';
import type { ValidPayload } from '../../../shared/ipc-contract';
import type {
  PeriodReport,
  SeriesPoint,
  SeriesStep,
  TaskReport,
  WorkLog,
} from '../../../shared/records/reports';
import type { Database } from '../../database/connection';
import { countWorkspaces, sumCounts } from '../dashboard/work-counts';
import { type PeriodFacts, readFacts } from './period-facts';
import { listDocuments, listWork } from './period-lists';
import { summarize, summarizeWorkspace } from './period-summary';
import { readTaskReport } from './task-report';
import { readWorkLog } from './work-log';

/** The longest periods that get a point per day and a point per week. */
const MAX_DAYS = 45;
const MAX_DAYS_BY_WEEK = 210;

/** The course of a period: one point for each day, week or month that it touches. */
function buildSeries(period: DateRange, facts: PeriodFacts): { step: SeriesStep; points: SeriesPoint[] } {
  // Both ends belong to the period: from the 1st to the 31st lies a distance of 30, which makes 31
  // days.
  const days = daysBetween(period.from, period.to) + 1;
  const step = stepOf(days);
  const points: SeriesPoint[] = [];
  const pointOfDay = new Map<string, SeriesPoint>();
  for (let index = 0; index < days; index++) {
    const day = addDays(period.from, index);
    // The first day opens a point even in the middle of a week or month, so there is a point to
    // add to from the start. Its key is then that day and not the start of the week.
    if (index === 0 || periodBounds(step, day)!.from === day) {
      points.push({ key: day, completed: 0, created: 0, documents: 0, focusMs: 0 });
    }
    // Days of the same step share one object, so a count added through any of them lands in the
    // same point.
    pointOfDay.set(day, points.at(-1)!);
  }
  // Completions, creations and focus have to lie within the period: a day outside it has no point,
  // and these lines would throw.
  for (const { day } of facts.completions) pointOfDay.get(day)!.completed += 1;
  for (const day of facts.creations) pointOfDay.get(day)!.created += 1;
  for (const { at, focusedMs } of facts.focused) pointOfDay.get(dayOf(at))!.focusMs += focusedMs;
  for (const { documentDate } of facts.documents) {
    // Others are there for another of their dates.
    const point = pointOfDay.get(documentDate);
    if (point) point.documents += 1;
  }
  return { step, points };
}

/**
 * Up to 45 days give days, 46 to 210 give weeks, and 211 or more give months.
 */
function stepOf(days: number): SeriesStep {
  if (days <= MAX_DAYS) return 'day';
  return days <= MAX_DAYS_BY_WEEK ? 'week' : 'month';
}

/** Tells what the user did, from what other services keep anyway. */
export class ReportService {
  readonly #db: Database;
  readonly #now: () => number;

  constructor({ db, now }: { db: Database; now: () => number }) {
    this.#db = db;
    this.#now = now;
  }

  get({ from, to, before, workspaceId }: ValidPayload<'reports', 'get'>): PeriodReport {
    const now = this.#now();
    const period = { from, to };
    const { facts, workspaces, summary } = this.#figures(period, workspaceId, now);
    return {
      from,
      to,
      createdAt: now,
      current: summary,
      previous: before ? this.#figures(before, workspaceId, now).summary : null,
      series: buildSeries(period, facts),
      workspaces: workspaces
        .filter(({ isArchived }) => !isArchived)
        .map((workspace) => summarizeWorkspace(period, facts, workspace)),
      work: listWork(this.#db, period, workspaces, now),
      documents: listDocuments(this.#db, period, workspaceId),
    };
  }

  log(payload: ValidPayload<'reports', 'log'>): WorkLog {
    return readWorkLog(this.#db, payload);
  }

  task({ id }: { id: string }): TaskReport {
    return readTaskReport(this.#db, id, this.#now());
  }

  #figures(period: DateRange, workspaceId: string | undefined, now: number) {
    const facts = readFacts(this.#db, period, workspaceId, now);
    // The finished work is among the facts already; counting it again would take as long as reading them.
    const workspaces = countWorkspaces(this.#db, { ...period, workspaceId, openOnly: true }, now).map(
      (open) => {
        // Adds the finished work to counts that cover open work only: 4 open and 3 done give a
        // total of 7. Completions that are not `isDone` stay out.
        const done = facts.completions.filter((each) => each.isDone && each.workspaceId === open.id).length;
        return { ...open, done, total: open.total + done };
      },
    );
    // Archived workspaces among these still count in the summary; `get` leaves them out of its
    // list of workspaces only.
    const summary = summarize(period, facts, sumCounts(workspaces), dayOf(now));
    return { facts, workspaces, summary };
  }
}
