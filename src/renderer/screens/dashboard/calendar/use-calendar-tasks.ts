import type { CalendarMode, CalendarState } from '@qor/core/calendar';
import { useMemo, useState } from 'react';
import type { TaskList, TaskRecord } from '../../../../shared/records/tasks';
import { keepUnchanged } from '../../../client/keep-unchanged';
import { taskDisplayState } from '../../../client/task-state';
import { useNow } from '../../../client/use-now';
import { type CalendarTask, calendarTask } from './calendar-tasks';

const NO_TASKS: readonly TaskRecord[] = [];

/** The state of each task, followed by the minute. The list stays the same one until a state in it changes. */
function useTaskStates(tasks: readonly TaskRecord[]): readonly CalendarState[] {
  const now = useNow();
  const [kept, setKept] = useState<readonly CalendarState[]>([]);
  const states = useMemo(() => tasks.map((task) => taskDisplayState(task, now)), [tasks, now]);
  const current = keepUnchanged(kept, states);
  if (current !== kept) setKept(current);
  return current;
}

export function useCalendarTasks(
  list: TaskList | undefined,
  mode: CalendarMode,
  today: string,
): readonly CalendarTask[] {
  const tasks = list?.items ?? NO_TASKS;
  const states = useTaskStates(tasks);
  return useMemo(
    () => tasks.map((task, index) => calendarTask(task, states[index]!, mode, today)),
    [tasks, states, mode, today],
  );
}
