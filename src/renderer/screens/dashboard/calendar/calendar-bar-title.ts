/*
 * Builds the one-line description of a calendar task, joining only the parts that exist.
 */
import { formatDay } from '@qor/core/formats';
import { subtaskPercent } from '../../../client/task-state';
import { uiTexts } from '../../../texts/ui-texts';
import type { CalendarTask } from './calendar-tasks';

/** All that a bar can't show: "Nộp tờ khai · Đang làm · 50% · 02/03/2026 → 09/03/2026". */
export function calendarBarTitle({ task, state, from, until }: CalendarTask): string {
  // Null drops the percentage below, while 0 is kept, because "0%" is a non-empty string.
  const percent = subtaskPercent(task);
  const span = task.dueDate
    ? uiTexts.calendar.span(formatDay(from), formatDay(until))
    : uiTexts.calendar.undatedFrom(formatDay(from));
  return [task.title, uiTexts.task.states[state], percent !== null && `${percent}%`, span]
    .filter(Boolean)
    .join(' · ');
}
