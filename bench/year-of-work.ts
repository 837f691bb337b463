/*
 * Simulates a year of an accounting office, workday by workday. The main function moves the desk's
 * clock to each day and hands Year the totals to be reached by then; Year makes the missing tasks,
 * carries out what earlier days planned for this one, runs focus sessions and checks the
 * reminders. Making a task also plans its later life, as actions stored under a coming day.
 * Timestamps come from the desk, so the order of steps within a day matters. When the year is
 * over, one custom workspace is archived.
 */
import { addDays, MINUTE_MS, parseDateKey, toDateKey } from '@qor/core/dates';
import type { RecurrenceRule } from '@qor/core/recurrence';
import { StatusCategory } from '@qor/core/tasks';
import { PERSONAL_KIND } from '@qor/core/workspaces';
import type { Database } from '../src/main/database/connection';
import { DocumentTypeService } from '../src/main/modules/labels/document-type-service';
import { WorkspaceService } from '../src/main/modules/workspaces/workspace-service';
import type { WorkspaceDetails } from '../src/shared/records/workspaces';
import { Desk } from './office/desk';
import { createRandom, type Random } from './office/random';
import { MONTHLY_TITLES, notes, personalTitle, stepTitle, taskTitle } from './office/texts';
import { makeWorkspaces, type OfficeWorkspace } from './office/workspaces';

const DAYS = 365;

export interface YearOptions {
  /** Top-level tasks; their steps come on top. */
  tasks?: number;
  focusSessions?: number;
  /** The moment at which the year ends. */
  until?: number;
  seed?: number;
}

export interface YearOfWork {
  /** The last one is archived. */
  workspaces: OfficeWorkspace[];
  /** The top-level tasks in the order in which they were made. */
  taskIds: string[];
}

/** Between two ticks of the timer that lie further apart the computer would have slept. */
const LAST_STRETCH_MS = 5_000;
/**
 * With a limit of one, the offset added by #focus picks out a single open top-level task.
 */
const RECENT = { openOnly: true, parentId: null, presence: 'counted', sort: 'created', limit: 1 } as const;

/**
 * Takes the first status of the category. Each workspace must have one, or reading the id throws.
 */
const statusOf = ({ statuses }: WorkspaceDetails, category: StatusCategory) =>
  statuses.find((status) => status.category === category)!.id;
const isWorkday = (dateKey: string) => ![0, 6].includes(parseDateKey(dateKey).getDay());

/**
 * Fills a new vault with a year of a small accounting office, made through the services as its user would have
 * made it: each change at its own moment of that year.
 */
export function makeYearOfWork(db: Database, options: YearOptions = {}): YearOfWork {
  const { tasks = 10_000, focusSessions = 2_000, until = Date.now(), seed = 1 } = options;
  const today = toDateKey(new Date(until));
  // Weekends drop out, but the final day stays even if it is one, so that the year really reaches
  // its end.
  const days = Array.from({ length: DAYS + 1 }, (_, day) => addDays(today, day - DAYS)).filter(
    (day) => isWorkday(day) || day === today,
  );
  const desk = new Desk(db, until);
  // Opened on the first day before the workspaces are made, as they take their time from this
  // clock.
  desk.openOn(days[0]!);
  const year = new Year(desk, createRandom(seed), makeWorkspaces(db, desk.now));
  // Nobody waits here for each change to reach the disk.
  db.transaction(() => {
    for (const [index, day] of days.entries()) {
      // Reaches exactly 1 on the last day, so rounding loses no tasks. With 260 days and 10,000
      // tasks, the first day's total is 38.
      const share = (index + 1) / days.length;
      desk.openOn(day);
      year.work(index, Math.round(tasks * share), Math.round(focusSessions * share));
    }
  })();
  const { workspaces, taskIds } = year;
  // The archived workspace is the first one of the custom kind. This happens after the loop, so
  // the whole year's tasks could still go into it.
  const { id } = workspaces.find(({ details }) => details.kind === 'custom')!.details;
  const documentTypes = new DocumentTypeService({ db, now: desk.now });
  new WorkspaceService({ db, now: desk.now, documentTypes }).update({ id, isArchived: true });
  return { workspaces, taskIds };
}

/** What happened to the tasks of the office, day by day. */
class Year {
  readonly workspaces: OfficeWorkspace[];
  readonly taskIds: string[] = [];
  readonly #desk: Desk;
  readonly #random: Random;
  /**
   * Actions by the day on which they fall due. The key is an index into the workdays, not a
   * calendar date, so five days on means a working week. Actions planned beyond the last day never
   * run, which leaves their tasks as they stand.
   */
  readonly #plans = new Map<number, (() => void)[]>();
  #day = 0;
  #sessions = 0;

  constructor(desk: Desk, random: Random, workspaces: OfficeWorkspace[]) {
    this.#desk = desk;
    this.#random = random;
    this.workspaces = workspaces;
  }

  /**
   * Both counts are totals since the start of the year, not amounts for this day. The tasks are
   * made before the plans are carried out, because a new task may plan its beginning for the same
   * day.
   */
  work(day: number, tasks: number, sessions: number): void {
    this.#day = day;
    // One monthly task on each of the first days, all in the first workspace. They count towards
    // the day's total, so the loop below makes correspondingly fewer.
    if (day < MONTHLY_TITLES.length) {
      this.#makeTask(this.workspaces[0]!, MONTHLY_TITLES[day]!, { frequency: 'monthly', interval: 1 });
    }
    while (this.taskIds.length < tasks) {
      const workspace = this.#workspace();
      this.#makeTask(workspace, this.#title(workspace));
    }
    for (const act of this.#plans.get(day) ?? []) {
      // Spaces the actions by a second to a minute, so that they do not all carry the same moment.
      this.#desk.wait(this.#random.between(1_000, MINUTE_MS));
      act();
    }
    this.#plans.delete(day);
    for (; this.#sessions < sessions; this.#sessions++) this.#focus();
    this.#desk.reminders.check();
  }

  get #today(): string {
    return toDateKey(new Date(this.#desk.now()));
  }

  #later(days: number, act: () => void): void {
    const day = this.#day + days;
    this.#plans.set(day, [...(this.#plans.get(day) ?? []), act]);
  }

  #title({ details }: OfficeWorkspace): string {
    if (details.kind === PERSONAL_KIND) return personalTitle(this.#random);
    return taskTitle(this.#random, parseDateKey(this.#today).getMonth() + 1);
  }

  #makeTask({ details }: OfficeWorkspace, title: string, recurrence?: RecurrenceRule): void {
    const random = this.#random;
    const { id: workspaceId, tags, classifications } = details;
    const startDate = addDays(this.#today, random.chance(0.3) ? random.between(1, 14) : 0);
    // A recurring task gets a due date in any case; of the others, about four in five do. Due time
    // and reminders are given only to dated tasks.
    const isDated = recurrence !== undefined || random.chance(0.8);
    // For each classification kept, an option whose name occurs in the title wins over a random
    // one, so the label agrees with the wording.
    const { id } = this.#desk.tasks.create({
      workspaceId,
      title,
      code: random.chance(0.3) ? `KT-${this.taskIds.length + 1}` : '',
      notes: random.chance(0.3) ? notes(random) : '',
      priority: random.pick([0, 0, 0, 1, 1, 2, 3]),
      startDate,
      dueDate: isDated ? addDays(startDate, random.pick([0, 1, 2, 3, 5, 7, 10, 14, 30, 60])) : null,
      dueTime: isDated && random.chance(0.35) ? `${random.between(10, 17)}:30` : null,
      recurrence,
      tagIds: tags.filter(() => random.chance(0.15)).map((tag) => tag.id),
      classify: classifications
        .filter(() => random.chance(0.7))
        .map(({ id: classificationId, options }) => ({
          classificationId,
          optionId: (options.find(({ name }) => title.includes(name)) ?? random.pick(options)).id,
        })),
      reminders: isDated && random.chance(0.4) ? [{ offsetMinutes: random.pick([0, 30, 60, 1_440]) }] : [],
    });
    // Only the task itself is recorded; its steps are left out of the ids and of the day's total.
    this.taskIds.push(id);
    const steps = random.chance(0.45) ? random.between(2, 5) : 0;
    for (let step = 0; step < steps; step++) {
      this.#desk.tasks.create({ workspaceId, parentId: id, title: stepTitle(random) });
    }
    this.#planWork(id, details);
  }

  /** Most work is begun, sometimes put off, and finished; some is given up and some still lies there. */
  #planWork(id: string, workspace: WorkspaceDetails): void {
    const random = this.#random;
    const { tasks } = this.#desk;
    const begin = random.between(0, 3);
    // If begin and end fall on the same day, the actions still run in the order in which they are
    // planned here: begin, put off, finish one step, then finish or remove the task.
    const end = begin + random.between(0, 20);
    this.#later(begin, () => tasks.update({ id, statusId: statusOf(workspace, StatusCategory.IN_PROGRESS) }));
    if (random.chance(0.15)) {
      // Worked out now, so the new date counts from the day the task was made and not from the day
      // it is put off.
      const dueDate = addDays(this.#today, random.between(20, 50));
      this.#later(begin, () => tasks.update({ id, dueDate }));
    }
    this.#later(random.between(begin, end), () => this.#finishSteps(id, workspace, 1));
    // Two in a hundred are removed. Of the other 98, 98.5% are finished, about 96.5 in all, and
    // the remaining one or two get no ending and stay open.
    if (random.chance(0.02)) this.#later(end, () => tasks.remove({ id }));
    else if (random.chance(0.985)) this.#later(end, () => this.#finish(id, workspace));
  }

  #finishSteps(id: string, workspace: WorkspaceDetails, limit = Number.POSITIVE_INFINITY): void {
    const { tasks } = this.#desk;
    const statusId = statusOf(workspace, StatusCategory.DONE);
    // Steps already completed are passed over, and a task without steps changes nothing. The
    // default limit of infinity takes all that are open.
    const open = tasks.get({ id }).subtasks.filter((step) => step.completedAt === null);
    for (const step of open.slice(0, limit)) tasks.update({ id: step.id, statusId });
  }

  #finish(id: string, workspace: WorkspaceDetails): void {
    const { tasks } = this.#desk;
    const statusId = statusOf(workspace, StatusCategory.DONE);
    // Closes the steps that are still open first, so that the task is not completed above
    // unfinished ones.
    this.#finishSteps(id, workspace);
    const { nextTaskId } = this.#random.chance(0.3)
      ? tasks.move({ id, statusId, beforeId: null })
      : tasks.update({ id, statusId });
    // Without a following task the chain ends here.
    if (!nextTaskId) return;
    this.taskIds.push(nextTaskId);
    // Between 18 and 24 workdays is about a month. The follow-up goes straight to #finish without
    // being begun or put off, and may lead to another, until the plans run past the year. Its id
    // also counts towards the daily total.
    this.#later(this.#random.between(18, 24), () => this.#finish(nextTaskId, workspace));
  }

  /** A session on some recent task, either to its end or cut short. */
  #focus(): void {
    const { focus, tasks, wait } = this.#desk;
    const { items } = tasks.list({ ...RECENT, offset: this.#random.between(0, 20) });
    // Early in the year the offset may lie beyond the open tasks; the session then runs without
    // one.
    focus.linkTask({ taskId: items[0]?.id ?? null });
    focus.start();
    if (this.#random.chance(0.3)) {
      wait(this.#random.between(2, 20) * MINUTE_MS);
      focus.stop();
      return;
    }
    // Pausing and starting again five seconds before the planned end gives the timer a fresh
    // starting point. The tick then closes a short stretch; coming after the whole session in one
    // leap, it would look as if the computer had slept.
    wait(focus.timer.plannedMs - LAST_STRETCH_MS);
    focus.pause();
    focus.start();
    wait(LAST_STRETCH_MS);
    focus.tick();
    focus.skip();
  }

  #workspace(): OfficeWorkspace {
    let place = this.#random.next();
    return (
      this.workspaces.find(({ share }) => {
        // Walks along the shares until the drawn number is used up. With shares of 0.5 and 0.3, a
        // draw of 0.6 leaves 0.1 after the first and falls below zero at the second, which is
        // chosen. If the shares add up to less than the draw, the first workspace is taken.
        place -= share;
        return place < 0;
      }) ?? this.workspaces[0]!
    );
  }
}
