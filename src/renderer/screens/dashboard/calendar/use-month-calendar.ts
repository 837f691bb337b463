import type { CalendarRow } from '@qor/core/calendar';
import { useCallback, useMemo } from 'react';
import { type CalendarRecord, calendarRecords } from '../../../../shared/calendar-table';
import { ipcClient } from '../../../client/ipc-client';
import { calendarDays, layoutWeeks } from '../../../client/month-grid';
import { stepPeriod } from '../../../client/periods';
import { type Query, useQuery } from '../../../client/use-query';
import type { PeriodState } from '../../shared/use-period';
import { type CalendarFilters, calendarFilters } from './calendar-filters';
import { type CalendarTask, type DayTasks, shownTasks, tasksOfDay } from './calendar-tasks';
import { type CalendarChoices, useCalendarChoices } from './use-calendar-choices';
import { useCalendarTasks } from './use-calendar-tasks';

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
  const month = day.slice(0, 7);
  const days = useMemo(() => calendarDays(month), [month]);
  const request = { workspaceId, from: days[0]!, to: days.at(-1)! };
  const tasks = useQuery(async () => {
    const table = await ipcClient.dashboard.calendar(request);
    return { items: calendarRecords(table), total: table.total };
  }, JSON.stringify(request));
  const choices = useCalendarChoices();
  const { hidden } = choices;

  const items = useCalendarTasks(tasks.data?.items, choices.mode, today);
  const shown = useMemo(() => shownTasks(items, hidden), [items, hidden]);
  const weeks = useMemo(
    () => layoutWeeks(days, shown, LANES).filter((week) => week.days.some((date) => date.startsWith(month))),
    [days, shown, month],
  );
  const filters = useMemo(() => {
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
    shift: (count) => select(stepPeriod('month', day, count, today)),
    hiddenCount: tasks.data ? tasks.data.total - tasks.data.items.length : 0,
    view: { ...choices, ...filters },
  };
}
