import type { TaskList } from '../../../../shared/records/tasks';
import { ipcClient } from '../../../client/ipc-client';
import type { TaskListRequest } from './task-filters';

const MAX_RUNNING = 50;

export interface TaskListResult extends TaskList {
  /** Tasks that run through the period without being counted in it. */
  running: TaskList;
  /** How many tasks outside the period match. */
  elsewhere: number;
  /** How many finished tasks the search would find besides. */
  doneMatches: number;
}

export const NO_TASKS: TaskList = Object.freeze({ items: [], total: 0 });

/** A page of one task is enough to learn how many there are. */
async function countTasks(request: TaskListRequest): Promise<number> {
  const { total } = await ipcClient.tasks.list({ ...request, limit: 1 });
  return total;
}

async function loadPeriod(request: TaskListRequest): Promise<TaskListResult> {
  const [counted, running, total] = await Promise.all([
    ipcClient.tasks.list(request),
    ipcClient.tasks.list({ ...request, presence: 'running', limit: MAX_RUNNING }),
    countTasks({ ...request, period: undefined }),
  ]);
  return { ...counted, running, elsewhere: total - counted.total - running.total, doneMatches: 0 };
}

async function loadAllTime(request: TaskListRequest): Promise<TaskListResult> {
  const hidesMatches = Boolean(request.search) && request.openOnly;
  const [list, matches] = await Promise.all([
    ipcClient.tasks.list(request),
    hidesMatches ? countTasks({ ...request, openOnly: undefined }) : null,
  ]);
  const doneMatches = matches === null ? 0 : matches - list.total;
  return { ...list, running: NO_TASKS, elsewhere: 0, doneMatches };
}

export function loadTaskList(request: TaskListRequest): Promise<TaskListResult> {
  return request.period ? loadPeriod(request) : loadAllTime(request);
}
