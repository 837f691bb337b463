/*
 * Shows whether a task is done as a checkbox with an icon, and toggles it on a click. Its label
 * names what a click will do, not the state. Clicks meet dropRepeatedClick in the capture phase,
 * before the button's own handler, so a double click toggles once.
 */
import { isTaskDone } from '@qor/core/tasks';
import type { TaskRecord } from '../../../shared/records/tasks';
import './tasks.css';
import { uiTexts } from '../../texts/ui-texts';
import { Icon } from '../../ui/icon';
import { dropRepeatedClick } from '../shared/drop-repeated-click';
import { useTaskActions } from './use-task-actions';

interface TaskDoneToggleProps {
  /**
   * Asks for no more than these fields, so the record of a stage fits as well.
   */
  task: Pick<TaskRecord, 'id' | 'title' | 'workspaceId' | 'statusCategory'>;
}

export function TaskDoneToggle({ task }: TaskDoneToggleProps) {
  const { toggleDone } = useTaskActions();
  const isDone = isTaskDone(task);
  return (
    // biome-ignore lint/a11y/useSemanticElements: a checkbox input holds no icon
    <button
      type="button"
      role="checkbox"
      aria-checked={isDone}
      aria-label={`${isDone ? uiTexts.task.reopen : uiTexts.task.complete}: ${task.title}`}
      className="task-done-toggle"
      onClickCapture={dropRepeatedClick}
      onClick={() => toggleDone(task)}
    >
      <span className="task-done-toggle__circle">{isDone && <Icon name="check" size={12} />}</span>
    </button>
  );
}
