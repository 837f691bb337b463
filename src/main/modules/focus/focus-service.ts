import { randomUUID } from 'node:crypto';
import { MINUTE_MS } from '@qor/core/dates';
import { DomainError, ErrorCode, notFound } from '@qor/core/errors';
import {
  advancePhase,
  createTimer,
  FocusPhase,
  type FocusTimer,
  overrunAt,
  pauseTimer,
  remainingAt,
  resetTimer,
  startBreak,
  startTimer,
  TimerStatus,
  tickTimer,
} from '@qor/core/focus-timer';
import { StatusCategory } from '@qor/core/tasks';
import type { ValidPayload } from '../../../shared/ipc-contract';
import type { FocusQueue, FocusSessionEntry, FocusState } from '../../../shared/records/focus';
import { type ClockStamp, isUsableStamp } from '../../base/hlc';
import type { AppStateStore } from '../../database/app-state-store';
import type { Database } from '../../database/connection';
import { derivedId } from '../../database/records';
import type { SettingsService } from '../settings/settings-service';
import type { TaskRepository } from '../tasks/task-repository';
import type { TaskService } from '../tasks/task-service';
import { type FocusMessage, type FocusSharing, type FocusSnapshot, onThisClock } from './focus-message';
import { isFocusing, readSessions, recordSession } from './focus-sessions';
import { currentWork, hasOpenWork, isOpen, linkTo, readLinkedTask } from './linked-task';
import { NO_LINK, readTimer, type SessionTimer } from './session-timer';

/**
 * The id of the session that follows another one. Two computers that follow the same timer work out the same id,
 * so what both record is one row.
 */
function nextSessionId(
  previousId: string | null | undefined,
  { cyclesCompleted, phase }: Pick<FocusTimer, 'cyclesCompleted' | 'phase'>,
): string {
  return previousId ? derivedId(previousId, cyclesCompleted, phase) : randomUUID();
}

const TICK_MS = 1_000;
/** So much focus time is lost at most when the process is killed. */
const PERSIST_EVERY_MS = 15_000;
/** A phase that ended longer ago ended while the computer slept: nobody sits there to go on. */
const MAX_LATE_START_MS = 30_000;
const QUEUE_LIMIT = 50;

const TIMER_KEY = 'focusTimer';
const STAMP_KEY = 'focusTimerStamp';

interface FocusDependencies {
  db: Database;
  now: () => number;
  stateStore: AppStateStore;
  settings: SettingsService;
  taskRepository: TaskRepository;
  tasks: TaskService;
  onChange: (state: FocusState) => void;
  onPhaseEnd: (phase: FocusPhase, outcome: { continues: boolean }) => void;
  onSuspended: () => void;
}

/** The one focus timer of this computer, kept in step with the user's other computers. */
export class FocusService {
  timer: SessionTimer;
  /** Set while this computer can be paired. */
  share: FocusSharing | null = null;

  readonly #dependencies: FocusDependencies;
  #interval: NodeJS.Timeout | null = null;
  #persistedAt = 0;
  #stamp: ClockStamp | '';
  /** This computer paused a shared focus phase by itself, so the others may be further along. */
  #isOwnWay = false;

  constructor(dependencies: FocusDependencies) {
    this.#dependencies = dependencies;
    const { stateStore, settings, now } = dependencies;
    const stamp = stateStore.get(STAMP_KEY);
    this.#stamp = typeof stamp === 'string' ? stamp : '';
    const stored = readTimer(stateStore.get(TIMER_KEY));
    // Nobody knows whether the user went on while the program was closed, so that time is no focus.
    this.timer = stored ? pauseTimer(stored, stored.lastTickAt ?? now()) : createTimer(settings.get());
    settings.onChange(() => this.#applySettings());
  }

  startTicking(): void {
    this.#interval ??= setInterval(() => this.tick(), TICK_MS);
  }

  /** The program closes. The paired computers go on by themselves. */
  dispose(): void {
    if (this.#interval) clearInterval(this.#interval);
    this.#interval = null;
    this.#keep(pauseTimer(this.timer, this.#dependencies.now()));
  }

  /** The computer goes to sleep. Breaks end by the clock on the wall. */
  suspend(): void {
    if (this.timer.phase !== FocusPhase.FOCUS || this.timer.status !== TimerStatus.RUNNING) return;
    this.#isOwnWay = true;
    this.#changeHere(pauseTimer(this.timer, this.#dependencies.now()));
  }

  /** Runs every second: reads no table, and writes only now and then. */
  tick(): void {
    const now = this.#dependencies.now();
    const { timer, event } = tickTimer(this.timer, now);
    if (event === 'completed') {
      this.#finishPhase(now);
    } else if (event === 'suspended') {
      this.#isOwnWay = true;
      this.#changeHere(timer);
      this.#dependencies.onSuspended();
    } else if (timer.status === TimerStatus.RUNNING) {
      this.timer = timer;
      if (Math.abs(now - this.#persistedAt) >= PERSIST_EVERY_MS) this.#store(now);
    }
  }

  state(): FocusState {
    const { now, settings, taskRepository } = this.#dependencies;
    const measuredAt = now();
    const { phase, status, plannedMs, cyclesCompleted, autoContinue } = this.timer;
    return {
      phase,
      status,
      plannedMs,
      cyclesCompleted,
      autoContinue: Boolean(autoContinue),
      cyclesBeforeLongBreak: settings.get().cyclesBeforeLongBreak,
      remainingMs: remainingAt(this.timer, measuredAt),
      measuredAt,
      task: readLinkedTask(taskRepository, this.timer),
    };
  }

  start(): FocusState {
    return this.#changeShared(startTimer(this.timer, this.#dependencies.now()));
  }

  pause(): FocusState {
    return this.#changeShared(pauseTimer(this.timer, this.#dependencies.now()));
  }

  stop(): FocusState {
    this.#record('stopped', this.#dependencies.now());
    return this.#changeShared(resetTimer(this.timer, this.#lengths));
  }

  skip(): FocusState {
    const now = this.#dependencies.now();
    this.#record('stopped', now);
    const next = advancePhase(this.timer, this.#lengths, false);
    return this.#changeShared(this.#runsOn() ? startTimer(next, now) : next);
  }

  selectPhase({ phase, minutes }: ValidPayload<'focus', 'selectPhase'>): FocusState {
    if (this.timer.status !== TimerStatus.IDLE) {
      throw new DomainError(ErrorCode.INVALID_STATE, 'Stop the current session first');
    }
    const plannedMs = minutes === undefined ? undefined : minutes * MINUTE_MS;
    return this.#changeShared(resetTimer(this.timer, this.#lengths, { phase, plannedMs }));
  }

  linkTask({ taskId }: ValidPayload<'focus', 'linkTask'>): FocusState {
    const link = taskId === null ? NO_LINK : linkTo(this.#dependencies.taskRepository, taskId);
    const autoContinue = taskId !== null && this.timer.autoContinue;
    return this.#changeShared({ ...this.timer, ...link, autoContinue });
  }

  /** Marks the linked task or one of its stages done, which ends a focus phase with a break. */
  complete({ taskId }: ValidPayload<'focus', 'complete'>): FocusState {
    const { db, now: clock, taskRepository, tasks } = this.#dependencies;
    const task = taskRepository.require(taskId);
    if ((task.parentId ?? task.id) !== this.timer.taskId) {
      throw new DomainError(ErrorCode.VALIDATION, 'The task is not the one in focus');
    }
    if (!isOpen(task)) return this.state();

    const now = clock();
    db.transaction(() => {
      recordSession(db, this.timer, 'completed', task.id, now);
      const done = taskRepository.firstStatus(task.workspaceId, StatusCategory.DONE);
      if (!done) throw notFound('task_statuses');
      tasks.update({ id: task.id, statusId: done.id });
    })();
    const timer = { ...this.timer, ...(task.parentId === null ? NO_LINK : { stageId: null }) };
    const continues = this.#leadsBackToWork(timer);
    if (isFocusing(timer)) return this.#changeShared(startBreak(timer, this.#lengths, now, continues));
    const isResting = timer.phase !== FocusPhase.FOCUS && timer.status !== TimerStatus.IDLE;
    return this.#changeShared({ ...timer, autoContinue: isResting && continues });
  }

  /** A break on request that leads back to the same work. */
  rest(): FocusState {
    if (!isFocusing(this.timer)) {
      throw new DomainError(ErrorCode.INVALID_STATE, 'There is no focus session to interrupt');
    }
    const now = this.#dependencies.now();
    this.#record('stopped', now);
    return this.#changeShared(startBreak(this.timer, this.#lengths, now, this.#leadsBackToWork(this.timer)));
  }

  queue({ search }: ValidPayload<'focus', 'queue'>): FocusQueue {
    return this.#dependencies.taskRepository.focusQueue({ search, limit: QUEUE_LIMIT });
  }

  history({ days }: ValidPayload<'focus', 'history'>): FocusSessionEntry[] {
    return readSessions(this.#dependencies.db, days, this.#dependencies.now());
  }

  snapshot(): FocusSnapshot {
    return { timer: this.timer, stamp: this.#stamp };
  }

  /** Takes the timer of a paired computer where the user acted later than here. Answers whether it did. */
  receive({ timer: received, stamp, sentAt }: Omit<FocusMessage, 'type'>): boolean {
    const timer = readTimer(received);
    if (!isUsableStamp(stamp) || !timer) return false;
    if (stamp < this.#stamp || (stamp === this.#stamp && !this.#isOwnWay)) return false;
    this.#adoptStamp(stamp);
    this.#recordReplaced(timer);
    this.#changeHere(onThisClock(timer, sentAt, this.#dependencies.now()));
    return true;
  }

  get #lengths() {
    return this.#dependencies.settings.get();
  }

  #applySettings(): void {
    if (this.timer.status === TimerStatus.IDLE) this.#changeHere(resetTimer(this.timer, this.#lengths));
  }

  #finishPhase(now: number): void {
    const ended = this.timer;
    this.#record('completed', now);
    const continues = overrunAt(ended, now) <= MAX_LATE_START_MS && this.#runsOn();
    const next = advancePhase(ended, this.#lengths, true);
    this.#changeHere(continues ? startTimer(next, now) : next);
    this.#dependencies.onPhaseEnd(ended.phase, { continues });
  }

  /** Whether the next phase starts by itself: only a break that was to lead into more work does that. */
  #runsOn(): boolean {
    return (
      Boolean(this.timer.autoContinue) && hasOpenWork(this.#dependencies.taskRepository, this.timer.taskId)
    );
  }

  #leadsBackToWork({ taskId }: SessionTimer): boolean {
    return this.#lengths.autoContinueStages && hasOpenWork(this.#dependencies.taskRepository, taskId);
  }

  /**
   * The session that another one takes the place of may be known to this computer alone. Where the others know it too,
   * they have seen more of it.
   */
  #recordReplaced(next: SessionTimer): void {
    const { sessionId, lastTickAt } = this.timer;
    if (!sessionId || sessionId === next.sessionId) return;
    const isRecorded = this.#record('stopped', lastTickAt ?? this.#dependencies.now());
    if (isRecorded) this.share?.yieldSession(sessionId);
  }

  #record(outcome: FocusSessionEntry['outcome'], now: number): boolean {
    if (!isFocusing(this.timer)) return false;
    const { db, taskRepository } = this.#dependencies;
    return recordSession(db, this.timer, outcome, currentWork(taskRepository, this.timer), now);
  }

  /** What the user does here reaches the paired computers. */
  #changeShared(timer: SessionTimer): FocusState {
    this.#keep(timer);
    if (this.share) {
      const { clock } = this.share;
      // The last change may come from a computer whose clock is days ahead, and this one has to win against it.
      clock.adopt(this.#stamp);
      this.#adoptStamp(clock.stamp());
      this.share.publish(this.snapshot());
    }
    return this.#announce();
  }

  /** What every computer works out by itself. */
  #changeHere(timer: SessionTimer): void {
    this.#keep(timer);
    this.#announce();
  }

  #keep(timer: SessionTimer): void {
    const hasStarted = timer.sessionStartedAt !== null;
    const sessionId = hasStarted ? (timer.sessionId ?? nextSessionId(this.timer.sessionId, timer)) : null;
    this.timer = { ...timer, sessionId };
    this.#store(this.#dependencies.now());
  }

  #store(now: number): void {
    this.#dependencies.stateStore.set(TIMER_KEY, this.timer);
    this.#persistedAt = now;
  }

  #adoptStamp(stamp: ClockStamp | ''): void {
    this.#stamp = stamp;
    this.#isOwnWay = false;
    this.#dependencies.stateStore.set(STAMP_KEY, stamp);
  }

  #announce(): FocusState {
    const state = this.state();
    this.#dependencies.onChange(state);
    return state;
  }
}
