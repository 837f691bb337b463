/*
 * Drives the scheduler by hand: a test sets the office clock, calls check and compares what was
 * handed to notify. Office, settings and scheduler are made anew for each test and share one
 * database, so what was told is remembered there between checks. Only the last test lets the timer
 * run, on fake time.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import type { AppNotification } from '../../base/notification';
import { AppStateStore } from '../../database/app-state-store';
import { insertRecord } from '../../database/records';
import { SettingsService } from '../settings/settings-service';
import { type Office, openOffice } from '../tasks/test-office';
import { ReminderScheduler } from './reminder-scheduler';

/**
 * A date and time without a zone is read as local time, the kind in which quiet hours are meant.
 */
const at = (local: string) => new Date(local).getTime();

let office: Office;
let settings: SettingsService;
let scheduler: ReminderScheduler;
let shown: AppNotification[];
let isScreenLocked: boolean;

const openScheduler = () =>
  new ReminderScheduler({
    db: office.db,
    now: office.now,
    settings,
    // Both callbacks read the variables when they are called, so a test can lock the screen after
    // the scheduler is made.
    notify: (notification) => shown.push(notification),
    isScreenLocked: () => isScreenLocked,
  });

beforeEach(() => {
  office = openOffice();
  settings = new SettingsService({ stateStore: new AppStateStore(office.db) });
  shown = [];
  isScreenLocked = false;
  scheduler = openScheduler();
});

const remind = (title: string, local: string) =>
  office.tasks.create({ workspaceId: office.workspaceId, title, reminders: [{ remindAt: at(local) }] }).id;

/**
 * Gives the titles in the order shown, or the bare count for a summary. The array is emptied
 * first, so each result holds the notifications of one check.
 */
function check(local: string): unknown[] {
  office.setClock(local);
  shown.length = 0;
  scheduler.check();
  return shown.map((notification) =>
    notification.type === 'summary' ? notification.count : 'title' in notification && notification.title,
  );
}

it('shows each reminder of a task or document once, the earliest first', () => {
  const { db, workspaceId } = office;
  const values = {
    workspaceId,
    title: 'Giấy phép',
    status: 'draft',
    documentDate: '2026-01-01',
    searchText: '',
  };
  const documentId = insertRecord(db, 'documents', { ...values, expiresOn: '2026-04-01' }, 1);
  insertRecord(db, 'document_reminders', { documentId, remindAt: at('2026-03-10T11:30') }, 1);
  remind('Sau', '2026-03-10T12:00');
  const taskId = remind('Trước', '2026-03-10T11:00');
  expect(check('2026-03-10T10:59')).toEqual([]);
  // A reminder due at this very minute counts. The times 11:00, 11:30 and 12:00 come from two
  // tables and are sorted together; three are still shown one by one.
  expect(check('2026-03-10T12:00')).toEqual(['Trước', 'Giấy phép', 'Sau']);
  expect(shown.slice(0, 2)).toEqual([
    expect.objectContaining({ type: 'reminder', taskId, dueDate: null, workspaceName: 'Công ty' }),
    expect.objectContaining({ type: 'reminder', documentId, expiresOn: '2026-04-01' }),
  ]);
  expect(check('2026-03-10T12:01')).toEqual([]);
});

it('tells the number of many at once, after the quiet hours', () => {
  // Four is one more than are shown singly, so they come as a summary.
  for (const title of ['A', 'B', 'C', 'D']) remind(title, '2026-03-10T23:00');
  settings.update({ dndEnabled: true });
  expect(check('2026-03-11T06:59')).toEqual([]);
  expect(check('2026-03-11T07:00')).toEqual([4]);
  remind('E', '2026-03-11T08:00');
  // While notifications are off, check returns before it marks anything, so 'E' is still due once
  // they are on again.
  settings.update({ notificationsEnabled: false });
  expect(check('2026-03-11T09:00')).toEqual([]);
  settings.update({ notificationsEnabled: true });
  expect(check('2026-03-11T09:00')).toEqual(['E']);
});

it('comes again after a locked screen, behind which nothing could be named', () => {
  remind('Nộp', '2026-03-10T11:00');
  isScreenLocked = true;
  // The scheduler hands over the title even now, but it leaves the row unmarked and remembers the
  // id, which keeps the next check silent.
  expect(check('2026-03-10T11:00')).toEqual(['Nộp']);
  expect(check('2026-03-10T11:01')).toEqual([]);
  isScreenLocked = false;
  // Now the reminder is shown once more and marked in the database, so it is finished.
  expect(check('2026-03-10T12:00')).toEqual(['Nộp']);
  expect(check('2026-03-10T12:01')).toEqual([]);
});

it('tells again in its time what was told while the clock was years ahead', () => {
  remind('Sáng', '2026-03-10T11:00');
  remind('Chiều', '2026-03-10T15:00');
  remind('Mai', '2026-03-11T09:00');
  expect(check('2030-01-01T08:00')).toEqual(['Sáng', 'Chiều', 'Mai']);
  // A new scheduler reads the time of the last telling from the database, so the clock's return is
  // noticed across a restart too.
  scheduler = openScheduler();
  // At 12:00 the reminders of 15:00 and of the next day are still to come and become due again.
  // The one of 11:00 has passed and stays told.
  expect(check('2026-03-10T12:00')).toEqual([]);
  expect(check('2026-03-10T15:00')).toEqual(['Chiều']);
  expect(check('2026-03-11T09:00')).toEqual(['Mai']);
  expect(check('2026-03-12T09:00')).toEqual([]);
});

it('leaves alone what a paired computer told whose clock is ahead', () => {
  remind('Nộp', '2026-03-10T15:00');
  // Only the row is marked here. This scheduler has noted no telling of its own, so it takes
  // nothing back, though fired_at lies ahead of its clock.
  office.db.exec(`UPDATE reminders SET fired_at = ${at('2026-03-10T18:00')}`);
  expect([check('2026-03-10T11:00'), check('2026-03-10T15:00')]).toEqual([[], []]);
});

it('waits while the work is done or put away', () => {
  const id = remind('Nộp', '2026-03-10T11:00');
  const { workspaceId } = office;
  // A finished task, an archived workspace and a removed task each keep the reminder out of the
  // search without marking it. That is why it still comes at the end, with the clock unchanged.
  office.tasks.update({ id, statusId: office.done });
  expect(check('2026-03-10T12:00')).toEqual([]);
  office.tasks.update({ id, statusId: office.todo });
  office.workspaces.update({ id: workspaceId, isArchived: true });
  expect(check('2026-03-10T12:00')).toEqual([]);
  office.workspaces.update({ id: workspaceId, isArchived: false });
  office.tasks.remove({ id });
  expect(check('2026-03-10T12:00')).toEqual([]);
  office.tasks.restore({ id });
  expect(check('2026-03-10T12:00')).toEqual(['Nộp']);
});

it('looks at once when it starts, and then every fifteen seconds', () => {
  vi.useFakeTimers();
  try {
    // The timer calls check through the instance, so the spy counts those calls as well as the one
    // made by start.
    const check = vi.spyOn(scheduler, 'check');
    scheduler.start();
    expect(check).toHaveBeenCalledTimes(1);
    vi.advanceTimersByTime(30_000);
    // One call at the start and one each at 15 and 30 seconds.
    expect(check).toHaveBeenCalledTimes(3);
    scheduler.dispose();
    vi.advanceTimersByTime(30_000);
    expect(check).toHaveBeenCalledTimes(3);
  } finally {
    // Real timers return even when an expectation fails, so fake time does not leak out of this
    // test.
    vi.useRealTimers();
  }
});
