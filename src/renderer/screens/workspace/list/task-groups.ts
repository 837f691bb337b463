/*
 * Splits a loaded task list into titled groups for display. A grouping that is the id of a known
 * classification gives one group per option, running tasks included; otherwise the counted tasks
 * are grouped by time or kept in one untitled group, with the running tasks after them. Groups
 * keep the order of the tasks they are given, and those without tasks are dropped at the end.
 */
import type { Color } from '@qor/core/colors';
import { dayOf } from '@qor/core/dates';
import { formatMonth, formatWeekdayDate } from '@qor/core/formats';
import type { PeriodUnit } from '@qor/core/periods';
import type { TaskRecord } from '../../../../shared/records/tasks';
import type { ClassificationRecord } from '../../../../shared/records/workspaces';
import { groupAgenda } from '../../../client/agenda';
import { uiTexts } from '../../../texts/ui-texts';
import type { TaskListResult } from './task-loading';

const MONTH_KEY_LENGTH = 'YYYY-MM'.length;

/** "time", "none" or the id of a classification. */
export type TaskGrouping = string;

export interface TaskGroup {
  key: string;
  title?: string;
  color?: Color;
  items: readonly TaskRecord[];
  /** Its tasks tell from when to when they run. */
  showSpan?: boolean;
}

function timeGroupTitle(key: string, now: number): string {
  // Both names have seven characters, just like a month key such as '2026-04', so they must be
  // caught before the length test or formatMonth would receive them.
  if (key === 'overdue' || key === 'undated') return uiTexts.task.timeGroups[key];
  if (key.length === MONTH_KEY_LENGTH) return formatMonth(key);
  const date = formatWeekdayDate(key);
  return key === dayOf(now) ? uiTexts.task.todayGroup(date) : date;
}

function groupByClassification(
  tasks: readonly TaskRecord[],
  { id, options }: ClassificationRecord,
): TaskGroup[] {
  // A task with two options of this classification stands in both groups, so the groups may hold
  // more rows than there are tasks. A task with options of other classifications only lands in the
  // last group.
  return [
    ...options.map((option) => ({
      key: option.id,
      title: option.name,
      color: option.color,
      items: tasks.filter((task) => task.options.some((chosen) => chosen.id === option.id)),
    })),
    {
      key: 'none',
      title: uiTexts.task.unclassified,
      items: tasks.filter((task) => !task.options.some((chosen) => chosen.classificationId === id)),
    },
  ];
}

interface GroupingChoice {
  grouping: TaskGrouping;
  unit: PeriodUnit;
  classifications: readonly ClassificationRecord[];
  now: number;
}

/** Running tasks stand apart, except where the groups have nothing to do with time. */
export function taskGroups(
  { items, running }: TaskListResult,
  { grouping, unit, classifications, now }: GroupingChoice,
): TaskGroup[] {
  // An id that is no longer among the classifications finds nothing here and falls through to the
  // single untitled group, as 'none' does.
  const classification = classifications.find(({ id }) => id === grouping);
  const groups = classification
    ? groupByClassification([...items, ...running.items], classification)
    : [
        ...(grouping === 'time'
          ? groupAgenda(items, unit, now).map((group) => ({
              ...group,
              title: timeGroupTitle(group.key, now),
            }))
          : [{ key: 'all', items }]),
        { key: 'running', title: uiTexts.task.runningGroup, items: running.items, showSpan: true },
      ];
  return groups.filter((group) => group.items.length > 0);
}
