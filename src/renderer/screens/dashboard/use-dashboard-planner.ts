/*
 * Builds the state that the cards of a dashboard share. The period comes first, since both the
 * request for its figures and the month calendar are made from it.
 */
import type { PeriodUnit } from '@qor/core/periods';
import type { DashboardPeriod } from '../../../shared/records/dashboard';
import { ipcClient } from '../../client/ipc-client';
import type { Query } from '../../client/use-query';
import { type PeriodState, usePeriod } from '../shared/use-period';
import { useTimedQuery } from '../shared/use-timed-query';
import { type MonthCalendar, useMonthCalendar } from './calendar/use-month-calendar';

export type DashboardUnit = Exclude<PeriodUnit, 'all'>;

/** What all cards of a dashboard share: they show the same period and the same selected day. */
export interface DashboardPlanner extends MonthCalendar {
  period: PeriodState<DashboardUnit>;
  today: string;
  selected: string;
  /** The figures of the period. */
  progress: Query<DashboardPeriod>;
}

export function useDashboardPlanner(workspaceId?: string): DashboardPlanner {
  const period = usePeriod<DashboardUnit>('month');
  // The non-null mark matters: null bounds would spread to nothing, and the request would go out
  // without a period.
  const request = { ...period.bounds!, workspaceId };
  // The serialized request changes with the bounds or the workspace. An undefined workspaceId is
  // dropped by JSON.stringify, so the overview's string holds the bounds alone.
  const progress = useTimedQuery(() => ipcClient.dashboard.period(request), JSON.stringify(request));
  const calendar = useMonthCalendar(period, workspaceId);
  return { ...calendar, period, today: period.today, selected: period.day, progress };
}
