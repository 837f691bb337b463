/*
 * Works out the month calendar in day keys: which days the grid shows, which days a task covers
 * and how these spans fall into weeks. Placing them in lanes is left to `layoutLanes`. Whether a
 * task appears at all depends on the hidden lists in the settings.
 */
import { type CalendarItem, type CalendarRow, type CalendarState, layoutLanes } from '@qor/core/calendar';
import { addDays, dayOf, laterDay } from '@qor/core/dates';
import { periodBounds } from '@qor/core/periods';
import type { CalendarHidden } from '@qor/core/settings';
import type { TaskRecord } from '../../shared/records/tasks';

const DAYS_PER_WEEK = 7;
/** Six weeks hold every month, wherever it begins. */
const MONTH_GRID_DAYS = 6 * DAYS_PER_WEEK;

export function calendarDays(monthKey: string): string[] {
  // September 2024 begins on a Sunday, so its grid starts on 26 August.
  const monday = periodBounds('week', `${monthKey}-01`)!.from;
  return Array.from({ length: MONTH_GRID_DAYS }, (_, index) => addDays(monday, index));
}

/** From the first to the last day that a task lies on; without a due date it runs until it is done, or today. */
export function taskSpan(
  task: Pick<TaskRecord, 'startDate' | 'dueDate' | 'createdAt' | 'completedAt'>,
  today: string,
): CalendarItem {
  // A due date fixes the end whenever the work was completed; without a start the span is that
  // single day.
  if (task.dueDate) return { start: task.startDate ?? task.dueDate, end: task.dueDate };
  const start = task.startDate ?? dayOf(task.createdAt);
  const end = task.completedAt === null ? today : dayOf(task.completedAt);
  // Work that starts after today would end before it begins, so the end moves up to the start and
  // the span keeps one day.
  return { start, end: laterDay(start, end) };
}

export function layoutWeeks<Item extends CalendarItem>(
  days: readonly string[],
  items: readonly Item[],
  lanes: number,
): CalendarRow<Item>[] {
  // Expects whole weeks: 42 days give six rows.
  const weeks = Array.from({ length: days.length / DAYS_PER_WEEK }, (_, week) =>
    days.slice(week * DAYS_PER_WEEK, (week + 1) * DAYS_PER_WEEK),
  );
  return weeks.map((week) => layoutLanes(week, items, lanes));
}

export function isShownOnCalendar(
  task: Pick<TaskRecord, 'id' | 'workspaceId' | 'priority' | 'options'>,
  state: CalendarState,
  hidden: CalendarHidden,
): boolean {
  // One match in any list is enough to hide the task.
  return !(
    hidden.states.includes(state) ||
    hidden.workspaces.includes(task.workspaceId) ||
    hidden.priorities.includes(task.priority) ||
    hidden.tasks.includes(task.id) ||
    task.options.some((option) => hidden.options.includes(option.id))
  );
}
