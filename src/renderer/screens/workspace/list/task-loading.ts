import { MAX_PAGE_SIZE } from '@qor/core/limits';
import type { PeriodUnit } from '@qor/core/periods';
import { useCallback } from 'react';
import type { TaskList } from '../../../../shared/records/tasks';
import { ipcClient } from '../../../client/ipc-client';
import { useDebounced } from '../../../client/use-debounced';
import { useKeptState } from '../../../client/use-kept-state';
import { SEARCH_DELAY_MS } from '../../../ui/search-input';
import { useTimedQuery } from '../../shared/use-timed-query';
import { useWorkspace, useWorkspacePeriod } from '../workspace-context';
import { DEFAULT_TASK_FILTERS, type TaskFilters, type TaskListRequest, taskListQuery } from './task-filters';

const MAX_RUNNING = 50;

export interface TaskListResult extends TaskList {
  /** Tasks that run through the period without being counted in it. */
  running: TaskList;
  /** How many tasks outside the period match. */
  elsewhere: number;
  /** How many finished tasks the search would find besides. */
  doneMatches: number;
}

export const NO_TASKS: TaskList = Object.freeze({ items: [], total: 0 });

/** A page of one task is enough to learn how many there are. */
async function countTasks(request: TaskListRequest): Promise<number> {
  const { total } = await ipcClient.tasks.list({ ...request, limit: 1 });
  return total;
}

async function loadPeriod(request: TaskListRequest): Promise<TaskListResult> {
  const [counted, running, total] = await Promise.all([
    ipcClient.tasks.list(request),
    ipcClient.tasks.list({ ...request, presence: 'running', limit: MAX_RUNNING }),
    countTasks({ ...request, period: undefined }),
  ]);
  return { ...counted, running, elsewhere: total - counted.total - running.total, doneMatches: 0 };
}

async function loadAllTime(request: TaskListRequest): Promise<TaskListResult> {
  const hidesMatches = Boolean(request.search) && request.openOnly;
  const [list, matches] = await Promise.all([
    ipcClient.tasks.list(request),
    hidesMatches ? countTasks({ ...request, openOnly: undefined }) : null,
  ]);
  const doneMatches = matches === null ? 0 : matches - list.total;
  return { ...list, running: NO_TASKS, elsewhere: 0, doneMatches };
}

function loadTaskList(request: TaskListRequest): Promise<TaskListResult> {
  return request.period ? loadPeriod(request) : loadAllTime(request);
}

const PAGE_SIZE = 50;

export interface LoadedTaskList extends TaskListResult {
  /** The unit of the period that was asked for; "all" for a search. */
  unit: PeriodUnit;
}

/** The tasks that the workspace's period and the filters leave, a page at a time. */
export function useTaskList() {
  const { id: workspaceId } = useWorkspace();
  const period = useWorkspacePeriod();
  const [filters, setFilters] = useKeptState<TaskFilters>('filters', () => DEFAULT_TASK_FILTERS);
  const [limit, setLimit] = useKeptState('limit', () => PAGE_SIZE);
  const search = useDebounced(filters.search, SEARCH_DELAY_MS).trim();

  const setFilter = useCallback(
    (patch: Partial<TaskFilters>) => {
      setFilters((before) => ({ ...before, ...patch }));
      setLimit(PAGE_SIZE);
    },
    [setFilters, setLimit],
  );

  // A search covers all time.
  const unit = search ? 'all' : period.unit;
  const bounds = search ? null : period.bounds;
  const request = {
    workspaceId,
    ...taskListQuery({ ...filters, search }),
    ...(bounds && { period: bounds }),
    limit,
    offset: 0,
  };
  const query = useTimedQuery<LoadedTaskList>(
    async () => ({ ...(await loadTaskList(request)), unit }),
    JSON.stringify(request),
  );

  return {
    filters,
    setFilter,
    query,
    searchesEverywhere: Boolean(search) && period.bounds !== null,
    /** Absent once the list is as long as it can get. */
    loadMore: limit < MAX_PAGE_SIZE ? () => setLimit(limit + PAGE_SIZE) : undefined,
  };
}
