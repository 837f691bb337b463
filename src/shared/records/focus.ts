/*
 * Carries the focus timer's state, a queue of tasks and the log of past sessions as plain data.
 * `FocusState` holds its task whole, with stages, while a `FocusSessionEntry` has titles and no
 * task ids.
 */
import type { FocusPhase, TimerStatus } from '@qor/core/focus-timer';
import type { FocusGroup } from '@qor/core/tasks';
import type { SubtaskRecord, TaskRecord, TaskWithNotes } from './tasks';

export interface FocusTask extends TaskWithNotes {
  currentStageId: string | null;
  stages: SubtaskRecord[];
}

export interface FocusState {
  phase: FocusPhase;
  status: TimerStatus;
  plannedMs: number;
  cyclesCompleted: number;
  /** The break that is running leads into the next focus phase by itself. */
  autoContinue: boolean;
  cyclesBeforeLongBreak: number;
  /** As of `measuredAt`. */
  remainingMs: number;
  /**
   * A countdown between two states has to take the time since this instant off `remainingMs` while
   * the timer runs.
   */
  measuredAt: number;
  task: FocusTask | null;
}

export interface FocusQueueItem extends TaskRecord {
  group: FocusGroup;
  hasLateStage: boolean;
}

export interface FocusQueue {
  items: FocusQueueItem[];
  total: number;
}

export interface FocusSessionEntry {
  id: string;
  startedAt: number;
  endedAt: number;
  focusedMs: number;
  plannedMs: number;
  outcome: 'completed' | 'stopped';
  taskTitle: string | null;
  parentTitle: string | null;
  workspaceName: string | null;
}
