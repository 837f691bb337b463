/*
 * Shows documents with their filters, a row of status counts and one of three views: months, table
 * or cards. `useArchive` holds the choices and turns them into a single list request; the
 * components below it only display its state and call its setters. Changing a choice changes the
 * payload, which is also the key of the query, so a new list is fetched and flows back through
 * `QueryView` to the chips and the result. The view itself is a saved setting and not part of that
 * state.
 */
import type { Color } from '@qor/core/colors';
import { DOCUMENT_SORTS, type DocumentSort } from '@qor/core/documents';
import { MAX_PAGE_SIZE } from '@qor/core/limits';
import { DOCUMENT_VIEWS } from '@qor/core/settings';
import type { ReactNode } from 'react';
import type { DocumentList, NamedStatusCount } from '../../../../shared/records/documents';
import type { DocumentTypeRecord } from '../../../../shared/records/workspaces';
import { Link } from '../../../ui/link';
import '../../shared/lists.css';
import './archive.css';
import { ipcClient } from '../../../client/ipc-client';
import { useUiStore } from '../../../client/ui-state';
import { useDebounced } from '../../../client/use-debounced';
import { useKeptState } from '../../../client/use-kept-state';
import { useQuery } from '../../../client/use-query';
import { useSettings } from '../../../client/use-settings';
import { uiTexts } from '../../../texts/ui-texts';
import { Button } from '../../../ui/button';
import { Checkbox } from '../../../ui/checkbox';
import { ColorDot } from '../../../ui/color-dot';
import { EmptyState } from '../../../ui/empty-state';
import { FilterSelect } from '../../../ui/filter-select';
import { Icon } from '../../../ui/icon';
import { IconButton } from '../../../ui/icon-button';
import { Select } from '../../../ui/inputs';
import { QueryView } from '../../../ui/query-view';
import { SEARCH_DELAY_MS, SearchInput } from '../../../ui/search-input';
import { Skeleton } from '../../../ui/skeleton';
import { ClearFiltersButton } from '../../shared/clear-filters-button';
import { IconToggleGroup } from '../../shared/icon-toggle-group';
import { MoreRowsButton } from '../../shared/load-more';
import { PeriodPicker } from '../../shared/period-picker';
import { ToggleChip } from '../../shared/toggle-chip';
import { usePeriod } from '../../shared/use-period';
import { statusBreakdown } from '../document-status';
import {
  archiveFilter,
  DEFAULT_DOCUMENT_SORT,
  DOCUMENT_FILTER_DEFAULTS,
  type DocumentFilters,
  type DocumentOrder,
  isSameStatusFilter,
  nextDocumentSort,
  type StatusFilter,
} from './archive-query';
import { DocumentExportMenu, DocumentImportButton } from './archive-transfer';
import { DocumentCardGrid, DocumentMonthList, DocumentTable } from './archive-views';

/**
 * Both the first limit and the step by which it grows: 50, 100, 150 and so on.
 */
const DOCUMENT_PAGE_SIZE = 50;
/**
 * More rows are fetched by asking again with a higher limit, so the list can't outgrow what one
 * request may return. From here on `loadMore` is `null` and a line of text takes the place of the
 * button.
 */
const DOCUMENT_SHOWN_LIMIT = MAX_PAGE_SIZE;

const texts = uiTexts.document;
/**
 * `as const` keeps each entry a pair of view and label; without it the type would be an array of
 * either.
 */
const VIEW_CHOICES = DOCUMENT_VIEWS.map((view) => [view, texts.views[view]] as const);

/** What the user has chosen to see, and the documents that answer it. */
function useArchive(workspaceId: string | undefined) {
  const view = useSettings().settings.documentView;
  const period = usePeriod('all');
  // These three are kept beyond the life of the component, so an archive that is opened again,
  // even after a lock, shows what was chosen before.
  const [filters, setFilters] = useKeptState('filters', () => DOCUMENT_FILTER_DEFAULTS);
  const [sort, setSort] = useKeptState('sort', () => DEFAULT_DOCUMENT_SORT);
  const [limit, setLimit] = useKeptState('limit', () => DOCUMENT_PAGE_SIZE);

  // Only the request waits for a pause in typing. The field itself shows `filters.search` at once.
  const search = useDebounced(filters.search, SEARCH_DELAY_MS);
  const filter = archiveFilter({ ...filters, search }, workspaceId, period.bounds);
  // Months follow each other by date, whatever the table was sorted by.
  const { key, isAscending } = view === 'list' ? DEFAULT_DOCUMENT_SORT : sort;
  // The limit belongs to the payload, and so to the query key below; without it a press on the
  // button for more would fetch nothing.
  const payload = { ...filter, sort: key, isAscending, limit };
  // The payload is a new object on each render, so its text serves as the key: equal choices give
  // an equal text.
  const query = useQuery(() => ipcClient.documents.list(payload), JSON.stringify(payload));

  // Every change of a filter starts again at 50 rows. Otherwise a list that had grown to 400 would
  // ask for 400 rows of the new selection as well. The patch is merged into the latest state, so
  // two changes in a row don't undo each other.
  function setFilter(patch: Partial<DocumentFilters>): void {
    setFilters((before) => ({ ...before, ...patch }));
    setLimit(DOCUMENT_PAGE_SIZE);
  }

  // `isFiltered` takes any truthy filter for a choice of the user, so the default of each filter
  // must be falsy. A truthy default would make an archive without documents offer to clear its
  // filters. `sort` is the order chosen for the table and the cards, even while the months are
  // shown and requested by date.
  return {
    period,
    filters,
    setFilter,
    filter,
    // A search that was just emptied still stands behind the list on screen.
    isFiltered: period.bounds !== null || search !== '' || Object.values(filters).some(Boolean),
    // The period is held apart from the filters and needs its own reset. The order is left as it
    // is, and the limit goes back to 50 through `setFilter`.
    clearFilters(): void {
      setFilter(DOCUMENT_FILTER_DEFAULTS);
      period.setUnit('all');
    },
    sort,
    setSort,
    query,
    loadMore: limit < DOCUMENT_SHOWN_LIMIT ? () => setLimit(limit + DOCUMENT_PAGE_SIZE) : null,
  };
}

interface DocumentArchiveProps {
  /** Without one it holds the documents of all workspaces. */
  workspaceId?: string;
  /**
   * The type filter is left out when there are none.
   */
  types?: readonly DocumentTypeRecord[];
  /** Stands among the filters. */
  scope?: ReactNode;
}

/**
 * `workspaceId` decides more than the filter. Only with one are there a link to its templates and
 * a button for importing, as both need to know the workspace. Without one, each document is shown
 * with its workspace, and the dialog for a new document is opened with none given.
 */
export function DocumentArchive({ workspaceId, types = [], scope }: DocumentArchiveProps) {
  const openDialog = useUiStore((state) => state.openDialog);
  const archive = useArchive(workspaceId);
  const { filters, setFilter, query } = archive;
  return (
    <div className="list-screen">
      <div className="list-screen__row">
        <PeriodPicker period={archive.period} allowAll />
        <div className="list-screen__end">
          {workspaceId && (
            <Link to={`/w/${workspaceId}/templates`} className="button button--secondary archive__link">
              <Icon name="template" />
              {uiTexts.template.fromTemplate}
            </Link>
          )}
          <DocumentExportMenu filter={archive.filter} total={query.data?.total ?? 0} />
          {workspaceId && <DocumentImportButton workspaceId={workspaceId} typeId={filters.typeId} />}
          <Button onClick={() => openDialog('newDocument', workspaceId ? { workspaceId } : {})}>
            <Icon name="plus" />
            {texts.add}
          </Button>
        </div>
      </div>
      <div className="list-screen__row">
        <SearchInput
          label={texts.searchPlaceholder}
          value={filters.search}
          onChange={(search) => setFilter({ search })}
        />
        {scope}
        {types.length > 0 && (
          <FilterSelect
            label={texts.anyType}
            options={types.map(({ id, name }) => [id, name])}
            value={filters.typeId}
            onChange={(typeId) => setFilter({ typeId })}
          />
        )}
        <Checkbox
          label={texts.expiringOnly}
          checked={filters.expiringOnly}
          onChange={({ target }) => setFilter({ expiringOnly: target.checked })}
        />
      </div>
      <QueryView query={query} skeleton={<Skeleton style={{ height: '16rem' }} />}>
        {(list) => (
          <>
            <DocumentStatusChips
              named={list.named}
              value={filters.status}
              onChange={(status) => setFilter({ status })}
            />
            <ArchiveResult list={list} archive={archive} showWorkspace={!workspaceId} />
          </>
        )}
      </QueryView>
    </div>
  );
}

interface ArchiveResultProps {
  list: DocumentList;
  /**
   * The result of the hook is passed on whole, so that this component and the filters above work
   * on the same state. Calling `useArchive` a second time would start a second query.
   */
  archive: ReturnType<typeof useArchive>;
  showWorkspace: boolean;
}

/**
 * Compares the loaded rows with the total to decide what follows the list. With 120 matches, the
 * limits 50 and 100 leave the button for more in place; at 150 all 120 are there and it goes. If
 * rows are still missing when `loadMore` is `null`, the text says how many are shown.
 */
function ArchiveResult({ list: { items, total }, archive, showWorkspace }: ArchiveResultProps) {
  const { settings, update } = useSettings();
  const { sort, setSort, loadMore } = archive;
  const view = settings.documentView;
  // Nothing found without a filter means that the archive is empty, so a hint helps more than a
  // way to clear filters. This check has to come before the next one, which takes every other
  // total of 0.
  if (total === 0 && !archive.isFiltered) return <EmptyState title={texts.empty} hint={texts.emptyHint} />;
  if (total === 0) {
    return (
      <EmptyState title={texts.noMatch}>
        <ClearFiltersButton onClear={archive.clearFilters} />
      </EmptyState>
    );
  }
  return (
    <>
      <div className="list-screen__row">
        <p className="muted">{texts.count(total)}</p>
        <div className="list-screen__end">
          {view === 'cards' && <DocumentSortControl sort={sort} onChange={setSort} />}
          <IconToggleGroup
            label={texts.view}
            items={VIEW_CHOICES}
            value={view}
            onChange={(documentView) => update({ documentView })}
          />
        </div>
      </div>
      {view === 'list' && <DocumentMonthList items={items} showWorkspace={showWorkspace} />}
      {view === 'table' && (
        <DocumentTable items={items} showWorkspace={showWorkspace} sort={sort} onSort={setSort} />
      )}
      {view === 'cards' && <DocumentCardGrid items={items} showWorkspace={showWorkspace} />}
      {items.length < total &&
        (loadMore ? (
          <MoreRowsButton onMore={loadMore} />
        ) : (
          <p className="muted">{uiTexts.report.truncated(items.length)}</p>
        ))}
    </>
  );
}

interface DocumentStatusChipsProps {
  named: readonly NamedStatusCount[];
  /**
   * `null` stands for any status.
   */
  value: StatusFilter | null;
  onChange(value: StatusFilter | null): void;
}

/**
 * Pressing the chosen chip again chooses the same status again; the way back to all of them is the
 * first chip.
 */
function DocumentStatusChips({ named, value, onChange }: DocumentStatusChipsProps) {
  // Compared by content, because the object for a chip is built anew on each render. Name and
  // status both matter: two names may share one status.
  const isChosen = (status: StatusFilter) => value !== null && isSameStatusFilter(status, value);
  // The chosen one stays in view when nothing has it any more: it is why the list is empty.
  const counts = value && !named.some(isChosen) ? [...named, { ...value, color: null, total: 0 }] : named;
  // The count on the first chip: 200 and 1000 give 1200. The chosen status that may have been
  // added above has a total of 0 and would not change the sum.
  const all = named.reduce((sum, { total }) => sum + total, 0);
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out as a row of its parent
    <div role="group" aria-label={texts.status} className="archive__statuses">
      <StatusChip text={texts.anyStatus} total={all} isOn={!value} onClick={() => onChange(null)} />
      {statusBreakdown(counts).map(({ key, status, name, ...chip }) => (
        <StatusChip
          key={key}
          {...chip}
          isOn={isChosen({ status, name })}
          onClick={() => onChange({ status, name })}
        />
      ))}
    </div>
  );
}

interface StatusChipProps {
  text: string;
  /**
   * The chip for any status has none, and then no dot is drawn.
   */
  color?: Color;
  total: number;
  isOn: boolean;
  onClick(): void;
}

/**
 * What is left in `toggle`, the pressed state and the click, goes to `ToggleChip` unchanged.
 */
function StatusChip({ text, color, total, ...toggle }: StatusChipProps) {
  return (
    <ToggleChip {...toggle}>
      {color && <ColorDot color={color} />}
      <span className="one-line">{text}</span> <span className="archive__status-count figures">{total}</span>
    </ToggleChip>
  );
}

interface DocumentSortControlProps {
  sort: DocumentOrder;
  onChange(sort: DocumentOrder): void;
}

/**
 * Stands in for the column headers, which the cards don't have. Both controls go through
 * `nextDocumentSort`: the select passes `null` as the present order, so the new key starts in its
 * own direction, while the button passes the present order with its own key, which turns it round.
 * From title ascending, the button leads to title descending, and choosing the type leads to type
 * ascending.
 */
function DocumentSortControl({ sort, onChange }: DocumentSortControlProps) {
  return (
    <div className="archive__sort">
      <Select
        aria-label={texts.sort}
        value={sort.key}
        onChange={({ target }) => onChange(nextDocumentSort(null, target.value as DocumentSort))}
      >
        {DOCUMENT_SORTS.map((key) => (
          <option key={key} value={key}>
            {texts.sorts[key]}
          </option>
        ))}
      </Select>
      <IconButton
        icon={sort.isAscending ? 'up' : 'down'}
        label={sort.isAscending ? texts.ascending : texts.descending}
        onClick={() => onChange(nextDocumentSort(sort, sort.key))}
      />
    </div>
  );
}
