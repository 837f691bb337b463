import { FocusPhase, type FocusTimer, TimerStatus } from '@qor/core/focus-timer';

/** The timer with the id under which its session will be recorded. */
export interface SessionTimer extends FocusTimer {
  sessionId?: string | null | undefined;
}

export type TaskLink = Pick<SessionTimer, 'taskId' | 'stageId' | 'workspaceId'>;

export const NO_LINK: TaskLink = Object.freeze({ taskId: null, stageId: null, workspaceId: null });

const isNumber = (value: unknown): value is number => Number.isFinite(value);
const isInstant = (value: unknown) => value === null || isNumber(value);
const isIdOrNone = (value: unknown) => value === null || value === undefined || typeof value === 'string';
const isOneOf = (values: object, value: unknown) => Object.values(values).includes(value);

function isTimer(value: unknown): value is SessionTimer {
  if (typeof value !== 'object' || value === null) return false;
  const timer = value as Record<keyof SessionTimer, unknown>;
  return (
    isOneOf(FocusPhase, timer.phase) &&
    isOneOf(TimerStatus, timer.status) &&
    isNumber(timer.plannedMs) &&
    timer.plannedMs > 0 &&
    isNumber(timer.elapsedMs) &&
    Number.isInteger(timer.cyclesCompleted) &&
    [timer.runStartedAt, timer.sessionStartedAt, timer.lastTickAt].every(isInstant) &&
    [timer.taskId, timer.workspaceId, timer.stageId, timer.sessionId].every(isIdOrNone)
  );
}

/** A timer that was stored, or that came from another computer, if it can be run here. */
export function readTimer(value: unknown): SessionTimer | null {
  return isTimer(value) ? { ...NO_LINK, ...value } : null;
}
