import { dayOf, daysBetween, toTimeKey } from './dates';
import { clamp } from './numbers';
import { StatusCategory } from './tasks';

export const DeadlineState = Object.freeze({
  LATE: 'late',
  FINISHED_LATE: 'finishedLate',
  FINISHED: 'finished',
  WAITING: 'waiting',
  UNDATED: 'undated',
} as const);
export type DeadlineState = (typeof DeadlineState)[keyof typeof DeadlineState];

export interface Deadline {
  state: DeadlineState;
  /** Days late, early or left, never negative. */
  days: number | null;
}

export function deadlineState(
  task: {
    dueDate: string | null;
    dueTime: string | null;
    completedAt: number | null;
    statusCategory: StatusCategory;
  },
  now: number,
): Deadline {
  const { dueDate, dueTime } = task;
  const isDone = task.statusCategory === StatusCategory.DONE;
  const end = isDone ? task.completedAt : now;
  if (!dueDate || end === null) {
    return { state: isDone ? DeadlineState.FINISHED : DeadlineState.UNDATED, days: null };
  }
  const days = daysBetween(dueDate, dayOf(end));
  const isPast = days > 0;
  if (isDone) {
    return { state: isPast ? DeadlineState.FINISHED_LATE : DeadlineState.FINISHED, days: Math.abs(days) };
  }
  const isPastToday = days === 0 && dueTime !== null && dueTime < toTimeKey(new Date(now));
  return { state: isPast || isPastToday ? DeadlineState.LATE : DeadlineState.WAITING, days: Math.abs(days) };
}

/** Whole days from the start, or else the creation, of a task to its completion or today. */
export function daysOpen(
  task: { startDate: string | null; createdAt: number; completedAt: number | null },
  now: number,
): number {
  const start = task.startDate ?? dayOf(task.createdAt);
  return Math.max(0, daysBetween(start, dayOf(task.completedAt ?? now)));
}

export interface ScheduleProgress {
  /** The share of the days that have passed, 0 to 1. */
  elapsed: number;
  /** Both the first and the last day count. */
  days: number;
  behindDays: number | null;
}

/** `progress` is a share from 0 to 1. Null for a task without a due date or with one before its start. */
export function scheduleProgress(
  task: { startDate: string | null; createdAt: number; dueDate: string | null; progress: number | null },
  now: number,
): ScheduleProgress | null {
  const { dueDate, progress } = task;
  if (!dueDate) return null;
  const start = task.startDate ?? [dayOf(task.createdAt), dueDate].sort()[0]!;
  if (start > dueDate) return null;
  const days = daysBetween(start, dueDate) + 1;
  const elapsed = clamp(daysBetween(start, dayOf(now)) / days, 0, 1);
  const behindDays = progress === null ? null : Math.round(Math.max(0, elapsed - progress) * days);
  return { elapsed, days, behindDays };
}

export interface DueMoves {
  count: number;
  first: string;
  last: string;
  /** Negative when the date moved earlier. */
  days: number;
}

const datePart = (value: string) => value.slice(0, 10);

/** How often and how far a due date moved; changes of its time alone don't count. The oldest change comes first. */
export function dueMoves(
  changes: readonly { oldValue: string | null; newValue: string | null }[],
  dueDate: string | null,
): DueMoves | null {
  const moves = changes
    .map(({ oldValue, newValue }) => ({ from: datePart(oldValue ?? ''), to: datePart(newValue ?? '') }))
    .filter(({ from, to }) => from && to && from !== to);
  const [firstMove] = moves;
  if (!firstMove) return null;
  const last = dueDate ?? moves.at(-1)!.to;
  return { count: moves.length, first: firstMove.from, last, days: daysBetween(firstMove.from, last) };
}
