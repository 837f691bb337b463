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

const FIRST_OPTION = 11;

export function calendarRecords({ rows, statuses, options }: CalendarTable) {
  return rows.map((row) => {
    const { statusName, statusCategory, workspaceId, workspaceName, workspaceColor } = statuses[row[10]]!;
    return {
      id: row[0],
      title: row[1],
      priority: row[2],
      startDate: row[3],
      dueDate: row[4],
      dueTime: row[5],
      createdAt: row[6],
      completedAt: row[7],
      subtaskTotal: row[8],
      subtaskDone: row[9],
      statusName,
      statusCategory,
      workspaceId,
      workspaceName,
      workspaceColor,
      options: (row.slice(FIRST_OPTION) as number[]).map((option) => options[option]!),
    };
  });
}
