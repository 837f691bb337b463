import { useRef } from 'react';
import type { TaskRecord } from '../../../../shared/records/tasks';
import type { UpdateTask } from './task-detail';

/**
 * What the input of the due date does. A due date before the start pulls the start along, and whoever types "15"
 * passes through the 1st: the start goes back to where it was as soon as the due date allows it again.
 */
export function useDueDate({ startDate }: Pick<TaskRecord, 'startDate'>, update: UpdateTask) {
  const startBefore = useRef<string | null>(null);
  const isStartPulled = useRef(false);

  return {
    onFocus() {
      startBefore.current = startDate;
      isStartPulled.current = false;
    },
    onChange(dueDate: string | null) {
      const start = startBefore.current;
      const pullsStart = start !== null && dueDate !== null && dueDate < start;
      const goesBack = isStartPulled.current && !pullsStart;
      isStartPulled.current = pullsStart;
      void update(goesBack ? { dueDate, startDate: start } : { dueDate });
    },
  };
}
