import type { TaskOptionRecord, TaskRecord } from './records/tasks';

/*
 * The tasks of a month on their way to the calendar. A busy month has over a thousand, and every change loads them
 * again: so each is a bare row, and what many of them share crosses once and is named by its position.
 */

export type CalendarStatus = Pick<
  TaskRecord,
  'statusName' | 'statusCategory' | 'workspaceId' | 'workspaceName' | 'workspaceColor'
>;

export type CalendarTableRow = [
  id: string,
  title: string,
  priority: number,
  startDate: string | null,
  dueDate: string | null,
  dueTime: string | null,
  createdAt: number,
  completedAt: number | null,
  subtaskTotal: number,
  subtaskDone: number,
  status: number,
  ...options: number[],
];

export interface CalendarTable {
  /** The soonest due first. */
  rows: CalendarTableRow[];
  statuses: CalendarStatus[];
  options: TaskOptionRecord[];
  /** Also counts the tasks that were too many to send. */
  total: number;
}

/** What the calendar and the agenda of a day know of a task. */
export type CalendarRecord = ReturnType<typeof calendarRecords>[number];

export function calendarRecords({ rows, statuses, options }: CalendarTable) {
  return rows.map((row) => {
    const [id, title, priority, startDate, dueDate, dueTime, createdAt, completedAt, ...rest] = row;
    const [subtaskTotal, subtaskDone, status, ...chosen] = rest;
    return {
      id,
      title,
      priority,
      startDate,
      dueDate,
      dueTime,
      createdAt,
      completedAt,
      subtaskTotal,
      subtaskDone,
      ...statuses[status]!,
      options: chosen.map((option) => options[option]!),
    };
  });
}
