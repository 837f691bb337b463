/*
 * Turns a priority into that many exclamation marks and its name: 2 gives "!!" and the name at
 * index 2.
 */
import './priority-label.css';
import { uiTexts } from '../../texts/ui-texts';

/** Shows nothing for a task without priority. */
export function PriorityLabel({ priority }: { priority: number }) {
  if (priority === 0) return null;
  return (
    <span className={`priority-label priority-label--${priority}`}>
      {`${'!'.repeat(priority)} ${uiTexts.task.priorities[priority]}`}
    </span>
  );
}
