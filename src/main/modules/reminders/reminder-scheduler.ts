import { isWithinDoNotDisturb } from '@qor/core/notifications';
import type { AppNotification, DocumentReminder, TaskReminder } from '../../base/notification';
import { AppStateStore } from '../../database/app-state-store';
import { asAmendment, type Database } from '../../database/connection';
import { prepared } from '../../database/statements';
import type { SettingsService } from '../settings/settings-service';

const CHECK_EVERY_MS = 15_000;
/** More reminders at once are told together. */
const MAX_INDIVIDUAL = 3;
/** When this computer told something last, by its clock. */
const TOLD_AT_KEY = 'reminders.toldAt';

type ReminderTable = 'reminders' | 'document_reminders';

const DUE = 'reminder.fired_at IS NULL AND reminder.deleted_at IS NULL AND reminder.remind_at <= ?';
const IN_USE = 'w.deleted_at IS NULL AND w.is_archived = 0';

/**
 * SQLite keeps the order of a CROSS JOIN. This one begins with the open work, since over the years most reminders that
 * were never told are of work that was finished early.
 */
const DUE_OF_TASKS = `
SELECT 'reminder' AS type, reminder.id, reminder.remind_at AS remindAt, t.id AS taskId, t.title,
  t.due_date AS dueDate, t.due_time AS dueTime, w.name AS workspaceName
FROM task_statuses AS s
CROSS JOIN tasks AS t ON t.status_id = s.id AND t.deleted_at IS NULL
CROSS JOIN reminders AS reminder ON reminder.task_id = t.id
JOIN workspaces AS w ON w.id = t.workspace_id AND ${IN_USE}
WHERE s.category <> 'done' AND ${DUE}
ORDER BY reminder.rowid`;

const DUE_OF_DOCUMENTS = `
SELECT 'reminder' AS type, reminder.id, reminder.remind_at AS remindAt, d.id AS documentId, d.title,
  d.expires_on AS expiresOn, w.name AS workspaceName
FROM document_reminders AS reminder
JOIN documents AS d ON d.id = reminder.document_id AND d.deleted_at IS NULL
JOIN workspaces AS w ON w.id = d.workspace_id AND ${IN_USE}
WHERE ${DUE}`;

interface Dependencies {
  db: Database;
  now: () => number;
  settings: SettingsService;
  notify: (notification: AppNotification) => void;
  /** A notification says nothing private then. */
  isScreenLocked: () => boolean;
}

/** Looks every few seconds for reminders that are due, so sleep and changed clocks need no care of their own. */
export class ReminderScheduler {
  readonly #db: Database;
  readonly #now: () => number;
  readonly #settings: SettingsService;
  readonly #notify: (notification: AppNotification) => void;
  readonly #isScreenLocked: () => boolean;
  readonly #stateStore: AppStateStore;
  #toldAt: number;
  /** Reminders that were shown without their titles. They stay due, and come again once they can be named. */
  readonly #unnamed = new Set<string>();
  #interval: NodeJS.Timeout | null = null;

  constructor({ db, now, settings, notify, isScreenLocked }: Dependencies) {
    this.#db = db;
    this.#now = now;
    this.#settings = settings;
    this.#notify = notify;
    this.#isScreenLocked = isScreenLocked;
    this.#stateStore = new AppStateStore(db);
    this.#toldAt = Number(this.#stateStore.get(TOLD_AT_KEY));
  }

  start(): void {
    this.#interval ??= setInterval(() => this.check(), CHECK_EVERY_MS);
    this.check();
  }

  dispose(): void {
    if (this.#interval) clearInterval(this.#interval);
    this.#interval = null;
  }

  /** Reminders that fall due in quiet hours wait for their end. */
  check(): void {
    const settings = this.#settings.get();
    const now = this.#now();
    if (this.#toldAt > now) this.#takeBack(now);
    if (!settings.notificationsEnabled || isWithinDoNotDisturb(settings, new Date(now))) return;
    const ofTasks = prepared<TaskReminder>(this.#db, DUE_OF_TASKS).all(now);
    const ofDocuments = prepared<DocumentReminder>(this.#db, DUE_OF_DOCUMENTS).all(now);
    // Whoever never wants to read titles is told once.
    const isNamed = settings.hideNotificationContent || !this.#isScreenLocked();
    const due = [...ofTasks, ...ofDocuments]
      .filter(({ id }) => isNamed || !this.#unnamed.has(id))
      .sort((one, other) => one.remindAt - other.remindAt);
    if (due.length === 0) return;
    if (isNamed) {
      this.#db.transaction(() => {
        this.#mark('reminders', ofTasks, now, now);
        this.#mark('document_reminders', ofDocuments, now, now);
        this.#noteToldAt(now);
      })();
    } else for (const { id } of due) this.#unnamed.add(id);
    if (due.length > MAX_INDIVIDUAL) {
      this.#notify({ type: 'summary', count: due.length, titles: due.map(({ title }) => title) });
    } else for (const reminder of due) this.#notify(reminder);
  }

  /**
   * The clock was ahead and has gone back: what was told and is still to come is told again in its time. Only the
   * computer that told it takes it back, for two whose clocks differ would never come to an end.
   */
  #takeBack(now: number): void {
    this.#db.transaction(() => {
      for (const table of ['reminders', 'document_reminders'] as const) {
        const told = `SELECT id FROM ${table} WHERE min(fired_at, remind_at) > ? AND deleted_at IS NULL`;
        this.#mark(table, this.#db.prepare<{ id: string }>(told).all(now), null, now);
      }
      this.#noteToldAt(now);
    })();
  }

  #noteToldAt(now: number): void {
    this.#stateStore.set(TOLD_AT_KEY, now);
    this.#toldAt = now;
  }

  #mark(
    table: ReminderTable,
    reminders: readonly { id: string }[],
    firedAt: number | null,
    now: number,
  ): void {
    const mark = prepared(
      this.#db,
      `UPDATE ${table} SET fired_at = :firedAt, updated_at = :now, version = version + 1 WHERE id = :id`,
    );
    for (const { id } of reminders) asAmendment(this.#db, table, id, () => mark.run({ firedAt, now, id }));
  }
}
