/*
 * Gathers the figures for the home page and, given a workspace id, for the page of that workspace.
 * Most methods take the time once, turn it into a range of days and hand it to the queries of the
 * task, document and dashboard modules, then shape the answers for the window. The overview reads
 * focused time once and derives three figures from it. Nothing is stored between calls, so each
 * answer reflects the data and the clock of its moment.
 */
import { addDays, dayOf, startOfDay } from '@qor/core/dates';
import { MAX_INSTANT } from '@qor/core/limits';
import type { CalendarTable } from '../../../shared/calendar-table';
import type { ValidPayload } from '../../../shared/ipc-contract';
import type {
  DashboardDay,
  DashboardOverview,
  DashboardPeriod,
  DocumentsPanel,
} from '../../../shared/records/dashboard';
import type { Database } from '../../database/connection';
import { prepared } from '../../database/statements';
import type { DocumentRepository } from '../documents/document-repository';
import type { SettingsService } from '../settings/settings-service';
import { filteredTasks } from '../tasks/task-filter';
import type { TaskRepository } from '../tasks/task-repository';
import { OVERDUE_SQL } from '../tasks/work-conditions';
import { readCalendar } from './calendar-tasks';
import { type Completion, type FocusedTime, readCompletions, readFocusedTime } from './done-work';
import { countClassifications, countWorkspaces, sumCounts } from './work-counts';

/**
 * Today and the thirteen days before it. It may not fall below `WEEK_DAYS`, because the week's
 * focus is summed from what was read for the series.
 */
const SERIES_DAYS = 14;
/** Today and the six days before it. */
const WEEK_DAYS = 7;
/**
 * Counted from today, which is included: on 15 March the last day is 22 March.
 */
const DUE_SOON_DAYS = 7;
const UPCOMING_LIMIT = 8;
const RUNNING_LIMIT = 6;
const DOCUMENT_LIMIT = 5;

interface Dependencies {
  db: Database;
  now: () => number;
  taskRepository: TaskRepository;
  documentRepository: DocumentRepository;
  settings: SettingsService;
}

/** The figures of the home page and of a workspace's page. A stage belongs to its task and is no work by itself. */
export class DashboardService {
  readonly #db: Database;
  readonly #now: () => number;
  readonly #taskRepository: TaskRepository;
  readonly #documentRepository: DocumentRepository;
  readonly #settings: SettingsService;

  constructor({ db, now, taskRepository, documentRepository, settings }: Dependencies) {
    this.#db = db;
    this.#now = now;
    this.#taskRepository = taskRepository;
    this.#documentRepository = documentRepository;
    this.#settings = settings;
  }

  overview(): DashboardOverview {
    return this.#summary();
  }

  workspace({ workspaceId }: { workspaceId: string }): DashboardOverview {
    return this.#summary(workspaceId);
  }

  /**
   * The total is the sum of the workspace counts, so it agrees with the lines shown under it. The
   * page of one workspace gets classifications in place of those lines, since they are counted
   * within a single workspace.
   */
  period({ workspaceId, from, to }: ValidPayload<'dashboard', 'period'>): DashboardPeriod {
    // Taken once, so that no task turns late between two of the counts.
    const now = this.#now();
    const scope = { from, to, workspaceId };
    const workspaces = countWorkspaces(this.#db, scope, now);
    return {
      counts: sumCounts(workspaces),
      running: this.#taskRepository.list({
        workspaceId,
        parentId: null,
        openOnly: true,
        period: { from, to },
        presence: 'running',
        sort: 'due',
        limit: RUNNING_LIMIT,
      }),
      workspaces: workspaceId
        ? []
        : workspaces.map(({ id, name, color, total, done, overdue }) => ({
            id,
            name,
            color,
            total,
            done,
            overdue,
          })),
      classifications: workspaceId ? countClassifications(this.#db, { ...scope, workspaceId }, now) : [],
    };
  }

  calendar(days: ValidPayload<'dashboard', 'calendar'>): CalendarTable {
    return readCalendar(this.#db, days, this.#now());
  }

  documents({ workspaceId }: ValidPayload<'dashboard', 'documents'>): DocumentsPanel {
    // One item is the least to ask for: just the counts beside the items are used, here and in the
    // next call. The items shown come from `recent`.
    const { statuses, named } = this.#documentRepository.list({ workspaceId, limit: 1 });
    const expiring = this.#documentRepository.list({ workspaceId, expiringOnly: true, limit: 1 });
    return {
      statuses,
      named,
      expiring: expiring.total,
      items: this.#documentRepository.recent({ workspaceId, limit: DOCUMENT_LIMIT }),
    };
  }

  /**
   * Without an id it covers the workspaces in use, and with one that workspace even if it is
   * archived.
   */
  #summary(workspaceId?: string): DashboardOverview {
    const now = this.#now();
    const today = dayOf(now);
    const dueTo = addDays(today, DUE_SOON_DAYS);
    // The first day is itself one of the fourteen, hence the 1: on 15 March it is 2 March,
    // thirteen days back.
    const firstDay = addDays(today, 1 - SERIES_DAYS);
    const span = { start: startOfDay(firstDay), end: MAX_INSTANT, workspaceId };
    // Serves today, the week and the series alike. On 15 March the week starts on 9 March, well
    // inside the span.
    const focused = readFocusedTime(this.#db, span);
    return {
      dueSoon: this.#countDueSoon(workspaceId, today, dueTo, now),
      focus: {
        todayMs: focusedSince(focused, today),
        weekMs: focusedSince(focused, addDays(today, 1 - WEEK_DAYS)),
        goalMinutes: this.#settings.get().dailyFocusGoalMinutes,
      },
      series: daySeries(firstDay, readCompletions(this.#db, span), focused),
      upcoming: this.#taskRepository.list({
        workspaceId,
        openOnly: true,
        dueTo,
        sort: 'due',
        limit: UPCOMING_LIMIT,
      }).items,
    };
  }

  /**
   * Tasks still to be done in time, without stages. The first day drops what was due earlier, and
   * the last condition drops what was due today at an hour that has passed. The list of upcoming
   * work sets neither limit, so it can show more than this number.
   */
  #countDueSoon(workspaceId: string | undefined, dueFrom: string, dueTo: string, now: number): number {
    const filter = { workspaceId, parentId: null, openOnly: true, dueFrom, dueTo };
    const { matching, params } = filteredTasks(filter, now);
    // A count gives one row even when nothing matches, so the result is a number.
    return prepared<number>(this.#db, `SELECT count(*) ${matching} AND NOT ${OVERDUE_SQL}`)
      .pluck()
      .get(params)!;
  }
}

/**
 * Adds up focused time from the start of a day on, with no upper end. A piece counts whole by its
 * moment `at` and isn't split at midnight. No pieces give 0.
 */
function focusedSince(focused: readonly FocusedTime[], day: string): number {
  const start = startOfDay(day);
  return focused.reduce((sum, { at, focusedMs }) => sum + (at >= start ? focusedMs : 0), 0);
}

/** Moments after the last day, left by a clock that was set back, fall on none of the days. */
function daySeries(
  firstDay: string,
  completions: readonly Completion[],
  focused: readonly FocusedTime[],
): DashboardDay[] {
  const days = new Map<string, DashboardDay>();
  // Each day is entered before anything is counted, so days without work appear with zeros. From 2
  // March, index 13 gives 15 March.
  for (let index = 0; index < SERIES_DAYS; index++) {
    const date = addDays(firstDay, index);
    days.set(date, { date, completed: 0, focusMs: 0 });
  }
  // Gives the entry itself, not a copy, so the loops below add straight into the map. A moment
  // outside the days gives undefined and is passed over.
  const pointAt = (at: number) => days.get(dayOf(at));
  for (const { at } of completions) {
    const day = pointAt(at);
    if (day) day.completed += 1;
  }
  for (const { at, focusedMs } of focused) {
    const day = pointAt(at);
    if (day) day.focusMs += focusedMs;
  }
  // A map keeps the order of insertion, so the days run from the oldest to today.
  return [...days.values()];
}
