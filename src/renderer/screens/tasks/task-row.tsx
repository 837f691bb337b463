/*
 * Renders a task as one list row, with a wide button that opens it and a toggle beside that for
 * its done state. The callers choose by flags which facts are shown. The row is memoized, so a
 * changed task has to come as a new object to be drawn again.
 */
import { isTaskDone } from '@qor/core/tasks';
import { memo } from 'react';
import type { TaskRecord } from '../../../shared/records/tasks';
import '../shared/lists.css';
import { useUiStore } from '../../client/ui-state';
import { Chip } from '../../ui/chip';
import { classes } from '../../ui/classes';
import { TaskDoneToggle } from './task-done-toggle';
import { PriorityLabel, TaskDueLabel, TaskMeta, TaskOptions } from './task-labels';

/**
 * Tags after the second are left out of the row without a hint.
 */
const MAX_TAGS = 2;

interface TaskRowProps {
  task: TaskRecord;
  showWorkspace?: boolean;
  showStatus?: boolean;
  showSpan?: boolean;
  /** Tab reaches the button that opens the task before the one that finishes it. */
  opensFirst?: boolean;
}

/** A task in any list but the workspace's own: it opens the task and marks it done. */
export const TaskRow = memo(function TaskRow({
  task,
  showWorkspace = false,
  showStatus = false,
  showSpan = false,
  opensFirst = false,
}: TaskRowProps) {
  const openTask = useUiStore((state) => state.openTask);
  // False and empty parts are dropped before joining, so the separator stands only between two
  // names: `Home · Move`, or `Move` alone when the workspace is not shown.
  const context = [showWorkspace && task.workspaceName, task.parentTitle].filter(Boolean).join(' · ');
  const isDone = isTaskDone(task);
  // The toggle stands outside the open button, as buttons must not be nested. It is rendered
  // before or after it, because Tab follows the order of the elements.
  return (
    <li className="record-row">
      {!opensFirst && <TaskDoneToggle task={task} />}
      <button type="button" className="record-row__open" onClick={() => openTask(task.id)}>
        <span className="record-row__content">
          <span className="record-row__text">
            <span className={classes('record-row__title one-line', isDone && 'record-row__title--done')}>
              {task.title}
            </span>
            {(context || task.options.length > 0) && (
              <span className="record-row__context">
                {context && <span className="one-line">{context}</span>}
                <TaskOptions task={task} />
              </span>
            )}
          </span>
          <span className="record-row__facts">
            <TaskMeta task={task} />
            {task.tags.slice(0, MAX_TAGS).map(({ id, name, color }) => (
              <Chip key={id} color={color}>
                <span className="one-line">{name}</span>
              </Chip>
            ))}
            <PriorityLabel priority={task.priority} />
            {showStatus && (
              <Chip color={task.statusColor}>
                <span className="one-line">{task.statusName}</span>
              </Chip>
            )}
            <TaskDueLabel task={task} showSpan={showSpan} />
          </span>
        </span>
      </button>
      {opensFirst && <TaskDoneToggle task={task} />}
    </li>
  );
});
