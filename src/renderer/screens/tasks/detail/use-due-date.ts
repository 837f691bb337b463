import { useRef } from 'react';
import type { TaskRecord } from '../../../../shared/records/tasks';
import type { UpdateTask } from './task-detail';

/**
 * What the input of the due date does. A due date before the start pulls the start along, and whoever types "15"
 * slowly sends the 1st: the start goes back to where it was as soon as the due date allows it again.
 */
export function useDueDate({ startDate }: Pick<TaskRecord, 'startDate'>, update: UpdateTask) {
  const pulledFrom = useRef<string | null>(null);

  return {
    // Whoever comes back to the input has seen where the start is now.
    onFocus() {
      pulledFrom.current = null;
    },
    onChange(dueDate: string | null) {
      const start = pulledFrom.current ?? startDate;
      if (start && dueDate && dueDate < start) {
        pulledFrom.current = start;
        return update({ dueDate });
      }
      const goesBack = pulledFrom.current !== null;
      pulledFrom.current = null;
      return update(goesBack ? { dueDate, startDate: start } : { dueDate });
    },
  };
}
