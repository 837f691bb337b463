import { addDays, type DateRange, startOfDay, toDateKey, toTimeKey } from '@qor/core/dates';

/*
 * What counts as open, overdue, counted and running work, as SQL over a task `t` and its status `s`. Lists, the
 * dashboard, reports and the calendar all use these and so agree. Each is 1 or 0 for every task, never NULL, so
 * that it can be negated and summed up.
 */

/** Names the few open statuses, so that a query finds open work by its index among years of finished work. */
export const OPEN_SQL = `(t.status_id IN (SELECT id FROM task_statuses WHERE category <> 'done'))`;

/** Needs `clockParams`. Work that is due today without a time has until midnight. */
export const OVERDUE_SQL = `(s.category <> 'done' AND t.due_date IS NOT NULL AND (t.due_date < :today
  OR (t.due_date = :today AND t.due_time IS NOT NULL AND t.due_time < :time)))`;

/**
 * Whether a period counts the task; needs `clockParams` and `periodParams`. Work counts while it is open, from its start
 * to its due date and as long as it is late, and finished work where it was finished: what was finished later was still
 * open at the end. The next task of a series has its start worked out, which may lie before the day when it was made.
 */
export const PERIOD_SQL = `(CASE WHEN s.category = 'done' AND coalesce(t.completed_at, 0) < :periodEndMs
  THEN coalesce(t.completed_at, 0) >= :periodFromMs
  ELSE coalesce(t.start_date <= :periodTo, t.created_at < :periodEndMs)
    AND (t.series_id IS NULL OR t.created_at < :periodEndMs)
    AND max(coalesce(t.due_date, t.start_date, :today), :today) >= :periodFrom END)`;

const HAS_DONE_STAGE_SQL = `EXISTS (
  SELECT 1 FROM tasks AS stage JOIN task_statuses AS stage_status ON stage_status.id = stage.status_id
  WHERE stage.parent_id = t.id AND stage.deleted_at IS NULL AND stage_status.category = 'done')`;

/**
 * Whether the task goes on through a coming period that does not count it: it has no due date, and somebody has begun it.
 * Needs `clockParams` and `periodParams`.
 */
export const RUNNING_SQL = `(t.start_date IS NOT NULL AND t.start_date <= :periodTo AND NOT ${PERIOD_SQL}
  AND t.due_date IS NULL AND (s.category = 'in_progress' OR (s.category = 'todo' AND ${HAS_DONE_STAGE_SQL})))`;

/**
 * What PERIOD_SQL implies, in words that the indexes understand. Added to a query it spares the look at all the work that
 * was finished before.
 */
export const PERIOD_REACH_SQL = `(${OPEN_SQL} OR t.completed_at >= :periodFromMs)`;

/** The local day and time of day at an instant. */
export function clockParams(now: number) {
  const date = new Date(now);
  return { today: toDateKey(date), time: toTimeKey(date) };
}

/** A period as days and as the instants between its first midnight and the one after its last day. */
export function periodParams({ from, to }: DateRange) {
  return {
    periodFrom: from,
    periodTo: to,
    periodFromMs: startOfDay(from),
    periodEndMs: startOfDay(addDays(to, 1)),
  };
}
