import { useState } from 'react';
import '../shared/lists.css';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { QueryView } from '../../ui/query-view';
import { PeriodPicker } from '../shared/period-picker';
import { InlineNotice } from './list/inline-notice';
import { QuickAddTask } from './list/quick-add-task';
import { TaskFilterBar } from './list/task-filter-bar';
import { DEFAULT_TASK_FILTERS, isFiltered } from './list/task-filters';
import { TaskGroupSelect } from './list/task-group-select';
import type { TaskGrouping } from './list/task-groups';
import { TaskListEmpty } from './list/task-list-empty';
import { TaskListGroups } from './list/task-list-groups';
import { TaskSortSelect } from './list/task-sort-select';
import { useTaskList } from './list/use-task-list';
import { useWorkspace, useWorkspacePeriod } from './workspace-context';

export function WorkspaceTaskList() {
  const workspace = useWorkspace();
  const period = useWorkspacePeriod();
  const [grouping, setGrouping] = useState<TaskGrouping>('time');
  const { filters, setFilter, query, searchesEverywhere, loadMore } = useTaskList();
  const clearFilters = () => setFilter(DEFAULT_TASK_FILTERS);

  return (
    <div className="list-screen">
      <div className="list-screen__row">
        <PeriodPicker period={period} allowAll />
        <div className="list-screen__end">
          <TaskGroupSelect
            value={grouping}
            onChange={setGrouping}
            classifications={workspace.classifications}
          />
          <TaskSortSelect value={filters.sort} onChange={(sort) => setFilter({ sort })} />
        </div>
      </div>
      <TaskFilterBar filters={filters} setFilter={setFilter} workspace={workspace} onClear={clearFilters} />
      <QuickAddTask workspaceId={workspace.id} />
      {searchesEverywhere && <p className="muted small">{uiTexts.task.searchEverywhere}</p>}
      <QueryView query={query}>
        {(list) => (
          <>
            {list.total + list.running.total > 0 ? (
              <TaskListGroups list={list} grouping={grouping} />
            ) : (
              <TaskListEmpty
                isFiltered={isFiltered(filters)}
                hasOthers={list.elsewhere > 0}
                onClear={clearFilters}
              />
            )}
            {list.items.length < list.total && loadMore && (
              <Button variant="secondary" className="list-screen__more" onClick={loadMore}>
                {uiTexts.common.loadMore}
              </Button>
            )}
            {list.elsewhere > 0 && (
              <InlineNotice
                text={uiTexts.task.elsewhere(list.elsewhere)}
                action={uiTexts.task.showAll}
                onClick={() => period.setUnit('all')}
              />
            )}
            {list.doneMatches > 0 && (
              <InlineNotice
                text={uiTexts.task.doneMatches(list.doneMatches)}
                action={uiTexts.task.showDone}
                onClick={() => setFilter({ openOnly: false })}
              />
            )}
          </>
        )}
      </QueryView>
    </div>
  );
}
