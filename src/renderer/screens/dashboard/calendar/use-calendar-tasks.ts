/*
 * Joins each task record with its display state and turns the pair into a calendar task for the
 * given mode and day. The states follow the clock, but the results are built anew only when a
 * state, the records, the mode or the day changes.
 */
import type { CalendarMode, CalendarState } from '@qor/core/calendar';
import { useMemo, useState } from 'react';
import type { CalendarRecord } from '../../../../shared/calendar-table';
import { keepUnchanged } from '../../../client/keep-unchanged';
import { taskDisplayState } from '../../../client/task-state';
import { useNow } from '../../../client/use-now';
import { type CalendarTask, calendarTask } from './calendar-tasks';

/**
 * One shared list, since a new [] in each render would make the memos below run every time.
 */
const NO_TASKS: readonly CalendarRecord[] = [];

/** The state of each task, followed by the minute. The list stays the same one until a state in it changes. */
function useTaskStates(tasks: readonly CalendarRecord[]): readonly CalendarState[] {
  const now = useNow();
  const [kept, setKept] = useState<readonly CalendarState[]>([]);
  const states = useMemo(() => tasks.map((task) => taskDisplayState(task, now)), [tasks, now]);
  const current = keepUnchanged(kept, states);
  // Setting state while rendering makes React render again at once, and the check stops this as
  // soon as both are the same list.
  if (current !== kept) setKept(current);
  return current;
}

export function useCalendarTasks(
  records: readonly CalendarRecord[] | undefined,
  mode: CalendarMode,
  today: string,
): readonly CalendarTask[] {
  const tasks = records ?? NO_TASKS;
  const states = useTaskStates(tasks);
  return useMemo(
    () => tasks.map((task, index) => calendarTask(task, states[index]!, mode, today)),
    [tasks, states, mode, today],
  );
}
