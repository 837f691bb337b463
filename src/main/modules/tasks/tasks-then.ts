import { DAY_MS, type DateRange } from '@qor/core/dates';
import { toldAt } from '@qor/core/periods';

/*
 * The tasks as they stood when a period ended. What existed then is told without the changes that came later, so what was
 * late stays late, whatever was corrected before it was ticked. What was only written down later is told as it was written
 * and, if it was ticked at once, as done on its own last day.
 */

/** A step without a last day was done with its task, unless it had begun before. */
const LAST_DAY = `coalesce(due_date, min(start_date, (
  SELECT coalesce(due_date, start_date) FROM tasks WHERE id = written.parent_id)), start_date)`;

/** Noon of that day, counted back from the end of the period: a change of the clocks doesn't put it on another day. */
const LAST_NOON = `:periodEndMs - ${DAY_MS / 2} - 1000 * (unixepoch(:periodTo) - unixepoch(${LAST_DAY}))`;

/** Some write down what is done and tick it on the next day. What took longer was still to be done. */
const WRITTEN_TASKS = `(
  SELECT *, iif(created_at >= :periodEndMs AND completed_at < created_at + ${2 * DAY_MS} AND ${LAST_DAY} <= :periodTo,
    ${LAST_NOON}, completed_at) AS done_at
  FROM tasks AS written)`;

/**
 * What a task had before its first change of that kind after the period: '' for nothing, null without a change, and for what
 * didn't exist yet.
 */
const earlier = (action: string) => `(
  SELECT coalesce(old_value, '') FROM task_history
  WHERE now.created_at < :periodEndMs AND task_id = now.id AND created_at >= :periodEndMs AND action = '${action}'
  ORDER BY created_at, rowid LIMIT 1)`;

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
const unlessChanged = (column: string, then: string) =>
  `iif(updated_at < :periodEndMs, ${column}, ${then}) AS ${column}`;

/** The history has "2026-11-30 17:00", or the day alone. */
const ofDue = (column: string, part: string) =>
  `iif(${earlier('due')} IS NULL, ${column}, nullif(substr(${earlier('due')}, ${part}), ''))`;

/**
 * Leaves out the steps that a task got later, but not those that had begun and were only written down later. A task that was
 * itself written down after the period has all of its steps.
 */
const HAD_THEN = `(parent_id IS NULL OR created_at < :periodEndMs OR start_date <= :periodTo
  OR (SELECT created_at FROM tasks WHERE id = now.parent_id) >= :periodEndMs)`;

/** The history knows a status by its name: where that has changed, what was finished later was under way. */
const TASKS_THEN = `(
  SELECT id, workspace_id, parent_id, series_id, title, code, notes, priority, sort_order, created_at, deleted_at,
    ${unlessChanged(
      'status_id',
      `coalesce(
        ${statusWhere(`name = ${earlier('status')}`, 'deleted_at IS NOT NULL')},
        iif(done_at >= :periodEndMs, ${statusWhere("category <> 'done'", 'category, sort_order')}, status_id))`,
    )},
    ${unlessChanged('completed_at', `iif(done_at < :periodEndMs, done_at, ${FIRST_COMPLETION})`)},
    ${unlessChanged('start_date', `coalesce(${earlier('start')}, start_date)`)},
    ${unlessChanged('due_date', ofDue('due_date', '1, 10'))},
    ${unlessChanged('due_time', ofDue('due_time', '12'))}
  FROM ${WRITTEN_TASKS} AS now WHERE ${HAD_THEN})`;

/** Where the tasks of a period are read: one that is over is told as it stood at its end. Needs `periodParams`. */
export const tasksOf = (period: DateRange, now: number) => (toldAt(period, now) < now ? TASKS_THEN : 'tasks');
