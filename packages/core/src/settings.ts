/*
 * Defines the user's settings once as a zod schema, from which come the types, the check of
 * changes and the reading of stored records. A change goes through settingsPatchSchema, which
 * refuses unknown keys and bad values. A stored record goes through readSettings, which tests each
 * field by itself and falls back to DEFAULT_SETTINGS. A new setting therefore needs both a rule in
 * the schema and a default.
 */
import * as z from 'zod';
import { CALENDAR_MODES, CALENDAR_STATES, NOTHING_HIDDEN } from './calendar';
import { DASHBOARD_CARDS } from './dashboard';
import { id, priority, timeKey, wholeNumber } from './payloads';
import { readStoredRecord } from './stored-record';

const TEMPLATE_VIEWS = Object.freeze(['table', 'cards'] as const);
/**
 * These names are themselves stored: after renaming one, records with the old name fall back to
 * the default.
 */
export const DOCUMENT_VIEWS = Object.freeze(['list', 'table', 'cards'] as const);
export const THEMES = Object.freeze(['system', 'light', 'dark'] as const);
/** The built-in reports of a single piece of work. */
export const TASK_REPORTS = Object.freeze(['progress', 'steps'] as const);

const MAX_CARDS = 20;
/**
 * Holds for each list by itself, so workspaces, options and tasks may have 500 ids each.
 */
const MAX_HIDDEN = 500;

/**
 * One unknown card name fails the whole array, so a stored order that names a removed card is read
 * as the empty default. Duplicates pass.
 */
const cards = z
  .array(z.enum([...DASHBOARD_CARDS.main, ...DASHBOARD_CARDS.side]))
  .max(MAX_CARDS)
  .readonly();
const hiddenIds = z.array(id).max(MAX_HIDDEN).readonly();

/**
 * All five lists are required, even in a patch: whoever changes one has to send the others along,
 * or the value is refused.
 */
const calendarHidden = z
  .strictObject({
    states: z.array(z.enum(CALENDAR_STATES)).max(CALENDAR_STATES.length).readonly(),
    workspaces: hiddenIds,
    options: hiddenIds,
    priorities: z.array(priority).max(4).readonly(),
    tasks: hiddenIds,
  })
  .readonly();
export type CalendarHidden = z.infer<typeof calendarHidden>;

/**
 * Each field is checked alone, and no rule ties two fields together: dndStart may be later than
 * dndEnd. No field is optional, so a missing one fails its check and gets its default on reading.
 */
const settingsSchema = z.strictObject({
  calendarMode: z.enum(CALENDAR_MODES),
  calendarHidden,
  dashboardHidden: cards,
  dashboardOrder: cards,
  templateView: z.enum(TEMPLATE_VIEWS),
  documentView: z.enum(DOCUMENT_VIEWS),
  /** The user's own report file for periods; null: the built-in report. */
  reportTemplateId: id.nullable(),
  /** One of the built-in reports, or the id of the user's own report file. */
  taskReportTemplate: z.union([z.enum(TASK_REPORTS), id]),
  theme: z.enum(THEMES),
  focusMinutes: wholeNumber(1, 180),
  shortBreakMinutes: wholeNumber(1, 60),
  longBreakMinutes: wholeNumber(1, 120),
  cyclesBeforeLongBreak: wholeNumber(1, 12),
  /** A break after a finished step leads into the next step by itself. */
  autoContinueStages: z.boolean(),
  dailyFocusGoalMinutes: wholeNumber(0, 1440),
  notificationsEnabled: z.boolean(),
  hideNotificationContent: z.boolean(),
  dndEnabled: z.boolean(),
  dndStart: timeKey,
  dndEnd: timeKey,
  closeToTray: z.boolean(),
  openAtLogin: z.boolean(),
  startMinimized: z.boolean(),
  /** Minutes without input until the program locks; 0: never. */
  autoLockMinutes: wholeNumber(0, 240),
  autoBackupEnabled: z.boolean(),
  autoBackupIntervalHours: wholeNumber(1, 168),
  autoBackupKeep: wholeNumber(1, 100),
  /** All automatic backups together; 0: no limit. */
  autoBackupMaxMb: wholeNumber(0, 1_000_000),
});
/**
 * Only the top level becomes optional. No defaults are filled in, so the result has just the keys
 * that were sent, and an empty object passes.
 */
export const settingsPatchSchema = settingsSchema.partial();

export type Settings = z.infer<typeof settingsSchema>;
export type SettingsPatch = z.infer<typeof settingsPatchSchema>;

/**
 * Frozen because Object.freeze below is shallow and every record that falls back to it shares this
 * same array.
 */
const NONE = Object.freeze([]);

export const DEFAULT_SETTINGS: Readonly<Settings> = Object.freeze({
  calendarMode: 'due',
  calendarHidden: NOTHING_HIDDEN,
  dashboardHidden: NONE,
  dashboardOrder: NONE,
  templateView: 'table',
  documentView: 'list',
  reportTemplateId: null,
  taskReportTemplate: 'progress',
  theme: 'system',
  focusMinutes: 25,
  shortBreakMinutes: 5,
  longBreakMinutes: 15,
  cyclesBeforeLongBreak: 4,
  autoContinueStages: true,
  dailyFocusGoalMinutes: 120,
  notificationsEnabled: true,
  hideNotificationContent: false,
  dndEnabled: false,
  dndStart: '22:00',
  dndEnd: '07:00',
  closeToTray: true,
  openAtLogin: true,
  startMinimized: false,
  autoLockMinutes: 0,
  autoBackupEnabled: true,
  autoBackupIntervalHours: 24,
  autoBackupKeep: 7,
  autoBackupMaxMb: 2048,
});

/**
 * Works for any input: undefined or a text gives a new object with all defaults. With { theme:
 * 'dark', focusMinutes: 181 } the theme stays and focusMinutes becomes 25, as 181 is above 180.
 * Only the shape is passed on, so the strictness of the outer object plays no part and unknown
 * keys are dropped instead of refused.
 */
export function readSettings(stored: unknown): Settings {
  return readStoredRecord(settingsSchema.shape, DEFAULT_SETTINGS, stored);
}
