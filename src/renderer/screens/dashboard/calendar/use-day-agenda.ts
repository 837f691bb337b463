import { useMemo } from 'react';
import { ipcClient } from '../../../client/ipc-client';
import { useQuery } from '../../../client/use-query';
import type { DashboardPlanner } from '../use-dashboard-planner';
import { calendarRequest } from './calendar-request';
import { type DayTasks, shownTasks, tasksOfDay } from './calendar-tasks';
import { useCalendarTasks } from './use-calendar-tasks';

/**
 * What there is to do on a day, null until it is known. Where the calendar has left tasks of the month out, the day is
 * asked for by itself: it must not look free.
 */
export function useDayAgenda(planner: DashboardPlanner, date: string): DayTasks | null {
  const { agendaOn, hiddenCount, workspaceId, today } = planner;
  const { mode, hidden } = planner.view;
  const isPartial = hiddenCount > 0;
  const { data: ofDay } = useQuery(
    async () => (isPartial ? ipcClient.tasks.list(calendarRequest(workspaceId, date, date)) : null),
    `${date} ${isPartial}`,
  );
  const items = useCalendarTasks(ofDay, mode, today);
  const isKnown = Boolean(isPartial ? ofDay : planner.tasks.data);

  return useMemo(() => {
    if (!isKnown) return null;
    return isPartial ? tasksOfDay(shownTasks(items, hidden), date) : agendaOn(date);
  }, [isKnown, isPartial, items, hidden, date, agendaOn]);
}
