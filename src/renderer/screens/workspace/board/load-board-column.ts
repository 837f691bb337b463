import type { TaskList } from '../../../../shared/records/tasks';
import { ipcClient } from '../../../client/ipc-client';
import { NO_TASKS } from '../list/load-task-list';
import type { TaskListRequest } from '../list/task-filters';

export interface BoardColumnTasks extends TaskList {
  /** Tasks that run through the period without being counted in it. */
  running: TaskList;
}

/** What is finished doesn't run through a period any more. */
export async function loadBoardColumn(
  request: TaskListRequest,
  isDoneColumn: boolean,
): Promise<BoardColumnTasks> {
  const hasRunning = request.period && !isDoneColumn;
  const [counted, running] = await Promise.all([
    ipcClient.tasks.list(request),
    hasRunning ? ipcClient.tasks.list({ ...request, presence: 'running', sort: 'due' }) : NO_TASKS,
  ]);
  return { ...counted, running };
}
