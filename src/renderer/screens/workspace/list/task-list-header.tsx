import './task-columns.css';
import './task-list-header.css';
import { uiTexts } from '../../../texts/ui-texts';

const { work, progress, priority, status, due } = uiTexts.task.columns;

/** For the eye only: each row says what its values are. */
export function TaskListHeader() {
  return (
    <div className="task-list-header task-columns" aria-hidden="true">
      <span>{work}</span>
      <span className="task-columns__progress">{progress}</span>
      <span>{priority}</span>
      <span>{status}</span>
      <span>{due}</span>
    </div>
  );
}
