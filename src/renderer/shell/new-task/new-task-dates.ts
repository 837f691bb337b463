interface TaskDates {
  startDate: string | null;
  dueDate: string | null;
}

/** A start of today is left to the main process: a task that was due earlier can't begin today. */
export function newTaskDates({ startDate, dueDate }: TaskDates, today: string): TaskDates {
  return { startDate: startDate === today ? null : startDate, dueDate };
}
