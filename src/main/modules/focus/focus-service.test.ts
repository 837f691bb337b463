/*
 * Drives one focus timer through whole sessions on a clock that moves only when a test says so.
 * Before each test a new office supplies the database, the clock and the tasks, and the service is
 * opened on top of them. Time passes either in ticks of one second or in one jump without ticks,
 * which stands for a computer that slept or a program that was not running. Results are read back
 * through the timer's state, the recorded history and the list of events that the callbacks fill.
 */
import { ErrorCode } from '@qor/core/errors';
import { FocusPhase } from '@qor/core/focus-timer';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { AppStateStore } from '../../database/app-state-store';
import { SettingsService } from '../settings/settings-service';
import { type Office, openOffice } from '../tasks/test-office';
import { FocusService } from './focus-service';

const SECOND = 1_000;
const MINUTE = 60 * SECOND;

let office: Office;
let focus: FocusService;
let settings: SettingsService;
/**
 * Phase ends as pairs of phase and whether the next one runs on, and 'suspended' as a bare string,
 * in the order they happened.
 */
let events: unknown[];

/**
 * Builds everything anew except the database and the clock, which stay with the office. A second
 * call therefore acts like a restart: the new service finds the timer that the previous one
 * stored.
 */
function openFocus(): FocusService {
  const stateStore = new AppStateStore(office.db);
  settings = new SettingsService({ stateStore });
  return new FocusService({
    db: office.db,
    now: office.now,
    stateStore,
    settings,
    taskRepository: office.repository,
    tasks: office.tasks,
    onChange: () => {},
    onPhaseEnd: (phase, { continues }) => events.push([phase, continues]),
    onSuspended: () => events.push('suspended'),
  });
}

beforeEach(() => {
  office = openOffice();
  events = [];
  focus = openFocus();
});

/** Time goes by with a tick every second. */
function run(ms: number): void {
  // The service's own interval is not started here, so these are the ticks it gets. The clock
  // moves before each tick, and a length that is no whole number of seconds is rounded up.
  for (let passed = 0; passed < ms; passed += SECOND) {
    office.wait(SECOND);
    focus.tick();
  }
}

const createTask = (title: string, parentId?: string) =>
  office.tasks.create({ workspaceId: office.workspaceId, title, parentId }).id;
/**
 * Newest first, as the history returns them, with the focused time in seconds.
 */
const recorded = () =>
  focus
    .history({ days: 1 })
    .map(({ taskTitle, focusedMs, outcome }) => [taskTitle, focusedMs / SECOND, outcome]);

describe('a focus session', () => {
  it('is recorded when it ran out or lasted a minute', () => {
    // 40 seconds are under both the minimum of one minute and the planned length, so nothing is
    // kept. The minute spent paused must not count: with it the session would reach 100 seconds
    // and be recorded.
    focus.start();
    run(40 * SECOND);
    focus.pause();
    office.wait(MINUTE);
    focus.stop();
    expect(recorded()).toEqual([]);

    focus.start();
    run(61 * SECOND);
    focus.stop();
    // A planned length of one minute lets the phase run out within the test, so this session ends
    // as 'completed' and the one before as 'stopped'.
    focus.selectPhase({ phase: FocusPhase.FOCUS, minutes: 1 });
    focus.start();
    run(MINUTE);
    expect(recorded()).toEqual([
      [null, 60, 'completed'],
      [null, 61, 'stopped'],
    ]);
    expect(focus.state()).toMatchObject({ phase: 'short_break', status: 'idle', cyclesCompleted: 1 });
    expect(events).toEqual([['focus', false]]);
  });

  it('does not count the time that the computer slept', () => {
    focus.start();
    run(2 * MINUTE);
    // One jump with a single tick after it reads as sleep. The 31 seconds are dropped: 25 minutes
    // less the 2 that were ticked leaves 23.
    office.wait(31 * SECOND);
    focus.tick();
    expect(focus.state()).toMatchObject({ status: 'paused', remainingMs: 23 * MINUTE });
    expect(events).toEqual(['suspended']);
  });

  it('loses a quarter of a minute at most when the process is killed', () => {
    focus.start();
    // Starting stores the timer, and ticks store it again every 15 seconds, the last time at 5:00.
    // The 14 seconds after that are lost, and the reopened service pauses at the last stored tick,
    // so the 3 minutes of waiting do not count either.
    run(5 * MINUTE + 14 * SECOND);
    office.wait(3 * MINUTE);
    focus = openFocus();
    expect(focus.state()).toMatchObject({ status: 'paused', remainingMs: 20 * MINUTE });
  });
});

describe('a tick', () => {
  it('reads no table, and writes once in fifteen seconds', () => {
    focus.linkTask({ taskId: createTask('Đối chiếu') });
    focus.start();
    // The spies come after the start, which itself stores the timer and looks up the linked task.
    // What remains are the writes at 15, 30, 45 and 60 seconds.
    const prepare = vi.spyOn(office.db, 'prepare');
    const tables = vi.spyOn(office.repository, 'find');
    run(MINUTE);
    expect(tables).not.toHaveBeenCalled();
    expect(prepare.mock.calls.map(([sql]) => sql)).toEqual(
      Array(4).fill(expect.stringMatching(/^INSERT INTO app_state/)),
    );
  });
});

describe('finishing work in focus', () => {
  it('leads through the stages of a task, from break to break', () => {
    const task = createTask('Quyết toán');
    const [first, second] = [createTask('Kiểm tra', task), createTask('Nộp', task)];
    // Linking the second stage makes it the chosen one although the first is open too. Once it is
    // done, the work falls back to the first open stage.
    focus.linkTask({ taskId: second });
    focus.start();
    run(2 * MINUTE);
    expect(focus.complete({ taskId: second })).toMatchObject({
      phase: 'short_break',
      status: 'running',
      autoContinue: true,
      task: { id: task, currentStageId: first },
    });
    // The break ends on a tick with a stage still open, so focus starts by itself. The cycle count
    // stays 0 because the focus phase was cut short by completing a stage and did not run out.
    run(5 * MINUTE);
    expect(focus.state()).toMatchObject({ phase: 'focus', status: 'running', cyclesCompleted: 0 });
    run(3 * MINUTE);
    // No open stage is left, so this break leads to an idle focus phase even though the task
    // itself is not done yet.
    expect(focus.complete({ taskId: first })).toMatchObject({ phase: 'short_break', autoContinue: false });
    run(5 * MINUTE);
    expect(focus.state()).toMatchObject({ phase: 'focus', status: 'idle' });
    // The timer is idle here, so finishing the task records no third session; it only clears the
    // link.
    expect(focus.complete({ taskId: task })).toMatchObject({ task: null });
    expect(office.tasks.get({ id: task }).statusId).toBe(office.done);
    expect(recorded()).toEqual([
      ['Kiểm tra', 180, 'completed'],
      ['Nộp', 120, 'completed'],
    ]);
    expect(events).toEqual([
      ['short_break', true],
      ['short_break', false],
    ]);
  });

  it('does not go on by itself when nobody was there at the end of the break', () => {
    focus.linkTask({ taskId: createTask('Đối chiếu') });
    focus.start();
    focus.rest();
    run(4 * MINUTE);
    // The break was over after 5 minutes and the tick comes at 5:31. That is 31 seconds late, one
    // more than the 30 after which the next phase no longer starts by itself.
    office.wait(MINUTE + 31 * SECOND);
    focus.tick();
    expect(focus.state()).toMatchObject({ phase: 'focus', status: 'idle' });
    expect(events).toEqual([['short_break', false]]);
  });

  it('repeats a repeating task, and leaves nothing half done when that fails', () => {
    const id = createTask('Nộp thuế');
    const recurrence = { frequency: 'monthly', interval: 1 } as const;
    office.tasks.update({ id, dueDate: '2026-03-20', recurrence });
    focus.linkTask({ taskId: id });
    focus.start();
    run(2 * MINUTE);
    // Mocked only after the due date was set through the same method. The failure comes after the
    // session row was written in the same transaction, so an empty history shows that the row was
    // rolled back, and the timer is untouched because it changes only after the transaction.
    const update = vi.spyOn(office.tasks, 'update').mockImplementationOnce(() => {
      throw new Error('The disk is full');
    });
    expect(() => focus.complete({ taskId: id })).toThrow('The disk is full');
    expect(recorded()).toEqual([]);
    expect(focus.state()).toMatchObject({ phase: 'focus', status: 'running', task: { id } });
    update.mockRestore();
    focus.complete({ taskId: id });
    expect(focus.queue({}).items).toMatchObject([{ title: 'Nộp thuế', dueDate: '2026-04-20' }]);
  });

  it('refuses what does not fit', () => {
    const [linked, other] = [createTask('A'), createTask('B')];
    // Nothing is linked yet, so no task can match; further down the same call fails because
    // another task is linked.
    expect(() => focus.complete({ taskId: other })).toThrow('not the one in focus');
    expect(() => focus.rest()).toThrow('no focus session');
    focus.linkTask({ taskId: linked });
    focus.start();
    expect(() => focus.complete({ taskId: other })).toThrow(
      expect.objectContaining({ code: ErrorCode.VALIDATION }),
    );
    expect(() => focus.selectPhase({ phase: FocusPhase.FOCUS })).toThrow('Stop the current session first');
  });
});

describe('the length of a phase', () => {
  it('follows the settings until it has begun', () => {
    focus.selectPhase({ phase: FocusPhase.FOCUS, minutes: 10 });
    // A change of settings resets an idle timer, so the 10 minutes chosen by hand give way to 50.
    // A started one keeps its length.
    settings.update({ focusMinutes: 50 });
    expect(focus.state().plannedMs).toBe(50 * MINUTE);
    focus.start();
    settings.update({ focusMinutes: 30 });
    expect(focus.state().plannedMs).toBe(50 * MINUTE);
  });
});
