import type { ComponentProps } from 'react';
import type { TaskRecord } from '../../../../shared/records/tasks';
import { dropRepeatedClick } from '../../shared/drop-repeated-click';
import { TaskRow } from '../../tasks/task-row';

interface TaskRowsProps extends Omit<ComponentProps<typeof TaskRow>, 'task'> {
  tasks: readonly TaskRecord[];
}

/** Open work only: a task that is marked done leaves the list. */
export function TaskRows({ tasks, ...row }: TaskRowsProps) {
  return (
    <ul onClickCapture={dropRepeatedClick}>
      {tasks.map((task) => (
        <TaskRow key={task.id} task={task} {...row} />
      ))}
    </ul>
  );
}
