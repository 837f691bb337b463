import { DomainError, ErrorCode } from '@qor/core/errors';
import { anchorRecurrence, type RecurrenceRule } from '@qor/core/recurrence';

export interface Schedule {
  startDate: string | null;
  dueDate: string | null;
  dueTime: string | null;
  recurrence: RecurrenceRule | null;
}

/** What a change says about the dates. An absent field stays as it is; null clears it. */
export type ScheduleChange = { [Key in keyof Schedule]?: Schedule[Key] | undefined };

const NO_SCHEDULE: Schedule = { startDate: null, dueDate: null, dueTime: null, recurrence: null };

const overlay = <Value>(given: Value | undefined, stored: Value) => (given === undefined ? stored : given);

/** The dates of a task after a change, or of a new task when there is nothing `before`. */
export function resolveSchedule(before: Schedule | null, input: ScheduleChange, today: string): Schedule {
  const stored = before ?? NO_SCHEDULE;
  const dueDate = overlay(input.dueDate, stored.dueDate);
  const startDate = resolveStart(stored.startDate, input.startDate, dueDate, today);
  if (dueDate === null) {
    if (input.recurrence) {
      throw new DomainError(ErrorCode.VALIDATION, 'A repeating task needs a due date');
    }
    return { startDate, dueDate, dueTime: null, recurrence: null };
  }
  const rule = overlay(input.recurrence, stored.recurrence);
  const keepsAnchor = stored.dueDate === null || stored.dueDate === dueDate;
  return {
    startDate,
    dueDate,
    dueTime: overlay(input.dueTime, stored.dueTime),
    recurrence: rule && (rule.anchorDay && keepsAnchor ? rule : anchorRecurrence(rule, dueDate)),
  };
}

/** The columns that hold it. */
export function storedSchedule({ recurrence, ...dates }: Schedule) {
  return { ...dates, recurrence: recurrence && JSON.stringify(recurrence) };
}

function resolveStart(
  stored: string | null,
  given: string | null | undefined,
  dueDate: string | null,
  today: string,
): string {
  const startDate = overlay(given, stored) ?? today;
  if (dueDate === null || startDate <= dueDate) return startDate;
  if (given) throw new DomainError(ErrorCode.START_AFTER_DUE, 'The start date is after the due date');
  return dueDate;
}
