/*
 * Runs two focus services side by side, each with its own database, settings and clock, and passes
 * timers between them by hand. Nothing travels until a test sends a snapshot, so a test decides
 * which computer hears of which change and when. Acceptance depends on the stamps of the last
 * shared changes and on whether the receiver had paused by itself. In between, both computers work
 * out the ends of phases alone and have to arrive at the same result.
 */
import { DAY_MS } from '@qor/core/dates';
import { expect, it } from 'vitest';
import { HybridClock } from '../../base/hlc';
import { AppStateStore } from '../../database/app-state-store';
import { insertRecord } from '../../database/records';
import { SettingsService } from '../settings/settings-service';
import { openOffice } from '../tasks/test-office';
import type { FocusSnapshot } from './focus-message';
import { FocusService } from './focus-service';

const SECOND = 1_000;
const MINUTE = 60 * SECOND;

/** A computer of the user whose clock is ahead of the others by some time. */
function openComputer(node: string, ahead: number) {
  // The clock is shifted before the service and the hybrid clock are built on it, so timers and
  // stamps alike carry the difference.
  const office = openOffice();
  office.wait(ahead);
  const stateStore = new AppStateStore(office.db);
  const clock = new HybridClock({ node, now: office.now });
  const sent: FocusSnapshot[] = [];
  const focus = new FocusService({
    db: office.db,
    now: office.now,
    stateStore,
    settings: new SettingsService({ stateStore }),
    taskRepository: office.repository,
    tasks: office.tasks,
    onChange: () => {},
    onPhaseEnd: () => {},
    onSuspended: () => {},
  });
  // Publishing only collects the snapshots. An empty list later proves that a computer changed its
  // timer without telling the others.
  focus.share = { clock, publish: (snapshot) => sent.push(snapshot), yieldSession: () => {} };
  return { office, focus, sent, sessionIds: () => focus.history({ days: 1 }).map(({ id }) => id) };
}

type Computer = ReturnType<typeof openComputer>;

/**
 * The trip through JSON makes the snapshot a plain copy, as a message would be, and the sender's
 * time goes along so that the receiver can shift the instants. Answers whether the receiver took
 * the timer.
 */
const sendLatest = (from: Computer, to: Computer) =>
  to.focus.receive({ ...JSON.parse(JSON.stringify(from.focus.snapshot())), sentAt: from.office.now() });

function run(computers: Computer[], ms: number): void {
  // The clocks advance in step, one second and one tick per computer and round. A computer that is
  // not passed in stands still.
  for (let passed = 0; passed < ms; passed += SECOND) {
    for (const { office, focus } of computers) {
      office.wait(SECOND);
      focus.tick();
    }
  }
}

it('reads the same on a computer with another clock, and both record one session', () => {
  const [desk, laptop] = [openComputer('a', 5 * SECOND), openComputer('b', 0)];
  desk.focus.start();
  run([desk], 10 * SECOND);
  expect(sendLatest(desk, laptop)).toBe(true);
  // The desk's clock reads 15 seconds more than the laptop's: 5 from the start and 10 from running
  // alone. Shifting by that difference keeps the elapsed time at 10 seconds.
  expect(laptop.focus.timer.runStartedAt).toBe(desk.focus.timer.runStartedAt! - 15 * SECOND);
  expect(laptop.focus.state().remainingMs).toBe(25 * MINUTE - 10 * SECOND);
  run([desk, laptop], 25 * MINUTE);
  expect(desk.sessionIds()).toHaveLength(1);
  expect(laptop.sessionIds()).toEqual(desk.sessionIds());
  // Each computer ended the phase by itself, which is not published. The session id came with the
  // timer, so both rows have the same id.
  expect(laptop.sent).toEqual([]);
});

it('is led by the computer on which the user acted last', () => {
  const [desk, laptop] = [openComputer('a', 0), openComputer('b', 0)];
  desk.focus.start();
  expect(sendLatest(desk, laptop)).toBe(true);
  // The same stamp a second time brings nothing new, and the laptop has not paused by itself, so
  // it refuses.
  expect(sendLatest(desk, laptop)).toBe(false);
  run([desk, laptop], MINUTE);
  laptop.focus.pause();
  expect(sendLatest(desk, laptop)).toBe(false);
  expect(sendLatest(laptop, desk)).toBe(true);
  expect(desk.focus.timer.status).toBe('paused');
});

it('is led by the last one also after a clock that is days ahead', () => {
  const [desk, laptop] = [openComputer('a', 3 * DAY_MS), openComputer('b', 0)];
  desk.focus.start();
  sendLatest(desk, laptop);
  // The laptop adopts the desk's stamp before making its own. From its own clock alone, 3 days
  // behind, the stamp would be the smaller one and the desk would refuse the pause.
  laptop.focus.pause();
  expect(sendLatest(laptop, desk)).toBe(true);
  expect(desk.focus.timer.status).toBe('paused');
});

it('is taken up again by a computer that had fallen asleep', () => {
  const [desk, laptop] = [openComputer('a', 0), openComputer('b', 0)];
  desk.focus.start();
  sendLatest(desk, laptop);
  // Falling asleep makes no new stamp, it only marks that the laptop went its own way. That mark
  // lets the desk's timer in again under an equal stamp, and taking it clears the mark, so the
  // next delivery is refused.
  laptop.focus.suspend();
  run([desk], MINUTE);
  laptop.office.wait(MINUTE);
  expect(sendLatest(desk, laptop)).toBe(true);
  expect(laptop.focus.state()).toMatchObject({ status: 'running', remainingMs: 24 * MINUTE });
  expect(sendLatest(desk, laptop)).toBe(false);
});

it('records the session of a closed laptop when the next one begins on another computer', () => {
  const [desk, laptop] = [openComputer('a', 0), openComputer('b', 0)];
  laptop.focus.start();
  run([laptop], 20 * MINUTE);
  laptop.focus.suspend();
  // The replaced session has to end here, at its last tick, and not 12 hours later when the desk's
  // timer arrives.
  const endedAt = laptop.office.now();
  for (const { office } of [desk, laptop]) office.wait(12 * 60 * MINUTE);
  desk.focus.start();
  expect(sendLatest(desk, laptop)).toBe(true);
  run([desk, laptop], MINUTE);
  desk.focus.pause();
  // This timer has the id of the session that the laptop already follows, so nothing is replaced
  // and the history keeps its single entry.
  sendLatest(desk, laptop);
  expect(laptop.focus.history({ days: 1 })).toMatchObject([{ focusedMs: 20 * MINUTE, endedAt }]);
});

it('keeps a session that began before the computers were paired', () => {
  const [desk, laptop] = [openComputer('a', 0), openComputer('b', 0)];
  laptop.focus.share = null;
  laptop.focus.start();
  // This marks the laptop as going its own way, where an equal stamp is enough to replace its
  // timer. The desk has shared no change, and its idle timer must not wipe out the session.
  laptop.focus.suspend();
  expect(sendLatest(desk, laptop)).toBe(false);
  expect(laptop.focus.timer.status).toBe('paused');
});

it('goes on by itself under the same id everywhere', () => {
  const [desk, laptop] = [openComputer('a', 0), openComputer('b', 0)];
  const task = { id: 'synchronised', title: 'Đối chiếu', sortOrder: 1, searchText: '' };
  // Each computer looks in its own tables for open work when the break ends. Without the task
  // under the same id on both, the laptop would stop at an idle focus phase.
  for (const { db, workspaceId, todo } of [desk.office, laptop.office]) {
    insertRecord(db, 'tasks', { ...task, workspaceId, statusId: todo }, 0);
  }
  desk.focus.linkTask({ taskId: task.id });
  desk.focus.start();
  desk.focus.rest();
  sendLatest(desk, laptop);
  // Noted during the break, to show that the focus phase after it gets a new id. Both computers
  // derive that id from the previous one, the cycle count and the phase, with no further message.
  const { sessionId } = desk.focus.timer;
  run([desk, laptop], 5 * MINUTE);
  expect(desk.focus.timer).toMatchObject({ phase: 'focus', status: 'running' });
  expect(desk.focus.timer.sessionId).toMatch(/^[\da-f]{8}-[\da-f]{4}-4[\da-f]{3}-a[\da-f]{3}-[\da-f]{12}$/);
  expect(desk.focus.timer.sessionId).not.toBe(sessionId);
  expect(laptop.focus.timer.sessionId).toBe(desk.focus.timer.sessionId);
});

it('ignores what is no timer', () => {
  const { focus } = openComputer('a', 0);
  const stamp = '999999999999999-0000-b';
  const { timer } = focus.snapshot();
  // The first four messages fail on the timer: it is missing, has no length above zero, names an
  // unknown phase or holds text for an instant. The last two carry a good timer and fail on the
  // stamp.
  for (const message of [
    { timer: null, stamp },
    { timer: { ...timer, plannedMs: 0 }, stamp },
    { timer: { ...timer, phase: 'nap' }, stamp },
    { timer: { ...timer, lastTickAt: 'now' }, stamp },
    { timer, stamp: 7 },
    { timer, stamp: '999999999999999-ffff-b' },
  ]) {
    expect(focus.receive({ ...message, sentAt: 0 })).toBe(false);
  }
  // A refused message leaves both the timer and the stamp as they were.
  expect(focus.snapshot()).toEqual({ timer, stamp: '' });
});
