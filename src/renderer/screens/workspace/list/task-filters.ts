import type { TaskTerm } from '@qor/core/tasks';
import type { IpcPayload } from '../../../../shared/ipc-contract';
import { keepUnchanged } from '../../../client/keep-unchanged';

export type TaskListRequest = IpcPayload<'tasks', 'list'>;
export type TaskSort = 'due' | 'priority' | 'created' | 'updated';

/** An empty text filters nothing. */
export interface TaskFilters {
  search: string;
  statusId: string;
  priority: '' | '0' | '1' | '2' | '3';
  tagId: string;
  term: '' | TaskTerm;
  /** The chosen option of each classification. */
  options: Readonly<Record<string, string>>;
  openOnly: boolean;
  overdueOnly: boolean;
  sort: TaskSort;
}

export const DEFAULT_TASK_FILTERS: Readonly<TaskFilters> = Object.freeze({
  search: '',
  statusId: '',
  priority: '',
  tagId: '',
  term: '',
  options: {},
  openOnly: true,
  overdueOnly: false,
  sort: 'due',
});

export function isFiltered(filters: TaskFilters): boolean {
  return keepUnchanged(DEFAULT_TASK_FILTERS, filters) !== DEFAULT_TASK_FILTERS;
}

export function taskListQuery(filters: TaskFilters): TaskListRequest {
  const { search, statusId, priority, tagId, term, options, openOnly, overdueOnly, sort } = filters;
  return {
    sort,
    optionIds: Object.values(options),
    // A search finds subtasks too.
    ...(search ? { search } : { parentId: null }),
    ...(statusId && { statusId }),
    ...(priority && { priority: Number(priority) }),
    ...(tagId && { tagId }),
    ...(term && { term }),
    // Whoever chooses a status wants all its tasks, also those of a finished one.
    ...(openOnly && !statusId && { openOnly }),
    ...(overdueOnly && { overdueOnly }),
  };
}
