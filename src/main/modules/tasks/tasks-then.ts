import { DAY_MS, type DateRange } from '@qor/core/dates';
import { toldAt } from '@qor/core/periods';

/** What a task had before its first change of that kind after the period: '' for nothing, null without a change. */
const earlier = (action: string) => `(
  SELECT coalesce(old_value, '') FROM task_history
  WHERE task_id = now.id AND created_at >= :periodEndMs AND action = '${action}' ORDER BY created_at, rowid LIMIT 1)`;

const statusWhere = (condition: string, order: string) => `(
  SELECT id FROM task_statuses WHERE workspace_id = now.workspace_id AND ${condition} ORDER BY ${order} LIMIT 1)`;

/** When work was finished that was opened again after the period. */
const FIRST_COMPLETION = `(
  SELECT iif(status.category = 'done', entry.created_at, NULL)
  FROM task_history AS entry JOIN task_statuses AS status
    ON status.workspace_id = now.workspace_id AND status.name = entry.new_value
  WHERE entry.task_id = now.id AND entry.created_at < :periodEndMs AND entry.action = 'status'
  ORDER BY entry.created_at DESC, entry.rowid DESC LIMIT 1)`;

/** Most tasks have not changed since, and need no look at their history. */
const unlessChanged = (column: string, changed: string, isAsNow = 'created_at >= :periodEndMs') =>
  `iif(updated_at < :periodEndMs OR (${isAsNow}), ${column}, ${changed}) AS ${column}`;

/** When the last day of a task was written down. */
const DATED_AT = `coalesce((
  SELECT max(created_at) FROM task_history WHERE task_id = now.id AND action = 'due'), created_at)`;

/** When work was to be done. A step without a last day begins on the day on which it is written down, or with its task. */
const DAY_OF_WORK = `coalesce(due_date, min(start_date, coalesce(
  (SELECT coalesce(due_date, start_date) FROM tasks WHERE id = now.parent_id), start_date)))`;

/** What was only written down after the period, as work of before its end, and ticked at once, had been done. */
const TICKED_AT_ONCE = `${DAY_OF_WORK} <= :periodTo AND ${DATED_AT} >= :periodEndMs
  AND completed_at < ${DATED_AT} + ${DAY_MS}`;

/** The history has "2026-11-30 17:00", or the day alone. */
const ofDue = (column: string, part: string) =>
  `iif(${earlier('due')} IS NULL, ${column}, nullif(substr(${earlier('due')}, ${part}), ''))`;

/**
 * Leaves out the steps that a task got later, but not those that had begun and were only written down later. A task that was
 * itself written down after the period has all of its steps.
 */
const HAD_THEN = `(parent_id IS NULL OR created_at < :periodEndMs OR start_date <= :periodTo
  OR (SELECT created_at FROM tasks WHERE id = now.parent_id) >= :periodEndMs)`;

/**
 * The tasks as they stood when a period ended, with the steps, the state and the dates that they had then. The history
 * knows a status by its name: where that has changed, what was finished later was under way.
 */
const TASKS_THEN = `(
  SELECT id, workspace_id, parent_id, series_id, title, code, notes, priority, sort_order, created_at, deleted_at,
    ${unlessChanged(
      'status_id',
      `coalesce(
        ${statusWhere(`name = ${earlier('status')}`, 'deleted_at IS NOT NULL')},
        iif(completed_at >= :periodEndMs, ${statusWhere("category <> 'done'", 'category, sort_order')}, status_id))`,
      TICKED_AT_ONCE,
    )},
    ${unlessChanged('completed_at', `iif(completed_at < :periodEndMs, completed_at, ${FIRST_COMPLETION})`, TICKED_AT_ONCE)},
    ${unlessChanged('start_date', `coalesce(${earlier('start')}, start_date)`)},
    ${unlessChanged('due_date', ofDue('due_date', '1, 10'))},
    ${unlessChanged('due_time', ofDue('due_time', '12'))}
  FROM tasks AS now WHERE ${HAD_THEN})`;

/** Where the tasks of a period are read: one that is over is told as it stood at its end. Needs `periodParams`. */
export const tasksOf = (period: DateRange, now: number) => (toldAt(period, now) < now ? TASKS_THEN : 'tasks');
