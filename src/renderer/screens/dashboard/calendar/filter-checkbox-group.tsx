/*
 * Draws a titled set of checkboxes, one per filter item, with its color and its number of tasks.
 * It keeps no state: a click only reports the id, and the box changes once the caller passes a new
 * hidden list.
 */
import './filter-checkbox-group.css';
import { ColorDot } from '../../../ui/color-dot';
import type { FilterItem } from './calendar-filters';

interface FilterCheckboxGroupProps<Id> {
  title: string;
  items: readonly FilterItem<Id>[];
  hidden: readonly Id[];
  /**
   * An id without an entry is shown with the count 0.
   */
  counts: ReadonlyMap<Id, number>;
  onToggle(id: Id): void;
}

/** What is checked is shown. */
export function FilterCheckboxGroup<Id extends string | number>({
  title,
  items,
  hidden,
  counts,
  onToggle,
}: FilterCheckboxGroupProps<Id>) {
  // Without items not even the title is drawn.
  if (items.length === 0) return null;
  return (
    <fieldset className="filter-group">
      <legend className="filter-group__title">{title}</legend>
      {items.map(({ id, name, color }) => (
        <label key={id} className="filter-group__item">
          <input type="checkbox" checked={!hidden.includes(id)} onChange={() => onToggle(id)} />
          {color && <ColorDot color={color} />}
          <span className="filter-group__name one-line" title={name}>
            {name}
          </span>
          <span className="filter-group__count">{counts.get(id) ?? 0}</span>
        </label>
      ))}
    </fieldset>
  );
}
