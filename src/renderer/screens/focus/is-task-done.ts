/*
 * Tells whether a task counts as finished, by its status category alone.
 */
import { StatusCategory } from '@qor/core/tasks';
import type { TaskRecord } from '../../../shared/records/tasks';

export function isTaskDone({ statusCategory }: Pick<TaskRecord, 'statusCategory'>): boolean {
  return statusCategory === StatusCategory.DONE;
}
