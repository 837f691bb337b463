/*
 * Pins down how stored settings are read, which changes are accepted and when the do-not-disturb
 * hours hold. Reading is lenient and repairs a record key by key, while a patch is refused as a
 * whole for one unknown key. The quiet hours are tried at their edges, with DEFAULT_SETTINGS as
 * the base for the expected records.
 */
import { expect, it } from 'vitest';
import { isWithinDoNotDisturb } from './notifications';
import { DEFAULT_SETTINGS, readSettings, settingsPatchSchema } from './settings';

const ID = '7d444840-9dc0-41d1-b245-5ffdce74fad2';

it('reads nothing as the defaults', () => {
  expect(readSettings(undefined)).toEqual(DEFAULT_SETTINGS);
  // A setting added or removed has to change this count too.
  expect(Object.keys(DEFAULT_SETTINGS)).toHaveLength(28);
  // readSettings copies the defaults without checking them, so a default outside its own range
  // would show up only here.
  expect(settingsPatchSchema.safeParse(DEFAULT_SETTINGS).success).toBe(true);
});

// The last two rows differ from a valid value by one key, "tasks" missing or "tags" added, and
// still lose the whole calendarHidden.
it.each([
  ['focusMinutes', 181],
  ['focusMinutes', 25.5],
  ['focusMinutes', '30'],
  ['dndStart', '7:00'],
  ['taskReportTemplate', 'other'],
  ['dashboardOrder', ['weather']],
  ['calendarHidden', { states: ['done'], workspaces: [], options: [], priorities: [] }],
  ['calendarHidden', { ...DEFAULT_SETTINGS.calendarHidden, tags: [] }],
])('puts the default in place of a stored %s of %j', (key, value) => {
  // The valid theme must survive beside the broken value, and the unknown key "left" must vanish.
  const stored = { theme: 'dark', [key]: value, left: 'over' };
  expect(readSettings(stored)).toEqual({ ...DEFAULT_SETTINGS, theme: 'dark' });
});

it('takes a change of single settings, and no other key', () => {
  expect(settingsPatchSchema.parse({ focusMinutes: 50, taskReportTemplate: ID })).toEqual({
    focusMinutes: 50,
    taskReportTemplate: ID,
  });
  expect(settingsPatchSchema.safeParse({ language: 'en' }).success).toBe(false);
});

// The start belongs to the quiet time and the end does not. A start later than the end runs past
// midnight, and equal times give no quiet time.
it.each([
  ['22:00', '07:00', '22:00', true],
  ['22:00', '07:00', '06:59', true],
  ['22:00', '07:00', '07:00', false],
  ['22:00', '07:00', '21:59', false],
  ['13:00', '14:00', '13:00', true],
  ['13:00', '14:00', '14:00', false],
  ['09:00', '09:00', '09:00', false],
])('from %s to %s it is quiet at %s: %s', (dndStart, dndEnd, time, isQuiet) => {
  // Without a zone in the text, Date reads it as local time, so the cases do not depend on where
  // the tests run.
  const now = new Date(`2026-03-09T${time}`);
  expect(isWithinDoNotDisturb({ dndEnabled: true, dndStart, dndEnd }, now)).toBe(isQuiet);
  expect(isWithinDoNotDisturb({ dndEnabled: false, dndStart, dndEnd }, now)).toBe(false);
});
