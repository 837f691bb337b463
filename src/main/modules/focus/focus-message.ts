import type { ClockStamp, HybridClock } from '../../base/hlc';
import type { SessionTimer } from './session-timer';

export interface FocusSnapshot {
  timer: SessionTimer;
  /** Of the latest change that the paired computers share; empty before any. */
  stamp: ClockStamp | '';
}

/** What paired computers send each other. It comes from outside, so nothing in it is certain. */
export interface FocusMessage {
  type: 'focus';
  timer: unknown;
  stamp: unknown;
  /** The sender's clock. */
  sentAt: unknown;
}

/** How changes reach the paired computers. */
export interface FocusSharing {
  clock: HybridClock;
  publish(snapshot: FocusSnapshot): void;
  /** Lets the record of a session give way to the one that another computer may have made of it. */
  yieldSession(sessionId: string): void;
}

/** A timer of another computer whose clock may differ, as it reads on this one. */
export function onThisClock(timer: SessionTimer, sentAt: unknown, now: number): SessionTimer {
  const ahead = typeof sentAt === 'number' && Number.isFinite(sentAt) ? sentAt - now : 0;
  const here = (instant: number | null) => (instant === null ? null : instant - ahead);
  return {
    ...timer,
    runStartedAt: here(timer.runStartedAt),
    sessionStartedAt: here(timer.sessionStartedAt),
    lastTickAt: here(timer.lastTickAt),
  };
}
