/*
 * Wires the task, focus and reminder services to one database and one clock that moves only when
 * told to. Time passes through openOn, which jumps to a day, and wait, which adds to it; the
 * services see the change the next time they call now.
 */
import { MINUTE_MS, startOfDay } from '@qor/core/dates';
import { AppStateStore } from '../../src/main/database/app-state-store';
import type { Database } from '../../src/main/database/connection';
import { FocusService } from '../../src/main/modules/focus/focus-service';
import { ReminderScheduler } from '../../src/main/modules/reminders/reminder-scheduler';
import { SettingsService } from '../../src/main/modules/settings/settings-service';
import { TaskRepository } from '../../src/main/modules/tasks/task-repository';
import { TaskService } from '../../src/main/modules/tasks/task-service';

const OPENS_AT_MS = 8 * 60 * MINUTE_MS;
const nothing = () => {};

/** The services over one database and a clock that the story moves. */
export class Desk {
  readonly tasks: TaskService;
  readonly focus: FocusService;
  readonly reminders: ReminderScheduler;
  /**
   * An arrow function, so it still finds its desk when the services call it on its own. With an
   * end at 12:00, a wait of five hours from 8:00 gives 12:00, though the inner time has reached
   * 13:00.
   */
  readonly now = () => Math.min(this.#time, this.#until);
  readonly #until: number;
  #time = 0;

  /** The clock stands still at the end of the story. */
  constructor(db: Database, until = Number.POSITIVE_INFINITY) {
    const { now } = this;
    // Set before any service is built: until then now would give NaN.
    this.#until = until;
    const repository = new TaskRepository({ db, now });
    const stateStore = new AppStateStore(db);
    const settings = new SettingsService({ stateStore });
    this.tasks = new TaskService({ db, now, repository });
    this.reminders = new ReminderScheduler({
      db,
      now,
      settings,
      notify: nothing,
      isScreenLocked: () => false,
    });
    // Comes after the task service, which it takes as a dependency along with the same repository.
    this.focus = new FocusService({
      db,
      now,
      stateStore,
      settings,
      taskRepository: repository,
      tasks: this.tasks,
      onChange: nothing,
      onPhaseEnd: nothing,
      onSuspended: nothing,
    });
  }

  openOn(dateKey: string): void {
    // Sets the time outright and drops whatever earlier waits added.
    this.#time = startOfDay(dateKey) + OPENS_AT_MS;
  }

  readonly wait = (ms: number) => {
    this.#time += ms;
  };
}
