import { MAX_PAGE_SIZE } from '@qor/core/limits';
import type { PeriodUnit } from '@qor/core/periods';
import { useCallback, useState } from 'react';
import { useDebounced } from '../../../client/use-debounced';
import { SEARCH_DELAY_MS } from '../../../ui/search-input';
import { useTimedQuery } from '../../shared/use-timed-query';
import { useWorkspace, useWorkspacePeriod } from '../workspace-context';
import { loadTaskList, type TaskListResult } from './load-task-list';
import { DEFAULT_TASK_FILTERS, type TaskFilters, taskListQuery } from './task-filters';

const PAGE_SIZE = 50;

export interface LoadedTaskList extends TaskListResult {
  /** The unit of the period that was asked for; "all" for a search. */
  unit: PeriodUnit;
}

/** The tasks that the workspace's period and the filters leave, a page at a time. */
export function useTaskList() {
  const { id: workspaceId } = useWorkspace();
  const period = useWorkspacePeriod();
  const [filters, setFilters] = useState<TaskFilters>(DEFAULT_TASK_FILTERS);
  const [limit, setLimit] = useState(PAGE_SIZE);
  const search = useDebounced(filters.search, SEARCH_DELAY_MS).trim();

  const setFilter = useCallback((patch: Partial<TaskFilters>) => {
    setFilters((before) => ({ ...before, ...patch }));
    setLimit(PAGE_SIZE);
  }, []);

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
