/*
 * Draws a column heading that reports a click with its key and leaves the sorting, and the choice
 * of direction, to the owner of `sort`.
 */
import './lists.css';
import { Icon } from '../../ui/icon';

interface SortableHeaderProps<Key extends string> {
  name: string;
  /** Null for a column that nothing is sorted by. */
  sortKey: Key | null;
  /** The class of the cell. */
  look: string;
  sort: { key: Key; isAscending: boolean };
  onSort(key: Key): void;
}

export function SortableHeader<Key extends string>({
  name,
  sortKey,
  look,
  sort,
  onSort,
}: SortableHeaderProps<Key>) {
  // A null key never equals `sort.key`, so a column without sorting gets neither an arrow nor
  // aria-sort.
  const isActive = sort.key === sortKey;
  const direction = sort.isAscending ? 'ascending' : 'descending';
  return (
    <th scope="col" className={look} aria-sort={isActive ? direction : undefined}>
      {sortKey ? (
        <button type="button" className="sortable-header" onClick={() => onSort(sortKey)}>
          {name}
          {isActive && <Icon name={sort.isAscending ? 'up' : 'down'} size={12} />}
        </button>
      ) : (
        name
      )}
    </th>
  );
}
