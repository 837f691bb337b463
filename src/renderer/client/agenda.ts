import { dayOf, laterDay, monthOf } from '@qor/core/dates';
import { grouped } from '@qor/core/item-lists';
import type { PeriodUnit } from '@qor/core/periods';
import { isTaskDone } from '@qor/core/tasks';
import type { TaskRecord } from '../../shared/records/tasks';

type AgendaTask = Pick<TaskRecord, 'statusCategory' | 'completedAt' | 'dueDate' | 'startDate'>;

export interface AgendaGroup<Task> {
  /** "overdue", "undated", a day, or a month where the agenda goes by months. */
  key: string;
  items: Task[];
}

/** The day a task is listed under. Open work that began or was due earlier stands under today. */
function agendaDate(task: AgendaTask, now: number): string {
  if (isTaskDone(task) && task.completedAt !== null) return dayOf(task.completedAt);
  const today = dayOf(now);
  return laterDay(task.dueDate ?? task.startDate ?? today, today);
}

export function agendaKey(task: AgendaTask, unit: PeriodUnit, now: number): string {
  if (!isTaskDone(task)) {
    if (!task.dueDate) return 'undated';
    if (task.dueDate < dayOf(now)) return 'overdue';
  }
  const day = agendaDate(task, now);
  return unit === 'year' || unit === 'all' ? monthOf(day) : day;
}

/** Overdue work first, then the dated groups, work without a date last. */
export function groupAgenda<Task extends AgendaTask>(
  tasks: readonly Task[],
  unit: PeriodUnit,
  now: number,
): AgendaGroup<Task>[] {
  const groups = new Map(grouped(tasks, (task) => agendaKey(task, unit, now)));
  const dated = [...groups.keys()].filter((key) => key !== 'overdue' && key !== 'undated').sort();
  return ['overdue', ...dated, 'undated'].flatMap((key) => {
    const items = groups.get(key);
    return items ? [{ key, items }] : [];
  });
}
