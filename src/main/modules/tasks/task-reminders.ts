import { dayOf, dueInstant, MINUTE_MS } from '@qor/core/dates';
import type { Reminder } from '@qor/core/payloads';
import type { TaskReminderRecord } from '../../../shared/records/tasks';
import type { Schedule } from './schedule';
import type { TaskRepository } from './task-repository';

export type DueMoment = Pick<Schedule, 'dueDate' | 'dueTime'>;

const asWritten = ({ offsetMinutes, remindAt }: TaskReminderRecord): Reminder =>
  offsetMinutes === null ? { remindAt } : { offsetMinutes };

/**
 * Writes the reminders of a task anew. One that counts from the due moment and comes too late is shown at once while the
 * work is still ahead, but not a second time. Any other whose moment has passed by then is never shown, unless it was
 * still waiting.
 */
export function replaceReminders(
  repository: TaskRepository,
  taskId: string,
  reminders: readonly Reminder[],
  due: DueMoment,
  now: number,
  idOf: (index: number) => string | undefined = () => undefined,
): void {
  const firedAt = new Map<number, number | null>();
  const told = new Set<number | null>([null]);
  for (const earlier of repository.reminders(taskId)) {
    firedAt.set(earlier.remindAt, firedAt.get(earlier.remindAt) ?? earlier.firedAt);
    if (earlier.firedAt !== null) told.add(earlier.offsetMinutes);
  }
  repository.deleteReminders(taskId);
  const dueAt = dueInstant(due.dueDate, due.dueTime);
  // Work without a time has the whole of its last day.
  const isAhead = due.dueTime ? dueAt !== null && dueAt > now : (due.dueDate ?? '') >= dayOf(now);
  for (const [index, reminder] of reminders.entries()) {
    const offsetMinutes = 'offsetMinutes' in reminder ? reminder.offsetMinutes : null;
    if (offsetMinutes !== null && dueAt === null) continue;
    const remindAt = 'remindAt' in reminder ? reminder.remindAt : dueAt! - reminder.offsetMinutes * MINUTE_MS;
    const isOver = remindAt < now && (!isAhead || told.has(offsetMinutes));
    repository.insertReminder({
      id: idOf(index),
      taskId,
      offsetMinutes,
      remindAt,
      firedAt: firedAt.has(remindAt) ? firedAt.get(remindAt)! : isOver ? now : null,
    });
  }
}

/** After a change of the task: reminders that count from the due moment move with it. */
export function refreshReminders(
  repository: TaskRepository,
  taskId: string,
  given: readonly Reminder[] | undefined,
  before: DueMoment,
  after: DueMoment,
  now: number,
): void {
  const isSameDue = before.dueDate === after.dueDate && before.dueTime === after.dueTime;
  if (given === undefined && isSameDue) return;
  const reminders = given ?? repository.reminders(taskId).map(asWritten);
  if (reminders.length === 0 && given === undefined) return;
  replaceReminders(repository, taskId, reminders, after, now);
}
