/*
 * Works out what the filter controls offer for a month: the values that occur, how many tasks have
 * each, and how many tasks are left out. Counts come from the whole month rather than from the
 * shown tasks, so a value that is filtered out keeps its count and can be switched on again.
 */
import type { Color } from '@qor/core/colors';
import type { CalendarHidden } from '@qor/core/settings';
import type { CalendarTask } from './calendar-tasks';

/** What the calendar can be filtered by, besides hiding single tasks. */
export type FilterKind = Exclude<keyof CalendarHidden, 'tasks'>;
export type FilterValue<Kind extends FilterKind> = CalendarHidden[Kind][number];

type FilterCounts = { readonly [Kind in FilterKind]: ReadonlyMap<FilterValue<Kind>, number> };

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
  /**
   * Counts the month's tasks missing from the shown list, whichever filter removed them.
   */
  notShown: number;
}

/** How many items have which value. An item may have several. */
function countValues<Item, Value>(
  items: readonly Item[],
  choose: (item: Item) => readonly Value[],
): Map<Value, number> {
  // A Map keeps insertion order, so the lists built from its keys follow the first appearance of
  // each value.
  const counts = new Map<Value, number>();
  for (const item of items) {
    for (const value of choose(item)) counts.set(value, (counts.get(value) ?? 0) + 1);
  }
  return counts;
}

export function calendarFilters(
  month: readonly CalendarTask[],
  shown: readonly CalendarTask[],
  hidden: CalendarHidden,
): CalendarFilters {
  const tasks = month.map(({ task }) => task);
  // Compares by identity, so shown must hold the same objects as month, not copies.
  const isShown = new Set(shown);
  // Repeats are wanted here: an option on three tasks occurs three times and gets the count 3.
  const options = tasks.flatMap((task) => task.options);
  const workspaces = countValues(tasks, ({ workspaceId }) => [workspaceId]);
  const chosen = countValues(options, ({ id }) => [id]);
  return {
    counts: {
      states: countValues(month, ({ state }) => [state]),
      workspaces,
      priorities: countValues(tasks, ({ priority }) => [priority]),
      options: chosen,
    },
    workspaces: [...workspaces.keys()].map((id) => {
      // Always finds a task, as the ids were taken from these same tasks.
      const { workspaceName, workspaceColor } = tasks.find(({ workspaceId }) => workspaceId === id)!;
      return { id, name: workspaceName, color: workspaceColor };
    }),
    options: [...chosen.keys()].map((id) => options.find((option) => option.id === id)!),
    hiddenTasks: tasks.filter(({ id }) => hidden.tasks.includes(id)).length,
    notShown: month.filter((item) => !isShown.has(item)).length,
  };
}
