import {
  CALENDAR_STATES,
  type CalendarItem,
  type CalendarMode,
  type CalendarState,
} from '@qor/core/calendar';
import type { CalendarHidden } from '@qor/core/settings';
import type { CalendarRecord } from '../../../../shared/calendar-table';
import { isShownOnCalendar, taskSpan } from '../../../client/month-grid';

/** A task on the month calendar; its bar covers the days from `start` to `end`. */
export interface CalendarTask extends CalendarItem {
  task: CalendarRecord;
  state: CalendarState;
  /** The days that the task itself lies on, however the calendar draws it. */
  from: string;
  until: string;
}

export function calendarTask(
  task: CalendarRecord,
  state: CalendarState,
  mode: CalendarMode,
  today: string,
): CalendarTask {
  const { start: from, end: until } = taskSpan(task, today);
  if (mode === 'span') return { task, state, from, until, start: from, end: until };
  const day = task.dueDate ?? from;
  return { task, state, from, until, start: day, end: day };
}

/** Late work first: it takes the upper lanes and is the last to be left out of a full week. */
export function shownTasks(tasks: readonly CalendarTask[], hidden: CalendarHidden): CalendarTask[] {
  const shown = tasks.filter(({ task, state }) => isShownOnCalendar(task, state, hidden));
  return CALENDAR_STATES.flatMap((state) => shown.filter((item) => item.state === state));
}

export interface DayTasks {
  due: CalendarTask[];
  running: CalendarTask[];
  undated: CalendarTask[];
}

export function tasksOfDay(shown: readonly CalendarTask[], day: string): DayTasks {
  const onDay = shown.filter(({ from, until }) => from <= day && day <= until);
  return {
    due: onDay.filter(({ task }) => task.dueDate === day),
    running: onDay.filter(({ task }) => task.dueDate !== null && task.dueDate > day),
    undated: onDay.filter(({ task }) => task.dueDate === null),
  };
}
