import { type DateRange, dayOf } from '@qor/core/dates';
import type { ValidPayload } from '../../../shared/ipc-contract';
import type { PeriodReport, TaskReport, WorkLog } from '../../../shared/records/reports';
import type { Database } from '../../database/connection';
import { countWorkspaces, sumCounts } from '../dashboard/work-counts';
import { readFacts } from './period-facts';
import { listDocuments, listWork } from './period-lists';
import { buildSeries } from './period-series';
import { summarize, summarizeWorkspace } from './period-summary';
import { readTaskReport } from './task-report';
import { readWorkLog } from './work-log';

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
      work: listWork(this.#db, period, workspaceId, now),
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
    const facts = readFacts(this.#db, period, workspaceId);
    const workspaces = countWorkspaces(this.#db, { ...period, workspaceId }, now);
    const summary = summarize(period, facts, sumCounts(workspaces), dayOf(now));
    return { facts, workspaces, summary };
  }
}
