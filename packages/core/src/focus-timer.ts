import { MINUTE_MS } from './dates';
import type { Settings } from './settings';

export const FocusPhase = Object.freeze({
  FOCUS: 'focus',
  SHORT_BREAK: 'short_break',
  LONG_BREAK: 'long_break',
} as const);
export type FocusPhase = (typeof FocusPhase)[keyof typeof FocusPhase];

export const TimerStatus = Object.freeze({ IDLE: 'idle', RUNNING: 'running', PAUSED: 'paused' } as const);
export type TimerStatus = (typeof TimerStatus)[keyof typeof TimerStatus];

/** Between two ticks that lie further apart the computer slept. */
const MAX_TICK_GAP_MS = 30_000;
/** A clock that went back by more than this was set back. */
const MAX_CLOCK_STEP_BACK_MS = 2_000;

/** Instants and durations are milliseconds. */
export interface FocusTimer {
  phase: FocusPhase;
  status: TimerStatus;
  plannedMs: number;
  /** Measured before the stretch that is running now. */
  elapsedMs: number;
  /** Set exactly while the timer runs. */
  runStartedAt: number | null;
  /** When the phase was first started; pauses keep it. */
  sessionStartedAt: number | null;
  lastTickAt: number | null;
  /** Focus phases that ran to their end. */
  cyclesCompleted: number;
  taskId: string | null;
  workspaceId: string | null;
  /** The subtask that is the current step of the task. */
  stageId: string | null;
  /** Whether the next phase starts by itself when this one ends. */
  autoContinue: boolean;
}

export type FocusLengths = Pick<
  Settings,
  'focusMinutes' | 'shortBreakMinutes' | 'longBreakMinutes' | 'cyclesBeforeLongBreak'
>;

export type TickEvent = 'completed' | 'suspended';

function phaseDuration(phase: FocusPhase, settings: FocusLengths): number {
  const minutes = {
    [FocusPhase.FOCUS]: settings.focusMinutes,
    [FocusPhase.SHORT_BREAK]: settings.shortBreakMinutes,
    [FocusPhase.LONG_BREAK]: settings.longBreakMinutes,
  };
  return minutes[phase] * MINUTE_MS;
}

export function createTimer(settings: FocusLengths, overrides: Partial<FocusTimer> = {}): FocusTimer {
  const phase = overrides.phase ?? FocusPhase.FOCUS;
  return {
    status: TimerStatus.IDLE,
    elapsedMs: 0,
    runStartedAt: null,
    sessionStartedAt: null,
    lastTickAt: null,
    cyclesCompleted: 0,
    taskId: null,
    workspaceId: null,
    stageId: null,
    autoContinue: false,
    ...overrides,
    phase,
    plannedMs: overrides.plannedMs ?? phaseDuration(phase, settings),
  };
}

/** What goes on from one phase to the next; a stored timer may lack some of it. */
function carried(timer: FocusTimer): Partial<FocusTimer> {
  return {
    cyclesCompleted: timer.cyclesCompleted,
    taskId: timer.taskId ?? null,
    workspaceId: timer.workspaceId ?? null,
    stageId: timer.stageId ?? null,
  };
}

/** The same phase from its beginning, or the one that the overrides name. */
export function resetTimer(
  timer: FocusTimer,
  settings: FocusLengths,
  overrides: Partial<FocusTimer> = {},
): FocusTimer {
  return createTimer(settings, { phase: timer.phase, ...carried(timer), ...overrides });
}

export function startTimer<Timer extends FocusTimer>(timer: Timer, now: number): Timer {
  if (timer.status === TimerStatus.RUNNING) return timer;
  return {
    ...timer,
    status: TimerStatus.RUNNING,
    runStartedAt: now,
    sessionStartedAt: timer.sessionStartedAt ?? now,
    lastTickAt: now,
  };
}

export function pauseTimer<Timer extends FocusTimer>(timer: Timer, now: number): Timer {
  if (timer.status !== TimerStatus.RUNNING) return timer;
  return {
    ...timer,
    status: TimerStatus.PAUSED,
    elapsedMs: elapsedAt(timer, now),
    runStartedAt: null,
    lastTickAt: now,
  };
}

export function elapsedAt(timer: FocusTimer, now: number): number {
  const running = timer.runStartedAt === null ? 0 : Math.max(0, now - timer.runStartedAt);
  return Math.min(timer.plannedMs, timer.elapsedMs + running);
}

export function remainingAt(timer: FocusTimer, now: number): number {
  return Math.max(0, timer.plannedMs - elapsedAt(timer, now));
}

/** How long ago a running timer reached its end; negative while time remains. */
export function overrunAt(timer: FocusTimer, now: number): number {
  return now - (timer.runStartedAt ?? now) - (timer.plannedMs - timer.elapsedMs);
}

function phaseAfterFocus(
  cyclesCompleted: number,
  settings: Pick<FocusLengths, 'cyclesBeforeLongBreak'>,
): FocusPhase {
  return cyclesCompleted % settings.cyclesBeforeLongBreak === 0
    ? FocusPhase.LONG_BREAK
    : FocusPhase.SHORT_BREAK;
}

/** The next phase, idle. A focus phase that was skipped isn't counted and never earns a long break. */
export function advancePhase(timer: FocusTimer, settings: FocusLengths, countCycle: boolean): FocusTimer {
  if (timer.phase !== FocusPhase.FOCUS) return createTimer(settings, carried(timer));
  const cyclesCompleted = timer.cyclesCompleted + (countCycle ? 1 : 0);
  const phase = countCycle ? phaseAfterFocus(cyclesCompleted, settings) : FocusPhase.SHORT_BREAK;
  return createTimer(settings, { ...carried(timer), phase, cyclesCompleted });
}

/** A short break that runs at once and leaves the count as it is. */
export function startBreak(
  timer: FocusTimer,
  settings: FocusLengths,
  now: number,
  autoContinue: boolean,
): FocusTimer {
  const rest = createTimer(settings, { ...carried(timer), phase: FocusPhase.SHORT_BREAK, autoContinue });
  return startTimer(rest, now);
}

/**
 * Time that the computer slept is no focus, so a long gap pauses a focus phase as of its last tick. A break
 * ends by the clock on the wall. A clock that was set back leaves what was measured so far as it was.
 */
export function tickTimer<Timer extends FocusTimer>(
  timer: Timer,
  now: number,
): { timer: Timer; event: TickEvent | null } {
  if (timer.status !== TimerStatus.RUNNING) return { timer, event: null };
  const lastTickAt = timer.lastTickAt ?? now;
  const gap = now - lastTickAt;
  if (gap < -MAX_CLOCK_STEP_BACK_MS) {
    const runStartedAt = (timer.runStartedAt ?? lastTickAt) + gap;
    return { timer: { ...timer, runStartedAt, lastTickAt: now }, event: null };
  }
  if (gap > MAX_TICK_GAP_MS && timer.phase === FocusPhase.FOCUS) {
    return { timer: pauseTimer(timer, lastTickAt), event: 'suspended' };
  }
  const isOver = remainingAt(timer, now) === 0;
  return { timer: { ...timer, lastTickAt: now }, event: isOver ? 'completed' : null };
}
