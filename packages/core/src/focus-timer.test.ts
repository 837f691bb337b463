/*
 * Checks the focus timer as a chain of states: each call takes a timer and a moment and gives back
 * the timer to go on with. The moments are numbers counted from `START`, so no test waits or
 * depends on the real clock.
 */
import { expect, it } from 'vitest';
import { MINUTE_MS } from './dates';
import {
  advancePhase,
  createTimer,
  elapsedAt,
  overrunAt,
  pauseTimer,
  remainingAt,
  resetTimer,
  startBreak,
  startTimer,
  tickTimer,
} from './focus-timer';
import { DEFAULT_SETTINGS as settings } from './settings';

const START = Date.parse('2026-03-09T09:00:00+07:00');

it('earns a long break with every fourth counted focus phase', () => {
  let timer = createTimer(settings, { taskId: 'task' });
  const breaks: string[] = [];
  for (let cycle = 0; cycle < 8; cycle++) {
    timer = advancePhase(timer, settings, true);
    breaks.push(timer.phase);
    timer = advancePhase(timer, settings, true);
  }
  expect(breaks.map((phase) => phase === 'long_break')).toEqual([0, 0, 0, 1, 0, 0, 0, 1].map(Boolean));
  // This focus phase isn't counted, so the total stays at 8 and earns no second long break,
  // although 8 is a multiple of four.
  expect(advancePhase(timer, settings, false)).toMatchObject({
    phase: 'short_break',
    cyclesCompleted: 8,
    taskId: 'task',
  });
});

it('measures nothing during a pause', () => {
  const paused = pauseTimer(startTimer(createTimer(settings), START), START + 10 * MINUTE_MS);
  const again = startTimer(paused, START + 70 * MINUTE_MS);
  // Ten of the 25 minutes were used before the pause, and the hour of the pause adds nothing.
  // Sixteen minutes after going on, 26 have been measured, which is one too many.
  expect(remainingAt(again, START + 70 * MINUTE_MS)).toBe(15 * MINUTE_MS);
  expect(again.sessionStartedAt).toBe(START);
  expect(overrunAt(again, START + 86 * MINUTE_MS)).toBe(MINUTE_MS);
  expect(elapsedAt(again, START + 900 * MINUTE_MS)).toBe(again.plannedMs);
  // Starting a running timer or pausing a paused one gives back the same object, not a copy.
  expect(startTimer(again, START)).toBe(again);
  expect(pauseTimer(paused, START)).toBe(paused);
});

it('counts no sleep as focus, but lets a break end meanwhile', () => {
  const lastTick = START + MINUTE_MS;
  const focus = tickTimer(startTimer(createTimer(settings), START), START + 30_000).timer;
  const ticked = tickTimer(focus, lastTick);
  expect(ticked.event).toBeNull();
  // A gap of 30,000 ms between ticks still counts, as the tick before shows. One millisecond more
  // is taken for sleep: the timer pauses and keeps only the minute measured up to the last tick.
  const slept = tickTimer(ticked.timer, lastTick + 30_001);
  expect(slept).toMatchObject({ event: 'suspended', timer: { status: 'paused', elapsedMs: MINUTE_MS } });

  const rest = startBreak(focus, settings, START, true);
  // A gap of 31 seconds would suspend a focus phase, but a break runs on and can be completed by a
  // late tick.
  expect(tickTimer(rest, START + 31_000).event).toBeNull();
  expect(tickTimer(rest, START + 5 * MINUTE_MS).event).toBe('completed');
});

it('keeps what was measured when the clock is set back', () => {
  const lastTick = START + 20_000;
  const running = tickTimer(startTimer(createTimer(settings), START), lastTick).timer;
  const back = tickTimer(running, lastTick - 3_600_000);
  expect(back.event).toBeNull();
  // A clock set back by an hour leaves the 20 measured seconds as they were, while a step of two
  // seconds is simply subtracted.
  expect(elapsedAt(back.timer, lastTick - 3_600_000)).toBe(20_000);
  expect(elapsedAt(tickTimer(running, lastTick - 2_000).timer, lastTick - 2_000)).toBe(18_000);
});

it('begins a phase anew with the chosen length, or with that of the settings', () => {
  const running = startTimer(createTimer(settings, { stageId: 'step', autoContinue: true }), START);
  // `plannedMs: undefined` has to mean the same as leaving it out, so the length comes from the
  // settings. The stage is kept, but `autoContinue` is switched off.
  expect(resetTimer(running, settings, { phase: 'long_break', plannedMs: undefined })).toMatchObject({
    status: 'idle',
    plannedMs: 15 * MINUTE_MS,
    stageId: 'step',
    autoContinue: false,
  });
  expect(resetTimer(running, settings, { plannedMs: 1000 })).toMatchObject({
    phase: 'focus',
    plannedMs: 1000,
  });
});
