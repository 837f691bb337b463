/*
 * Draws a workspace as a board with a column for each status, where tasks are moved by dragging. A
 * column loads its own tasks, and loads them again when its request changes, for instance by
 * period or limit. A drop on a card puts the dragged task before it, a drop elsewhere in the
 * column puts it last, and both end in the same move call. Cards and columns share one drop hook;
 * since cards lie inside columns, the inner handler has to stop the event, or a task would be
 * moved twice.
 */
import { StatusCategory } from '@qor/core/tasks';
import { type DragEvent, memo, useCallback, useState } from 'react';
import type { TaskList, TaskRecord } from '../../../shared/records/tasks';
import type { TaskStatusRecord } from '../../../shared/records/workspaces';
import { ipcClient } from '../../client/ipc-client';
import { useUiStore } from '../../client/ui-state';
import { useQuery } from '../../client/use-query';
import { uiTexts } from '../../texts/ui-texts';
import { classes } from '../../ui/classes';
import { ColorDot } from '../../ui/color-dot';
import { QueryView } from '../../ui/query-view';
import { PeriodPicker } from '../shared/period-picker';
import { TaskDoneToggle } from '../tasks/task-done-toggle';
import { PriorityLabel, TaskDueLabel, TaskMeta, TaskOptions } from '../tasks/task-labels';
import { useTaskActions } from '../tasks/use-task-actions';
import { QuickAddTask } from './list/quick-add-task';
import type { TaskListRequest } from './list/task-filters';
import { NO_TASKS } from './list/task-loading';
import { useWorkspace, useWorkspacePeriod } from './workspace-context';
import './board.css';
import '../../ui/controls.css';

/**
 * The inherited items and total belong to the counted tasks. The running ones stay apart because
 * they are drawn under a heading of their own.
 */
interface BoardColumnTasks extends TaskList {
  /** Tasks that run through the period without being counted in it. */
  running: TaskList;
}

/** What is finished doesn't run through a period any more. */
async function loadBoardColumn(request: TaskListRequest, isDoneColumn: boolean): Promise<BoardColumnTasks> {
  // Without a period there is nothing to run through, so the second request is left out there as
  // well as for a done column.
  const hasRunning = request.period && !isDoneColumn;
  // The requests go out side by side, and if either fails the whole column fails. Both carry the
  // same limit, which therefore holds for each list by itself and not for their sum.
  const [counted, running] = await Promise.all([
    ipcClient.tasks.list(request),
    hasRunning ? ipcClient.tasks.list({ ...request, presence: 'running', sort: 'due' }) : NO_TASKS,
  ]);
  return { ...counted, running };
}

/**
 * A type of its own tells a dragged task from dragged text, links or files.
 */
const TASK_TYPE = 'application/x-qor-task';

function startTaskDrag({ dataTransfer }: DragEvent, taskId: string): void {
  dataTransfer.setData(TASK_TYPE, taskId);
  // This has to allow the dropEffect that the drop place sets. If the two didn't agree, the
  // browser would refuse the drop.
  dataTransfer.effectAllowed = 'move';
}

/** Until the drop only the type of what is dragged can be read. */
const carriesTask = ({ dataTransfer }: DragEvent) => dataTransfer.types.includes(TASK_TYPE);

/**
 * Makes an element a place to drop a task on. Of places that lie inside each other only the inner one takes the
 * drop; `isOver` is true for both until then.
 */
function useTaskDrop(onDrop: (taskId: string) => void) {
  // Each drop place has its own flag, so a card and its column can be highlighted at the same
  // time.
  const [isOver, setIsOver] = useState(false);

  function accept(event: DragEvent): void {
    if (!carriesTask(event)) return;
    // Elements refuse drops by default. Without this call the browser would never fire the drop
    // event here.
    event.preventDefault();
    event.dataTransfer.dropEffect = 'move';
    // dragover repeats for as long as the pointer is over the element; setting true again changes
    // nothing.
    setIsOver(true);
  }

  const dropProps = {
    // A task that is let go the moment it arrives was never dragged over anything.
    onDragEnter: accept,
    onDragOver: accept,
    /** Comes also on the way from one child to the next. */
    onDragLeave({ currentTarget, relatedTarget }: DragEvent) {
      // relatedTarget is the element that the pointer enters next. It is null when there is none,
      // and contains(null) is false, so the highlight also goes when the drag leaves the window.
      if (!currentTarget.contains(relatedTarget as Node | null)) setIsOver(false);
    },
    // The capture phase runs from the outside in, so the column clears its highlight before the
    // card inside it stops the event. In onDrop the column would never hear of a drop on a card.
    onDropCapture: () => setIsOver(false),
    onDrop(event: DragEvent) {
      if (!carriesTask(event)) return;
      event.preventDefault();
      // Keeps a drop on a card from reaching the column, which would move the same task again, to
      // the end.
      event.stopPropagation();
      const taskId = event.dataTransfer.getData(TASK_TYPE);
      // getData returns an empty string when it has nothing of this type, and then no move is
      // asked for.
      if (taskId) onDrop(taskId);
    },
  };
  return { isOver, dropProps };
}

interface BoardCardProps {
  task: TaskRecord;
  /** Another task was dropped on this one. */
  onDropBefore(taskId: string, beforeId: string): void;
  /**
   * Set for the running tasks and handed on to the due label.
   */
  showSpan?: boolean;
}

/**
 * memo compares the props one by one, so it only saves work while `onDropBefore` stays the same
 * function between renders.
 */
const BoardCard = memo(function BoardCard({ task, onDropBefore, showSpan = false }: BoardCardProps) {
  const openTask = useUiStore((state) => state.openTask);
  const { id, title, statusCategory } = task;
  const { isOver, dropProps } = useTaskDrop((taskId) => {
    // The event has already been stopped at this point, so a card dropped on itself stays where it
    // is and doesn't go to the end of the column either.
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

interface BoardCardsProps {
  tasks: BoardColumnTasks;
  onDropBefore(taskId: string, beforeId: string): void;
  /** Absent once the column is as long as it can get. */
  onMore?: (() => void) | undefined;
}

/** Drawn apart from its column, which changes whenever a task is dragged over it. */
const BoardCards = memo(function BoardCards({ tasks, onDropBefore, onMore }: BoardCardsProps) {
  const { items, total, running } = tasks;
  // Both lists are weighed together: totals of 45 and 3 against 30 and 3 loaded tasks give 48 >
  // 33, so there is more to show.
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

/**
 * The limit starts at 30 and grows by 30 with each "load more". At 300, after nine steps, the
 * button gives way to a plain note.
 */
const PAGE_SIZE = 30;
const MAX_CARDS = 300;

interface BoardColumnProps {
  workspaceId: string;
  status: TaskStatusRecord;
}

function BoardColumn({ workspaceId, status: { id: statusId, name, color, category } }: BoardColumnProps) {
  const { bounds } = useWorkspacePeriod();
  const { move } = useTaskActions();
  const [limit, setLimit] = useState(PAGE_SIZE);
  const isDone = category === StatusCategory.DONE;
  // `period` is left out altogether when there are no bounds, which loadBoardColumn takes as
  // having no running tasks to ask for.
  const request = {
    workspaceId,
    statusId,
    parentId: null,
    ...(bounds && { period: bounds }),
    sort: isDone ? ('updated' as const) : ('manual' as const),
    limit,
  };
  // The request is a new object on each render, so its JSON text serves as the key: equal requests
  // give the same text, while another limit or period gives a different one.
  const query = useQuery(() => loadBoardColumn(request, isDone), JSON.stringify(request));
  // Stays the same function while `move` and the status do, so the memoized cards aren't drawn
  // again each time a drag changes `isOver`. A `beforeId` of null puts the task last.
  const moveBefore = useCallback(
    (taskId: string, beforeId: string | null) => void move(taskId, statusId, beforeId),
    [move, statusId],
  );
  // The updater form needs no `limit` from outside, so the function never changes. A higher limit
  // loads the list again from its start, not just the next 30 tasks.
  const loadMore = useCallback(() => setLimit((before) => before + PAGE_SIZE), []);
  // Only drops that no card has taken arrive here.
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

export function WorkspaceBoard() {
  const { id, statuses } = useWorkspace();
  // The picker gets the period as a whole, while the columns read its bounds through the same hook
  // and so need no prop for it.
  const period = useWorkspacePeriod();
  return (
    <div className="board-page">
      <PeriodPicker period={period} allowAll />
      <p className="muted small">{uiTexts.board.moveHint}</p>
      <div className="board-page__columns">
        {statuses.map((status) => (
          <BoardColumn key={status.id} workspaceId={id} status={status} />
        ))}
      </div>
    </div>
  );
}
