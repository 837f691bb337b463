/*
 * Draws the filters of a task list: the search and two checkboxes in a row, the others in a grid
 * that a button opens and shuts. The parent holds the filters, and each control sends it a patch
 * through setFilter. While the grid is shut, the filters chosen in it show as chips, each carrying
 * the patch that takes its filter away. The only state kept here is whether the grid is open.
 */
import { TASK_TERMS } from '@qor/core/tasks';
import { useId, useState } from 'react';
import type { WorkspaceDetails } from '../../../../shared/records/workspaces';
import { uiTexts } from '../../../texts/ui-texts';
import { Button } from '../../../ui/button';
import { Checkbox } from '../../../ui/checkbox';
import { classes } from '../../../ui/classes';
import { FilterSelect } from '../../../ui/filter-select';
import { Icon } from '../../../ui/icon';
import { SearchInput } from '../../../ui/search-input';
import { ClearFiltersButton } from '../../shared/clear-filters-button';
import { isFiltered, type TaskFilters } from './task-filters';
import './task-list.css';

interface TaskFilterChip {
  key: string;
  label: string;
  /** Takes the filter away. */
  reset: Partial<TaskFilters>;
}

/**
 * Undefined for an id that no record has. A filter whose record is gone therefore gets no label,
 * and without a label no chip.
 */
const nameOf = (records: readonly { id: string; name: string }[], id: string | undefined) =>
  records.find((record) => record.id === id)?.name;

/** The chosen filters in words. What is no longer in the workspace has none. */
function activeFilterChips(filters: TaskFilters, workspace: WorkspaceDetails): TaskFilterChip[] {
  const { statusId, priority, term, tagId, options } = filters;
  // One candidate per filter, whether set or not; a falsy label marks those to leave out. Priority
  // is a string, so '0' counts as set and still gets its chip.
  const chips: [key: string, label: string | undefined, reset: Partial<TaskFilters>][] = [
    ['status', nameOf(workspace.statuses, statusId), { statusId: '' }],
    ['priority', priority && uiTexts.task.priorities[Number(priority)], { priority: '' }],
    ['term', term && uiTexts.task.terms[term], { term: '' }],
    ['tag', nameOf(workspace.tags, tagId), { tagId: '' }],
    ...workspace.classifications.map(({ id, name, options: choices }): (typeof chips)[number] => {
      // Splits this classification's choice from the rest, so the reset keeps the others. With
      // options { a: '1', b: '2' } and the id 'a', the reset is { options: { b: '2' } }.
      const { [id]: chosen, ...others } = options;
      const option = nameOf(choices, chosen);
      return [id, option && `${name}: ${option}`, { options: others }];
    }),
  ];
  // Dropping and mapping in one step also narrows the label from possibly undefined to string.
  return chips.flatMap(([key, label, reset]) => (label ? [{ key, label, reset }] : []));
}

type Choices = readonly (readonly [value: string, text: string])[];

/**
 * The position in the text list is the value, as a string: the first name has '0'. The chips turn
 * it back with Number to find the name, so both rely on the same order.
 */
const PRIORITY_CHOICES: Choices = uiTexts.task.priorities.map((name, priority) => [String(priority), name]);
const TERM_CHOICES: Choices = TASK_TERMS.map((term) => [term, uiTexts.task.terms[term]]);

const choicesOf = (records: readonly { id: string; name: string }[]): Choices =>
  records.map(({ id, name }) => [id, name]);

function TaskFilterGrid({ id, filters, setFilter, workspace }: TaskFilterProps & { id: string }) {
  const { statuses, tags, classifications } = workspace;

  // The patch carries the whole options object, so the choices of the other classifications are
  // copied into it. An empty optionId takes the key out instead of storing an empty choice:
  // clearing 'a' in { a: '1', b: '2' } sends { b: '2' }.
  function chooseOption(classificationId: string, optionId: string): void {
    const { [classificationId]: _, ...others } = filters.options;
    setFilter({ options: optionId ? { ...others, [classificationId]: optionId } : others });
  }

  return (
    <div id={id} className="task-filter-grid">
      <FilterSelect
        label={uiTexts.task.anyStatus}
        value={filters.statusId}
        options={choicesOf(statuses)}
        onChange={(statusId) => setFilter({ statusId })}
      />
      <FilterSelect
        label={uiTexts.task.anyPriority}
        value={filters.priority}
        options={PRIORITY_CHOICES}
        onChange={(priority) => setFilter({ priority: priority as TaskFilters['priority'] })}
      />
      <FilterSelect
        label={uiTexts.task.anyTerm}
        value={filters.term}
        options={TERM_CHOICES}
        onChange={(term) => setFilter({ term: term as TaskFilters['term'] })}
      />
      {tags.length > 0 && (
        <FilterSelect
          label={uiTexts.task.anyTag}
          value={filters.tagId}
          options={choicesOf(tags)}
          onChange={(tagId) => setFilter({ tagId })}
        />
      )}
      {classifications.map((classification) => (
        <FilterSelect
          key={classification.id}
          label={uiTexts.task.anyOption(classification.name)}
          value={filters.options[classification.id] ?? ''}
          options={choicesOf(classification.options)}
          onChange={(optionId) => chooseOption(classification.id, optionId)}
        />
      ))}
    </div>
  );
}

interface TaskFilterProps {
  filters: TaskFilters;
  /**
   * Takes just the fields that change; the parent has to keep the rest.
   */
  setFilter(patch: Partial<TaskFilters>): void;
  workspace: WorkspaceDetails;
}

interface TaskFilterBarProps extends TaskFilterProps {
  onClear(): void;
}

export function TaskFilterBar({ filters, setFilter, workspace, onClear }: TaskFilterBarProps) {
  const gridId = useId();
  // Shut at first, so filters that are already set show up as chips.
  const [isOpen, setIsOpen] = useState(false);
  // Needed even while the grid is open, because the button shows their number and is highlighted
  // by them. Search and the two checkboxes have no chip and aren't counted, as they are in view
  // anyway.
  const chips = activeFilterChips(filters, workspace);
  return (
    <>
      <div className="list-screen__row">
        <SearchInput
          label={uiTexts.task.filterPlaceholder}
          value={filters.search}
          onChange={(search) => setFilter({ search })}
        />
        <Checkbox
          label={uiTexts.task.openOnly}
          checked={filters.openOnly}
          onChange={({ target }) => setFilter({ openOnly: target.checked })}
        />
        <Checkbox
          label={uiTexts.task.overdueOnly}
          checked={filters.overdueOnly}
          onChange={({ target }) => setFilter({ overdueOnly: target.checked })}
        />
        {isFiltered(filters) && (
          <ClearFiltersButton variant="ghost" className="task-filter-bar__clear" onClear={onClear} />
        )}
        <Button
          variant="secondary"
          className={classes(
            'task-filter-bar__toggle',
            (isOpen || chips.length > 0) && 'task-filter-bar__toggle--on',
          )}
          aria-expanded={isOpen}
          aria-controls={isOpen ? gridId : undefined}
          onClick={() => setIsOpen(!isOpen)}
        >
          <Icon name="filter" size={18} />
          {uiTexts.task.moreFilters}
          {chips.length > 0 && <span className="figures">{chips.length}</span>}
        </Button>
      </div>
      {isOpen && <TaskFilterGrid id={gridId} filters={filters} setFilter={setFilter} workspace={workspace} />}
      {!isOpen && chips.length > 0 && (
        <ul className="task-filter-chips" aria-label={uiTexts.task.chosenFilters}>
          {chips.map((chip) => (
            <FilterChip key={chip.key} chip={chip} onDrop={() => setFilter(chip.reset)} />
          ))}
        </ul>
      )}
    </>
  );
}

/**
 * The label may be cut to one line, so the tooltip and the accessible name give it in full within
 * the words for dropping it.
 */
function FilterChip({ chip: { label }, onDrop }: { chip: TaskFilterChip; onDrop(): void }) {
  return (
    <li>
      <button
        type="button"
        className="task-filter-chip"
        aria-label={uiTexts.task.dropFilter(label)}
        title={uiTexts.task.dropFilter(label)}
        onClick={onDrop}
      >
        <span className="one-line">{label}</span>
        <Icon name="close" size={12} />
      </button>
    </li>
  );
}
