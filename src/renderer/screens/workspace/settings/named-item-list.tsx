/*
 * Lays out rows above the form that adds one; clicks in the rows reach dropRepeatedClick in the
 * capture phase, before a button's own handler.
 */
import type { ReactNode } from 'react';
import './named-item-list.css';
import { dropRepeatedClick } from '../../shared/drop-repeated-click';

interface NamedItemListProps {
  rows: ReactNode;
  /** The form that adds a row. */
  children: ReactNode;
}

export function NamedItemList({ rows, children }: NamedItemListProps) {
  return (
    <div className="named-items">
      <ul className="named-items__rows" onClickCapture={dropRepeatedClick}>
        {rows}
      </ul>
      {children}
    </div>
  );
}
