/*
 * Lists the cards of a column: first the counted tasks, then, under their own heading, those that
 * only run through the period. When more tasks exist than are loaded it ends with a button, or
 * with a plain note if the caller passes no `onMore`.
 */
import { memo } from 'react';
import './board-cards.css';
import '../../../ui/controls.css';
import { uiTexts } from '../../../texts/ui-texts';
import { BoardCard } from './board-card';
import type { BoardColumnTasks } from './load-board-column';

interface BoardCardsProps {
  tasks: BoardColumnTasks;
  onDropBefore(taskId: string, beforeId: string): void;
  /** Absent once the column is as long as it can get. */
  onMore?: (() => void) | undefined;
}

/** Drawn apart from its column, which changes whenever a task is dragged over it. */
export const BoardCards = memo(function BoardCards({ tasks, onDropBefore, onMore }: BoardCardsProps) {
  const { items, total, running } = tasks;
  // One sum covers both lists: totals of 20 and 42 against 20 and 30 loaded tasks give 62 > 50, so
  // more is offered although the first list is complete.
  const hasMore = total + running.total > items.length + running.items.length;
  return (
    <div className="board-cards">
      <ul className="board-cards__list">
        {items.map((task) => (
          <BoardCard key={task.id} task={task} onDropBefore={onDropBefore} />
        ))}
      </ul>
      {running.items.length > 0 && (
        <>
          <h3 className="board-cards__running">{uiTexts.board.running}</h3>
          <ul className="board-cards__list">
            {running.items.map((task) => (
              <BoardCard key={task.id} task={task} onDropBefore={onDropBefore} showSpan />
            ))}
          </ul>
        </>
      )}
      {hasMore &&
        (onMore ? (
          <button type="button" className="link-button board-cards__more" onClick={onMore}>
            {uiTexts.common.loadMore}
          </button>
        ) : (
          <p className="board-cards__more muted small">{uiTexts.board.more}</p>
        ))}
    </div>
  );
});
