/*
 * Lists the tasks of the open workspace for the chosen period, with controls for period, grouping,
 * sorting and filters above them. `useTaskList` holds the filters and the query; the controls
 * change them through `setFilter`, and the result comes back through `QueryView`. The period comes
 * from the workspace frame, so changing it here changes it for the other tabs as well. Below the
 * rows, notices tell of matches that are left out and bring them in by changing the period or a
 * filter.
 */
import { useKeptState } from '../../client/use-kept-state';
import { uiTexts } from '../../texts/ui-texts';
import { EmptyState } from '../../ui/empty-state';
import { QueryView } from '../../ui/query-view';
import { ClearFiltersButton } from '../shared/clear-filters-button';
import { MoreRowsButton } from '../shared/load-more';
import { PeriodPicker } from '../shared/period-picker';
import { TaskGroupSelect, TaskSortSelect } from './list/order-selects';
import { QuickAddTask } from './list/quick-add-task';
import { TaskFilterBar } from './list/task-filter-bar';
import { DEFAULT_TASK_FILTERS, isFiltered } from './list/task-filters';
import type { TaskGrouping } from './list/task-groups';
import { TaskListGroups } from './list/task-list-groups';
import { useTaskList } from './list/task-loading';
import { useWorkspace, useWorkspacePeriod } from './workspace-context';
import '../../ui/controls.css';
import './list/task-list.css';
import '../shared/lists.css';

interface InlineNoticeProps {
  text: string;
  action: string;
  onClick(): void;
}

/** Tells of tasks that aren't shown, and shows them. */
function InlineNotice({ text, action, onClick }: InlineNoticeProps) {
  return (
    <p className="inline-notice">
      {text}{' '}
      <button type="button" className="link-button" onClick={onClick}>
        {action}
      </button>
    </p>
  );
}

interface TaskListEmptyProps {
  /**
   * Inside `TaskListEmpty` this flag hides the imported function of the same name, which the page
   * calls to compute it.
   */
  isFiltered: boolean;
  /** Other periods hold tasks. */
  hasOthers: boolean;
  onClear(): void;
}

/**
 * Filters are checked first, because clearing them is then the useful step, whatever other periods
 * hold. In a past period the hint becomes `false`.
 */
function TaskListEmpty({ isFiltered, hasOthers, onClear }: TaskListEmptyProps) {
  const { isPast } = useWorkspacePeriod();
  if (isFiltered)
    return (
      <EmptyState title={uiTexts.task.noMatch}>
        <ClearFiltersButton onClear={onClear} />
      </EmptyState>
    );
  return (
    <EmptyState
      title={hasOthers ? uiTexts.task.emptyPeriod : uiTexts.task.empty}
      hint={!isPast && uiTexts.task.emptyHint}
    />
  );
}

export function WorkspaceTaskList() {
  const workspace = useWorkspace();
  const period = useWorkspacePeriod();
  // The grouping is kept apart from the filters, so clearing those leaves it as it is.
  const [grouping, setGrouping] = useKeptState<TaskGrouping>('grouping', () => 'time');
  const { filters, setFilter, query, searchesEverywhere, loadMore } = useTaskList();
  // Other callers pass `setFilter` a single key; this one passes the whole default set, so that
  // each filter in it is overwritten.
  const clearFilters = () => setFilter(DEFAULT_TASK_FILTERS);

  // The empty state needs both totals at zero: with 0 tasks in the period but 2 running through
  // it, the groups are still drawn. More rows are offered only while fewer are loaded than exist
  // and `loadMore` is there. Both notices stand outside that choice, so an empty list can still
  // point to tasks elsewhere.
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
            {list.items.length < list.total && loadMore && <MoreRowsButton onMore={loadMore} />}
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
