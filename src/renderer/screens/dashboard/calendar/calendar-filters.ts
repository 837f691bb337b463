import type { Color } from '@qor/core/colors';
import type { CalendarHidden } from '@qor/core/settings';
import type { CalendarTask } from './calendar-tasks';

/** What the calendar can be filtered by, besides hiding single tasks. */
export type FilterKind = Exclude<keyof CalendarHidden, 'tasks'>;
export type FilterValue<Kind extends FilterKind> = CalendarHidden[Kind][number];

export type FilterCounts = { readonly [Kind in FilterKind]: ReadonlyMap<FilterValue<Kind>, number> };

export interface FilterItem<Id> {
  id: Id;
  name: string;
  color?: Color;
}

/** What a month offers to filter by. */
export interface CalendarFilters {
  counts: FilterCounts;
  workspaces: FilterItem<string>[];
  options: FilterItem<string>[];
  /** How many tasks of the month are hidden one by one. */
  hiddenTasks: number;
  notShown: number;
}

/** How many items have which value. An item may have several. */
export function countValues<Item, Value>(
  items: readonly Item[],
  choose: (item: Item) => Value | readonly Value[],
): Map<Value, number> {
  const counts = new Map<Value, number>();
  for (const value of items.flatMap(choose)) counts.set(value, (counts.get(value) ?? 0) + 1);
  return counts;
}

const distinct = <Id>(items: readonly FilterItem<Id>[]) => [
  ...new Map(items.map(({ id, name, color }) => [id, { id, name, color }])).values(),
];

export function calendarFilters(
  month: readonly CalendarTask[],
  shown: readonly CalendarTask[],
  hidden: CalendarHidden,
): CalendarFilters {
  const tasks = month.map(({ task }) => task);
  const isShown = new Set(shown);
  return {
    counts: {
      states: countValues(month, ({ state }) => state),
      workspaces: countValues(tasks, ({ workspaceId }) => workspaceId),
      priorities: countValues(tasks, ({ priority }) => priority),
      options: countValues(tasks, ({ options }) => options.map(({ id }) => id)),
    },
    workspaces: distinct(
      tasks.map(({ workspaceId, workspaceName, workspaceColor }) => ({
        id: workspaceId,
        name: workspaceName,
        color: workspaceColor,
      })),
    ),
    options: distinct(tasks.flatMap(({ options }) => options)),
    hiddenTasks: tasks.filter(({ id }) => hidden.tasks.includes(id)).length,
    notShown: month.filter((item) => !isShown.has(item)).length,
  };
}
