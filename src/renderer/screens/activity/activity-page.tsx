/*
 * Shows the activity history under a bar of filters, grouped by day and growing on demand. The
 * workspace lives in the address, the other filters in the feed's state; the feed merges them into
 * one filter object that drives both the list and the export. A change to that object returns the
 * list to its first page, while loading more asks again with a higher limit. The list stops
 * growing at a fixed number and then suggests narrowing the filter instead.
 */
import { ACTIVITY_GROUP_NAMES, type ActivityGroup, ActivitySubject } from '@qor/core/activity';
import { dayOf } from '@qor/core/dates';
import { formatFullDate, formatTime } from '@qor/core/formats';
import { type ReactNode, useState } from 'react';
import { useSearchParams } from 'react-router';
import type { ActivityEntry } from '../../../shared/records/activity';
import '../shared/lists.css';
import './activity.css';
import { grouped } from '@qor/core/item-lists';
import { useAppState } from '../../client/app-state';
import { ipcClient } from '../../client/ipc-client';
import { useDebounced } from '../../client/use-debounced';
import { useKeptState } from '../../client/use-kept-state';
import { useQuery } from '../../client/use-query';
import { uiTexts } from '../../texts/ui-texts';
import { EmptyState } from '../../ui/empty-state';
import { FilterSelect } from '../../ui/filter-select';
import { Icon } from '../../ui/icon';
import { Link } from '../../ui/link';
import { QueryView } from '../../ui/query-view';
import { SEARCH_DELAY_MS, SearchInput } from '../../ui/search-input';
import { SegmentedControl } from '../../ui/segmented-control';
import { Skeleton } from '../../ui/skeleton';
import { ClearFiltersButton } from '../shared/clear-filters-button';
import { ListGroup } from '../shared/list-group';
import { MoreRowsButton } from '../shared/load-more';
import { PeriodPicker } from '../shared/period-picker';
import { usePeriod } from '../shared/use-period';
import { ActivityExportMenu, type ActivityFilter } from './activity-export';
import { ActivityItem } from './activity-item';

/**
 * Both the first limit and the step by which it grows.
 */
const ACTIVITY_PAGE_SIZE = 50;
/**
 * Bounds what is shown on screen; the export sets its own limit.
 */
const ACTIVITY_SHOWN_LIMIT = 500;

/** "" is any. */
interface ActivityFilters {
  search: string;
  subject: ActivitySubject | '';
  group: ActivityGroup | '';
}

/**
 * Shared as the starting value and as what clearing returns to, so it is frozen; changes are made
 * on copies.
 */
const ACTIVITY_FILTER_DEFAULTS: ActivityFilters = Object.freeze({ search: '', subject: '', group: '' });

const texts = uiTexts.activity;

/**
 * The empty choice comes first and stands for any subject, matching the "" in the filters.
 */
const SUBJECT_CHOICES = [
  ['', texts.anySubject] as const,
  ...Object.values(ActivitySubject).map((subject) => [subject, texts.subjects[subject]] as const),
];
const GROUP_CHOICES = ACTIVITY_GROUP_NAMES.map((group) => [group, texts.groups[group]] as const);

/** What was done to tasks and documents. The workspace stands in the address, so that a dashboard can lead here. */
export function ActivityPage() {
  const [search, setSearch] = useSearchParams();
  // A missing parameter becomes "", which means all workspaces from here on.
  const workspaceId = search.get('workspace') ?? '';
  return (
    <>
      <header className="activity-header">
        <Link to={workspaceId ? `/w/${workspaceId}` : '/'} className="activity-header__back">
          <Icon name="left" size={13} />
          {texts.back}
        </Link>
        <h1>{texts.title}</h1>
      </header>
      <ActivityFeed
        workspaceId={workspaceId}
        onChangeWorkspace={(workspace) => setSearch(workspace ? { workspace } : {}, { replace: true })}
      />
    </>
  );
}

interface WorkspaceChoice {
  /** "" for all. */
  workspaceId: string;
  onChangeWorkspace(workspaceId: string): void;
}

/** The entries of a filter, a page at a time. Another filter starts with one page again. */
function useActivity(filter: ActivityFilter) {
  // The filter is built anew on each render, so it is compared by content. That works because its
  // fields are always added in the same order.
  const key = JSON.stringify(filter);
  // The limit is kept with the filter it belongs to, so a limit grown under another filter can be
  // recognised as stale.
  const [grown, setGrown] = useState({ key, limit: ACTIVITY_PAGE_SIZE });
  // Set while rendering, so React renders again at once and drops this pass. Without it, a list
  // grown to 500 would ask for 500 entries of the next filter as well.
  if (grown.key !== key) setGrown({ key, limit: ACTIVITY_PAGE_SIZE });
  const { limit } = grown;
  // Growing asks for the whole list again with a larger limit instead of appending a page. The
  // limit is part of the key, so 50 and 100 count as different queries.
  const query = useQuery(() => ipcClient.activity.list({ ...filter, limit }), `${key}:${limit}`);
  return { query, limit, loadMore: () => setGrown({ key, limit: limit + ACTIVITY_PAGE_SIZE }) };
}

function ActivityFeed({ workspaceId, onChangeWorkspace }: WorkspaceChoice) {
  // Undefined when the address names no known workspace; the export then uses the text for all
  // workspaces as its scope.
  const workspace = useAppState(({ workspaces }) => workspaces.find(({ id }) => id === workspaceId));
  const period = usePeriod('all');
  const [filters, setFilters] = useKeptState('filters', () => ACTIVITY_FILTER_DEFAULTS);
  const { subject, group } = filters;
  // Only the typed text is delayed, to spare a request per keystroke. The input itself shows
  // `filters.search` without delay.
  const search = useDebounced(filters.search, SEARCH_DELAY_MS);
  // Spreading an empty string or undefined adds nothing, so unset filters leave no key behind.
  // With the workspace office and nothing else chosen, this is just { workspaceId: 'office' }. The
  // count of keys below depends on that.
  const filter: ActivityFilter = {
    ...(workspaceId && { workspaceId }),
    ...(subject && { subject }),
    ...(group && { group }),
    ...(period.bounds && { period: period.bounds }),
    ...(search && { search }),
  };
  const { query, limit, loadMore } = useActivity(filter);
  // The typed text is checked as well, because it enters `filter` only after the delay; the clear
  // button can thus appear with the first letter.
  const isFiltered = Object.keys(filter).length > 0 || filters.search !== '';

  // The period and the workspace are held outside the filters' state, so each needs its own reset.
  function clearFilters(): void {
    setFilters(ACTIVITY_FILTER_DEFAULTS);
    period.setUnit('all');
    onChangeWorkspace('');
  }

  return (
    <div className="list-screen">
      <div className="list-screen__row">
        <PeriodPicker period={period} allowAll />
        <div className="list-screen__end">
          <ActivityExportMenu filter={filter} scope={workspace?.name ?? texts.anyWorkspace} />
        </div>
      </div>
      <ActivityFilterBar
        filters={filters}
        setFilter={(patch) => setFilters({ ...filters, ...patch })}
        workspaceId={workspaceId}
        onChangeWorkspace={onChangeWorkspace}
      >
        {isFiltered && <ClearFiltersButton variant="ghost" onClear={clearFilters} />}
      </ActivityFilterBar>
      <QueryView query={query} skeleton={<Skeleton style={{ height: '16rem' }} />}>
        {({ items, hasMore }) =>
          items.length === 0 ? (
            <EmptyState title={isFiltered ? texts.noMatch : texts.empty} />
          ) : (
            <>
              <p className="muted">{texts.count(items.length, hasMore)}</p>
              <ActivityDayGroups items={items} showWorkspace={!workspaceId} />
              {hasMore && <ActivityLoadMore limit={limit} onMore={loadMore} />}
            </>
          )
        }
      </QueryView>
    </div>
  );
}

interface ActivityFilterBarProps extends WorkspaceChoice {
  filters: ActivityFilters;
  /**
   * Takes just the changed fields; the feed merges them over the current filters.
   */
  setFilter(patch: Partial<ActivityFilters>): void;
  children: ReactNode;
}

function ActivityFilterBar({
  filters,
  setFilter,
  workspaceId,
  onChangeWorkspace,
  children,
}: ActivityFilterBarProps) {
  // Archived workspaces are hidden, except the chosen one: a link may lead to it, and the select
  // needs an option for its value.
  const workspaces = useAppState((state) => state.workspaces).filter(
    ({ id, isArchived }) => !isArchived || id === workspaceId,
  );
  return (
    <div className="list-screen__row">
      <SearchInput label={texts.search} value={filters.search} onChange={(search) => setFilter({ search })} />
      <SegmentedControl
        label={texts.subject}
        items={SUBJECT_CHOICES}
        value={filters.subject}
        onChange={(subject) => setFilter({ subject })}
      />
      <FilterSelect
        label={texts.anyGroup}
        options={GROUP_CHOICES}
        value={filters.group}
        onChange={(group) => setFilter({ group: group as ActivityFilters['group'] })}
      />
      <FilterSelect
        label={texts.anyWorkspace}
        options={workspaces.map(({ id, name }) => [id, name])}
        value={workspaceId}
        onChange={onChangeWorkspace}
      />
      {children}
    </div>
  );
}

/**
 * Days are taken from the instant of creation, so entries share a group when they fall on the same
 * calendar day.
 */
const groupByCreatedDay = (entries: readonly ActivityEntry[]) =>
  grouped(entries, ({ createdAt }) => dayOf(createdAt));

function ActivityDayGroups({
  items,
  showWorkspace,
}: {
  items: readonly ActivityEntry[];
  showWorkspace: boolean;
}) {
  // The heading carries the date, so the rows are given the formatter for the time alone. It is an
  // imported function and stays the same between renders, which lets the memoized rows be skipped.
  return groupByCreatedDay(items).map(([day, entries]) => (
    <ListGroup key={day} title={formatFullDate(day)}>
      {entries.map((item) => (
        <ActivityItem key={item.id} item={item} showWorkspace={showWorkspace} formatTime={formatTime} />
      ))}
    </ListGroup>
  ));
}

function ActivityLoadMore({ limit, onMore }: { limit: number; onMore(): void }) {
  // Compares the limit asked for, not the rows received. It is reached only when more entries
  // exist, so a list that ends at exactly 500 shows neither the note nor the button.
  if (limit >= ACTIVITY_SHOWN_LIMIT)
    return <p className="list-screen__more muted">{texts.narrow(ACTIVITY_SHOWN_LIMIT)}</p>;
  return <MoreRowsButton onMore={onMore} />;
}
