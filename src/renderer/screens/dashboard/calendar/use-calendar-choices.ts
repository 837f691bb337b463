/*
 * Reads the mode and the hidden filters of the calendar from the settings, and gives the functions
 * that change them. The mode is written at once, while changes to the filters go through
 * useQuickChanges.
 */
import type { CalendarMode } from '@qor/core/calendar';
import { type CalendarHidden, NOTHING_HIDDEN } from '@qor/core/settings';
import { useMemo } from 'react';
import { useQuickChanges } from '../../../client/use-quick-changes';
import { useSettings } from '../../../client/use-settings';
import { toggled } from '../../shared/toggled';
import type { FilterKind, FilterValue } from './calendar-filters';

/** Whoever hides more gets the oldest ones back. */
const MAX_HIDDEN_TASKS = 500;

/** How the user wants to see every month calendar. */
export interface CalendarChoices {
  mode: CalendarMode;
  setMode(mode: CalendarMode): void;
  hidden: CalendarHidden;
  toggle<Kind extends FilterKind>(kind: Kind, value: FilterValue<Kind>): void;
  hideTask(id: string): void;
  showTasks(): void;
  showAll(): void;
}

export function useCalendarChoices(): CalendarChoices {
  const { settings, update } = useSettings();
  const { calendarMode: mode, calendarHidden: hidden } = settings;
  // Each change is a function of the newest filters, so two quick clicks add up instead of the
  // second undoing the first.
  const change = useQuickChanges(hidden, (calendarHidden) => update({ calendarHidden }));
  return useMemo(
    () => ({
      mode,
      setMode: (calendarMode) => void update({ calendarMode }),
      hidden,
      // The kind is also the name of the field in the hidden filters, so one function serves them
      // all.
      toggle: (kind, value) => void change((now) => ({ ...now, [kind]: toggled<unknown>(now[kind], value) })),
      // The Set keeps an id that is hidden already at its old place, so hiding it again does not
      // make it newer.
      hideTask: (id) =>
        void change((now) => ({ ...now, tasks: [...new Set([...now.tasks, id])].slice(-MAX_HIDDEN_TASKS) })),
      showTasks: () => void change((now) => ({ ...now, tasks: [] })),
      showAll: () => void change(() => NOTHING_HIDDEN),
    }),
    [mode, hidden, change, update],
  );
}
