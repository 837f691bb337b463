import type { TaskKey, TaskRepository } from './task-repository';

/** Halving the gap between the same two neighbours again and again would end in equal numbers. */
const MIN_SORT_GAP = 1e-6;

/** Puts a task before another one of a status, or last. */
export function placeTask(
  repository: TaskRepository,
  task: TaskKey,
  statusId: string,
  beforeId: string | null,
): void {
  const { previous, next } = repository.neighbours(task, statusId, beforeId);
  if (previous !== null && next !== null && next - previous < MIN_SORT_GAP) {
    renumber(repository, task, statusId, beforeId);
  } else {
    repository.setSortOrder(task.id, between(previous, next));
  }
}

function between(previous: number | null, next: number | null): number {
  if (previous !== null && next !== null) return (previous + next) / 2;
  if (previous !== null) return previous + 1;
  return next === null ? 1 : next - 1;
}

function renumber(
  repository: TaskRepository,
  { id, workspaceId }: TaskKey,
  statusId: string,
  beforeId: string | null,
): void {
  const column = repository.orderedIds(workspaceId, statusId, id);
  const place = column.findIndex((task) => task.id === beforeId);
  column.splice(place, 0, { id, sortOrder: 0 });
  for (const [index, task] of column.entries()) {
    // A year of finished work stands in one column, and each write is sent to the other computers.
    if (task.sortOrder !== index + 1) repository.setSortOrder(task.id, index + 1);
  }
}
