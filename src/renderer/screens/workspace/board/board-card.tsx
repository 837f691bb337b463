/*
 * Draws one task of the board as a list item that can be dragged and can also take a drop. A drag
 * carries the id of the task; a drop of another task is reported upward with both ids, and the
 * move itself is left to the column. The title is a button that opens the task through the UI
 * store.
 */
import { StatusCategory } from '@qor/core/tasks';
import { memo } from 'react';
import type { TaskRecord } from '../../../../shared/records/tasks';
import './board-card.css';
import { useUiStore } from '../../../client/ui-state';
import { classes } from '../../../ui/classes';
import { TaskDoneToggle } from '../../tasks/task-done-toggle';
import { PriorityLabel, TaskDueLabel, TaskMeta, TaskOptions } from '../../tasks/task-labels';
import { startTaskDrag, useTaskDrop } from './task-drag';

interface BoardCardProps {
  task: TaskRecord;
  /** Another task was dropped on this one. */
  onDropBefore(taskId: string, beforeId: string): void;
  showSpan?: boolean;
}

/**
 * Drawn again only when a prop or its own state changes, so callers should pass the same
 * `onDropBefore` function each time.
 */
export const BoardCard = memo(function BoardCard({ task, onDropBefore, showSpan = false }: BoardCardProps) {
  const openTask = useUiStore((state) => state.openTask);
  const { id, title, statusCategory } = task;
  const { isOver, dropProps } = useTaskDrop((taskId) => {
    // useTaskDrop stops the event before it calls this, so a card let go on itself doesn't fall
    // through to the column and end up last.
    if (taskId !== id) onDropBefore(taskId, id);
  });
  return (
    <li
      className={classes('board-card', isOver && 'board-card--over')}
      draggable
      onDragStart={(event) => startTaskDrag(event, id)}
      {...dropProps}
    >
      <TaskDoneToggle task={task} />
      <div className="board-card__text">
        <button
          type="button"
          className={classes(
            'board-card__title',
            statusCategory === StatusCategory.DONE && 'board-card__title--done',
          )}
          onClick={() => openTask(id)}
        >
          {title}
        </button>
        <div className="board-card__facts">
          <TaskDueLabel task={task} showSpan={showSpan} />
          <PriorityLabel priority={task.priority} />
          <TaskOptions task={task} />
          <TaskMeta task={task} />
        </div>
      </div>
    </li>
  );
});
