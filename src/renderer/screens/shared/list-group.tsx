import type { Color } from '@qor/core/colors';
import { Children, type ReactNode, useId } from 'react';
import './lists.css';
import { classes } from '../../ui/classes';
import { ColorDot } from '../../ui/color-dot';

const HEADER_REM = 2.25;
const ROW_REM = 3;

interface ListGroupProps {
  /** Without one it is only a frame. */
  title?: string;
  color?: Color;
  showCount?: boolean;
  isAlert?: boolean;
  /** List items. */
  children: ReactNode;
}

/** Rows that belong together, under a title that stays in view while they scroll. */
export function ListGroup({ title, color, showCount = false, isAlert = false, children }: ListGroupProps) {
  const titleId = useId();
  const count = Children.count(children);
  return (
    <section
      className={classes('list-group', isAlert && 'list-group--alert')}
      // Reckoned while the group is out of sight. A property that its rows inherit would cost each of them a new style.
      style={{ containIntrinsicHeight: `auto ${HEADER_REM + count * ROW_REM}rem` }}
      aria-labelledby={title && titleId}
    >
      {title && (
        <header className="list-group__header">
          {color && <ColorDot color={color} />}
          <h2 id={titleId} className="list-group__title one-line">
            {title}
          </h2>
          {showCount && <span className="list-group__count">{count}</span>}
        </header>
      )}
      <ul>{children}</ul>
    </section>
  );
}
