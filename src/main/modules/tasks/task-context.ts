import type { Database } from '../../database/connection';
import type { TaskRepository } from './task-repository';

/** What the steps of a change of tasks work with, all inside the transaction of that change. */
export interface TaskContext {
  readonly db: Database;
  readonly now: () => number;
  readonly repository: TaskRepository;
}
