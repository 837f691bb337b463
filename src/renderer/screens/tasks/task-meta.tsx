/*
 * Sums up the contents of a task in one line of icons and counts, leaving out each part the task
 * lacks.
 */
import type { TaskRecord } from '../../../shared/records/tasks';
import './task-meta.css';
import { subtaskPercent } from '../../client/task-state';
import { uiTexts } from '../../texts/ui-texts';
import { Icon } from '../../ui/icon';
import { ProgressBar } from '../shared/progress-bar';

/** What a task holds: its stages and their progress, notes and files. */
export function TaskMeta({ task }: { task: TaskRecord }) {
  // Null means there is no progress to draw, whereas 0 is a real value and keeps the bar; a plain
  // truth check would drop it.
  const percent = subtaskPercent(task);
  // The outer span is rendered even when the task has none of these parts.
  return (
    <span className="task-meta">
      {task.subtaskTotal > 0 && (
        <span className="task-meta__item" title={uiTexts.task.subtasks}>
          <Icon name="subtask" size={14} />
          {`${task.subtaskDone}/${task.subtaskTotal}`}
        </span>
      )}
      {percent !== null && <ProgressBar percent={percent} className="task-meta__progress" />}
      {task.hasNotes && (
        <span className="task-meta__item" title={uiTexts.task.notes}>
          <Icon name="note" size={14} />
        </span>
      )}
      {task.attachmentCount > 0 && (
        <span className="task-meta__item" title={uiTexts.task.attachments}>
          <Icon name="clip" size={14} />
          {task.attachmentCount}
        </span>
      )}
    </span>
  );
}
