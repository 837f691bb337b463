import { MAX_INSTANT } from '@qor/core/limits';
import type { ReportStep, ReportWork, ReportWorkItem } from '../../../shared/records/reports';
import type { Database } from '../../database/connection';
import { prepared } from '../../database/statements';
import { type clockParams, OVERDUE_SQL } from '../tasks/work-conditions';

/** Characters of notes that a report carries. */
export const MAX_NOTES = 5000;

/** The focus that was booked to one task. */
export interface BookedFocus {
  focusMs: number;
  sessions: number;
}

type StoredStep = Omit<ReportStep, 'focusMs'>;
type StoredWork = Omit<ReportWorkItem, 'progress' | 'subtasks' | keyof BookedFocus> & {
  subtasks: StoredStep[];
};

const NO_FOCUS: BookedFocus = { focusMs: 0, sessions: 0 };

/** What is told of a task and of its stages alike. */
const stepFields = (task: string, status: string) => `
  'id', ${task}.id, 'title', ${task}.title, 'code', ${task}.code,
  'notes', substr(${task}.notes, 1, ${MAX_NOTES}),
  'dueDate', ${task}.due_date, 'dueTime', ${task}.due_time, 'startDate', ${task}.start_date,
  'createdAt', ${task}.created_at, 'completedAt', ${task}.completed_at,
  'statusName', ${status}.name, 'statusCategory', ${status}.category,
  'classifications', (
    SELECT json_group_array(json_object('name', classification.name, 'value', option.name))
    FROM task_options AS link
    JOIN classifications AS classification ON classification.id = link.classification_id
    JOIN classification_options AS option ON option.id = link.option_id
    WHERE link.task_id = ${task}.id)`;

/** One text a task: with hundreds of tasks and stages that takes a quarter of the time of rows. */
const workSql = (tasks: string) => `
SELECT json_object(${stepFields('t', 's')},
  'priority', t.priority, 'isOverdue', json(iif(${OVERDUE_SQL}, 'true', 'false')),
  'workspaceId', w.id, 'workspaceName', w.name, 'workspaceColor', w.color,
  'subtasks', (
    SELECT json_group_array(json_object(${stepFields('stage', 'stage_status')})
      ORDER BY stage.sort_order, stage.created_at)
    FROM ${tasks} AS stage JOIN task_statuses AS stage_status ON stage_status.id = stage.status_id
    WHERE stage.parent_id = t.id AND stage.deleted_at IS NULL))
FROM json_each(:ids) AS page
CROSS JOIN ${tasks} AS t ON t.id = page.value
JOIN task_statuses AS s ON s.id = t.status_id
JOIN workspaces AS w ON w.id = t.workspace_id
ORDER BY page.key`;

/** By the id of each task that focus was booked to between two moments. */
export function readBookedFocus(
  db: Database,
  { start, end } = { start: 0, end: MAX_INSTANT },
): ReadonlyMap<string, BookedFocus> {
  const rows = prepared<BookedFocus & { taskId: string }>(
    db,
    `SELECT task_id AS taskId, sum(focused_ms) AS focusMs, count(*) AS sessions FROM focus_sessions
     WHERE started_at >= ? AND started_at < ? AND task_id IS NOT NULL AND deleted_at IS NULL GROUP BY task_id`,
  ).all(start, end);
  return new Map(rows.map(({ taskId, ...booked }) => [taskId, booked]));
}

/**
 * Everything that reports say about the tasks of these ids, in this order and with their live stages. `tasks` is where they
 * are read, with what that and the clock need.
 */
export function describeWork(
  db: Database,
  ids: readonly string[],
  focus: ReadonlyMap<string, BookedFocus>,
  params: ReturnType<typeof clockParams>,
  tasks = 'tasks',
): ReportWorkItem[] {
  return prepared<string>(db, workSql(tasks))
    .pluck()
    .all({ ids: JSON.stringify(ids), ...params })
    .map((task) => describeTask(JSON.parse(task), focus));
}

function describeTask(task: StoredWork, focus: ReadonlyMap<string, BookedFocus>): ReportWorkItem {
  const focusOf = ({ id }: StoredStep) => focus.get(id) ?? NO_FOCUS;
  const booked = [task, ...task.subtasks].map(focusOf);
  return {
    ...task,
    progress: progressOf(task),
    focusMs: booked.reduce((sum, { focusMs }) => sum + focusMs, 0),
    sessions: booked.reduce((sum, { sessions }) => sum + sessions, 0),
    subtasks: task.subtasks.map((stage) => ({ ...stage, focusMs: focusOf(stage).focusMs })),
  };
}

/** Nobody can say how far work under way is that has no stages. */
function progressOf({ statusCategory, subtasks }: StoredWork): ReportWork['progress'] {
  if (statusCategory === 'done') return 1;
  if (subtasks.length > 0) {
    return subtasks.filter((stage) => stage.statusCategory === 'done').length / subtasks.length;
  }
  return statusCategory === 'todo' ? 0 : null;
}
