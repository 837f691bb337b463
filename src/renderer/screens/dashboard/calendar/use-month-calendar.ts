/*
 * Holds the data and the actions of the month calendar. The month follows from the selected day;
 * its grid of days decides what is loaded, and the records then become calendar tasks, lose the
 * hidden ones and are laid out in weeks. Mode and filters come from the settings and work on the
 * loaded tasks, so changing them asks for nothing new. The clock only affects the states of the
 * tasks.
 */
import { type CalendarMode, type CalendarRow, type CalendarState, NOTHING_HIDDEN } from '@qor/core/calendar';
import { monthOf } from '@qor/core/dates';
import { toggled } from '@qor/core/item-lists';
import type { CalendarHidden } from '@qor/core/settings';
import { useCallback, useMemo, useState } from 'react';
import { type CalendarRecord, calendarRecords } from '../../../../shared/calendar-table';
import { ipcClient } from '../../../client/ipc-client';
import { keepUnchanged } from '../../../client/keep-unchanged';
import { calendarDays, layoutWeeks } from '../../../client/month-grid';
import { stepPeriod } from '../../../client/periods';
import { taskDisplayState } from '../../../client/task-state';
import { useNow } from '../../../client/use-now';
import { type Query, useQuery } from '../../../client/use-query';
import { useQuickChanges } from '../../../client/use-quick-changes';
import { useSettings } from '../../../client/use-settings';
import type { PeriodState } from '../../shared/use-period';
import { type CalendarFilters, calendarFilters, type FilterKind, type FilterValue } from './calendar-filters';
import { type CalendarTask, calendarTask, type DayTasks, shownTasks, tasksOfDay } from './calendar-tasks';

/** Whoever hides more gets the oldest ones back. */
const MAX_HIDDEN_TASKS = 500;

/** How the user wants to see every month calendar. */
interface CalendarChoices {
  mode: CalendarMode;
  setMode(mode: CalendarMode): void;
  hidden: CalendarHidden;
  toggle<Kind extends FilterKind>(kind: Kind, value: FilterValue<Kind>): void;
  hideTask(id: string): void;
  showTasks(): void;
  showAll(): void;
}

function useCalendarChoices(): CalendarChoices {
  const { settings, update } = useSettings();
  const { calendarMode: mode, calendarHidden: hidden } = settings;
  // The change functions below get the newest filters as `now`, which may be ahead of the saved
  // settings while an update is under way.
  const change = useQuickChanges(hidden, (calendarHidden) => update({ calendarHidden }));
  return useMemo(
    () => ({
      mode,
      setMode: (calendarMode) => void update({ calendarMode }),
      hidden,
      // Adds the value to the list of its kind, or takes it out if it is there.
      toggle: (kind, value) => void change((now) => ({ ...now, [kind]: toggled<unknown>(now[kind], value) })),
      // With 500 ids hidden, a new one makes 501, and the slice drops the first.
      hideTask: (id) =>
        void change((now) => ({ ...now, tasks: [...new Set([...now.tasks, id])].slice(-MAX_HIDDEN_TASKS) })),
      showTasks: () => void change((now) => ({ ...now, tasks: [] })),
      showAll: () => void change(() => NOTHING_HIDDEN),
    }),
    [mode, hidden, change, update],
  );
}

/**
 * Kept outside the hooks so that its identity holds while nothing is loaded, and the memos can
 * rely on it.
 */
const NO_TASKS: readonly CalendarRecord[] = [];

/** The state of each task, followed by the minute. The list stays the same one until a state in it changes. */
function useTaskStates(tasks: readonly CalendarRecord[]): readonly CalendarState[] {
  const now = useNow();
  const [kept, setKept] = useState<readonly CalendarState[]>([]);
  const states = useMemo(() => tasks.map((task) => taskDisplayState(task, now)), [tasks, now]);
  // A new minute gives a new array even when no state has changed. Going back to the kept one
  // spares the calendar a new layout each minute.
  const current = keepUnchanged(kept, states);
  if (current !== kept) setKept(current);
  return current;
}

function useCalendarTasks(
  records: readonly CalendarRecord[] | undefined,
  mode: CalendarMode,
  today: string,
): readonly CalendarTask[] {
  const tasks = records ?? NO_TASKS;
  const states = useTaskStates(tasks);
  // States are matched to tasks by index, so both lists must keep the same order and length.
  return useMemo(
    () => tasks.map((task, index) => calendarTask(task, states[index]!, mode, today)),
    [tasks, states, mode, today],
  );
}

/**
 * How many tasks one day can show below each other before the rest go behind a button: four tasks
 * leave one.
 */
const LANES = 3;

export interface MonthCalendar {
  /** "2026-03", the month of the selected day. */
  month: string;
  tasks: Query<{ items: CalendarRecord[]; total: number }>;
  /** The rows that hold a day of the month. */
  weeks: CalendarRow<CalendarTask>[];
  agendaOn(day: string): DayTasks;
  select(day: string): void;
  selectToday(): void;
  /** Moves by `count` months. */
  shift(count: number): void;
  /** How many tasks of the month were too many to load. */
  hiddenCount: number;
  view: CalendarChoices & CalendarFilters;
}

export function useMonthCalendar(
  { day, today, select, selectToday }: Pick<PeriodState, 'day' | 'today' | 'select' | 'selectToday'>,
  workspaceId?: string,
): MonthCalendar {
  // The month has no state of its own, so it cannot drift from the selected day.
  const month = monthOf(day);
  const days = useMemo(() => calendarDays(month), [month]);
  // The request covers the whole grid, with the days of neighbouring months that stand in it.
  const request = { workspaceId, from: days[0]!, to: days.at(-1)! };
  // The request as text is the key of the query, so another month or workspace loads anew.
  const tasks = useQuery(async () => {
    const table = await ipcClient.dashboard.calendar(request);
    return { items: calendarRecords(table), total: table.total };
  }, JSON.stringify(request));
  const choices = useCalendarChoices();
  const { hidden } = choices;

  const items = useCalendarTasks(tasks.data?.items, choices.mode, today);
  // Weeks, agenda and counts all start from this list, so a task hidden in one is hidden in the
  // others.
  const shown = useMemo(() => shownTasks(items, hidden), [items, hidden]);
  // Rows that lie wholly outside the month are dropped: for "2026-03" a row stays if at least one
  // of its dates starts with that text.
  const weeks = useMemo(
    () => layoutWeeks(days, shown, LANES).filter((week) => week.days.some((date) => date.startsWith(month))),
    [days, shown, month],
  );
  const filters = useMemo(() => {
    // Keeps the tasks that touch the grid, even if they begin before it or end after it. Dates
    // written as year, month, day compare correctly as text.
    const ofMonth = items.filter(({ start, end }) => end >= days[0]! && start <= days.at(-1)!);
    return calendarFilters(ofMonth, shown, hidden);
  }, [items, days, shown, hidden]);

  return {
    month,
    tasks,
    weeks,
    agendaOn: useCallback((date) => tasksOfDay(shown, date), [shown]),
    select,
    selectToday,
    // Selects a day in the other month, and the month, its days and the request follow from that.
    shift: (count) => select(stepPeriod('month', day, count, today)),
    hiddenCount: tasks.data ? tasks.data.total - tasks.data.items.length : 0,
    view: { ...choices, ...filters },
  };
}
