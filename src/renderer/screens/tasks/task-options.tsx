/*
 * Renders each option of a task as a coloured dot with its name, keyed by the option id, and
 * nothing for an empty list.
 */
import type { TaskRecord } from '../../../shared/records/tasks';
import './task-options.css';
import { ColorDot } from '../../ui/color-dot';

/** What the task is classified as. */
export function TaskOptions({ task }: { task: Pick<TaskRecord, 'options'> }) {
  return task.options.map(({ id, name, color }) => (
    <span key={id} className="task-option">
      <ColorDot color={color} />
      <span className="one-line">{name}</span>
    </span>
  ));
}
