/*
 * Draws one status of a workspace as a column that loads its tasks, takes drops and offers more
 * cards up to a limit. The request is made from the status, the chosen period and the limit, and a
 * change to it loads the column again. Drops on a card and drops beside the cards meet in
 * moveBefore, which sends the task to this column's status.
 */
import { StatusCategory } from '@qor/core/tasks';
import { useCallback, useState } from 'react';
import type { TaskStatusRecord } from '../../../../shared/records/workspaces';
import './board-column.css';
import { useQuery } from '../../../client/use-query';
import { classes } from '../../../ui/classes';
import { ColorDot } from '../../../ui/color-dot';
import { QueryView } from '../../../ui/query-view';
import { useTaskActions } from '../../tasks/use-task-actions';
import { QuickAddTask } from '../list/quick-add-task';
import { useWorkspacePeriod } from '../workspace-context';
import { BoardCards } from './board-cards';
import { loadBoardColumn } from './load-board-column';
import { useTaskDrop } from './task-drag';

const PAGE_SIZE = 30;
/**
 * Holds for the counted and the running list separately, as both are asked for with the same
 * limit.
 */
const MAX_CARDS = 300;

interface BoardColumnProps {
  workspaceId: string;
  status: TaskStatusRecord;
}

export function BoardColumn({
  workspaceId,
  status: { id: statusId, name, color, category },
}: BoardColumnProps) {
  const { bounds } = useWorkspacePeriod();
  const { move } = useTaskActions();
  const [limit, setLimit] = useState(PAGE_SIZE);
  const isDone = category === StatusCategory.DONE;
  const request = {
    workspaceId,
    statusId,
    parentId: null,
    ...(bounds && { period: bounds }),
    sort: isDone ? ('updated' as const) : ('manual' as const),
    limit,
  };
  // The text of the request is the key because the object itself is new on each render.
  const query = useQuery(() => loadBoardColumn(request, isDone), JSON.stringify(request));
  // Has to keep its identity while `isOver` changes, or the memo around the cards would be of no
  // use during a drag.
  const moveBefore = useCallback(
    (taskId: string, beforeId: string | null) => void move(taskId, statusId, beforeId),
    [move, statusId],
  );
  const loadMore = useCallback(() => setLimit((before) => before + PAGE_SIZE), []);
  // A card stops the drops it takes, so this one means the end of the column: null stands for
  // "before no other task".
  const { isOver, dropProps } = useTaskDrop((taskId) => moveBefore(taskId, null));

  return (
    <section
      className={classes('board-column', isOver && 'board-column--over')}
      aria-label={name}
      {...dropProps}
    >
      <header className="board-column__header">
        <ColorDot color={color} />
        <h2 className="board-column__name one-line" title={name}>
          {name}
        </h2>
        {query.data && (
          <span className="board-column__count">{query.data.total + query.data.running.total}</span>
        )}
      </header>
      <QuickAddTask workspaceId={workspaceId} statusId={statusId} />
      <QueryView query={query}>
        {(tasks) => (
          <BoardCards
            tasks={tasks}
            onDropBefore={moveBefore}
            onMore={limit < MAX_CARDS ? loadMore : undefined}
          />
        )}
      </QueryView>
    </section>
  );
}
