/*
 * Recalculates dashboard and report figures in plain loops, so that they can be held against the
 * figures of another implementation. The constructor reads the rows once, undoes task changes made
 * after the given moment, and the other methods then filter these arrays in memory. Days are
 * handled as date keys, which sort as text in order of time, so comparisons of strings decide what
 * falls in a period. Scope, overdue state and membership of a period are each decided in one
 * private method, which the public methods share.
 */
import { addDays, type DateRange, daysBetween, toDateKey, toTimeKey } from '@qor/core/dates';
import type { Database } from '../src/main/database/connection';

interface TaskRow {
  id: string;
  parent: string | null;
  workspace: string;
  category: string;
  start: string | null;
  due: string | null;
  time: string | null;
  created: number;
  completed: number | null;
}

interface ChangeRow {
  task: string;
  action: string;
  /**
   * For a change of the due date this holds the day, followed by a space and the time if there was
   * one. For a change of status it holds the name of the status.
   */
  before: string | null;
  /** What kind of status that was. */
  category: string | null;
}

interface SessionRow {
  task: string | null;
  workspace: string | null;
  at: number;
  ms: number;
  outcome: string;
}

interface DocumentRow {
  id: string;
  workspace: string;
  status: string;
  dated: string;
  submitted: string | null;
  completed: string | null;
  expires: string | null;
}

interface WorkspaceRow {
  id: string;
  isArchived: number;
}

const dayOf = (moment: number) => toDateKey(new Date(moment));
const sum = (values: number[]) => values.reduce((total, value) => total + value, 0);
const later = (a: string, b: string) => (a > b ? a : b);

/**
 * The figures of dashboard and reports counted a second way: every row is read by the plainest query, and one loop
 * after another applies the rules to them as a person would. For a moment that is past, the changes made since are taken
 * back one by one.
 */
export class Recount {
  readonly #db: Database;
  readonly #today: string;
  readonly #time: string;
  readonly #workspaces: WorkspaceRow[];
  /**
   * The rows are changed in place while the constructor takes changes back, and must stay
   * untouched afterwards, as every figure reads them.
   */
  readonly #tasks: TaskRow[];
  readonly #sessions: SessionRow[];
  readonly #documents: DocumentRow[];

  constructor(db: Database, now: number) {
    this.#db = db;
    this.#today = dayOf(now);
    this.#time = toTimeKey(new Date(now));
    // A workspace counts as archived only if its row was last updated by the given moment. One
    // archived later is still treated as active for a moment in the past.
    this.#workspaces = db
      .prepare<WorkspaceRow>(
        `SELECT id, is_archived AND updated_at <= ? AS isArchived FROM workspaces WHERE deleted_at IS NULL`,
      )
      .all(now);
    // Tasks of a series are read only if they existed at the moment, while other tasks are read
    // whenever they were created. The category is that of the present status until later changes
    // are taken back.
    this.#tasks = db
      .prepare<TaskRow>(
        `SELECT t.id, t.parent_id AS parent, t.workspace_id AS workspace, s.category, t.start_date AS start,
           t.due_date AS due, t.due_time AS time, t.created_at AS created, t.completed_at AS completed
         FROM tasks AS t, task_statuses AS s WHERE s.id = t.status_id AND t.deleted_at IS NULL
           AND (t.series_id IS NULL OR t.created_at <= ?)`,
      )
      .all(now);
    // This needs the task rows to be loaded, and has to run before anything is counted.
    this.#takeBack(now);
    this.#sessions = db
      .prepare<SessionRow>(
        `SELECT task_id AS task, workspace_id AS workspace, started_at AS at, focused_ms AS ms, outcome
         FROM focus_sessions WHERE deleted_at IS NULL`,
      )
      .all();
    this.#documents = db
      .prepare<DocumentRow>(
        `SELECT id, workspace_id AS workspace, status, document_date AS dated, submitted_on AS submitted,
           completed_on AS completed, expires_on AS expires
         FROM documents WHERE deleted_at IS NULL`,
      )
      .all();
  }

  #takeBack(moment: number): void {
    const tasks = new Map(this.#tasks.map((task) => [task.id, task]));
    const changes = this.#db.prepare<ChangeRow>(
      `SELECT c.task_id AS task, c.action, c.old_value AS before, s.category
       FROM task_history AS c LEFT JOIN task_statuses AS s ON s.workspace_id = c.workspace_id AND s.name = c.old_value
       WHERE c.created_at > ? AND c.action IN ('status', 'start', 'due') ORDER BY c.created_at DESC, c.rowid DESC`,
    );
    for (const { task: id, action, before, category } of changes.all(moment)) {
      const task = tasks.get(id);
      // The history may name tasks that were not loaded, such as deleted ones.
      if (!task) continue;
      if (action === 'start') task.start = before;
      // The defaults fill whatever the split does not yield: "2026-05-10 14:30" sets both fields,
      // "2026-05-10" sets the day and clears the time, and null clears both.
      if (action === 'due') [task.due = null, task.time = null] = before?.split(' ') ?? [];
      if (action === 'status') {
        task.category = category!;
        // Work that was not done at that point cannot have a completion yet. Without this it would
        // still appear among the finished work of a later day.
        if (category !== 'done') task.completed = null;
      }
    }
  }

  overview(workspaceId?: string) {
    const today = this.#today;
    const work = this.#work(workspaceId);
    const sessions = this.#sessionsOf(workspaceId);
    const focusFrom = (day: string) => sum(sessions.filter(({ at }) => dayOf(at) >= day).map(({ ms }) => ms));
    // Both ends are included, so on 17 June this covers due dates from 17 to 24 June. Work due
    // today whose time has passed is removed separately as overdue.
    const isSoon = (task: TaskRow) => task.due !== null && task.due >= today && task.due <= addDays(today, 7);
    // Fourteen days, oldest first: index 0 is 13 days ago and index 13 is today. Days without work
    // or focus keep their place with zeros.
    const days = Array.from({ length: 14 }, (_, index) => addDays(today, index - 13));
    return {
      dueSoon: work.filter((task) => task.category !== 'done' && isSoon(task) && !this.#isOverdue(task))
        .length,
      todayMs: focusFrom(today),
      weekMs: focusFrom(addDays(today, -6)),
      series: days.map((date) => ({
        date,
        completed: work.filter(({ completed }) => completed !== null && dayOf(completed) === date).length,
        focusMs: sum(sessions.filter(({ at }) => dayOf(at) === date).map(({ ms }) => ms)),
      })),
    };
  }

  /** The work that a period counts, by state. */
  counts(period: DateRange, workspaceId?: string) {
    const counted = this.#work(workspaceId).filter((task) => this.#isCounted(task, period));
    const overdue = counted.filter((task) => this.#isOverdue(task));
    // Overdue work is set apart first, so that no task is counted under two states. An overdue
    // task in progress adds to overdue and not to inProgress.
    const others = counted.filter((task) => !this.#isOverdue(task));
    const inState = (category: string) => others.filter((task) => task.category === category).length;
    return {
      total: counted.length,
      done: inState('done'),
      overdue: overdue.length,
      todo: inState('todo'),
      inProgress: inState('in_progress'),
    };
  }

  /** The work counted for one option of a classification. */
  optionCounts(period: DateRange, workspaceId: string, optionId: string) {
    const ids = this.#db.prepare<string>('SELECT task_id FROM task_options WHERE option_id = ?').pluck();
    const chosen = new Set(ids.all(optionId));
    // Only tasks without a parent get this far, so an option set on a step has no effect here.
    const counted = this.#work(workspaceId).filter(
      (task) => chosen.has(task.id) && this.#isCounted(task, period),
    );
    return {
      total: counted.length,
      done: counted.filter(({ category }) => category === 'done').length,
      overdue: counted.filter((task) => this.#isOverdue(task)).length,
    };
  }

  documentsPanel(workspaceId?: string) {
    const documents = this.#documentsOf(workspaceId);
    const statuses: Record<string, number> = {};
    for (const { status } of documents) statuses[status] = (statuses[status] ?? 0) + 1;
    // There is no lower bound, so documents that have already expired are counted together with
    // those that expire within 30 days.
    const limit = addDays(this.#today, 30);
    return {
      statuses,
      expiring: documents.filter(({ expires }) => expires !== null && expires <= limit).length,
    };
  }

  summary(period: DateRange, workspaceId?: string) {
    const { from, to } = period;
    const isIn = (day: string | null) => day !== null && day >= from && day <= to;
    const work = this.#work(workspaceId);
    // This goes by the day of completion alone, whereas the done figure from counts also asks for
    // the category done.
    const finished = work.filter(({ completed }) => completed !== null && isIn(dayOf(completed)));
    const due = finished.filter((task) => task.due !== null);
    // Only days are compared: work due on 10 May and finished late that evening is on time, even
    // if it had a due time. Work without a due date is neither on time nor late.
    const onTime = due.filter((task) => dayOf(task.completed!) <= task.due!).length;
    const counts = this.counts(period, workspaceId);
    const sessions = this.#sessionsOf(workspaceId).filter(({ at }) => isIn(dayOf(at)));
    const ms = sum(sessions.map((session) => session.ms));
    const isOver = to < this.#today;
    // The daily average divides by the days that have passed, not by the whole period. On 10 May a
    // report for all of May divides by 10, and once May is over by 31. A period that has not begun
    // divides by 1, which avoids zero or negative days.
    const lastDay = isOver ? to : this.#today;
    const documents = this.#documentsOf(workspaceId);
    const decided = documents.filter(({ completed }) => isIn(completed));
    // The wait runs from submission, or from the document's own date if it was never submitted.
    // Negative spans are dropped so that they cannot pull the average down.
    const waits = decided
      .map((document) => daysBetween(document.submitted ?? document.dated, document.completed!))
      .filter((days) => days >= 0);
    return {
      tasks: {
        created: work.filter(({ created }) => isIn(dayOf(created))).length,
        completed: finished.length,
        counted: counts.total,
        done: counts.done,
        inProgress: counts.inProgress,
        todo: counts.todo,
        overdue: counts.overdue,
        completionRate: counts.total ? counts.done / counts.total : null,
        onTime,
        late: due.length - onTime,
        onTimeRate: due.length ? onTime / due.length : null,
      },
      focus: {
        ms,
        sessions: sessions.length,
        completed: sessions.filter(({ outcome }) => outcome === 'completed').length,
        dailyMs: Math.round(ms / (lastDay < from ? 1 : daysBetween(from, lastDay) + 1)),
      },
      documents: {
        created: documents.filter(({ dated }) => isIn(dated)).length,
        submitted: documents.filter(({ submitted }) => isIn(submitted)).length,
        completed: decided.length,
        rejected: decided.filter(({ status }) => status === 'rejected').length,
        averageDays: waits.length ? sum(waits) / waits.length : null,
      },
    };
  }

  /** The ids of the work that a report lists, with the focus and the share of steps done of each. */
  listedWork(period: DateRange, workspaceId?: string) {
    const isIn = (moment: number | null) =>
      moment !== null && dayOf(moment) >= period.from && dayOf(moment) <= period.to;
    const parents = this.#db.prepare<string | null>('SELECT parent_id FROM tasks WHERE id = ?').pluck();
    const focusOf = new Map<string, number>();
    const worked = new Set<string>();
    // Sessions of all workspaces are gathered here; the scope is applied below, where only work
    // inside it is looked up.
    for (const { task, at, ms } of this.#sessions) {
      if (task === null || !isIn(at)) continue;
      focusOf.set(task, (focusOf.get(task) ?? 0) + ms);
      // Focus on a step puts its parent on the list. A task without a parent stands for itself,
      // and so does one whose row is not found.
      worked.add(parents.get(task) ?? task);
    }
    const stages = this.#tasks.filter(({ parent }) => parent !== null);
    const listed = new Map<string, { focusMs: number; progress: number | null }>();
    for (const task of this.#work(workspaceId)) {
      const own = stages.filter(({ parent }) => parent === task.id);
      const done = own.filter(({ category }) => category === 'done');
      // Any one reason is enough: the work is counted in the period, runs through it, had focus in
      // it, or had a step completed in it.
      const isListed =
        this.#isCounted(task, period) ||
        this.#runsThrough(task, done.length > 0, period) ||
        worked.has(task.id) ||
        own.some(({ completed }) => isIn(completed));
      if (!isListed) continue;
      const open = task.category === 'todo' ? 0 : null;
      const progress = own.length ? done.length / own.length : open;
      listed.set(task.id, {
        focusMs: sum([task, ...own].map(({ id }) => focusOf.get(id) ?? 0)),
        progress: task.category === 'done' ? 1 : progress,
      });
    }
    return listed;
  }

  /**
   * Without a chosen workspace the archived ones are left out, but an archived one that is asked
   * for by its id still counts. Deleted workspaces were never loaded, so nothing in them is in
   * scope.
   */
  #isInScope(id: string, workspaceId: string | undefined): boolean {
    const workspace = this.#workspaces.find((row) => row.id === id);
    return (
      workspace !== undefined && (workspaceId === undefined ? !workspace.isArchived : id === workspaceId)
    );
  }

  /**
   * Steps are left out here, so that a task and its steps are counted as one piece of work.
   */
  #work(workspaceId: string | undefined): TaskRow[] {
    return this.#tasks.filter(
      ({ parent, workspace }) => parent === null && this.#isInScope(workspace, workspaceId),
    );
  }

  #documentsOf(workspaceId: string | undefined): DocumentRow[] {
    return this.#documents.filter(({ workspace }) => this.#isInScope(workspace, workspaceId));
  }

  /**
   * Unlike tasks and documents, sessions are not checked against the workspace rows. Without a
   * chosen workspace, focus in archived workspaces and focus without any workspace count too.
   */
  #sessionsOf(workspaceId: string | undefined): SessionRow[] {
    return this.#sessions.filter(({ workspace }) => workspaceId === undefined || workspace === workspaceId);
  }

  #isOverdue({ category, due, time }: TaskRow): boolean {
    if (category === 'done' || due === null) return false;
    // Work due today is overdue only if it has a time and that time has passed. With no time it
    // lasts until the day ends.
    return due < this.#today || (due === this.#today && time !== null && time < this.#time);
  }

  #isCounted(task: TaskRow, { from, to }: DateRange): boolean {
    if (task.category === 'done') {
      const day = task.completed === null ? '' : dayOf(task.completed);
      return day >= from && day <= to;
    }
    const start = task.start ?? this.#today;
    // Open work occupies the days from its start to its due date, or to today if that is later.
    // Started on 20 May, due on 25 May and still open on 17 June, it counts in May and in June.
    // Without a start it begins today, so it does not count in a period that is over.
    return start <= to && later(task.due ?? start, this.#today) >= from;
  }

  /**
   * This finds work that a period does not count although it was under way: work finished only
   * after the period's end, or open work without a due date. Open work that started by the
   * period's end can be uncounted only if the period begins after today, so the last line matters
   * for future periods.
   */
  #runsThrough(task: TaskRow, hasDoneStage: boolean, period: DateRange): boolean {
    if (task.start === null || task.start > period.to || this.#isCounted(task, period)) return false;
    if (task.category === 'done') return task.completed !== null && dayOf(task.completed) > period.to;
    return task.due === null && (task.category === 'in_progress' || hasDoneStage);
  }
}
