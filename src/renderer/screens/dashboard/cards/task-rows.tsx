/*
 * Renders tasks as a list of TaskRow items and spreads the remaining props, such as showWorkspace,
 * onto each of them.
 */
import type { ComponentProps } from 'react';
import type { TaskRecord } from '../../../../shared/records/tasks';
import { TaskRow } from '../../tasks/task-row';

interface TaskRowsProps extends Omit<ComponentProps<typeof TaskRow>, 'task'> {
  tasks: readonly TaskRecord[];
}

export function TaskRows({ tasks, ...row }: TaskRowsProps) {
  return (
    <ul>
      {tasks.map((task) => (
        <TaskRow key={task.id} task={task} {...row} />
      ))}
    </ul>
  );
}
