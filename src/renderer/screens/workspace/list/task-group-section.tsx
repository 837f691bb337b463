import { useId } from 'react';
import './task-group-section.css';
import { classes } from '../../../ui/classes';
import { ColorDot } from '../../../ui/color-dot';
import type { TaskGroup } from './task-groups';
import { WorkspaceTaskRow } from './workspace-task-row';

const HEADER_REM = 2.25;
const ROW_REM = 3;

interface TaskGroupSectionProps {
  group: TaskGroup;
  /** Off while some tasks of the group may not be loaded yet. */
  showCount: boolean;
}

export function TaskGroupSection({ group, showCount }: TaskGroupSectionProps) {
  const titleId = useId();
  const { key, title, color, items, showSpan } = group;
  return (
    <section
      className="task-group"
      // Reckoned while the group is out of sight. A property that its rows inherit would cost each of them a new style.
      style={{ containIntrinsicHeight: `auto ${HEADER_REM + items.length * ROW_REM}rem` }}
      aria-labelledby={title && titleId}
    >
      {title && (
        <header className={classes('task-group__header', key === 'overdue' && 'task-group__header--overdue')}>
          {color && <ColorDot color={color} />}
          <h2 id={titleId} className="task-group__title one-line">
            {title}
          </h2>
          {showCount && <span className="task-group__count">{items.length}</span>}
        </header>
      )}
      <ul>
        {items.map((task) => (
          <WorkspaceTaskRow key={task.id} task={task} showSpan={showSpan} />
        ))}
      </ul>
    </section>
  );
}
