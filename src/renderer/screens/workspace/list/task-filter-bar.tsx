import { useId, useState } from 'react';
import type { WorkspaceDetails } from '../../../../shared/records/workspaces';
import './task-filter-bar.css';
import { uiTexts } from '../../../texts/ui-texts';
import { Button } from '../../../ui/button';
import { Checkbox } from '../../../ui/checkbox';
import { classes } from '../../../ui/classes';
import { Icon } from '../../../ui/icon';
import { SearchInput } from '../../../ui/search-input';
import { activeFilterChips, type TaskFilterChip } from './task-filter-chips';
import { TaskFilterGrid } from './task-filter-grid';
import { isFiltered, type TaskFilters } from './task-filters';

export interface TaskFilterProps {
  filters: TaskFilters;
  setFilter(patch: Partial<TaskFilters>): void;
  workspace: WorkspaceDetails;
}

interface TaskFilterBarProps extends TaskFilterProps {
  onClear(): void;
}

export function TaskFilterBar({ filters, setFilter, workspace, onClear }: TaskFilterBarProps) {
  const gridId = useId();
  const [isOpen, setIsOpen] = useState(false);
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
          <Button variant="ghost" className="task-filter-bar__clear" onClick={onClear}>
            {uiTexts.task.clearFilters}
          </Button>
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
