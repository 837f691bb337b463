import { dueInstant, MINUTE_MS } from '@qor/core/dates';
import type { Reminder } from '@qor/core/payloads';
import type { TaskReminderRecord } from '../../../shared/records/tasks';
import type { Schedule } from './schedule';
import type { TaskRepository } from './task-repository';

export type DueMoment = Pick<Schedule, 'dueDate' | 'dueTime'>;

const asWritten = ({ offsetMinutes, remindAt }: TaskReminderRecord): Reminder =>
  offsetMinutes === null ? { remindAt } : { offsetMinutes };

/** Writes the reminders of a task anew. One whose moment has passed by then is never shown. */
export function replaceReminders(
  repository: TaskRepository,
  taskId: string,
  reminders: readonly Reminder[],
  due: DueMoment,
  now: number,
  idOf: (index: number) => string | undefined = () => undefined,
): void {
  const firedAt = new Map<number, number | null>();
  for (const earlier of repository.reminders(taskId)) {
    firedAt.set(earlier.remindAt, firedAt.get(earlier.remindAt) ?? earlier.firedAt);
  }
  repository.deleteReminders(taskId);
  const dueAt = dueInstant(due.dueDate, due.dueTime);
  for (const [index, reminder] of reminders.entries()) {
    const offsetMinutes = 'offsetMinutes' in reminder ? reminder.offsetMinutes : null;
    if (offsetMinutes !== null && dueAt === null) continue;
    const remindAt = 'remindAt' in reminder ? reminder.remindAt : dueAt! - reminder.offsetMinutes * MINUTE_MS;
    repository.insertReminder({
      id: idOf(index),
      taskId,
      offsetMinutes,
      remindAt,
      firedAt: firedAt.get(remindAt) ?? (remindAt < now ? now : null),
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
